// Brings the job's source model into the host's session.
#pragma once

struct dtarnFile;

// 0 with the model in `job->model`; 0 without one when nothing is left to convert; -1 when the job
// failed, which has been reported.
int dtarnFileConvertLoad(dtarnFile* job);
