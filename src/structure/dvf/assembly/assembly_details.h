// What few nodes of the product structure have, kept out of dvfAssembly so that a component that
// occurs a hundred thousand times stays cheap.
//
//   const char* note = dvfAssemblyDetailsGet(node).note;          // reading never allocates
//   dvfAssemblyDetailsMake(node)->transparency = 0.5f;            // writing does
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

struct dappAppearance;
struct dglFace;
struct dpgHash;
template <class T>
struct dvfLookup;
struct dvfAltRep;
struct dvfAssembly;
struct dvfComponentOverride;
struct dvfFaceOverride;
struct dvfKeyFrames;
struct dvfLayerGroup;
struct dvfLight;
struct dvfOverrideIndex;
struct dvfStateItem;
struct dvfViewable;

constexpr double DVF_LIMIT_UNSET = 3.4028234663852886e38;

// Everything but `defaultAppearance` is owned.
struct dvfAssemblyDetails {
  dvfLayerGroup* layerGroups;
  dvfComponentOverride* componentOverrides;  // overrides.h
  dvfOverrideIndex* overrideIndex;           // of the componentOverrides, or null
  dvfFaceOverride* faceOverrides;
  dappAppearance* defaultAppearance;
  dvfAltRep* altReps;        // alt_rep.h
  dvfKeyFrames* keyFrames;   // key_frames.h
  dvfLight* light;           // likewise
  dvfViewable* viewables;    // viewable.h, in the order of addition
  dvfStateItem* stateItems;  // states/state_item.h, likewise
  char* note;
  void* hostModelKey;  // released through dvfRelease, likewise the next one
  void* hostHandle;
  dpgHash* componentHash;
  dpgHash* secondHash;
  dvfLookup<dvfAssembly>* childrenByName;  // of many children, or null
  void* extra;
  double tolerance = DVF_LIMIT_UNSET;  // of the tessellation, in metres
  double maxEdgeLength = DVF_LIMIT_UNSET;
  double maxEdgeAngle = DVF_LIMIT_UNSET;
  double maxChordHeight = DVF_LIMIT_UNSET;
  int64_t externalId = -1;
  // Of the moment when its shape was complete; only of one that waited for a merge.
  std::optional<std::vector<const char*>> hiddenLayers;
  // Of a shape that was read, by "!ksId": dvfAssemblyIndexFaces (readers/load/clean.h).
  std::unordered_map<std::string, dglFace*> faceIds;
  float transparency;
  bool hasTransparency;
};

const dvfAssemblyDetails& dvfAssemblyDetailsGet(const dvfAssembly* node);
dvfAssemblyDetails* dvfAssemblyDetailsMake(dvfAssembly* node);

// The first child of the node or, if it has none itself, of its definition.
dvfAssembly* dvfAssemblyFirstComponent(const dvfAssembly* node);
