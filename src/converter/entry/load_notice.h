// Inside the entry: an application of the user's hears of each model that is loaded. The recipe names
// its library and the function in it ("notifyLoad").
#pragma once

struct dtarnFile;

// A failure is reported and doesn't matter to the job.
void dtarnLoadNotify(const dtarnFile* job);
