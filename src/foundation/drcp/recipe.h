// Recipes: the settings of one conversion.
//
// A recipe is the installation's file PROGRAM.ksr, over which other recipes are merged: that for
// the purpose of the conversion (such as PROGRAM_mockup.rcp), the user's, and one that lies beside
// the source model. The last one may come from anybody, so its settings that name or choose a file,
// a folder or a program are ignored with a warning.
//
//   int side = drcpFileGetInteger(recipe->adapter, "outputAssembly", 0);
//
// Each setting has a line in settings.inc, from which docs/recipes.md is made.
//
// Searching for source files: source.h. Finding components in the assembly tree: tree.h.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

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

// Returns the folder of a program's installed recipes (settings files), which ends with '/'.
// Returns "" after reporting that there is no installation.
std::string drcpDirectory(const char* programName);

// Opens the recipe of a program, its file of settings. `userOverlay` is null or the name of a file
// with changed settings; a name without a folder is also looked for beside the default recipe.
// Returns null after reporting an error.
drcpFile* drcpFileOpen(const char* programName, const char* userOverlay);
int drcpFileClose(drcpFile* recipe);  // returns 0
drcpFile* drcpFileCopy(const drcpFile* recipe);

// Merges the settings file that lies in `directory`, the folder of a source model, over `recipe`.
// Returns 1, 0 when there is no such file, or -1 after reporting an error.
int drcpFileOpenSourceOverlay(drcpFile* recipe, const char* directory);

// Selects the character sets and the language that the recipe (the conversion's settings) asks for.
void drcpFileSetCharSets(const drcpFile* recipe);

// ---- Settings
//
// drcpFileGetInteger, drcpFileGetDouble and drcpFileGetString return a setting of a node. They
// return `defaultValue` when the node is null or the setting is missing, and for a number also when
// its value is empty. Numbers have a decimal point in every locale and end at the first character
// that doesn't belong to them. The default must be the same as in settings.inc.

int drcpFileGetInteger(const dregNode* node, const drcpKey& key, int defaultValue);
double drcpFileGetDouble(const dregNode* node, const drcpKey& key, double defaultValue);
const char* drcpFileGetString(const dregNode* node, const drcpKey& key, const char* defaultValue);

// Return the flag and the icon that the recipe (the conversion's settings) sets for an attribute of
// a component, or 0 when it sets none.
int drcpFileGetAttrFlag(const drcpFile* recipe, const char* attribute);
int drcpFileGetAttrIcon(const drcpFile* recipe, const char* attribute);

// Returns the length in metres of the unit that the recipe (the conversion's settings) sets for the
// output, or -1 when it sets none.
double drcpFileGetUnitScale(const drcpFile* recipe);

// ---- Names of nodes

int drcpFileIsFiltered(drcpFile* recipe, const char* name);  // 1: leave the node out

// Returns the name by which the recipe (the conversion's settings) replaces the component name
// `name`, or `name` itself when it has no replacement. The caller doesn't free the text.
const char* drcpFileSplitName(drcpFile* recipe, const char* name);

// Returns a copy of the name without its extension, if one of the patterns in the recipe (the
// conversion's settings) matches the extension. The caller frees it.
char* drcpFileRemoveExtension(drcpFile* recipe, const char* name);

// ---- For the whole process

// Begins a new job. Problems in a recipe (a settings file) are reported only once in each job, so
// from now on they are reported again.
void drcpWarnAgain();

// Sets a value in every recipe (tree of settings) that is opened from now on. `path` contains the
// names of the nodes and of the value, separated by '/'.
void drcpGlobalSetValue(const char* path, const char* value);
void drcpGlobalForgetValues();  // ends what drcpGlobalSetValue has begun

// Tells that recipes (settings files) in `folder` have come with the current job, from anybody.
// Their settings that name or choose a file, a folder or a program are then ignored with a warning,
// as in a recipe beside a model. The same is true of the recipes `files`, also where another recipe
// includes them. "" ends this.
void drcpForeignFolderSet(const std::string& folder, const std::vector<std::string>& files = {});

// Sets a value in `node` or a node below it. `path` contains the names of the nodes and of the
// value, separated by '/'.
void drcpNodeSetValuePath(dregNode* node, const char* path, const char* value);
