// Converts the steps of a process assembly, which tell how a product is assembled.
#pragma once

struct dtarnFile;

// Prepares a process assembly, which describes the steps in which a product is put together. Call
// it after the assembly was loaded. Loads the components, and makes the host show a step that
// contains them unless it shows one already. A user sees the former step again after the job.
void dtarnProcessPrepare(dtarnFile* job);

// Converts the steps in which a product is put together to a sequence, which becomes a state of the
// model. If one step can't be converted, that is reported and the model gets no sequence. Always
// returns 1.
int dtarnProcessConvert(dtarnFile* job);
