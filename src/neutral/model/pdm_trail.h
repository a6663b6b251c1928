// The trail of a model: what applications did to it, and at which revision.
//
// A revision is written "number#text".
#pragma once

#include "neutral/schema/records.h"

// Creates a trail with one record, which has the current time.
xrchandle<ND_PDMTrail_L03> makePDMTrailL03(int application, int instance, const xstring& revision);

enum ndRevisionStatus {
  ND_REVISION_NO_TRAIL,
  ND_REVISION_SAME,
  ND_REVISION_OTHER,
  ND_REVISION_UNKNOWN,  // no record has a revision of this instance
};

// Finds the newest revision of an application's instance. `status` says whether its number is
// `text`, and `tail` becomes the part after its "#". False when there is no trail.
bool findPDMTRevisionL03(const xrchandle<ND_PDMTrail_L03>& trail, int application, int instance,
                         const xstring& text, int& status, xstring& tail);

xstring makePDMTRevString(int number, const xstring& text);
// Splits a text at its first "#". Returns the position of the "#", or -1 when there is none. When
// nothing is before the "#", both parts are unchanged.
int splitPDMTRevString(const xstring& source, xstring& head, xstring& tail);
