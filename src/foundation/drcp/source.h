// Searching for source files, and names that describe them.
//
// A source name is a file name that may have tagged parts: ":RpExt:" (a pattern for its extension),
// ":WkSp:" (a workspace), ":Part:" and ":Form:".
#pragma once

struct drcpFile;

// Returns the path of a source file, which the caller frees, or null. The file is looked for under
// its name, in the folder of the file `reference` (which may be null), and along the recipe's
// search paths. With a reference, a name without a folder isn't looked for in the current folder. A
// name with a workspace is returned without a search.
char* drcpFileFindSourceFile(drcpFile* recipe, const char* sourceName, const char* reference);

// Returns a source name, which the caller frees. The last three arguments may be null.
char* drcpFileCreateSourceName(drcpFile* recipe, const char* fileName, const char* workspace,
                               const char* part, const char* form);

// Returns the part of `fileName` after the first search path with which it begins, or null.
const char* drcpFileSkipSourcePath(const drcpFile* recipe, const char* fileName);

// Adds a folder that all jobs search after the search paths of the recipe.
void drcpGlobalAddSourceSearchPath(const char* path);
