// The trail of a model: what applications did to it, and at which revision.
//
// A revision is written "number#text".
#pragma once

#include "neutral/schema/records.h"

// With one record, of now.
xrchandle<ND_PDMTrail_L03> makePDMTrailL03(int application, int instance, const xstring& revision);

enum ndRevisionStatus {
  ND_REVISION_NO_TRAIL,
  ND_REVISION_SAME,
  ND_REVISION_OTHER,
  ND_REVISION_UNKNOWN,  // no record says
};

// Whether the newest revision of an application's instance has the number `text`, and what stands
// behind its "#". False without a trail.
bool findPDMTRevisionL03(const xrchandle<ND_PDMTrail_L03>& trail, int application, int instance,
                         const xstring& text, int& status, xstring& tail);

xstring makePDMTRevString(int number, const xstring& text);
// The place of the first "#", -1 when there is none. Without anything before it, both parts stay.
int splitPDMTRevString(const xstring& source, xstring& head, xstring& tail);
