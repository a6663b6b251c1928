// Inside the entry: whether the session reads the texts of a model as its author wrote them.
#pragma once

struct dtarnFile;

// Reports a model in another language than the session's. False when a worker in the right one takes
// over the job.
bool dtarnLocaleCheck(const dtarnFile* job);
