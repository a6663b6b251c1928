// Internal to this folder: lets the host recompute a loaded model if the recipe asks for it.
#pragma once

struct dtarnFile;

// Makes the host recompute the job's model. If that fails, it is reported and the model is
// converted as it is.
void dtarnModelRegenerate(dtarnFile* job);
