/*
 * Turns the JSON file of a model into a `Model`. `readModel` merges the changes into the content,
 * takes the model's identity from the path through `readName`, and then lets the functions listed
 * in keys.inc fill the model. They enter their objects through `addItem` and `addFeature`, which
 * record in each `Item` its position in a separate list. The find functions go the same way back,
 * from type and id to that position. A feature has to be entered before an item that names it.
 */
#include "host/standin/model.h"

#include <cstdlib>
#include <filesystem>
#include <stdexcept>

#include "host/standin/serve.h"

namespace host {

namespace {

struct FileType {
  const char* extension;
  int fileType;
  int type;
};

// The extensions are in lower case and have their dot, as `readName` compares them. Foreign
// documents have a code of their own but count as parts or assemblies: ".sldasm" gives file type
// 890 and type ZEM_MDL_ASSEMBLY.
constexpr FileType kFileTypes[] = {
    {".asm", ZEM_MDL_ASSEMBLY, ZEM_MDL_ASSEMBLY},
    {".prt", ZEM_MDL_PART, ZEM_MDL_PART},
    {".drw", ZEM_MDL_DRAWING, ZEM_MDL_DRAWING},
    {".sec", ZEM_MDL_SECTION_3D, ZEM_MDL_SECTION_3D},
    {".lay", ZEM_MDL_LAYOUT, ZEM_MDL_LAYOUT},
    {".frm", ZEM_MDL_DWGFORM, ZEM_MDL_DWGFORM},
    {".mfg", ZEM_MDL_MFG, ZEM_MDL_MFG},
    {".dgm", ZEM_MDL_DIAGRAM, ZEM_MDL_DIAGRAM},
    {".yqac", 737, ZEM_MDL_ASSEMBLY},
    {".yqpc", 740, ZEM_MDL_PART},
    {".model", 819, ZEM_MDL_PART},
    {".ipt", 881, ZEM_MDL_PART},
    {".iam", 882, ZEM_MDL_ASSEMBLY},
    {".sldprt", 886, ZEM_MDL_PART},
    {".sldasm", 890, ZEM_MDL_ASSEMBLY},
    {".catpart", 1013, ZEM_MDL_PART},
    {".catproduct", 1014, ZEM_MDL_ASSEMBLY},
    {".cgr", 1015, ZEM_MDL_PART},
};

}  // namespace

const char* extensionOf(int fileType) {
  for (const FileType& known : kFileTypes) {
    if (known.fileType == fileType) return known.extension;
  }
  return "";
}

const Item* Model::findItem(int itemType, int id) const {
  const auto* all = lookUp(items, itemType);
  return all ? lookUp(*all, id) : nullptr;
}

// The pointer leads into a vector, so it holds only until the next feature is added.
const Feature* Model::findFeature(int id) const {
  const Item* item = findItem(ZEM_ITEM_FEATURE, id);
  return item ? &features[item->index] : nullptr;
}

const Face* Model::findFace(int id) const {
  const Item* item = findItem(ZEM_ITEM_SURFACE, id);
  // A surface can be entered with an index for which `faces` has no element; it then counts as not
  // found.
  return item && item->index < faces.size() ? &faces[item->index] : nullptr;
}

void readName(const std::string& file, Model* model) {
  std::filesystem::path path(file);
  model->file = file;
  model->directory = path.has_parent_path() ? path.parent_path().string() + "/" : "";
  path = path.filename();
  std::string last = path.extension().string();  // "frame.asm.3" is version 3 of "frame.asm"
  // The size check keeps a name that ends in a bare dot from passing as one with a version.
  if (last.size() > 1 && last.find_first_not_of("0123456789", 1) == std::string::npos) {
    model->version = atoi(last.c_str() + 1);
    path = path.stem();
  }
  model->name = path.stem().string();
  model->extension = lowered(path.extension().string());
  // Stays in force when the table lacks the extension: an unknown file counts as a part.
  model->type = model->fileType = ZEM_MDL_PART;
  for (const FileType& known : kFileTypes) {
    if (model->extension != known.extension) continue;
    model->type = known.type;
    model->fileType = known.fileType;
  }
  // The dot goes only now because the loop above needs it. Without an extension, this does
  // nothing.
  model->extension.erase(0, 1);
}

std::unique_ptr<Model> readModel(const std::string& file, const nlohmann::json& changes) {
  return readModel(file, readJson(file), changes);
}

std::unique_ptr<Model> readModel(const std::string& file, nlohmann::json content,
                                 const nlohmann::json& changes) {
  // Counts nested calls of this function: a model file can contain other models by inheritance or
  // as welds.
  static int depth = 0;
  // The destructor lowers the count even when reading throws, so a failed file doesn't use up
  // levels for later ones.
  const struct Level {
    Level() { depth++; }
    ~Level() { depth--; }
  } level;
  constexpr int kDeepest = 20;
  if (depth > kDeepest) throw std::runtime_error(file + ": holds itself, or lies too deep");
  // Merging null would replace the whole content with null.
  if (!changes.is_null()) content.merge_patch(changes);
  JsonFile json(file, std::move(content));
  JsonObject top = json.top();
  auto model = std::make_unique<Model>();
  readName(file, model.get());
#define MODEL_KEYS(read) read(top, model.get());
#define SESSION_KEYS(read)
#include "host/standin/keys.inc"
  json.finish();
  return model;
}

int addItem(JsonObject& json, int type, size_t index, Model* model) {
  const int id = json.get<int>("id");
  if (id <= 0) json.fail("id", "must be above 0");
  auto [place, isNew] = model->items[type].try_emplace(id);
  if (!isNew) json.fail("id", "is used twice");
  Item& item = place->second;
  item.index = index;
  item.name = json.get<std::string>("name", "");
  item.defaultName = json.get<std::string>("defaultname", "");
  item.isHidden = json.get("hidden", false);
  item.isShown = json.get("shown", false);
  item.isInactive = json.get("inactive", false);
  if (type != ZEM_ITEM_FEATURE) item.feature = json.get("feature", 0);
  // Looks only among the features entered so far.
  if (item.feature != 0 && !model->findFeature(item.feature)) {
    json.fail("feature", "names a feature that isn't there");
  }
  return id;
}

Feature& addFeature(JsonObject& json, int type, Model* model) {
  // The size before the insertion is the position that the new feature gets in the next line.
  const int id = addItem(json, ZEM_ITEM_FEATURE, model->features.size(), model);
  Feature& feature = model->features.emplace_back();
  feature.id = id;
  feature.type = type;
  if (json.get("suppressed", false)) feature.status = ZEM_FEAT_SUPPRESSED;
  return feature;
}

}  // namespace host
