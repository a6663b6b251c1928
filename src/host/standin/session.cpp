#include "host/standin/session.h"

#include <algorithm>
#include <cassert>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <optional>
#include <stdexcept>
#include <utility>

#include "host/standin/lookup.h"
#include "host/standin/serve.h"
#include "host/standin/states.h"
#include "platform/plat/file.h"
#include "platform/plat/letters.h"
#include "platform/plat/path.h"
#include "platform/plat/text.h"

namespace host {

Session session;

void readSession(const std::string& file) {
  JsonFile json(file);
  JsonObject top = json.top();
#define MODEL_KEYS(read)
#define SESSION_KEYS(read) read(top);
#include "host/standin/keys.inc"
  json.finish();
}

// ---- Models

bool ByFileName::operator()(const std::string& a, const std::string& b) const {
  const int order = plat::CompareInAnyCase(a, b);
  return order != 0 ? order < 0 : a < b;
}

namespace {

// A family table lists instances, which are variants of one generic model.
struct FamilyTable {
  // For each name, as plat::Folded returns it: the keys that replace those of the generic model.
  std::map<std::string, nlohmann::json> instances;
  nlohmann::json common;  // the file of the generic model without the instances
  std::filesystem::file_time_type fileTime;
};

struct Family {
  std::shared_ptr<const FamilyTable> table;  // null for a model without instances
};

// The family tables that were read, by file. Assemblies may load thousands of instances one after
// the other, each together with the generic model.
std::map<std::string, std::shared_ptr<const FamilyTable>> familyTables;

struct Nature {
  std::optional<int> revision;
  bool isSkeleton = false;
};

// The parts of the name of a model file. A family table lists variants of a model. The variant
// WEDGE_L of wedge.prt is asked for as "wedge_l<wedge>.prt" or, once it is in memory, as
// "wedge_l.prt".
struct FamilyName {
  std::string instance;  // file name of the instance; for any other model its whole name
  std::string generic;   // "wedge.prt"; "" when the model is no instance
};

FamilyName familyName(const std::string& fileName) {
  const size_t open = fileName.find('<'), close = fileName.find('>');
  if (open == std::string::npos || close == std::string::npos || close < open) {
    return {fileName, ""};
  }
  const std::string extension = fileName.substr(close + 1);
  return {fileName.substr(0, open) + extension,
          fileName.substr(open + 1, close - open - 1) + extension};
}

// Returns the path of the file, or of its newest version ("frame.asm.12") when there is no file of
// that name. Returns "" when there is neither.
std::string findFile(const std::string& directory, const std::string& fileName) {
  return plat::ExistingVersion(directory + fileName);
}

// Returns "bolt.prt" for "bolt.prt.3".
std::string withoutVersion(const std::string& fileName) {
  const size_t dot = fileName.find_last_not_of("0123456789");
  const bool hasVersion =
      dot != std::string::npos && dot + 1 < fileName.size() && fileName[dot] == '.';
  return hasVersion ? fileName.substr(0, dot) : fileName;
}

// Returns the model that is in memory under this name. Case is ignored as far as findModel says.
Model* findKey(const std::string& fileName) {
  if (const auto* exact = lookUp(session.models, fileName)) return exact->get();
  const auto isMeant = [&](const Model& model) {
    const std::string file = findFile(model.directory, fileName);
    return file.empty() || file.starts_with(model.directory + model.key);
  };
  auto other = session.models.lower_bound(fileName);
  while (other != session.models.begin() &&
         plat::IsSameInAnyCase(std::prev(other)->first, fileName)) {
    --other;
  }
  while (other != session.models.end() && plat::IsSameInAnyCase(other->first, fileName)) {
    if (isMeant(*other->second)) return other->second.get();
    ++other;
  }
  return nullptr;
}

// Two families may have an instance of the same name. The second one that is loaded has its whole
// name as its key, "long<nut>.prt", because the first one is "long.prt".
Model* findLoaded(const std::string& asked) {
  if (Model* model = findKey(asked)) return model;
  const FamilyName name = familyName(asked);
  Model* model = findKey(name.instance);
  if (!model || name.generic.empty()) return model;
  return model->generic && model->generic == findKey(name.generic) ? model : nullptr;
}

void releaseComponents(Model* model, bool erase) {
  for (Feature& feature : model->features) {
    if (!feature.component || !feature.component->model) continue;
    Model* child = feature.component->model;
    feature.component->model = nullptr;
    child->users--;
    const bool isOwn = !feature.component->changes.is_null();  // no other component can use it
    if ((erase || isOwn) && child->users == 0) eraseModel(child, erase);
  }
  if (!model->generic) return;
  Model* generic = std::exchange(model->generic, nullptr);
  generic->users--;
  if (erase && generic->users == 0) eraseModel(generic, true);
}

// Names of the assemblies whose components are being loaded, the top assembly first. This way an
// assembly that contains itself is found.
using Loading = std::vector<std::string>;

Model* load(const std::string& directory, const std::string& fileName, Loading* loading);
Model* loadChanged(const Model& assembly, const Feature& component, Loading* loading);

// Loads the model that a component of the assembly shows. `feature` is the component. `loading` has
// the names of the assemblies that are being loaded, to find one that contains itself.
Model* loadShown(const Model& assembly, const Feature& feature, Loading* loading) {
  const Component& component = *feature.component;
  return component.changes.is_null() ? load(assembly.directory, component.file, loading)
                                     : loadChanged(assembly, feature, loading);
}

void loadComponents(Model* model, Loading* loading) {
  for (Feature& feature : model->features) {
    Component* component = feature.component.get();
    if (!component || !component->isLoaded) continue;
    if (feature.status == ZEM_FEAT_SUPPRESSED) continue;
    try {
      component->model = loadShown(*model, feature, loading);
    } catch (const std::exception& e) {
      throw std::runtime_error(std::string(e.what()) + "\n  in component " +
                               std::to_string(feature.id) + " of " + model->file);
    }
    component->model->users++;
  }
}

// Adds a model to the session and loads its components. Fails when the model is a component of
// itself.
Model* enter(std::unique_ptr<Model> model, Loading* loading) {
  if (std::count(loading->begin(), loading->end(), model->key) > 0) {
    throw std::runtime_error(model->key + ": is a component of itself");
  }
  loading->push_back(model->key);
  try {
    loadComponents(model.get(), loading);
  } catch (...) {
    releaseComponents(model.get(), false);
    throw;
  }
  loading->pop_back();
  if (model->generic) model->generic->users++;
  std::unique_ptr<Model>& place = session.models[model->key];
  place = std::move(model);
  return place.get();
}

// Returns the family table in the file of a model, or null if there is none. `content` receives the
// rest of the file.
std::shared_ptr<const FamilyTable> readFamilyTable(const std::string& file,
                                                   nlohmann::json* content) {
  const auto fileTime = std::filesystem::last_write_time(file);
  std::shared_ptr<const FamilyTable>& known = familyTables[file];
  if (!known || known->fileTime != fileTime) {
    known = nullptr;
    *content = readJson(file);
    if (!content->contains("instances")) return nullptr;
    auto table = std::make_shared<FamilyTable>();
    std::map<std::string, std::string> names;  // as they are written, by their keys in the table
    for (const auto& [name, changes] : content->at("instances").items()) {
      if (!changes.is_object()) {
        throw std::runtime_error(file + ": instances hold no changes for " + name);
      }
      const std::string key = plat::Folded(name);
      if (const auto [other, isNew] = names.emplace(key, name); !isNew) {
        throw std::runtime_error(file + ": the instances " + other->second + " and " + name +
                                 " differ only in case");
      }
      table->instances[key] = std::move(changes);
    }
    content->erase("instances");
    table->common = *content;
    table->fileTime = fileTime;
    known = std::move(table);
  }
  *content = known->common;
  return known;
}

std::unique_ptr<Model> readWith(const std::string& directory, const std::string& fileName,
                                const nlohmann::json& changes) {
  const std::string file = findFile(directory, fileName);
  if (file.empty()) throw std::runtime_error(directory + fileName + ": no such file");
  nlohmann::json content;
  std::shared_ptr<const FamilyTable> table = readFamilyTable(file, &content);
  std::unique_ptr<Model> model = readModel(file, std::move(content), changes);
  model->record<Family>().table = std::move(table);
  model->key = model->file.substr(model->directory.size(), model->fileName().size());
  return model;
}

// Returns what an instance has in place of the keys of its generic model. Throws when there is no
// such instance.
const nlohmann::json& changesOf(const FamilyTable* table, const Model& generic,
                                const std::string& instance) {
  const nlohmann::json* changes =
      table ? lookUp(table->instances, plat::Folded(instance)) : nullptr;
  if (!changes) throw std::runtime_error(generic.file + ": has no instance " + instance);
  return *changes;
}

Model* loadInstance(const std::string& directory, const std::string& fileName, Loading* loading) {
  const FamilyName name = familyName(fileName);
  Model* generic = load(directory, name.generic, loading);
  const std::string instance = lowered(name.instance.substr(0, name.instance.rfind('.')));
  const std::shared_ptr<const FamilyTable> table = generic->record<Family>().table;
  const nlohmann::json& changes = changesOf(table.get(), *generic, instance);
  std::unique_ptr<Model> model = readModel(generic->file, table->common, changes);
  model->name = instance;
  model->key = findKey(name.instance) ? fileName : name.instance;
  model->generic = generic;
  model->differences = changes;
  return enter(std::move(model), loading);
}

Model* load(const std::string& directory, const std::string& fileName, Loading* loading) {
  const std::string unversioned = withoutVersion(fileName);
  if (Model* model = findLoaded(unversioned)) {
    if (unversioned == fileName || model->file == directory + fileName) return model;
    throw std::runtime_error(directory + fileName + ": " + model->file +
                             " is loaded already, and a session has one version of each model");
  }
  if (!familyName(fileName).generic.empty()) return loadInstance(directory, fileName, loading);
  return enter(readWith(directory, fileName, nullptr), loading);
}

// Loads a component's model with the changes that the assembly makes to it. The result is a
// separate model, which only this component uses.
Model* loadChanged(const Model& assembly, const Feature& feature, Loading* loading) {
  const Component& component = *feature.component;
  std::unique_ptr<Model> model = readShown(assembly, component);
  const FamilyName name = familyName(component.file);
  if (!name.generic.empty()) {
    model->generic = load(assembly.directory, name.generic, loading);
    model->name = name.instance.substr(0, name.instance.rfind('.'));
  }
  model->key += " in " + assembly.key + " " + std::to_string(feature.id);
  return enter(std::move(model), loading);
}

// Shows the model in the simplified representation and in the exploded view that host.json names.
void showStates(JsonObject& json, Model* model) {
  const auto find = [&json](const char* key, const auto& list) {
    const auto* found = findByName(list, json.get<std::string>(key));
    if (!found) json.fail(key, "names what isn't there");
    return found->id;
  };
  States& states = model->record<States>();
  if (json.has("representation")) {
    const ZemMdl handle = handleOf(model);
    const ZemSimprep shown = {ZEM_ITEM_SIMPREP, find("representation", states.representations),
                              handle};
    serve::ZemSimprepActivate(handle, &shown);
  }
  if (json.has("explode")) states.activeExplode = find("explode", states.explodes);
}

}  // namespace

// Loads the models that host.json names: those in "loaded", and the "current" one, which is shown
// in a window. This happens before the plug-in starts.
void readLoaded(JsonObject& json) {
  const auto retrieve = [&json](const char* key, const std::string& file) {
    Model name, *model = nullptr;
    readName(file, &name);
    if (retrieveModel(name.name, name.fileType, &model) != 0) json.fail(key, "can't be retrieved");
    return model;
  };
  for (const std::string& file : json.get("loaded", std::vector<std::string>())) {
    retrieve("loaded", file);
  }
  if (!json.has("current")) return;
  Model* current = retrieve("current", json.get<std::string>("current"));
  displayModel(current);
  showStates(json, current);
}

void readFamily(JsonObject& json, Model* model) {
  model->record<Nature>() = {json.getIf<int>("revision"), json.get("skeleton", false)};
  if (json.has("instances")) json.at("instances");  // known, but only readFamilyTable needs them
}

namespace {

// Returns changes to a model file that do what `first` and then `second` do.
nlohmann::json chain(nlohmann::json first, const nlohmann::json& second) {
  if (!first.is_object() || !second.is_object()) return second;
  for (const auto& [key, value] : second.items()) {
    const auto known = first.find(key);
    first[key] = known == first.end() ? value : chain(*known, value);
  }
  return first;
}

}  // namespace

Model* findModel(const std::string& name, int type) { return findLoaded(name + extensionOf(type)); }

ZemStatus retrieveModel(const std::string& name, int type, Model** model) {
  std::string fileName = name + extensionOf(type);
  assert(session.directory.ends_with('/'));
  const std::string& workspace = session.workspaceDirectory;
  const std::string generic = familyName(fileName).generic;
  const bool isInWorkspace =
      !workspace.empty() && !findFile(workspace, generic.empty() ? fileName : generic).empty();
  const std::string directory = isInWorkspace ? workspace : session.directory;
  try {
    Loading loading;
    *model = load(directory, fileName, &loading);
    return ZEM_TK_NO_ERROR;
  } catch (const std::exception& e) {
    fprintf(stderr, "host: can't retrieve %s\n  %s\n", fileName.c_str(), e.what());
    return findFile(directory, fileName).empty() ? ZEM_TK_E_NOT_FOUND : ZEM_TK_GENERAL_ERROR;
  }
}

std::unique_ptr<Model> readShown(const Model& assembly, const Component& component) {
  const std::string& directory = assembly.directory;
  const FamilyName name = familyName(component.file);
  if (name.generic.empty()) return readWith(directory, component.file, component.changes);
  const std::unique_ptr<Model> generic = readWith(directory, name.generic, nullptr);
  const std::string instance = component.file.substr(0, component.file.find('<'));
  const std::shared_ptr<const FamilyTable> table = generic->record<Family>().table;
  const nlohmann::json& changes = changesOf(table.get(), *generic, instance);
  return readWith(directory, name.generic,
                  component.changes.is_null() ? changes : chain(changes, component.changes));
}

Model* retrieveChanged(const Model& part, const std::string& name, const nlohmann::json& changes) {
  const std::string key = part.key + " as " + name;
  if (const auto* found = lookUp(session.models, key)) return found->get();
  std::unique_ptr<Model> model = readModel(part.file, changes);
  model->name = part.name;
  model->key = key;
  Loading loading;
  return enter(std::move(model), &loading);
}

ZemStatus eraseModel(Model* model, bool withComponents) {
  if (model->users > 0) return ZEM_TK_E_IN_USE;
  releaseComponents(model, withComponents);
  const std::string key = model->key, changed = key + " as ";
  session.models.erase(key);
  const auto isAlike = [&](std::string_view key) {
    return plat::TakeStartInAnyCase(&key, changed) == 0;
  };
  auto other = session.models.lower_bound(changed);
  while (other != session.models.end() && isAlike(other->first)) {
    other = other->first.starts_with(changed) ? session.models.erase(other) : std::next(other);
  }
  return ZEM_TK_NO_ERROR;
}

void eraseAll() {
  session.models.clear();
  familyTables.clear();
}

ZemStatus renameModel(Model* model, const std::string& name) {
  const std::string key = name + "." + model->extension;
  if (session.models.contains(key)) return ZEM_TK_E_FOUND;
  auto entry = session.models.extract(model->key);
  renameDisplayed(model->key, key);
  entry.key() = model->key = key;
  model->name = name;
  session.models.insert(std::move(entry));
  return ZEM_TK_NO_ERROR;
}

bool forgetFamily(Model* generic) {
  const auto table = std::exchange(generic->record<Family>().table, nullptr);
  return table && !table->instances.empty();
}

ZemStatus loadComponent(Model* assembly, Feature* feature) {
  Component* component = feature->component.get();
  if (!component || component->model) return ZEM_TK_NO_ERROR;
  try {
    Loading loading;
    component->model = loadShown(*assembly, *feature, &loading);
    component->model->users++;
    return ZEM_TK_NO_ERROR;
  } catch (const std::exception& e) {
    fprintf(stderr, "host: %s\n", e.what());
    return ZEM_TK_E_NOT_FOUND;
  }
}

ZemStatus changeComponent(Model* assembly, Feature* feature, const nlohmann::json& changes) {
  Component& component = *feature->component;
  component.changes = chain(component.changes, changes);
  Model* before = component.model;
  dropComponent(feature);
  if (before && before->users == 0) eraseModel(before, true);
  return loadComponent(assembly, feature);
}

void dropComponent(Feature* feature) {
  if (!feature->component || !feature->component->model) return;
  std::exchange(feature->component->model, nullptr)->users--;
}

}  // namespace host

