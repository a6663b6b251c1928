// Converts datum tags. Such a tag is a letter in a box, with a triangle that stands on the datum.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;

// A datum tag is an annotation with the letter of a datum, a plane or an axis from which others are
// measured. Converts a datum tag of the current model and adds it to the output. Does nothing if
// the job's settings don't ask for datum tags, or if the tag must be converted later, together with
// a saved view that shows it (item.h). The host calls this function for each tag; `job` points to a
// dtarnFile, and `status` isn't used. Always returns 0, so that the host goes on to the next tag.
int dtarnFileConvertSetDatumTag(const ZemModelitem* tag, int status, void* job);
