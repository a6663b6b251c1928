// The plug-in's changes to models. The models in memory change at once; ZemMdlnameBackup writes
// files with the same changes.

#include <algorithm>
#include <cstdio>
#include <functional>
#include <memory>
#include <set>
#include <stdexcept>

#include "host/standin/files.h"
#include "host/standin/geometry/matrix.h"
#include "host/standin/parameters.h"
#include "host/standin/serve.h"
#include "host/standin/session.h"
#include "host/standin/units.h"
#include "platform/plat/file.h"
#include "platform/plat/letters.h"
#include "platform/plat/path.h"
#include "platform/plat/text.h"

using namespace host;
using nlohmann::json;

namespace {

// The changes that the plug-in has made to a model in memory. Each function in `list` makes one of
// them in the content of the model's file, before a copy of the file is written.
struct Changes {
  std::vector<std::function<void(json& file)>> list;
  bool isSeparate = false;  // a variant whose family table was deleted: it gets a file of its own
};

void note(Model* model, std::function<void(json& file)> change) {
  model->record<Changes>().list.push_back(std::move(change));
}

// Stores a change that the plug-in has made to the features of a model. When ZemMdlnameBackup
// writes a copy of the model's file, it makes the same change there: it calls `change` for each of
// the two lists of the file that contain features, "features" and "components".
void noteFeatures(Model* model, const std::function<void(json& list)>& change) {
  note(model, [change](json& file) {
    for (const char* list : {"features", "components"}) {
      if (file.contains(list)) change(file[list]);
    }
  });
}

// Returns the model whose file has the given one: for a variant from a family table, that is the
// generic model with the table.
Model* savedWith(Model* model) {
  return model->generic && !model->record<Changes>().isSeparate ? model->generic : model;
}

// Corrects the file names of the components in the content of an assembly's file, since the plug-in
// may have renamed the models of the components.
void nameComponents(const Model& model, json& file) {
  if (!file.contains("components")) return;
  for (json& item : file["components"]) {
    const Feature* feature = model.findFeature(item.value("id", 0));
    const Component* component = feature ? feature->component.get() : nullptr;
    if (!component || !component->model) continue;
    if (savedWith(component->model) != component->model) continue;
    if (plat::IsSameInAnyCase(component->model->fileName(), component->file)) continue;
    item["model"] = component->model->fileName();
    item.erase("instance");
  }
}

// Does the same for the variants in the content of a generic model's file: a variant of an assembly
// can have components of its own.
void nameVariantComponents(const Model& generic, json& file) {
  if (!file.contains("instances")) return;
  for (const auto& [key, variant] : session.models) {
    if (savedWith(variant.get()) != &generic || variant.get() == &generic) continue;
    for (auto& [name, changes] : file["instances"].items()) {
      if (plat::IsSameInAnyCase(name, variant->name)) nameComponents(*variant, changes);
    }
  }
}

// The models and files that ZemMdlnameBackup has written so far, so that each is written only once.
struct Written {
  std::set<const Model*> models;
  std::set<std::string> files;
};

// Returns the name of the file that holds a component's model. A variant from a family table, such
// as "wedge_l<wedge>.prt", is in the file of its generic model, "wedge.prt".
std::string savedFile(const std::string& name) {
  const size_t open = name.find('<'), close = name.find('>');
  if (open == std::string::npos || close == std::string::npos || close < open) return name;
  return name.substr(open + 1, close - open - 1) + name.substr(close + 1);
}

ZemStatus copyModel(const std::string& path, const std::string& directory, Written* written);

ZemStatus copyPicture(const std::string& from, const std::string& to) {
  const bool isThere = plat::IsRegular(from.c_str());
  return !isThere || plat::CopyFile(from.c_str(), to.c_str()) ? ZEM_TK_NO_ERROR : ZEM_TK_CANT_WRITE;
}

// Copies the files that a model needs besides its components: models that it inherits from, the
// shapes of its welds, and pictures. `content` is the content of the model's file or a part of it,
// and `from` is the folder of that file.
ZemStatus copyNamed(const json& content, const std::string& from, const std::string& directory,
                    Written* written) {
  if (!content.is_structured()) return ZEM_TK_NO_ERROR;
  for (const auto& [key, value] : content.items()) {
    const bool isPicture = key == "texture" && value.is_object();
    const bool isModel = key == "inherits" || key == "solid";
    const json named = isPicture ? value.value("file", json()) : isModel ? value : json();
    ZemStatus status = ZEM_TK_NO_ERROR;
    if (!named.is_string()) {
      status = copyNamed(value, from, directory, written);
    } else if (const auto name = named.get<std::string>(); name.find('/') == std::string::npos) {
      status = isModel ? copyModel(from + name, directory, written)
                       : copyPicture(from + name, directory + name);
    }
    if (status != ZEM_TK_NO_ERROR) return status;
  }
  return ZEM_TK_NO_ERROR;
}

// Copies the files of components that aren't in memory, because the assembly can't be opened in its
// new folder without them.
ZemStatus copyAbsent(const Model& assembly, const std::string& directory, Written* written) {
  for (const Feature& feature : assembly.features) {
    const Component* component = feature.component.get();
    if (!component || component->model || feature.status == ZEM_FEAT_SUPPRESSED) continue;
    const std::string file = savedFile(component->file), path = assembly.directory + file;
    if (ZemStatus status = copyModel(path, directory, written)) return status;
    const bool isVariant = file != component->file && !plat::ExistingVersion(path).empty();
    if (!isVariant || !written->files.insert(component->file).second) continue;
    const std::unique_ptr<Model> variant = readShown(assembly, *component);
    if (ZemStatus status = copyAbsent(*variant, directory, written)) return status;
  }
  return ZEM_TK_NO_ERROR;
}

// Copies the file of a model that isn't in memory, and all files that it needs. One that is missing
// is left out.
ZemStatus copyModel(const std::string& path, const std::string& directory, Written* written) {
  const std::string file = plat::ExistingVersion(path);
  if (file.empty()) return ZEM_TK_NO_ERROR;
  const std::unique_ptr<Model> model = readModel(file);
  if (!written->files.insert(model->fileName()).second) return ZEM_TK_NO_ERROR;
  const json content = readJson(file);
  ZemStatus status = writeFile(directory + model->fileName(), content.dump(1) + "\n");
  if (status == ZEM_TK_NO_ERROR) status = copyNamed(content, model->directory, directory, written);
  return status == ZEM_TK_NO_ERROR ? copyAbsent(*model, directory, written) : status;
}

ZemStatus write(Model* model, const std::string& directory, Written* written);

// Writes the file that holds the model, and those that it needs besides components.
ZemStatus writeOwnFile(Model* model, const std::string& directory, Written* written) {
  if (savedWith(model) != model) return write(model->generic, directory, written);
  written->files.insert(model->fileName());
  if (model->generic && findModel(model->name, model->fileType) != model) {
    throw std::runtime_error(model->fileName() + ": another model has this name");
  }
  json file = readJson(model->file);
  for (const auto& change : model->record<Changes>().list) change(file);
  nameComponents(*model, file);
  nameVariantComponents(*model, file);
  const ZemStatus status = writeFile(directory + model->fileName(), file.dump(1) + "\n");
  return status == ZEM_TK_NO_ERROR ? copyNamed(file, model->directory, directory, written) : status;
}

ZemStatus write(Model* model, const std::string& directory, Written* written) {
  if (!written->models.insert(model).second) return ZEM_TK_NO_ERROR;
  ZemStatus status = writeOwnFile(model, directory, written);
  for (const Feature& feature : model->features) {
    if (status != ZEM_TK_NO_ERROR) return status;
    if (feature.component && feature.component->model) {
      status = write(feature.component->model, directory, written);
    }
  }
  return status == ZEM_TK_NO_ERROR ? copyAbsent(*model, directory, written) : status;
}

bool isAmong(int id, const std::vector<int>& ids) {
  return std::find(ids.begin(), ids.end(), id) != ids.end();
}

json jsonOf(const ZemParamvalue& value) {
  switch (value.type) {
    case ZEM_PARAM_DOUBLE:
      return value.number;
    case ZEM_PARAM_STRING:
      return plat::ToUtf8(value.line);
    case ZEM_PARAM_BOOLEAN:
      return value.boolean != 0;
    case ZEM_PARAM_INTEGER:
      return value.integer;
    case ZEM_PARAM_NOTE_ID:
      return json{{"note", value.integer}};
    default:
      return nullptr;
  }
}

void noteParameter(const ZemModelitem* owner, const std::string& name, const json& value) {
  if (owner->id != 0) return;  // the plug-in changes only parameters of models
  note(modelOf(owner->owner), [=](json& file) {
    if (value.is_discarded()) {
      file["parameters"].erase(name);
    } else if (file["parameters"].contains(name) && file["parameters"][name].is_object() &&
               !value.is_object()) {
      file["parameters"][name]["value"] = value;
    } else {
      file["parameters"][name] = value;
    }
  });
}

constexpr std::pair<const char*, int> kLengthUnits[] = {
    {"inch", ZEM_LENGTH_INCH},     {"foot", ZEM_LENGTH_FOOT}, {"mm", ZEM_LENGTH_MILLIMETRE},
    {"cm", ZEM_LENGTH_CENTIMETRE}, {"m", ZEM_LENGTH_METRE},   {"mcm", ZEM_LENGTH_MICROMETRE}};

}  // namespace

