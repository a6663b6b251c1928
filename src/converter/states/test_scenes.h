// For tests: computes where each part of a product is in a state, and how it looks. There are two
// ways, whose results must be equal. FromRecords uses the converted structure in memory. Files
// reads the model files themselves, as simply as possible.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <nlohmann/json.hpp>
#include <ostream>
#include <set>
#include <sstream>
#include <string>
#include <vector>

#include "structure/dapp/appearance.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/states/appearance_state.h"
#include "structure/dvf/states/state.h"
#include "structure/dvf/states/state_node.h"

using nlohmann::json;

// How a component looks in a state. `section` is "in" if a cross section cuts the component, "out"
// if it leaves it whole, and empty if it says nothing about it.
struct Look {
  bool isVisible = true;
  std::string colour, mode, section;
  bool operator==(const Look&) const = default;
};

// A part somewhere in the product: how it looks, and where its corners are, in micrometres.
struct Seen : Look {
  std::array<std::array<long, 3>, 4> corners;
  bool operator==(const Seen&) const = default;
};
inline std::ostream& operator<<(std::ostream& out, const Seen& seen) {
  out << (seen.isVisible ? "shown" : "hidden");
  for (const std::string* word : {&seen.colour, &seen.mode, &seen.section}) out << " " << *word;
  for (const auto& c : seen.corners) out << " (" << c[0] << " " << c[1] << " " << c[2] << ")";
  return out;
}
using Scene = std::map<std::string, Seen>;  // by path: "40/7"

// Every part has these corners, in its own units. They are chosen so that a mirrored or rotated
// part can be told from others.
constexpr double kCorners[4][3] = {{0, 0, 0}, {10, 0, 0}, {0, 20, 0}, {0, 0, 30}};

inline std::string textOf(const std::vector<int>& path) {
  std::string text;
  for (const int id : path) text += (text.empty() ? "" : "/") + std::to_string(id);
  return text;
}

// ---- As the structure file has it

class FromRecords {
 public:
  FromRecords(const dvfAssembly* top, const dvfState* state, bool isVisible = true) {
    Look look;
    look.isVisible = isVisible;
    visit(top, state ? state->nodes.first : nullptr, {}, {}, look);
  }
  Scene scene;

 private:
  using Matrices = std::vector<std::array<double, 16>>;  // from the part up to the top

  static std::array<double, 16> matrixOf(const dvfAssembly* node, const dvfStateNode* entry) {
    std::array<double, 16> m;
    std::copy_n(node->transform, 16, m.begin());
    if (!entry) return m;
    const dvfStatePlacement& placement = dvfStateNodePlacementGet(entry);
    if (entry->flags & DVF_STATE_NODE_ORIENTATION) {
      const double* q = placement.orientation;
      for (int row = 0; row < 3; row++) {
        const int i = row, j = (row + 1) % 3, k = (row + 2) % 3;
        const double scale = entry->flags & DVF_STATE_NODE_SCALE ? placement.scale[row] : 1;
        m[4 * row + i] = scale * (1 - 2 * (q[j] * q[j] + q[k] * q[k]));
        m[4 * row + j] = scale * 2 * (q[i] * q[j] + q[k] * q[3]);
        m[4 * row + k] = scale * 2 * (q[i] * q[k] - q[j] * q[3]);
      }
    }
    if (entry->flags & DVF_STATE_NODE_POSITION) {
      std::copy_n(placement.position, 3, m.begin() + 12);
    }
    return m;
  }

  // Returns how a component looks in a state. `entry` is the state's entry for the component, and
  // `look` is how it looks if the entry says nothing. Sets `children` to how the components below
  // it look if they have no entries.
  static Look lookOf(const dvfStateNode* entry, Look look, Look* children) {
    constexpr const char* kModes[] = {"",          "shaded",        "transparent",
                                      "wireframe", "wireframe_hlr", "wireframe_hlg"};
    const uint32_t flags = entry->flags;
    if (flags & DVF_STATE_NODE_SELF_SET) look.isVisible = flags & DVF_STATE_NODE_SELF_VISIBLE;
    if (flags & DVF_STATE_NODE_CHILDREN_SET) {
      children->isVisible = flags & DVF_STATE_NODE_CHILDREN_VISIBLE;
    }
    if (flags & DVF_STATE_NODE_SELF_MODE) {
      look.mode = kModes[(flags & DVF_STATE_NODE_SELF_MODE) >> DVF_STATE_NODE_SELF_MODE_SHIFT];
    }
    if (flags & DVF_STATE_NODE_CHILD_MODE) {
      children->mode =
          kModes[(flags & DVF_STATE_NODE_CHILD_MODE) >> DVF_STATE_NODE_CHILD_MODE_SHIFT];
    }
    if (flags & DVF_STATE_NODE_SECTION_SET) {
      look.section = flags & DVF_STATE_NODE_SECTION_SELF ? "in" : "out";
      children->section = flags & DVF_STATE_NODE_SECTION_CHILDREN ? "in" : "out";
    }
    for (const auto* own = dvfStateNodeDetailsGet(entry).appearances; own; own = own->next) {
      const float* c = own->appearance->material->diffuse;
      look.colour = children->colour = c[0] > 0.5f ? "red" : c[1] > 0.5f ? "green" : "blue";
    }
    return look;
  }

