// What each converter of annotations asks first: is the annotation converted now, what is its id,
// and to which element does it belong?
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

// Annotations that are visible only in some combined states are deferred: they are converted while
// one of these states is active.
struct dtarnDeferral {
  int32_t mode = 0;                      // 0: no deferral; 1, 2: value of "allstateActivateMode"
  bool isReplaying = false;              // the deferred annotations are being converted
  dtarnHostArray<ZemModelitem> pending;  // the deferred ones; null: they aren't kept

  // Ends the deferral and forgets the deferred annotations.
  void end();
};  // job->record<dtarnDeferral>()

// Returns true when the annotation is deferred, so the caller must not convert it now.
bool dtarnFileAnnotationDefer(dtarnFile* job, const ZemModelitem* annotation);

// Returns false, with a message, when the job only wants annotations that its states refer to, and
// this isn't one of them. `kind` is for the message, such as "Note".
bool dtarnAnnotationIsReferenced(const dtarnFile* job, const ZemModelitem* annotation,
                                 const char* kind);

// Whether the annotation is converted now. It must be referenced (see dtarnAnnotationIsReferenced)
// or have a security marking, and it must not be deferred.
bool dtarnAnnotationIsDue(dtarnFile* job, const ZemModelitem* annotation, const char* kind,
                          bool hasSecurityMarking = false);

// Returns false when items to which the annotation's element refers are missing, or when the host
// calls an annotation without an element inactive. A failure of the host is reported with the name
// of the `caller`, and the result is true.
bool dtarnAnnotationIsActive(const ZemModelitem* annotation, const char* caller);

// Whether the annotation can be converted only while a combined state is active. `markupType` is
// DVF_MARKUP_
bool dtarnAnnotationIsStateDependent(const ZemModelitem* annotation, uint32_t markupType);

// Whether the annotation itself refers to a cross section. When the host fails, returns false, and
// a monitor line names the `caller`. For the annotations on which it hangs see
// dtarnAnnotationUsesXsecReference.
bool dtarnAnnotationUsesSection(const ZemModelitem* annotation, const char* caller);

// ---- Names

// Gives the annotation's id in the output, such as "N7", and the file name of the model that holds
// it. For an inherited model, that is the outermost model with an inheritance feature. `owner` may
// be null.
void dtarnAnnotationGetIdString(const ZemModelitem* annotation, std::string* id,
                                std::string* owner);

// ---- The element that it belongs to

struct dtarnAnnotationElement {
  ZemAnnotationElement item = {ZEM_ITEM_ANNOTATION_ELEMENT, -1, nullptr};  // id -1: none
  int32_t uniqueId = -1;  // of the annotation; -1 for none
};

// Whether items to which the element refers are missing. Returns false when the host fails.
bool dtarnElementLacksReferences(const ZemAnnotationElement* element);

// Finds the element of an annotation. Returns false for an orphaned annotation, which isn't
// converted. `kind` is for messages, such as "note".
bool dtarnAnnotationElementFind(const ZemModelitem* annotation, const char* kind,
                                dtarnAnnotationElement* element);

// Sets the attributes "!ksId" and "!ksAEId" of the markup. Call it before the markup is added to
// its node, because shapes find annotations by these ids.
void dtarnMarkupSetIds(const dtarnModel* model, dvfMarkup* markup, const char* letter, int32_t id,
                       const dtarnAnnotationElement& element);

// Sets the attribute "!ksDesignated" if the element is designated. `kind` and `id` are for
// messages.
void dtarnMarkupSetDesignation(dvfMarkup* markup, const dtarnAnnotationElement& element,
                               const char* kind, int32_t id);
