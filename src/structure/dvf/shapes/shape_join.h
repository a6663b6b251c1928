// Inside the library: shapes of components become part of another one.
//
// A layer is hidden or shown as a whole, by its name. Where one shape hides a layer and another one
// shows its own of that name, the hidden one is renamed to "NAME_2".
#pragma once

#include <unordered_map>
#include <vector>

#include "structure/dvf/assembly/assembly.h"

struct dvfComponentLook;
struct dvfFile;
struct dvfShape;

// Such components have no part in it.
inline bool dvfComponentIsHidden(const dvfAssembly* component) {
  return component->displayFlags || component->relation == DVF_RELATION_SUBSTITUTE;
}

class dvfShapeJoin {
 public:
  // `nodes`: all that bring a shape, also the one that takes the others in.
  dvfShapeJoin(const dvfFile* file, const std::vector<dvfAssembly*>& nodes);

  // Adds a copy of what `source` shows. `merge` as for dvfShapeCopy.
  void add(dvfShape* target, dvfAssembly* source, const double placement[16],
           const dvfComponentLook& look, bool merge) const;

  // In `shape`, which comes from the node `owner`. Only needed for what isn't added.
  void renameLayers(const dvfAssembly* owner, dvfShape* shape) const;

  const std::vector<const char*>& hiddenLayers() const { return hidden_; }  // of the whole

 private:
  const std::vector<const char*>& hiddenIn(const dvfAssembly* node) const;

  const dvfFile* file_;
  std::vector<const char*> hidden_;
  std::unordered_map<const char*, const char*> renamed_;  // hidden ones; shared strings
};
