// Appearances that a node gives to components below it or to single faces.
#pragma once

#include <cstdint>

struct dappAppearance;
struct dvfAssembly;

// An array of strings that grows as needed. Equal strings are stored only once in memory
// (dpgStringShare), so the array doesn't own them.
struct dvfStringArray {
  int32_t count;
  const char** strings;
};

// Appends a string and returns 1. If `string` is null, does nothing and returns 0.
int dvfStringArrayAdd(dvfStringArray* array, const char* string);
void dvfStringArrayFree(dvfStringArray* array);  // leaves the array empty
// Adds a string unless the array contains it already. Pass 0 for `skip`: with any other value, the
// function does nothing.
void dvfAssemblyAddIdToList(dvfStringArray* array, const char* string, int32_t skip);
// Caution: returns true if the array does NOT contain the string, and false if it does.
bool dvfAssemblyListHasId(const dvfStringArray* array, const char* string);

struct dvfComponentOverride {
  dvfComponentOverride* next;
  dappAppearance* appearance;
  uint32_t flags;          // bit 0: doesn't apply to the components below
  const char* path;        // ids of the components, "5:7:12", shared; null: the node itself
  dvfStringArray faceIds;  // empty: the whole component
};

struct dvfFaceOverride {
  dvfFaceOverride* next;
  dappAppearance* appearance;
  dvfStringArray faceIds;
};

// These functions give an appearance to a face of the node or, with `path`, of the component at
// this path below the node. A null `path` stands for the node itself, a null `faceId` for all
// faces. If `mode` is 1, the appearance also applies to components further down, otherwise it
// doesn't. If two appearances fit, the one that was added first is shown. Returns the record that
// holds the appearance and its faces, or null if `appearance` is null.
dvfComponentOverride* dvfAssemblyAddComponentAppearance(dvfAssembly* node,
                                                        dappAppearance* appearance, int32_t mode,
                                                        const char* path, const char* faceId);
dvfFaceOverride* dvfAssemblyAddFaceAppearance(dvfAssembly* node, dappAppearance* appearance,
                                              const char* faceId);

// Overrides are appearances that a node gives to itself or to components below it. Call this after
// you removed, moved or changed single records in the node's list of overrides. It drops the index
// that finds them; the next search builds a new one.
void dvfComponentOverridesRelinked(dvfAssembly* node);

void dvfComponentOverridesFree(dvfComponentOverride* first);
void dvfFaceOverridesFree(dvfFaceOverride* first);
