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

int dvfStringArrayAdd(dvfStringArray* array, const char* string);  // 0 for null, else 1
void dvfStringArrayFree(dvfStringArray* array);                    // empties it
// Adds a string that isn't there yet. Nothing with `skip`.
void dvfAssemblyAddIdToList(dvfStringArray* array, const char* string, int32_t skip);
bool dvfAssemblyListHasId(const dvfStringArray* array, const char* string);  // true: NOT there yet

struct dvfComponentOverride {
  dvfComponentOverride* next;
  dappAppearance* appearance;
  uint32_t flags;          // bit 0: not for the components below
  const char* path;        // ids of the components, shared; null: the node itself
  dvfStringArray faceIds;  // empty: the whole component
};

struct dvfFaceOverride {
  dvfFaceOverride* next;
  dappAppearance* appearance;
  dvfStringArray faceIds;
};

// Both add a face to the override that has this appearance (and path), made when there is none.
// Null without an appearance. `path` and `faceId` may be null.
dvfComponentOverride* dvfAssemblyAddComponentAppearance(dvfAssembly* node,
                                                        dappAppearance* appearance, int32_t mode,
                                                        const char* path, const char* faceId);
dvfFaceOverride* dvfAssemblyAddFaceAppearance(dvfAssembly* node, dappAppearance* appearance,
                                              const char* faceId);

// Overrides of many components are found through an index. Whoever relinks or frees single ones, or
// changes their appearance, calls this afterwards.
void dvfComponentOverridesRelinked(dvfAssembly* node);

void dvfComponentOverridesFree(dvfComponentOverride* first);
void dvfFaceOverridesFree(dvfFaceOverride* first);
