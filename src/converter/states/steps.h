// Steps of a process assembly (DTARN_FEATURE_PROCESS).
#pragma once

struct dtarnFile;

// After the model was loaded: loads its components and activates a step that shows them.
void dtarnProcessPrepare(dtarnFile* job);

// The sequence of its steps, as a state of the model. All or nothing: a step that can't be converted
// is reported, and the sequence left out. 1 in any case.
int dtarnProcessConvert(dtarnFile* job);
