// Brings the job's source model into the host's session.
#pragma once

#include <cstdint>

struct dtarnFile;

// 0 with the model in `job->model`; 0 without one when nothing is left to convert; -1 when the job
// failed, which has been reported.
int dtarnFileConvertLoad(dtarnFile* job);

// Reads what the conversion needs to know of the job's model, which is in session: its type and features.
// False when the job failed, which has been reported: parts of the model are missing, for example.
bool dtarnLoadedModelRead(dtarnFile* job);

// Saves the sources of a model that is in session. A job that wants nothing else has no model afterwards.
// False when the job failed, which has been reported.
bool dtarnSessionSourceSave(dtarnFile* job);

// Whether a job's source may have this type, of ZEM_MDL_... and the foreign ones.
bool dtarnFileTypeIsLoadable(int32_t fileType);

bool dtarnFileTypeIsDrawing(int32_t fileType);  // or a layout, a drawing form, a diagram
