// Answers what must be known before any annotation is converted: whether it is converted now, what
// its id is, and to which annotation element it belongs.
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

// Some annotations are visible only in some of the author's saved views (combined states). Such
// annotations are deferred: they are converted later, while the host shows one of these views.
struct dtarnDeferral {
  int32_t mode = 0;                      // 0: no deferral; 1, 2: value of "allstateActivateMode"
  bool isReplaying = false;              // the deferred annotations are being converted
  dtarnHostArray<ZemModelitem> pending;  // the deferred ones; null: they aren't kept

  // Forgets the annotations that were to be converted later, with a saved view. From now on, each
  // annotation is converted at once.
  void end();
};  // job->record<dtarnDeferral>()

// Returns true when the annotation is to be converted later, while the host shows a combined state
// (a view that the author has saved). The caller must not convert it now.
bool dtarnFileAnnotationDefer(dtarnFile* job, const ZemModelitem* annotation);

// Some jobs convert only those annotations that the author's saved views show. Returns false, and
// prints a message, if this is such a job and no view shows the annotation. Otherwise returns true.
// `kind` is the annotation's kind for the message, such as "Note".
bool dtarnAnnotationIsReferenced(const dtarnFile* job, const ZemModelitem* annotation,
                                 const char* kind);

// Returns whether the annotation is to be converted now. This is so if a saved view shows it (see
// dtarnAnnotationIsReferenced) or if it has a security marking. Returns false for an annotation
// that is converted later, together with a saved view. `kind` is the annotation's kind for
// messages, such as "Note".
bool dtarnAnnotationIsDue(dtarnFile* job, const ZemModelitem* annotation, const char* kind,
                          bool hasSecurityMarking = false);

// Returns whether the annotation is active. If the host has linked it with items of the model (by
// an annotation element), it is inactive when some of these are missing. Otherwise it is inactive
// when the host says so. If the host fails, that is reported with the name of the `caller`, and the
// result is true.
bool dtarnAnnotationIsActive(const ZemModelitem* annotation, const char* caller);

// Returns whether the annotation can be converted only while the host shows a combined state, a
// view that the author has saved. This is so for annotations that are inactive otherwise, and for
// some that refer to a cross section. `markupType` is the annotation's kind, such as
// DVF_MARKUP_NOTE.
bool dtarnAnnotationIsStateDependent(const ZemModelitem* annotation, uint32_t markupType);

// Returns whether the annotation itself refers to a cross section. If the host fails, returns
// false, and a line in the log names the `caller`. dtarnAnnotationUsesXsecReference examines the
// annotations to which this one is attached.
bool dtarnAnnotationUsesSection(const ZemModelitem* annotation, const char* caller);

// ---- Names

// Sets `id` to the annotation's id in the output, such as "N7", and `owner` to the file name of the
// model that contains the annotation. If a feature has inserted that model into another one,
// `owner` is the outermost of these models. `owner` may be null. Returns the model itself, of which
// an assembly may use variants with the same name.
ZemMdl dtarnAnnotationGetIdString(const ZemModelitem* annotation, std::string* id,
                                  std::string* owner);

// ---- The element that it belongs to

struct dtarnAnnotationElement {
  ZemAnnotationElement item = {ZEM_ITEM_ANNOTATION_ELEMENT, -1, nullptr};  // id -1: none
  int32_t uniqueId = -1;  // of the annotation; -1 for none
};

// An annotation element is the host's object that links an annotation with the items to which it
// refers. Returns whether some of these items are missing, or false when the host fails.
bool dtarnElementLacksReferences(const ZemAnnotationElement* element);

// Finds the annotation element of an annotation, the host's object that links it with items of the
// model. Returns false if this object doesn't exist any more: such an annotation must not be
// converted. `kind` is for messages, such as "note".
bool dtarnAnnotationElementFind(const ZemModelitem* annotation, const char* kind,
                                dtarnAnnotationElement* element);

// Sets the attributes "!ksId" and "!ksAEId". They contain the id of the annotation, and that of its
// annotation element, the host's object that links it with the items to which it refers. `letter`
// stands for the annotation's kind in these ids, such as "T" in "T7". Call this function before the
// markup is added to its node, because shapes find annotations by these ids.
void dtarnMarkupSetIds(const dtarnModel* model, dvfMarkup* markup, const char* letter, int32_t id,
                       const dtarnAnnotationElement& element);

// An annotation element is the host's object that links an annotation with the items to which it
// refers. Sets the attribute "!ksDesignated" if the author of the model has marked this object as
// "designated" in the host. `kind` and `id` name the annotation in messages.
void dtarnMarkupSetDesignation(dvfMarkup* markup, const dtarnAnnotationElement& element,
                               const char* kind, int32_t id);
