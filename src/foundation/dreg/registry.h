// Registry trees: named nodes with named text values, read from text files.
//
//   ; a comment
//   #include=${KSTEL_HOME}/recipe/more.ksr
//   adapter/chordHeight=1
//   adapter/srcPath/0=C:\\models
//
// In a key, everything before the last '/' is the path of a node, and the rest is the name of the
// value. A later line replaces an earlier one with the same key. In a value, "${NAME}" is replaced
// by an environment variable, and a backslash makes the next character literal. Blanks are never
// removed. The case of names doesn't matter.
#pragma once

#include <cstdint>

struct dregValue;

// A registry is a tree of named values, such as settings. This is one of its nodes. The children of
// a node are sorted by name, its values by the time when they were added.
struct dregNode {
  dregNode* next;  // the next sibling
  dregNode* firstChild;
  dregNode* parent;
  dregNode* root;  // points to the node itself for a root
  dregValue* firstValue;
  dregValue* lastValue;
  dregValue** index;   // hash table of the values; null while there are few
  uint32_t indexSize;  // a power of two
  uint32_t valueCount;
  char name[];  // "" for a root
};

struct dregValue {
  dregNode* node;
  dregValue* next;
  dregValue* previous;
  dregValue* nextSameHash;
  char* string;  // may be null
  uint32_t hash;
  uint8_t added;  // set by callers for new values, see dregAppendAddedValues
  char name[];
};

void dregInit();  // registers the module; later calls do nothing

// Reads a file into `root`, or into a new registry (a tree of named values) if `root` is null. A
// null `fileName` gives a new empty registry. Returns null and leaves `root` unchanged when the
// file can't be opened. `openIncluded`, unless it is null, is called with the name of each included
// file. It returns a new registry to take in place of the file, or null to read the file as usual.
dregNode* dregOpen(dregNode* root, const char* fileName,
                   dregNode* (*openIncluded)(const char* fileName) = nullptr);
// Reads a file that may come from anybody into a new registry, a tree of named values. Such a file
// can't include others or read environment variables.
dregNode* dregOpenForeign(const char* fileName);
int dregClose(dregNode* root);  // returns 0, or -1 after reporting that the node isn't a root
dregNode* dregCopy(const dregNode* root);

dregNode* dregNodeCreate(const char* name);  // has no parent yet
void dregNodeDelete(dregNode* node);         // also deletes everything below the node

// Copies a node with everything below it. `root` is the root of the tree to which the copy will
// belong. If it is null, the copy is itself a root.
dregNode* idregNodeClone(const dregNode* node, dregNode* root);

// Copies all values of `source`, and of the nodes below it, to `target`. Values that exist there
// are replaced, and missing nodes are created.
void idregNodeMerge(dregNode* target, const dregNode* source);

// Returns the node at `path` below `node`. Names in the path are separated by '/', except within
// square brackets. When a node is missing, it is created if `create` is set; otherwise null is
// returned.
dregNode* dregNodeGetCreateChildFromName(dregNode* node, const char* path, bool create);

// Moves `node`, with everything below it, to the new parent `parent`. The children of `parent` stay
// sorted by name.
void dregNodeLinkChild(dregNode* parent, dregNode* node);

// Returns the value `name` of a node, or null when there is none. `stringOut`, unless it is null,
// receives the value's text, which is valid until the value changes.
dregValue* dregNodeGetValue(const dregNode* node, const char* name, const char** stringOut);
// Sets the text of an existing value and returns the value. Returns null when there is no value of
// this name.
dregValue* dregNodeSetValue(dregNode* node, const char* name, const char* string);
dregValue* dregNodeSetCreateValue(dregNode* node, const char* name, const char* string);
void dregNodeAppendValue(dregNode* node, dregValue* value);  // `value` must not be in a node yet
void dregValueDelete(dregValue* value);

// Writes all values below `node` to a file, or to standard output if the name is null. Returns 0,
// or -1 on failure.
int dregExport(const dregNode* node, const char* fileName);

// Writes all values below `node` to a file, or to standard output if the name is null, but leaves
// out those that have the same text in the tree `other`. Returns 0, or -1 on failure.
int dregExportChanges(const dregNode* node, const char* fileName, const dregNode* other);

// Appends to a file all values that callers have marked as new by setting the field `added`.
// Returns 0, or -1 on failure.
int dregAppendAddedValues(const dregNode* root, const char* fileName);
