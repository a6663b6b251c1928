// The models of the host's session, which are read from JSON files, and what all topics need of
// them. docs/models.md describes the files; keys.inc lists the functions that read them.
//
// Models and their faces never move in memory as long as the model is in session, since their
// addresses are the handles that the plug-in gets.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <typeindex>
#include <unordered_map>
#include <vector>

#include "host/interface/zem.h"
#include "host/standin/geometry/matrix.h"
#include "host/standin/json.h"

namespace host {

struct ExactFace;
struct Model;

// What the host knows about every item that has an id.
struct Item {
  std::string name, defaultName;
  bool isHidden = false;
  bool isShown = false;  // even if a layer hides it
  bool isInactive = false;
  int feature = 0;   // id of the feature that made it; 0 for none
  size_t index = 0;  // index in the list where the item's topic keeps its other data
};

using Triangle = std::array<int, 3>;

struct Face {
  // The triangles run counter-clockwise seen from outside.
  struct Mesh {
    std::vector<Point> points;
    std::vector<Point> normals;  // one for each point
    std::vector<Triangle> triangles;
  };

  Model* model;  // for functions that get nothing but the face
  int id;
  std::shared_ptr<const Mesh> mesh;            // null: mesh.h makes one from `exact`
  std::shared_ptr<ExactFace> exact = nullptr;  // null: the face has triangles only
  int body = 0;  // id of the face's quilt, 0 for the solid, negative for a datum plane
};

struct Component {
  // Name of a file beside the assembly; "wedge_l<wedge>.prt" for an instance of a family.
  std::string file;
  // Changes that the assembly makes to the model, which then belongs to this component alone. Null
  // when there are none.
  nlohmann::json changes;
  Model* model = nullptr;  // null while it isn't loaded
  Matrix placement = identity();
  bool isLoaded = true, isBulk = false, isPlaced = true, isFlexible = false, isSubstitute = false;
  bool isEmbedded = false, isThingMark = false;
};

struct Feature {
  int id;
  int type;
  int status = ZEM_FEAT_ACTIVE;
  int group = 0, pattern = 0;  // ids of the group's head and of the pattern's leader; 0 none
  std::vector<int> parents;    // ids
  bool isVisible = true;       // false: the host leaves it out, whether or not its item is hidden
  std::unique_ptr<Component> component;
};

struct Model {
  std::string name;       // as the file is spelt, without extension
  std::string extension;  // "prt"
  std::string directory;  // with a "/" at its end
  std::string file;       // full name, with a version if the file has one
  int version = 0;
  std::string fileName() const { return name + "." + extension; }  // without the version
  int type;      // ZEM_MDL_...; that of a foreign part is ZEM_MDL_PART
  int fileType;  // like `type`, but with a code of its own for each kind of foreign document
  // Number of components that show the model and of instances of its family, in session.
  int users = 0;
  // Null, or the generic model of the family that this instance belongs to.
  Model* generic = nullptr;
  std::string key;  // name in the session, spelt like the file: "plate.Prt"

  std::vector<Feature> features;  // among them the components of an assembly
  std::vector<Face> faces;
  std::unordered_map<int, std::unordered_map<int, Item>> items;  // by type (ZEM_ITEM_...) and id

  // findItem, findFeature and findFace return null when the model has no such item.
  const Item* findItem(int itemType, int id) const;
  const Feature* findFeature(int id) const;
  const Face* findFace(int id) const;

  // Returns the record of type T in which a topic keeps its own data about the model. The record is
  // default-constructed at first.
  template <class T>
  T& record() {
    std::shared_ptr<void>& record = records_[typeid(T)];
    if (!record) record = std::make_shared<T>();
    return *static_cast<T*>(record.get());
  }

 private:
  std::map<std::type_index, std::shared_ptr<void>> records_;
};

// Fills the first members of the model, up to `fileType`, from the name of its file.
void readName(const std::string& file, Model* model);

const char* extensionOf(int fileType);  // such as ".prt"; "" for a type without files

// Reads a model file, with `changes` merged into it (see JsonFile). Throws std::runtime_error with
// a message that names the file and the key.
std::unique_ptr<Model> readModel(const std::string& file, const nlohmann::json& changes = nullptr);

// Enters an object of a list as an item of the model, and returns its "id". Fails when another item
// of the type has the same id. The object may also have "name", "defaultname", "hidden", "shown",
// "inactive" and, unless it is a feature itself, "feature".
int addItem(JsonObject& json, int type, size_t index, Model* model);
// Enters an object as an item and as a feature. Components, datums, cables and welds are features,
// too.
Feature& addFeature(JsonObject& json, int type, Model* model);

}  // namespace host
