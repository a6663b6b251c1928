// Inside the entry: brings a loaded model up to date, as far as the recipe asks for it.
#pragma once

struct dtarnFile;

// What can't be regenerated is reported and converted as it is.
void dtarnModelRegenerate(dtarnFile* job);
