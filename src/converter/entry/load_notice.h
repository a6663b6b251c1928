// Internal to this folder: tells another application about each loaded model. The recipe names the
// application's library and function ("notifyLoad").
#pragma once

struct dtarnFile;

// The recipe can name an application that wants to know about loaded models. Tells this application
// that the job's model is loaded. Failures are reported, but don't make the job fail.
void dtarnLoadNotify(const dtarnFile* job);
