// Recipes: the settings of one conversion.
//
// A recipe is the installation's file PROGRAM.ksr, over which other recipes are merged: that of the
// mode, the user's, and one that lies beside the source model. The last one may come from anybody,
// so its settings that name or choose a file, a folder or a program are ignored with a warning.
//
//   int side = drcpFileGetInteger(recipe->adapter, "outputAssembly", 0);
//
// Each setting has a line in settings.inc, from which docs/recipes.md is made.
//
// Searching for source files: source.h. Finding components in the assembly tree: tree.h.
#pragma once

#include <cstdint>

#include "foundation/drcp/key.h"

struct dregNode;
struct drcpFolderTrees;
struct meRegex;

struct drcpFile {
  dregNode* root;
  dregNode* adapter;    // the settings; null when the recipe has none
  dregNode* filter;     // null when the recipe has none
  dregNode* split;      // null when the recipe has none
  char* fileName;       // the last recipe that drcpFileOpen merged
  char* programName;    // for example "tarn2ks"
  bool sourceOverlay;   // a recipe beside the source model was merged
  bool addFilter;       // collect the names that are passed to drcpFileIsFiltered
  bool addSplit;        // collect the names that are passed to drcpFileSplitName
  bool modified;        // names were collected; drcpFileClose appends them to the file `fileName`
  bool patternWarning;  // the user was warned of an invalid pattern
  meRegex* expression;  // the last pattern, compiled, since it is often used again; null at first
  drcpFolderTrees* trees;  // subfolders of search paths, which are listed once; null at first
};

void drcpInit();  // registers the module; later calls do nothing

// Opens the recipe of a program. `userOverlay` is a file name or null; a name without a folder is
// also looked for beside the default recipe. Returns null after reporting an error.
drcpFile* drcpFileOpen(const char* programName, const char* userOverlay);
int drcpFileClose(drcpFile* recipe);  // returns 0
drcpFile* drcpFileCopy(const drcpFile* recipe);

// Merges the recipe in the folder of a source model. Returns 1, 0 when there is none, or -1 after
// reporting an error.
int drcpFileOpenSourceOverlay(drcpFile* recipe, const char* directory);

// Selects the character sets and the language that the recipe asks for.
void drcpFileSetCharSets(const drcpFile* recipe);

// ---- Settings
//
// The default is returned when the node is null or the value is missing; numbers also use it when
// the value is empty. Numbers have a decimal point in every locale and end at the first character
// that doesn't belong to them. Defaults must be the same as in settings.inc.

int drcpFileGetInteger(const dregNode* node, const drcpKey& key, int defaultValue);
double drcpFileGetDouble(const dregNode* node, const drcpKey& key, double defaultValue);
const char* drcpFileGetString(const dregNode* node, const drcpKey& key, const char* defaultValue);

// Return the settings for an attribute, or 0 when the recipe has none.
int drcpFileGetAttrFlag(const drcpFile* recipe, const char* attribute);
int drcpFileGetAttrIcon(const drcpFile* recipe, const char* attribute);

// Returns the length in metres of the unit that the recipe sets for the output, or
// -1 when it sets none.
double drcpFileGetUnitScale(const drcpFile* recipe);

// ---- Names of nodes

int drcpFileIsFiltered(drcpFile* recipe, const char* name);  // 1: leave the node out

// Returns the name that the recipe assigns to `name`, or `name` itself. The text isn't a copy.
const char* drcpFileSplitName(drcpFile* recipe, const char* name);

// Returns a copy of the name without the extension that one of the recipe's patterns matches. The
// caller frees it.
char* drcpFileRemoveExtension(drcpFile* recipe, const char* name);

// ---- For the whole process

// Begins a new job: problems in recipes, which are reported once in a job, are reported again.
void drcpWarnAgain();

// Sets a value in every recipe that is opened from now on. `path` contains the names of the nodes
// and of the value, separated by '/'.
void drcpGlobalSetValue(const char* path, const char* value);

// Sets a value below `node`, whose path has the same form as in drcpGlobalSetValue.
void drcpNodeSetValuePath(dregNode* node, const char* path, const char* value);
