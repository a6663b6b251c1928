// Registry trees: named nodes with named text values, read from text files.
//
//   ; a comment
//   #include=${KSTEL_HOME}/recipe/more.ksr
//   adapter/chordHeight=1
//   adapter/srcPath/0=C:\\models
//
// Everything before the last '/' of the key is a node path, the rest the value's name. Later lines
// win. In a value, "${NAME}" is an environment variable and a backslash makes the next character
// literal. Blanks are never trimmed. Names compare without regard to case.
#pragma once

#include <cstdint>

struct dregValue;

// Children are sorted by name, values stand in the order of their making.
struct dregNode {
  dregNode* next;  // sibling
  dregNode* firstChild;
  dregNode* parent;
  dregNode* root;  // itself for a root
  dregValue* firstValue;
  dregValue* lastValue;
  dregValue** index;   // the values by hashed name; null while they are few
  uint32_t indexSize;  // a power of two
  uint32_t valueCount;
  char name[];  // "" for a root
};

struct dregValue {
  dregNode* node;
  dregValue* next;
  dregValue* nextSameHash;
  char* string;  // may be null
  uint32_t hash;
  uint8_t added;  // set by callers on what they added: see dregAppendAddedValues
  char name[];
};

void dregInit();  // registers the module once

// Reads a file into `root`, or into a new registry when that is null. Without a file: a new empty
// registry. Null, with `root` as it was, when the file can't be opened.
dregNode* dregOpen(dregNode* root, const char* fileName);
// A new registry of a file that came from outside: it includes no others and sees no environment
// variables.
dregNode* dregOpenForeign(const char* fileName);
int dregClose(dregNode* root);  // -1 for a node that is no root (reported), else 0
dregNode* dregCopy(const dregNode* root);

dregNode* dregNodeCreate(const char* name);  // without a parent
void dregNodeDelete(dregNode* node);         // with all below it

// A copy with all below it; `root` null makes it a root of its own.
dregNode* idregNodeClone(const dregNode* node, dregNode* root);

// Sets all values of `source` and below on `target`, with the nodes that are missing there.
void idregNodeMerge(dregNode* target, const dregNode* source);

// `path` is names separated by '/', but not within square brackets. Null when a node is missing and
// `create` is false.
dregNode* dregNodeGetCreateChildFromName(dregNode* node, const char* path, bool create);

// Moves `node` with all below it to its sorted place among the children of `parent`.
void dregNodeLinkChild(dregNode* parent, dregNode* node);

// `stringOut` gets the value's own text, which lives until the value changes.
dregValue* dregNodeGetValue(const dregNode* node, const char* name, const char** stringOut);
dregValue* dregNodeSetValue(dregNode* node, const char* name, const char* string);  // never creates
dregValue* dregNodeSetCreateValue(dregNode* node, const char* name, const char* string);
void dregNodeAppendValue(dregNode* node, dregValue* value);  // `value` is in no node yet
void dregValueDelete(dregValue* value);

// Writes the tree below `node` to a file, or to standard output when the name is null. 0 or -1.
int dregExport(const dregNode* node, const char* fileName);

// The same without the values that stand with an equal text below `other`.
int dregExportChanges(const dregNode* node, const char* fileName, const dregNode* other);

// Appends the values whose `added` mark is set. 0 or -1.
int dregAppendAddedValues(const dregNode* root, const char* fileName);
