// Content that this converter can't convert yet. A recipe or a model that asks for it fails the job
// with a message that names the content, instead of giving a file that lacks it.
#pragma once

struct dtarnFile;

// What the job's recipe asks for. False after naming everything that can't be done.
bool dtarnPendingCheckRecipe(const dtarnFile* job);

// For what only the model tells. Always -1, like dpgError.
int dtarnPendingReport(const char* content, const char* reason);
