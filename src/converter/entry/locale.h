// Internal to this folder: checks that the host's session uses the same language as the model, so
// that texts are read correctly.
#pragma once

struct dtarnFile;

// Compares the languages of model and session, and reports a difference. Returns false if another
// worker (a host process that converts jobs) takes over the job, because it runs in the right
// language. Otherwise returns true.
bool dtarnLocaleCheck(const dtarnFile* job);
