// Loads the model of a job into the host's session.
#pragma once

#include <cstdint>

struct dtarnFile;

// Loads the job's model and stores it in `job->model`. Returns 0 on success; `job->model->model` is
// null if nothing is left to convert. Returns -1 after it has reported an error.
int dtarnFileConvertLoad(dtarnFile* job);

// Reads type and features of the job's model, which must be in session. Returns false if the job
// has failed, for example because parts of the model are missing; the error has been reported.
bool dtarnLoadedModelRead(dtarnFile* job);

// Saves the source files of a model that is in session, if the job asks for them. If the job asks
// for nothing else, its model is set to null. Returns false after it has reported an error.
bool dtarnSessionSourceSave(dtarnFile* job);

// Returns whether a job can convert files of this type: a type ZEM_MDL_..., or the type of another
// CAD system.
bool dtarnFileTypeIsLoadable(int32_t fileType);

bool dtarnFileTypeIsDrawing(int32_t fileType);  // also true for layouts, drawing forms and diagrams
