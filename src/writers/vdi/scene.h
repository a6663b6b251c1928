// Inside the library: the data that the steps of writing a scene share.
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

// The contents of files that the job's settings name. They are inserted into the scene unchanged.
struct Inserts {
  std::string scene;     // inserted before the root
  std::string library;   // inserted into each library
  std::string assembly;  // inserted into each component
  std::string instance;  // inserted into each instance of a template
};

struct Settings {
  bool outputLibrary;     // parts are defined in libraries instead of where they occur
  bool outputTopLibrary;  // if not outputLibrary: the whole product is one definition
  bool collide;
  bool constrain;
  bool serverDetails;  // write the names of workspaces
  Inserts inserts;
};

// Escape a text so that it can stand between quotation marks. escapedName also replaces colons,
// which separate the parts of a path in names.
std::string escaped(std::string_view text);
std::string escapedName(std::string_view text);

// flatName returns a name without slashes, which would refer to another component. sharedName also
// leaves out the version of a model's file: "bolt.prt" for "bolt.prt.3". Scenes refer to libraries
// in other scenes by such names, since these scenes may be written again for a newer version. Names
// of different files stay different, even if the language's character set lacks their characters.
std::string flatName(const char* name);
std::string sharedName(const char* name);

// Makes names unique: the first "bolt" stays "bolt", the next ones become "bolt_1", "bolt_2" ...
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

  // Writes the whole scene into text(). Returns false after reporting an error.
  bool write();
  const std::string& text() const { return text_; }

 private:
  using Id = std::optional<std::string>;  // none in version 3
  enum Pass { ROOT, LIBRARIES };

  // ---- scene.cpp
  void putHeader();

  // ---- component.cpp
  struct Component;
  bool putNode(const dvfAssembly* node, Pass pass, const Id& prefix);
  bool isSkipped(const dvfAssembly* node, Pass pass) const;
  void findTemplate(Component* component) const;
  Id makeId(const Component& component, const Id& prefix);
  void putComponentHead(const Component& component);
  bool putBody(const Component& component, Pass pass);
  void putPlacement(const Component& component);
  void putVisual(const Component& component);
  void putUserData(const dvfAssembly* node);
  void putAttributes(const char* name, const dpgAttrList& attributes);
  void putLight(const dvfLight* light);
  void putKeyFrames(const Component& component, const dvfKeyFrames* frames);

  // Writes one or more lines and indents each of them.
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
  // Returns the path of another output file of the job, relative to the folder of the scene file.
  std::string pathTo(dvfOutputFolder folder, const char* name) const;

  dvfFile* const file_;
  const int version_;
  Settings settings_;
  std::string text_;
  size_t indent_ = 0;
  Names ids_;
  // The names by which the scene refers to libraries (groups of part definitions) and to the
  // definitions in them. Each name is unique.
  std::unordered_map<const dvfAssembly*, std::string> names_;
};

}  // namespace vdi
