// Steps of a process assembly (DTARN_FEATURE_PROCESS).
#pragma once

struct dtarnFile;

// Called after the model was loaded. Loads its components, and activates a step that shows them
// unless one is active.
void dtarnProcessPrepare(dtarnFile* job);

// Converts the steps to a sequence, which becomes a state of the model. If one step can't be
// converted, that is reported and the model gets no sequence. Always returns 1.
int dtarnProcessConvert(dtarnFile* job);
