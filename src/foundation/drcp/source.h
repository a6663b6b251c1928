// Searching for source files, and names that describe them.
//
// A source name is a file name that may have tagged parts: ":RpExt:" (a pattern for its extension),
// ":WkSp:" (a workspace of the data-management system), ":Part:" (a variant in the file) and
// ":Form:" (a simplified representation).
#pragma once

struct drcpFile;

// Finds a source file and returns its path, which the caller frees, or null. Looks for it under its
// name, in the folder of the file `reference` (which may be null), and in the folders that the
// recipe (the conversion's settings) names. With a reference, a name without a folder isn't looked
// for in the current folder. A name that contains a workspace of a data-management system is
// returned without a search.
char* drcpFileFindSourceFile(drcpFile* recipe, const char* sourceName, const char* reference);

// Composes a source name, a file name with tagged parts such as "crate.prt:WkSp:WORKSPACE". The
// parts may be null. The caller frees the result. An extension that one of the patterns in the
// recipe (the conversion's settings) matches is replaced by that pattern.
char* drcpFileCreateSourceName(drcpFile* recipe, const char* fileName, const char* workspace,
                               const char* part, const char* form);

// Returns the part of `fileName` that follows a search path: "sub/a.prt" for "/models/sub/a.prt"
// and the search path "/models". Returns null when the name begins with no search path.
const char* drcpFileSkipSourcePath(const drcpFile* recipe, const char* fileName);

// Adds a folder that all jobs search after the folders that the recipe (the conversion's settings)
// names.
void drcpGlobalAddSourceSearchPath(const char* path);
