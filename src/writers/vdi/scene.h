// Inside the library: what the steps of one scene share.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "structure/dvf/names/output_place.h"

struct dappAppearance;
struct dpgAttrList;
struct dvfAssembly;
struct dvfFile;
struct dvfKeyFrames;
struct dvfLight;

namespace vdi {

// Texts from files that the recipe names, which go into the scene as they are.
struct Inserts {
  std::string scene;     // before the root
  std::string library;   // in each library
  std::string assembly;  // in each component
  std::string instance;  // in each one that a library defines
};

struct Settings {
  bool outputLibrary;     // parts are defined in libraries, and not where they occur
  bool outputTopLibrary;  // without `outputLibrary`: the whole product is one definition
  bool collide;
  bool constrain;
  bool serverDetails;  // name workspaces
  Inserts inserts;
};

// Texts between quotation marks. In names, a colon would begin another part of the path.
std::string escaped(std::string_view text);
std::string escapedName(std::string_view text);

// Names of which each is given once: "bolt", then "bolt_1", "bolt_2" ...
class Names {
 public:
  std::string take(const std::string& wanted);

 private:
  std::unordered_set<std::string> taken_;
  std::unordered_map<std::string, int> lastNumbers_;
};

class Scene {
 public:
  Scene(dvfFile* file, int version, const Settings& settings);

  // False after reporting what failed.
  bool write();
  const std::string& text() const { return text_; }

 private:
  using Id = std::optional<std::string>;  // none in version 3
  enum Pass { ROOT, LIBRARIES };

  // scene.cpp
  void putHeader();

  // component.cpp
  struct Component;
  bool putNode(const dvfAssembly* node, Pass pass, const Id& prefix);
  bool isSkipped(const dvfAssembly* node, Pass pass) const;
  void findTemplate(Component* component) const;
  Id makeId(const Component& component, const Id& prefix);
  void putComponentHead(const Component& component);
  bool putBody(const Component& component, Pass pass);
  void findLooks(const dvfAssembly* assembly);
  void putPlacement(const Component& component);
  void putVisual(const Component& component);
  void putUserData(const dvfAssembly* node);
  void putAttributes(const char* name, const dpgAttrList& attributes);
  void putLight(const dvfLight* light);
  void putKeyFrames(const Component& component, const dvfKeyFrames* frames);

  // A line of its own, or several: each is indented.
  void put(std::string_view lines);
  void open(const std::string& head) {
    put(head + "{");
    indent_ += 2;
  }
  void close() {
    indent_ -= 2;
    put("}");
  }

  std::string nameOf(const dvfAssembly* node) const;
  std::string pathTo(dvfOutputFolder folder, const char* name) const;  // of another file of the job

  dvfFile* const file_;
  const int version_;
  Settings settings_;
  std::string text_;
  size_t indent_ = 0;
  Names ids_;
  std::unordered_map<const dvfAssembly*, const dappAppearance*> looks_;  // of components
  std::unordered_map<const dvfAssembly*, std::string> names_;  // of libraries and what they define
};

}  // namespace vdi
