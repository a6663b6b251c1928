// Annotations as items of the host's model: whether they are due, what they are called, what they
// belong to. All converters of annotations begin with these questions.
#pragma once

#include <cstdint>
#include <string>

#include "converter/client/host_array.h"
#include "host/interface/zem.h"

struct dtarnFile;
struct dtarnModel;
struct dvfMarkup;

bool dtarnItemIsAnnotation(const ZemModelitem* item);

// ---- Whether it is converted, now

// Annotations that are shown only in some combined states wait until one of these is active.
struct dtarnDeferral {
  int32_t mode = 0;                      // 0 nothing waits; 1, 2: "allstateActivateMode"
  bool isReplaying = false;              // those that waited are converted now
  dtarnHostArray<ZemModelitem> pending;  // null: none is kept

  // From now on nothing waits, and what waited is forgotten.
  void end();
};  // job->record<dtarnDeferral>()

// True when the annotation waits, and isn't to be converted now.
bool dtarnFileAnnotationDefer(dtarnFile* job, const ZemModelitem* annotation);

// False, with a message, when the job wants only annotations that its states refer to, and this is
// none of them; `kind` is "Note".
bool dtarnAnnotationIsReferenced(const dtarnFile* job, const ZemModelitem* annotation,
                                 const char* kind);

// Both tests. A security marking isn't left out.
bool dtarnAnnotationIsDue(dtarnFile* job, const ZemModelitem* annotation, const char* kind,
                          bool hasSecurityMarking = false);

// False when things that its element speaks of are gone, or when it has no element and the host calls
// it inactive. A failure is reported, with the name of the `caller`, and counts as yes.
bool dtarnAnnotationIsActive(const ZemModelitem* annotation, const char* caller);

// Whether a combined state must be active to convert it. `markupType` is DVF_MARKUP_...
bool dtarnAnnotationIsStateDependent(const ZemModelitem* annotation, uint32_t markupType);

// Whether it speaks of a cross section. A failure counts as no, and a monitor line names the `caller`.
// What it hangs on: gtol_attachment.h.
bool dtarnAnnotationUsesSection(const ZemModelitem* annotation, const char* caller);

// ---- Names

// "N7", and the file name of the model that holds it. That of an inherited model is the one where
// the inheritance begins. `owner` may be null.
void dtarnAnnotationGetIdString(const ZemModelitem* annotation, std::string* id,
                                std::string* owner);

// ---- The element that it belongs to

struct dtarnAnnotationElement {
  ZemAnnotationElement item = {ZEM_ITEM_ANNOTATION_ELEMENT, -1, nullptr};  // id -1: none
  int32_t uniqueId = -1;                                                   // of the annotation
};

// Things that it speaks of are gone. A failure counts as no.
bool dtarnElementLacksReferences(const ZemAnnotationElement* element);

// False for an orphan, which isn't converted. `kind` is for messages: "note".
bool dtarnAnnotationElementFind(const ZemModelitem* annotation, const char* kind,
                                dtarnAnnotationElement* element);

// Gives the markup its "!ksId" and "!ksAEId". Before it is added to its node: shapes find
// annotations by these.
void dtarnMarkupSetIds(const dtarnModel* model, dvfMarkup* markup, const char* letter, int32_t id,
                       const dtarnAnnotationElement& element);

// "!ksDesignated", when somebody has designated the element. `kind` and `id` are for messages.
void dtarnMarkupSetDesignation(dvfMarkup* markup, const dtarnAnnotationElement& element,
                               const char* kind, int32_t id);
