// Inside the entry: notifies an external application of each loaded model. The recipe names its
// library and function ("notifyLoad").
#pragma once

struct dtarnFile;

// Notifies the application that the recipe names. Failures are reported, but don't make the job
// fail.
void dtarnLoadNotify(const dtarnFile* job);
