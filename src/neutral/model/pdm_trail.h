// The trail of a model: what applications did to it, and at which revision. Only programs outside
// the repository use this header.
//
// A revision is written "number#text".
#pragma once

#include "neutral/schema/records.h"

// Creates a trail (the history of a model) with one record: at the current time, the application
// with this code and instance id had the model at this revision.
xrchandle<ND_PDMTrail_L03> makePDMTrailL03(int application, int instance, const xstring& revision);

enum ndRevisionStatus {
  ND_REVISION_NO_TRAIL,
  ND_REVISION_SAME,
  ND_REVISION_OTHER,
  ND_REVISION_UNKNOWN,  // no record has a revision of this instance
};

// Finds the newest revision, such as "3#text", that the application with this code and instance id
// has recorded in the trail (the history of a model). `status` receives an ndRevisionStatus, which
// says whether the part before the "#" is equal to `text`. `tail` receives the part after the "#".
// Returns false when there is no trail.
bool findPDMTRevisionL03(const xrchandle<ND_PDMTrail_L03>& trail, int application, int instance,
                         const xstring& text, int& status, xstring& tail);

xstring makePDMTRevString(int number, const xstring& text);
// Splits a revision such as "3#text" at its first "#" into `head` and `tail`. Returns the position
// of the "#", or -1 when there is none. When nothing is before the "#", both parts are unchanged.
int splitPDMTRevString(const xstring& source, xstring& head, xstring& tail);
