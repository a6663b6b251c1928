// Inside the library: the colours that assemblies give to the components below them. Code that
// merges components into one shape uses them, since the components themselves then disappear.
#pragma once

#include <algorithm>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/assembly/overrides.h"

struct dvfComponentLook {
  dappAppearance* whole = nullptr;    // replaces the component's own colours
  dappAppearance* missing = nullptr;  // for faces that have no colour at all
  // Colours of single faces: the face's id and its colour. If a face is listed several times, its
  // last colour counts.
  std::vector<std::pair<const char*, dappAppearance*>> faces;
};

class dvfComponentColours {
 public:
  // Call it when a walk through the product reaches the assembly `node`, before it visits the
  // components. Returns true if the assembly gives colours to its components; call close() after
  // the last of them. Returns false if it gives none; don't call close() then.
  bool open(const dvfAssembly* node) {
    const dvfAssemblyDetails& details = dvfAssemblyDetailsGet(node);
    Paint paint = {path_.size() + 1, details.defaultAppearance, {}};
    for (const auto* o = details.componentOverrides; o; o = o->next) {
      if (!o->path) continue;
      dvfComponentLook& look = paint.components[o->path];
      if (o->faceIds.count == 0 && !look.whole) look.whole = o->appearance;
      for (int32_t i = 0; i < o->faceIds.count; i++) {
        look.faces.emplace_back(o->faceIds.strings[i], o->appearance);
      }
    }
    if (paint.components.empty() && !paint.missing) return false;
    paints_.push_back(std::move(paint));
    return true;
  }
  void close() { paints_.pop_back(); }

  // For a walk through the product: call enter() when it goes from an assembly down to the
  // component `child`, and leave() when it goes back up. Pass the result of enter() to leave().
  size_t enter(const dvfAssembly* child) {
    const size_t length = path_.size();
    path_ += ":" + std::string(child->id ? child->id : "");
    return length;
  }
  void leave(size_t length) { path_.resize(length); }

  // Returns the colours that assemblies give to the component that was entered last. They apply to
  // everything below a component, unless the same assembly gives other colours to a component
  // further down. If two assemblies give colours to the same component, those of the outer one
  // count.
  dvfComponentLook find() const {
    dvfComponentLook look;
    for (auto paint = paints_.rbegin(); paint != paints_.rend(); ++paint) {
      if (!look.missing) look.missing = paint->missing;
      for (size_t end = paint->start; end <= path_.size() && !paint->components.empty(); end++) {
        end = std::min(path_.find(':', end), path_.size());
        const auto found = paint->components.find(path_.substr(paint->start, end - paint->start));
        if (found == paint->components.end()) continue;
        const dvfComponentLook& given = found->second;
        if (given.whole) {
          look.whole = given.whole;
          look.faces.clear();
        }
        if (end < path_.size()) continue;
        look.faces.insert(look.faces.end(), given.faces.begin(), given.faces.end());
      }
    }
    return look;
  }

 private:
  struct Paint {
    size_t start;  // offset in `path_` of the components below this assembly
    dappAppearance* missing;
    std::unordered_map<std::string, dvfComponentLook> components;
  };

  std::string path_;  // ids of the components on the way down: ":40:7"
  std::vector<Paint> paints_;
};
