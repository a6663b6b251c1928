// Source files: where a recipe looks for them, and the names that describe them.
//
// A source name is a file name with optional tagged parts: ":RpExt:" (a pattern for its extension),
// ":WkSp:" (a workspace), ":Part:" and ":Form:".
#pragma once

struct drcpFile;

// The path of a source file, looked for as it stands, beside `reference` (a file, or null) and
// along the recipe's search paths; the caller frees it. With a reference a name without a folder
// isn't looked for in the current one. A name with a workspace isn't looked for at all.
char* drcpFileFindSourceFile(drcpFile* recipe, const char* sourceName, const char* reference);

// The last three may be null. The caller frees the name.
char* drcpFileCreateSourceName(drcpFile* recipe, const char* fileName, const char* workspace,
                               const char* part, const char* form);

// What follows the first search path that `fileName` begins with; null when none does.
const char* drcpFileSkipSourcePath(const drcpFile* recipe, const char* fileName);

// Searched after those of the recipe, in every job.
void drcpGlobalAddSourceSearchPath(const char* path);
