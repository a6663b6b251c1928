// Recipes: the settings of one conversion.
//
// A recipe is the installation's PROGRAM.ksr with overlays merged into it: that of the mode, the
// user's, and one that lies beside the source model. The last one is outside input: settings that
// name or choose a file, a folder or a program are ignored there, with a warning.
//
//   int side = drcpFileGetInteger(recipe->adapter, "outputAssembly", 0);
//
// Each setting has a line in settings.inc, from which docs/recipes.md comes.
//
// Searching source files: source.h. Paths of ids through the assembly tree: tree.h.
#pragma once

#include <cstdint>

#include "foundation/drcp/key.h"

struct dregNode;
struct drcpFolderTrees;
struct meRegex;

struct drcpFile {
  dregNode* root;
  dregNode* adapter;    // the settings; null when the recipe has none
  dregNode* filter;     // null without one
  dregNode* split;      // null without one
  char* fileName;       // of the last recipe that drcpFileOpen merged
  char* programName;    // "tarn2ks"
  bool sourceOverlay;   // one was merged
  bool addFilter;       // collect the names that drcpFileIsFiltered is asked for
  bool addSplit;        // and those of drcpFileSplitName
  bool modified;        // names were collected: the close appends them to `fileName`
  bool patternWarning;  // the job was told of a wrong pattern
  meRegex* expression;  // the pattern used last, which often comes again; null until the first one
  drcpFolderTrees* trees;  // below search paths, read once; null until the first one
};

void drcpInit();  // registers the module once

// `userOverlay` is a file name or null; one without a folder may lie beside the default recipe.
// Null on failure (reported).
drcpFile* drcpFileOpen(const char* programName, const char* userOverlay);
int drcpFileClose(drcpFile* recipe);  // returns 0
drcpFile* drcpFileCopy(const drcpFile* recipe);

// Merges the overlay of a folder: 1, 0 when there is none, -1 when it is no good (reported).
int drcpFileOpenSourceOverlay(drcpFile* recipe, const char* directory);

// Puts the recipe's character sets and language in force.
void drcpFileSetCharSets(const drcpFile* recipe);

// ---- Settings. A null node, an absent value and, for numbers, an empty one give the default.
// Numbers have a decimal point in every locale and end at the first character that doesn't fit. A
// default is the one that settings.inc tells.

int drcpFileGetInteger(const dregNode* node, const drcpKey& key, int defaultValue);
double drcpFileGetDouble(const dregNode* node, const drcpKey& key, double defaultValue);
const char* drcpFileGetString(const dregNode* node, const drcpKey& key, const char* defaultValue);

// Of a registered attribute; 0 when the recipe says nothing.
int drcpFileGetAttrFlag(const drcpFile* recipe, const char* attribute);
int drcpFileGetAttrIcon(const drcpFile* recipe, const char* attribute);

// Metres in the unit that the recipe forces on the output, -1 for none.
double drcpFileGetUnitScale(const drcpFile* recipe);

// ---- Names of nodes

int drcpFileIsFiltered(drcpFile* recipe, const char* name);  // 1: leave it out

// The name to use instead, or `name` itself. Not a copy.
const char* drcpFileSplitName(drcpFile* recipe, const char* name);

// A copy without the extension that one of the recipe's patterns finds.
char* drcpFileRemoveExtension(drcpFile* recipe, const char* name);

// ---- For the whole process

// A recipe's faults are told once in a job, however often it is opened. This begins the next job.
void drcpWarnAgain();

// `path` is nodes and a value's name, separated by '/'. Applied to every recipe opened later.
void drcpGlobalSetValue(const char* path, const char* value);

// Sets a value by such a path below `node`.
void drcpNodeSetValuePath(dregNode* node, const char* path, const char* value);
