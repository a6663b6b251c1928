// Loads the model of a job into the host's session.
#pragma once

#include <cstdint>

struct dtarnFile;

// Loads the job's model into `job->model->model`. Returns 0 on success, also if nothing is left to
// convert; the model is null then. Returns -1 after it has reported an error.
int dtarnFileConvertLoad(dtarnFile* job);

// Reads the type and the features of the job's model, which the host must have loaded. Returns
// false after it has reported an error that makes the job fail, for example missing parts of the
// model.
bool dtarnLoadedModelRead(dtarnFile* job);

// Used for a model that the host had loaded before the job. Saves its source files, if the job asks
// for them. If the job asks for nothing else, sets the job's model to null, so that it isn't
// converted. Returns false after it has reported an error.
bool dtarnSessionSourceSave(dtarnFile* job);

// Returns whether a job can convert files of this type. `fileType` is ZEM_MDL_... or the type of
// another CAD system.
bool dtarnFileTypeIsLoadable(int32_t fileType);

bool dtarnFileTypeIsDrawing(int32_t fileType);  // also true for layouts, drawing forms and diagrams
