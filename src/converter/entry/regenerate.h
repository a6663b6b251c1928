// Inside the entry: lets the host recompute a loaded model if the recipe asks for it.
#pragma once

struct dtarnFile;

// Regenerates the job's model. If that fails, it is reported and the model is converted as it is.
void dtarnModelRegenerate(dtarnFile* job);
