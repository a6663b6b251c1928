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
  // Prepares the merging of the shapes of `nodes`, which include the node whose shape receives the
  // others. If one shape hides a layer and another shows a layer of the same name, the hidden one
  // gets a new name. This function chooses these names.
  dvfShapeJoin(const dvfFile* file, const std::vector<dvfAssembly*>& nodes);

  // Adds a copy of the shape of `source` to `target`, and renames its hidden layers where needed.
  // `placement` places the copy and `look` has the colours that assemblies give to it. With
  // `merge`, the content of each body goes into a body of `target` that has the same kind, id and
  // attributes. Otherwise the copied bodies are added as new ones.
  void add(dvfShape* target, dvfAssembly* source, const double placement[16],
           const dvfComponentLook& look, bool merge) const;

  // If the shape of `owner` hides a layer that another of the merged shapes shows, gives the hidden
  // layer its new name in `shape`. add() does this itself, so call it only for the shape that
  // receives the others.
  void renameLayers(const dvfAssembly* owner, dvfShape* shape) const;

  // Removes the references of annotations to items of the components that were merged. Several
  // faces of the merged shape can have the same id, so the ids alone don't name them.
  static void forgetComponents(const dvfShape* merged);

  // Returns the names of the layers that are hidden in the merged shape.
  const std::vector<const char*>& hiddenLayers() const { return hidden_; }

 private:
  const std::vector<const char*>& hiddenIn(const dvfAssembly* node) const;

  const dvfFile* file_;
  std::vector<const char*> hidden_;
  // A layer that one of the merged shapes hides and another one shows gets a new name in the first.
  // The key is its old name. Both names are shared strings (dpgStringShare).
  std::unordered_map<const char*, const char*> renamed_;
};