  void visit(const dvfAssembly* node, const dvfStateNode* entry, std::vector<int> path,
             Matrices matrices, Look look) {
    Look children = look;
    if (entry) look = lookOf(entry, look, &children);
    matrices.insert(matrices.begin(), matrixOf(node, path.empty() ? nullptr : entry));
    const dvfAssembly* content = node->instanceOf ? node->instanceOf : node;
    if (!content->firstChild) {
      Seen& seen = scene[textOf(path)];
      static_cast<Look&>(seen) = look;
      for (int i = 0; i < 4; i++) seen.corners[i] = place(kCorners[i], unitOf(content), matrices);
    }
    for (const dvfAssembly* child = content->firstChild; child; child = child->nextSibling) {
      std::vector<int> below = path;
      below.push_back(child->id ? atoi(child->id) : 0);
      dvfStateNode* next =
          entry ? dvfStateFindChildById(const_cast<dvfStateNode*>(entry), below.back(), false)
                : nullptr;
      visit(child, next, below, matrices, children);
    }
  }

  static double unitOf(const dvfAssembly* part) {
    return part->lengthUnit == 7 ? 0.001 : 0.0254;  // codes of mm and inch
  }

  static std::array<long, 3> place(const double corner[3], double unit, const Matrices& matrices) {
    double p[3] = {corner[0] * unit, corner[1] * unit, corner[2] * unit};
    for (const auto& m : matrices) {
      double r[3];
      for (int i = 0; i < 3; i++)
        r[i] = p[0] * m[i] + p[1] * m[4 + i] + p[2] * m[8 + i] + m[12 + i];
      std::copy_n(r, 3, p);
    }
    return {lround(p[0] * 1e6), lround(p[1] * 1e6), lround(p[2] * 1e6)};
  }
};

// ---- As the model files have it

// A state can say something about single components, such as their colour. `rules` contains that,
// and its keys are the paths of the components, such as "41/8". Returns the entry for a component
// or, if there is none, for the nearest assembly above it that has one. Returns null if none has.
inline const json* ruleFor(const json& rules, const std::vector<int>& path) {
  for (std::vector<int> above = path; !above.empty(); above.pop_back()) {
    const auto found = rules.find(textOf(above));
    if (found != rules.end()) return &*found;
  }
  return nullptr;
}

struct Files {
  std::map<std::string, json> models;

  // Returns how the product looks in several states of the top assembly at once: the first state of
  // each of the `kinds`, such as {"explodes", "looks"}.
  Scene scene(const std::set<std::string>& kinds) const {
    const json& top = models.at("top.asm");
    const auto state = [&](const char* kind) {
      return kinds.contains(kind) ? &top[kind][0] : nullptr;
    };
    Scene scene;
    const auto use = [&](const std::vector<int>& path, const auto& toTop) {
      Seen& seen = scene[textOf(path)];
      if (const json* rep = state("representations")) seen.isVisible &= isIn(*rep, "top.asm", path);
      if (const json* layers = state("layerstates"))
        seen.isVisible &= isOnShownLayers(*layers, path);
      if (const json* style = state("styles")) apply((*style)["rules"], path, &seen);
      if (const json* look = state("looks")) {
        json colours = json::object();
        for (const json& entry : (*look)["overrides"]) {
          colours[entry["on"].get<std::string>()] = entry["colour"];
        }
        if (const json* rgb = ruleFor(colours, path)) {
          seen.colour = (*rgb)[0] == 1 ? "red" : (*rgb)[1] == 1 ? "green" : "blue";
        }
      }
      if (const json* section = state("sections")) {
        json lists = json::object();
        for (const json& on : section->value("only", json::array())) lists[on] = "in";
        for (const json& on : section->value("without", json::array())) lists[on] = "out";
        if (const json* word = ruleFor(lists, path)) seen.section = *word;
      }
      for (int i = 0; i < 4; i++) seen.corners[i] = toTop(kCorners[i]);
    };
    const json* explode = state("explodes");
    visit("top.asm", {}, {}, use, explode ? *explode : json());
    return scene;
  }

