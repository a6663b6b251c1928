// The models in memory, which are read from JSON files. This header has the data that all topics
// (notes, layers, welds and others) need. docs/models.md describes the files; keys.inc lists the
// functions that read them.
//
// Models and their faces never move in memory until the model is erased, since their addresses are
// the handles that the plug-in gets.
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

// What is known about every item that has an id, whatever its type is.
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
  // The triangles of a face. They run counter-clockwise seen from outside.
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
  // Name of the component's file, which lies beside that of the assembly. A variant from a family
  // table has a name like "wedge_l<wedge>.prt".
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
  // How many others in memory need this model: the components that show it and, if it has a family
  // table (a list of variants of the model), its variants.
  int users = 0;
  // If this model is a variant from a family table: the generic model, which has the table.
  // Otherwise null.
  Model* generic = nullptr;
  nlohmann::json differences;  // of such a variant: what replaces keys of the generic model
  std::string key;             // name in the session, spelt like the file: "plate.Prt"

  std::vector<Feature> features;  // among them the components of an assembly
  std::vector<Face> faces;
  std::unordered_map<int, std::unordered_map<int, Item>> items;  // by type (ZEM_ITEM_...) and id

  // These functions return the item, feature or face with this id, or null when the model has none.
  const Item* findItem(int itemType, int id) const;
  const Feature* findFeature(int id) const;
  const Face* findFace(int id) const;

  // Returns the record of the type T that belongs to this model. Each module that handles one kind
  // of items, such as dimensions, keeps its data in a record type of its own. The record is
  // default-constructed at the first call.
  template <class T>
  T& record() {
    std::shared_ptr<void>& record = records_[typeid(T)];
    if (!record) record = std::make_shared<T>();
    return *static_cast<T*>(record.get());
  }

 private:
  std::map<std::type_index, std::shared_ptr<void>> records_;
};

// Sets the members of the model that follow from the path of its file: name, extension, directory,
// file, version, type and fileType.
void readName(const std::string& file, Model* model);

const char* extensionOf(int fileType);  // such as ".prt"; "" for a type without files

// Reads a model file and merges `changes` into its content: members of objects are replaced one by
// one, other values as a whole, and null removes a key. Throws std::runtime_error with a message
// that names the file and the key.
std::unique_ptr<Model> readModel(const std::string& file, const nlohmann::json& changes = nullptr);
// Does the same with a file whose content is known already.
std::unique_ptr<Model> readModel(const std::string& file, nlohmann::json content,
                                 const nlohmann::json& changes);

// Enters `json`, an object of the model file, among the items of the model, and returns its "id".
// `index` is the position at which the caller keeps the object's data in a list of its own. Fails
// when another item of the type has the same id. The object may also have "name", "defaultname",
// "hidden", "shown", "inactive" and, unless it is a feature itself, "feature".
int addItem(JsonObject& json, int type, size_t index, Model* model);
// Adds an object to the items and to the features of the model. Components, datums, cables and
// welds are features, too.
Feature& addFeature(JsonObject& json, int type, Model* model);

}  // namespace host
