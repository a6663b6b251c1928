// The models of the host's session, read from JSON files, and what all topics share of them.
// docs/models.md tells the format, keys.inc who reads it.
//
// A model, its features and its faces stay where they are as long as the model is in session: their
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

// What is asked about anything with an id, whichever topic it belongs to.
struct Item {
  std::string name, defaultName;
  bool isHidden = false;
  bool isShown = false;  // explicitly, whatever its layers say
  bool isInactive = false;
  int feature = 0;   // that made it; 0 none
  size_t index = 0;  // in the list where its topic keeps the rest
};

using Triangle = std::array<int, 3>;

struct Face {
  // Counter-clockwise seen from outside.
  struct Mesh {
    std::vector<Point> points;
    std::vector<Point> normals;  // one for each point
    std::vector<Triangle> triangles;
  };

  Model* model;  // a way from the handle to what other topics know of the face
  int id;
  std::shared_ptr<const Mesh> mesh;  // may be shared by many faces; null: mesh.h makes one
  std::shared_ptr<ExactFace> exact = nullptr;  // null: there are triangles alone
  int body = 0;  // id of the face's quilt, 0 for the solid, negative for a datum plane
};

struct Component {
  std::string file;        // "wedge.prt", beside the assembly; "wedge_l<wedge>.prt"
  nlohmann::json changes;  // what the assembly changed in the model, which is its own then; or null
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
  bool isVisible = true;       // unlike `isHidden` of its item, for the host's own reasons
  std::unique_ptr<Component> component;
};

struct Model {
  std::string name;       // as the file is spelt, without extension
  std::string extension;  // "prt"
  std::string directory;  // with a "/" at its end
  std::string file;       // full name, with a version if the file has one
  int version = 0;
  std::string fileName() const { return name + "." + extension; }  // without the version
  int type;                  // ZEM_MDL_...; that of a foreign part is ZEM_MDL_PART
  int fileType;              // tells foreign ones apart
  int users = 0;             // components of the session that show it, and instances of its family
  Model* generic = nullptr;  // of an instance: the head of its family, whose file it has
  std::string key;           // in the session: "plate.Prt", as the file is spelt

  std::vector<Feature> features;  // of an assembly also its components
  std::vector<Face> faces;
  std::unordered_map<int, std::unordered_map<int, Item>> items;  // by type (ZEM_ITEM_...) and id

  // Null when there is none.
  const Item* findItem(int itemType, int id) const;
  const Feature* findFeature(int id) const;
  const Face* findFace(int id) const;

  // What only one topic knows of the model: a record of its own type, empty at first.
  template <class T>
  T& record() {
    std::shared_ptr<void>& record = records_[typeid(T)];
    if (!record) record = std::make_shared<T>();
    return *static_cast<T*>(record.get());
  }

 private:
  std::map<std::type_index, std::shared_ptr<void>> records_;
};

// Takes a file name apart: the first members of the record up to `fileType`.
void readName(const std::string& file, Model* model);

const char* extensionOf(int fileType);  // ".prt"; "" for one without files

// Throws std::runtime_error with a message that names the file and the key. `changes`: as JsonFile.
std::unique_ptr<Model> readModel(const std::string& file, const nlohmann::json& changes = nullptr);

// For the readers of keys. Each thing in a list has an "id" that no other of its type has, which is
// answered, and may have "name", "defaultname", "hidden", "shown" and, unless it is one, "feature".
int addItem(JsonObject& json, int type, size_t index, Model* model);
// Components, datums, cables and welds are features too.
Feature& addFeature(JsonObject& json, int type, Model* model);

}  // namespace host