 private:
  std::string modelAt(std::string name, const std::vector<int>& path) const {
    for (const int id : path) {
      for (const json& component : models.at(name)["components"]) {
        if (component["id"] == id) name = component["model"];
      }
    }
    return name;
  }

  // Returns whether a representation shows a component. The representation belongs to the model
  // `name`, and `path` leads from there to the component.
  bool isIn(const json& representation, const std::string& name,
            const std::vector<int>& path) const {
    for (size_t count = path.size(); count > 0; count--) {
      const std::vector<int> above(path.begin(), path.begin() + count);
      const auto rule = representation["rules"].find(textOf(above));
      if (rule == representation["rules"].end()) continue;
      if (rule->is_string()) return *rule == "include";
      const std::string part = modelAt(name, above);  // its only representation
      return isIn(models.at(part)["representations"][0], part, {path.begin() + count, path.end()});
    }
    return representation.value("others", "include") == "include";
  }

  // Returns whether a layer state shows a component. If it says nothing about the component itself,
  // the nearest assembly above it decides. Items that the state names one by one take precedence
  // over layers, and count for all components with the same model.
  bool isOnShownLayers(const json& state, std::vector<int> path) const {
    for (; !path.empty(); path.pop_back()) {
      const auto isNamed = [&](const char* list) {
        for (const std::string item : state[list]) {
          std::vector<int> ids;
          std::istringstream text(item);
          for (std::string id; std::getline(text, id, '/');) ids.push_back(std::stoi(id));
          if (ids.back() != path.back()) continue;
          ids.pop_back();
          if (modelAt("top.asm", ids) == modelAt("top.asm", {path.begin(), path.end() - 1})) {
            return true;
          }
        }
        return false;
      };
      if (isNamed("shown")) return true;
      if (isNamed("hidden")) return false;
      for (const json& layer : models.at("top.asm")["layers"]) {
        const json& items = layer["items"];
        if (state["layers"][layer["name"].get<std::string>()] == "hidden" &&
            std::count(items.begin(), items.end(), textOf(path)) > 0) {
          return false;
        }
      }
    }
    return true;
  }

  static void apply(const json& style, const std::vector<int>& path, Seen* seen) {
    json visibility = json::object(), modes = json::object();
    for (const auto& [on, word] : style.items()) {
      (word == "show" || word == "hide" ? visibility : modes)[on] = word;
    }
    if (const json* word = ruleFor(visibility, path)) seen->isVisible &= *word == "show";
    if (const json* word = ruleFor(modes, path)) seen->mode = *word;
  }

  struct Step {
    json at, axes;
    double unit;  // of the assembly around it
  };

  static double unitOf(const json& model) {
    return model.value("units", "mm") == "mm" ? 0.001 : 0.0254;
  }

  template <class Use>
  void visit(const std::string& name, const std::vector<int>& path, const std::vector<Step>& steps,
             const Use& use, const json& explode) const {
    const json& model = models.at(name);
    if (!model.contains("components")) {
      use(path, [&](const double corner[3]) {
        std::array<double, 3> p;
        for (int i = 0; i < 3; i++) p[i] = corner[i] * unitOf(model);
        for (auto step = steps.rbegin(); step != steps.rend(); ++step) {
          std::array<double, 3> r;
          for (int i = 0; i < 3; i++) {
            r[i] = step->at[i].get<double>() * step->unit;
            for (int axis = 0; axis < 3; axis++)
              r[i] += p[axis] * step->axes[axis][i].get<double>();
          }
          p = r;
        }
        return std::array<long, 3>{lround(p[0] * 1e6), lround(p[1] * 1e6), lround(p[2] * 1e6)};
      });
      return;
    }
    for (const json& component : model["components"]) {
      std::vector<int> below = path;
      below.push_back(component["id"]);
      Step step = {component["at"], component["axes"], unitOf(model)};
      const json moves = explode.is_null() ? json::object() : explode["moves"];
      if (moves.contains(textOf(below))) {
        const json& move = moves[textOf(below)];
        if (move.is_array()) {
          for (int i = 0; i < 3; i++) step.at[i] = step.at[i].get<double>() + move[i].get<double>();
        } else {
          step.at = move["at"];
          step.axes = move["axes"];
        }
      }
      std::vector<Step> all = steps;
      all.push_back(step);
      visit(component["model"], below, all, use, explode);
    }
  }
};
