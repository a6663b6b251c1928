// Inside the library: merges the shapes of components into another one.
//
// A layer is hidden or shown as a whole, by its name. If one shape hides a layer and another shape
// shows a layer of the same name, the hidden one is renamed to "NAME_2".
#pragma once

#include <unordered_map>
#include <vector>

#include "structure/dvf/assembly/assembly.h"

struct dvfComponentLook;
struct dvfFile;
struct dvfShape;

// Returns whether a component is hidden. Hidden components are left out of merged shapes.
inline bool dvfComponentIsHidden(const dvfAssembly* component) {
  return component->displayFlags || component->relation == DVF_RELATION_SUBSTITUTE;
}

class dvfShapeJoin {
 public:
  // `nodes` are all nodes whose shapes are merged, including the node that receives the others.
  dvfShapeJoin(const dvfFile* file, const std::vector<dvfAssembly*>& nodes);

  // Adds a copy of everything that `source` shows. `merge` has the same meaning as in dvfShapeCopy.
  void add(dvfShape* target, dvfAssembly* source, const double placement[16],
           const dvfComponentLook& look, bool merge) const;

  // Renames layers in `shape`, which comes from the node `owner`. Only needed for a shape that
  // isn't copied by add().
  void renameLayers(const dvfAssembly* owner, dvfShape* shape) const;

  // Returns the layers that are hidden in the merged shape.
  const std::vector<const char*>& hiddenLayers() const { return hidden_; }

 private:
  const std::vector<const char*>& hiddenIn(const dvfAssembly* node) const;

  const dvfFile* file_;
  std::vector<const char*> hidden_;
  // Old and new names of hidden layers; shared strings.
  std::unordered_map<const char*, const char*> renamed_;
};