// ---- Host functions

using namespace host;

namespace serve {

int ZemDirectoryCurrentGet(char16_t* path) {
  return copyText(session.directory, path, ZEM_PATH_SIZE);
}

int ZemDirectoryChange(const char16_t* path) {
  std::string directory = plat::ExistingPath(plat::ToUtf8(path));
  if (!plat::IsDirectory(directory.c_str())) return ZEM_TK_INVALID_DIR;
  if (!directory.ends_with("/")) directory += "/";
  session.directory = directory;
  return ZEM_TK_NO_ERROR;
}

// Gives the subtype of an assembly: it is part of a manufacturing model when a file of the same
// name and the extension "mfg" lies beside it.
int ZemFileSubtypeGet(const char16_t* name, const void*, const void*, int* subtype) {
  constexpr int kPlain = 0, kManufacturing = 14;
  const std::filesystem::path file = session.directory + lowered(plat::ToUtf8(name));
  const bool isMade = file.extension() == ".asm" &&
                      std::filesystem::exists(std::filesystem::path(file).replace_extension("mfg"));
  return answer(isMade ? kManufacturing : kPlain, subtype);
}

int ZemMfgAssemGet(ZemMdl model, ZemMdl* assembly) {
  for (const Feature& feature : modelOf(model)->features) {
    Model* part = feature.component ? feature.component->model : nullptr;
    if (!part || part->type != ZEM_MDL_ASSEMBLY) continue;
    *assembly = handleOf(part);
    return ZEM_TK_NO_ERROR;
  }
  return ZEM_TK_E_NOT_FOUND;
}

int ZemMdlnameRetrieve(const char16_t* name, int type, ZemMdl* model) {
  Model* found = nullptr;
  int status = retrieveModel(plat::ToUtf8(name), type, &found);
  *model = handleOf(found);
  return status;
}

int ZemMdlRetrieve(const char16_t* name, int type, ZemMdl* model) {
  return ZemMdlnameRetrieve(name, type, model);
}

int ZemMdlnameInit(const char16_t* name, int type, ZemMdl* model) {
  *model = handleOf(findModel(plat::ToUtf8(name), type));
  return *model ? ZEM_TK_NO_ERROR : ZEM_TK_E_NOT_FOUND;
}

int ZemMdlInit(const char16_t* name, int type, ZemMdl* model) {
  return ZemMdlnameInit(name, type, model);
}

int ZemSessionMdlList(int type, ZemMdl** models, int* count) {
  std::vector<ZemMdl> found;
  for (auto& [name, model] : session.models) {
    if (type == model->type || type == ZEM_MDL_UNUSED) found.push_back(handleOf(model.get()));
  }
  *models = nullptr;
  *count = static_cast<int>(found.size());
  if (found.empty()) return ZEM_TK_E_NOT_FOUND;
  *models = handOut(found);
  return ZEM_TK_NO_ERROR;
}

int ZemMdlErase(ZemMdl model) { return eraseModel(modelOf(model), false); }

int ZemMdlEraseAll(ZemMdl model) { return eraseModel(modelOf(model), true); }

int ZemMdlEraseNotDisplayed() {
  std::vector<std::string> idle;
  for (const auto& [key, model] : session.models) {
    if (model->users == 0 && !isDisplayed(*model)) idle.push_back(key);
  }
  for (const std::string& key : idle) {  // an earlier one may have been erased with its assembly
    if (const auto* model = lookUp(session.models, key)) eraseModel(model->get(), true);
  }
  return ZEM_TK_NO_ERROR;
}

int ZemFaminstanceGenericGet(ZemMdl model, int, ZemMdl* generic) {
  *generic = handleOf(modelOf(model)->generic);
  return *generic ? ZEM_TK_NO_ERROR : ZEM_TK_E_NOT_FOUND;
}
// Gives the errors of a model that was loaded. Here there never are any.
int ZemSolidRetrievalErrorsGet(ZemMdl, void**) { return ZEM_TK_E_NOT_FOUND; }

int ZemMdlTypeGet(ZemMdl model, int* type) {
  *type = modelOf(model)->type;
  return ZEM_TK_NO_ERROR;
}

int ZemMdlFiletypeGet(ZemMdl model, int* fileType) {
  return answer(modelOf(model)->fileType, fileType);
}

int ZemMdlMdlnameGet(ZemMdl model, char16_t* mdlname) {
  return copyText(modelOf(model)->name, mdlname, ZEM_MDLNAME_SIZE);
}

int ZemMdlExtensionGet(ZemMdl model, char16_t* name) {
  return copyText(modelOf(model)->extension, name, ZEM_NAME_SIZE);
}

int ZemMdlDirectoryPathGet(ZemMdl model, char16_t* path) {
  const std::string& directory = modelOf(model)->directory;
  const bool isInWorkspace = directory == session.workspaceDirectory;
  return copyText(isInWorkspace ? session.workspacePlace : directory, path, ZEM_PATH_SIZE);
}

int ZemMdlNameGet(ZemMdl model, char16_t* mdlname) { return ZemMdlMdlnameGet(model, mdlname); }

int ZemMdlOriginGet(ZemMdl model, char16_t* path) {
  return copyText(modelOf(model)->file, path, ZEM_PATH_SIZE);
}

int ZemFileMdlnameParse(const char16_t* fullName, char16_t* directory, char16_t* mdlname,
                        char16_t* extension, int* version) {
  Model name;
  readName(plat::ToUtf8(fullName), &name);
  *version = name.version;
  if (int status = copyText(name.directory, directory, ZEM_PATH_SIZE)) return status;
  if (int status = copyText(name.name, mdlname, ZEM_MDLNAME_SIZE)) return status;
  return copyText(name.extension, extension, ZEM_NAME_SIZE);
}

// Gives the id of the item that stands for the whole model. It is always 0, since the ids of
// features and other items are above 0.
int ZemMdlIdGet(ZemMdl, int* id) { return answer(0, id); }
int ZemMdlToModelitem(ZemMdl model, ZemModelitem* item) {
  *item = {modelOf(model)->type, 0, model};
  return ZEM_TK_NO_ERROR;
}

int ZemMdlRevnumGet(ZemMdl model, int* revision) {
  const std::optional<int>& number = modelOf(model)->record<Nature>().revision;
  return number ? answer(*number, revision) : ZEM_TK_E_NOT_FOUND;
}

int ZemMdlIsSkeleton(ZemMdl model, int* flag) {
  return answer(modelOf(model)->record<Nature>().isSkeleton, flag);
}

}  // namespace serve
