// Notes.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;

// Converts one note of the current model, if it is due and wanted, into an annotation of the node.
void dtarnFileConvertNote(dtarnFile* job, const ZemModelitem* note);

// The host's visits come here, and other converters that meet notes: finds the feature that the note
// belongs to, and leaves out what isn't active or hidden. `job` is a dtarnFile. 0 to go on.
int dtarnFileConvertModelNote(const ZemModelitem* note, int status, void* job);
