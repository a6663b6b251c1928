// Data that only few nodes of the product structure have. It is kept out of dvfAssembly, so a
// component that occurs a hundred thousand times needs little memory.
//
//   const char* note = dvfAssemblyDetailsGet(node).note;          // reading never allocates
//   dvfAssemblyDetailsMake(node)->transparency = 0.5f;            // writing does
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "geometry/dgl/settings.h"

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

// Additional data of one node. It owns everything that its pointers refer to, except
// `defaultAppearance`.
struct dvfAssemblyDetails {
  dvfLayerGroup* layerGroups;
  dvfComponentOverride* componentOverrides;  // overrides.h
  dvfOverrideIndex* overrideIndex;           // index of `componentOverrides`, or null
  dvfFaceOverride* faceOverrides;
  dappAppearance* defaultAppearance;
  dvfAltRep* altReps;        // alt_rep.h
  dvfKeyFrames* keyFrames;   // key_frames.h
  dvfLight* light;           // key_frames.h
  dvfViewable* viewables;    // viewable.h, in the order of addition
  dvfStateItem* stateItems;  // states/state_item.h, in the order of addition
  char* note;
  void* hostModelKey;  // released through dvfRelease, like `hostHandle`
  void* hostHandle;
  dpgHash* componentHash;
  dpgHash* secondHash;
  dvfLookup<dvfAssembly>* childrenByName;  // index of the children if there are many, else null
  void* extra;
  double tolerance = DVF_LIMIT_UNSET;  // of the tessellation, in metres; also the next three
  double maxEdgeLength = DVF_LIMIT_UNSET;
  double maxEdgeAngle = DVF_LIMIT_UNSET;
  double maxChordHeight = DVF_LIMIT_UNSET;
  int64_t externalId = -1;
  // Names of the layers that were hidden when the shape was complete. Only set for a shape that is
  // kept in memory until it is merged into another one, or until components have their new ids.
  std::optional<std::vector<const char*>> hiddenLayers;
  // The limits with which the shape was prepared for its writers. Only set while it waits for the
  // new ids of components.
  std::optional<dglSettings> readyLimits;
  // Finds faces by their attribute "!ksId". Only filled for a shape that was read from a file, by
  // dvfAssemblyIndexFaces (readers/load/clean.h).
  std::unordered_map<std::string, dglFace*> faceIds;
  float transparency;
  bool hasTransparency;
};

const dvfAssemblyDetails& dvfAssemblyDetailsGet(const dvfAssembly* node);
dvfAssemblyDetails* dvfAssemblyDetailsMake(dvfAssembly* node);

// Returns the first component of an assembly: the node's first child or, if the node has no
// children, the first child of its definition.
dvfAssembly* dvfAssemblyFirstComponent(const dvfAssembly* node);
