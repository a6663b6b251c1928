// Inside the library: the colours that assemblies give to what is below them, for walks that leave
// the components behind.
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
  dappAppearance* whole = nullptr;    // takes the place of the component's own colours
  dappAppearance* missing = nullptr;  // for what has no colour at all
  std::vector<std::pair<const char*, dappAppearance*>> faces;  // by their ids; the last one counts
};

class dvfComponentColours {
 public:
  // The walk is at `node`, whose colours hold for what is below it. False when it gives none: only
  // others are closed.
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

  // Down to a child, and back up with what this returned.
  size_t enter(const dvfAssembly* child) {
    const size_t length = path_.size();
    path_ += ":" + std::string(child->id ? child->id : "");
    return length;
  }
  void leave(size_t length) { path_.resize(length); }

  // Of the component at which the walk is. What an assembly says of a component holds for all below
  // it, unless the assembly says more about that; an outer assembly has the last word.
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
    size_t start;  // of its own place in the path
    dappAppearance* missing;
    std::unordered_map<std::string, dvfComponentLook> components;
  };

  std::string path_;  // ":40:7"
  std::vector<Paint> paints_;
};
