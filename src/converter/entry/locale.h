// Inside the entry: checks that the host's session uses the same language as the model, so that
// texts are read correctly.
#pragma once

struct dtarnFile;

// Compares the languages of model and session, and reports a difference. Returns false if another
// worker, which runs in the right language, takes over the job.
bool dtarnLocaleCheck(const dtarnFile* job);
