// Converts notes, which are texts that the author of a model has added to it.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;

// Converts a note of the current model and adds it to the output. Does nothing if the job's
// settings don't ask for notes, or if this one must be converted later, together with a saved view
// that shows it (item.h).
void dtarnFileConvertNote(dtarnFile* job, const ZemModelitem* note);

// Finds the feature to which a note belongs and converts the note, unless it is inactive or hidden.
// The host calls this function for each note, with a dtarnFile as `job`. Other converters call it,
// too. Returns 0, so that the host continues.
int dtarnFileConvertModelNote(const ZemModelitem* note, int status, void* job);
