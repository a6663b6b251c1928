// Notes.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;

// Converts a note of the current model to an annotation of the model's node, if the recipe wants it
// and it isn't deferred (item.h).
void dtarnFileConvertNote(dtarnFile* job, const ZemModelitem* note);

// Finds the feature to which a note belongs and converts the note, unless it is inactive or hidden.
// Serves as the action of a host visit; other converters call it, too. `job` is a dtarnFile.
// Returns 0 to continue the visit.
int dtarnFileConvertModelNote(const ZemModelitem* note, int status, void* job);