ZemStatus host::backup(Model* model, const std::string& directory) {
  Written written;
  try {
    return write(model, directory, &written);
  } catch (const std::exception& e) {  // a file that can't be read
    fprintf(stderr, "host: %s\n", e.what());
    return ZEM_TK_GENERAL_ERROR;
  }
}

namespace serve {

int ZemMdlnameBackup(ZemMdl model, const char16_t* directory) {
  return backup(modelOf(model), placeOf(plat::ToUtf8(directory) + "/"));
}

int ZemMdlRename(ZemMdl model, const char16_t* name) {
  const std::string text = plat::ToUtf8(name);
  if (text.empty() || std::u16string(name).size() >= ZEM_NAME_SIZE) return ZEM_TK_BAD_INPUTS;
  return renameModel(modelOf(model), text);
}

int ZemMdlnameRename(ZemMdl model, const char16_t* name) { return ZemMdlRename(model, name); }

int ZemFamtableInit(ZemMdl model, ZemFamtable* table) {
  *table = reinterpret_cast<ZemFamtable>(model);
  return ZEM_TK_NO_ERROR;
}

int ZemFamtableErase(ZemFamtable table) {
  auto* model = reinterpret_cast<Model*>(table);
  if (!forgetFamily(model)) return ZEM_TK_E_NOT_FOUND;
  const auto eraseTable = [](json& file) { file.erase("instances"); };
  note(model, eraseTable);
  for (const auto& [key, variant] : session.models) {
    if (variant->generic != model) continue;
    Changes& changes = variant->record<Changes>();
    changes.isSeparate = true;
    changes.list.insert(changes.list.begin(), [=, own = variant->differences](json& file) {
      file.merge_patch(own);
      eraseTable(file);
    });
  }
  return ZEM_TK_NO_ERROR;
}

int ZemFeatureResume(ZemMdl handle, const int* ids, int count, const int*, int) {
  Model* model = modelOf(handle);
  const std::vector<int> resumed(ids, ids + count);
  for (Feature& feature : model->features) {
    if (!isAmong(feature.id, resumed)) continue;
    feature.status = ZEM_FEAT_ACTIVE;
    if (int status = loadComponent(model, &feature)) return status;
  }
  noteFeatures(model, [resumed](json& list) {
    for (json& item : list) {
      if (isAmong(item.value("id", 0), resumed)) item.erase("suppressed");
    }
  });
  return ZEM_TK_NO_ERROR;
}

int ZemFeatureDelete(ZemMdl handle, const int* ids, int count, const int*, int) {
  Model* model = modelOf(handle);
  const std::vector<int> deleted(ids, ids + count);
  for (int id : deleted) {
    if (!model->findFeature(id)) return ZEM_TK_E_NOT_FOUND;
  }
  for (Feature& feature : model->features) {
    if (!isAmong(feature.id, deleted)) continue;
    feature.status = ZEM_FEAT_SUPPRESSED;
    dropComponent(&feature);
    model->items[ZEM_ITEM_FEATURE].erase(feature.id);
  }
  // Layers, states and others may name a deleted feature, so its id stays.
  noteFeatures(model, [deleted](json& list) {
    for (json& item : list) {
      if (!isAmong(item.value("id", 0), deleted)) continue;
      json rest = {{"id", item["id"]}, {"suppressed", true}};
      if (item.contains("type")) rest["type"] = item["type"];
      item = rest;
    }
  });
  return ZEM_TK_NO_ERROR;
}

int ZemAsmcompAssemble(ZemMdl handle, ZemMdl part, const double* matrix, ZemFeature* component) {
  Model* assembly = modelOf(handle);
  if (assembly->type != ZEM_MDL_ASSEMBLY) return ZEM_TK_INVALID_TYPE;
  int id = 1;
  for (const Feature& feature : assembly->features) id = std::max(id, feature.id + 1);
  assembly->items[ZEM_ITEM_FEATURE][id].index = assembly->features.size();
  Feature& feature = assembly->features.emplace_back();
  feature.id = id;
  feature.type = ZEM_FEAT_COMPONENT;
  feature.component = std::make_unique<Component>();
  feature.component->file = modelOf(part)->fileName();
  feature.component->model = modelOf(part);
  feature.component->model->users++;
  std::copy_n(matrix, 16, feature.component->placement.begin());
  *component = {ZEM_ITEM_FEATURE, id, handle};
  note(assembly, [id, file = feature.component->file](json& keys) {
    keys["components"].push_back({{"id", id}, {"model", file}});
  });
  return ZEM_TK_NO_ERROR;
}

int ZemParameterCreate(const ZemModelitem* owner, const char16_t* name,
                       const ZemParamvalue* value) {
  const std::string text = plat::ToUtf8(name);
  if (text.empty() || std::u16string(name).size() >= ZEM_NAME_SIZE) return ZEM_TK_BAD_INPUTS;
  if (!addParameter(owner, {text, *value, nullptr, false})) return ZEM_TK_E_FOUND;
  noteParameter(owner, text, jsonOf(*value));
  return ZEM_TK_NO_ERROR;
}

int ZemParameterValueSet(const ZemParameter* parameter, const ZemParamvalue* value) {
  Parameter* found = ownParameter(parameter);
  if (!found) return ZEM_TK_E_NOT_FOUND;
  if (found->value.type != value->type) return ZEM_TK_INVALID_TYPE;
  found->value = *value;
  noteParameter(&parameter->owner, found->name, jsonOf(*value));
  return ZEM_TK_NO_ERROR;
}

int ZemParameterDelete(const ZemParameter* parameter) {
  const std::string name = plat::ToUtf8(parameter->name);
  if (!removeParameter(parameter)) return ZEM_TK_E_NOT_FOUND;
  noteParameter(&parameter->owner, name, json(json::value_t::discarded));
  return ZEM_TK_NO_ERROR;
}

// Does nothing, since models are always up to date here.
int ZemSolidRegenerate(ZemMdl, int) { return ZEM_TK_NO_ERROR; }
int ZemLayoutRegenerate(ZemMdl layout) {
  return modelOf(layout)->type == ZEM_MDL_LAYOUT ? ZEM_TK_NO_ERROR : ZEM_TK_INVALID_TYPE;
}

int zemdb_get_model_units(ZemMdl model, int, int* unit, int*, int*) {
  const std::string name = lengthUnitOf(modelOf(model)).name;
  for (const auto& [known, code] : kLengthUnits) {
    if (name == known) *unit = code;
  }
  return 1;
}

int zemdb_set_model_units(ZemMdl model, int, int unit, int, int) {
  for (const auto& [name, code] : kLengthUnits) {
    if (code != unit) continue;
    setLengthUnit(modelOf(model), name);
    note(modelOf(model), [name = name](json& file) { file["units"] = name; });
    return 1;
  }
  return 0;
}

}  // namespace serve
