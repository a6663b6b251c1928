// Appearances that a node gives to components below it or to single faces.
#pragma once

#include <cstdint>

struct dappAppearance;
struct dvfAssembly;

// A growing list of shared strings.
struct dvfStringArray {
  int32_t count;
  const char** strings;
};

// Returns 0 if `string` is null, else 1.
int dvfStringArrayAdd(dvfStringArray* array, const char* string);
void dvfStringArrayFree(dvfStringArray* array);  // leaves the array empty
// Adds a string that the array doesn't contain yet. Does nothing if `skip` isn't 0.
void dvfAssemblyAddIdToList(dvfStringArray* array, const char* string, int32_t skip);
// Returns true if the array does NOT contain the string.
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

// Both functions add a face to the node's override with this appearance (and this path), which is
// created if there is none. A null `path` stands for the node itself, a null `faceId` for all
// faces. They return null if `appearance` is null.
dvfComponentOverride* dvfAssemblyAddComponentAppearance(dvfAssembly* node,
                                                        dappAppearance* appearance, int32_t mode,
                                                        const char* path, const char* faceId);
dvfFaceOverride* dvfAssemblyAddFaceAppearance(dvfAssembly* node, dappAppearance* appearance,
                                              const char* faceId);

// Call this after you relinked or freed single overrides of a node or changed their appearance: it
// drops the index that finds them.
void dvfComponentOverridesRelinked(dvfAssembly* node);

void dvfComponentOverridesFree(dvfComponentOverride* first);
void dvfFaceOverridesFree(dvfFaceOverride* first);
