// Inside the library: the colours that assemblies give to components below them, for walks that leave
// the components behind.
#pragma once

#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "structure/dvf/assembly.h"
#include "structure/dvf/assembly_details.h"
#include "structure/dvf/overrides.h"

class dvfComponentColours {
 public:
  // The walk is at `node`, whose colours hold for what is below it. False when it gives none: only
  // others are closed.
  bool open(const dvfAssembly* node) {
    Paint paint = {path_.size() + 1, {}};
    for (const auto* o = dvfAssemblyDetailsGet(node).componentOverrides; o; o = o->next) {
      if (o->path && o->faceIds.count == 0) paint.components.emplace(o->path, o->appearance);
    }
    if (paint.components.empty()) return false;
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

  // Of the component at which the walk is, or null. The outermost assembly decides.
  dappAppearance* find() const {
    for (const Paint& paint : paints_) {
      const auto found = paint.components.find(path_.substr(paint.start));
      if (found != paint.components.end()) return found->second;
    }
    return nullptr;
  }

 private:
  struct Paint {
    size_t start;  // of its own place in the path
    std::unordered_map<std::string, dappAppearance*> components;
  };

  std::string path_;  // ":40:7"
  std::vector<Paint> paints_;
};
