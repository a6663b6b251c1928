#include "host/standin/session.h"

#include <strings.h>

#include <algorithm>
#include <cassert>
#include <cctype>
#include <cstdio>
#include <cstdlib>
#include <stdexcept>

#include "host/standin/serve.h"
#include "platform/plat/file.h"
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
  const int order = strcasecmp(a.c_str(), b.c_str());
  return order != 0 ? order < 0 : a < b;
}

namespace {

const char* extensionOf(int type) {
  switch (type) {
    case ZEM_MDL_ASSEMBLY:
      return ".asm";
    case ZEM_MDL_PART:
      return ".prt";
    default:
      return "";
  }
}

std::string keyOf(const Model& model) { return model.name + "." + model.extension; }

// The file itself, else its newest version ("frame.asm.12"); "" when there is none.
std::string findFile(const std::string& directory, const std::string& fileName) {
  return plat::ExistingVersion(directory + fileName);
}

Model* findLoaded(const std::string& fileName) {
  if (auto exact = session.models.find(fileName); exact != session.models.end()) {
    return exact->second.get();
  }
  std::string first = fileName;  // of all its spellings
  for (char& c : first) c = static_cast<char>(toupper(static_cast<unsigned char>(c)));
  auto other = session.models.lower_bound(first);
  if (other == session.models.end() || strcasecmp(other->first.c_str(), fileName.c_str()) != 0) {
    return nullptr;
  }
  Model* model = other->second.get();
  const std::string twin = model->directory + fileName;
  return findFile(model->directory, fileName).starts_with(twin) ? nullptr : model;
}

void releaseComponents(Model* model, bool erase) {
  for (Feature& feature : model->features) {
    if (!feature.component || !feature.component->model) continue;
    Model* child = feature.component->model;
    feature.component->model = nullptr;
    child->users--;
    if (erase && child->users == 0) eraseModel(child, true);
  }
}

// The assemblies whose components are being loaded, from the top down.
using Loading = std::vector<std::string>;

Model* load(const std::string& directory, const std::string& fileName, Loading* loading);

void loadComponents(Model* model, Loading* loading) {
  for (Feature& feature : model->features) {
    Component* component = feature.component.get();
    if (!component || !component->isLoaded) continue;
    if (feature.status == ZEM_FEAT_SUPPRESSED) continue;
    try {
      component->model = load(model->directory, component->file, loading);
    } catch (const std::exception& e) {
      throw std::runtime_error(std::string(e.what()) + "\n  in component " +
                               std::to_string(feature.id) + " of " + model->file);
    }
    component->model->users++;
  }
}

Model* load(const std::string& directory, const std::string& fileName, Loading* loading) {
  if (Model* model = findLoaded(fileName)) return model;
  std::string file = findFile(directory, fileName);
  if (file.empty()) throw std::runtime_error(directory + fileName + ": no such file");
  if (std::count(loading->begin(), loading->end(), file) > 0) {
    throw std::runtime_error(fileName + ": is a component of itself");
  }
  std::unique_ptr<Model> model = readModel(file);
  loading->push_back(file);
  try {
    loadComponents(model.get(), loading);
  } catch (...) {
    releaseComponents(model.get(), false);
    throw;
  }
  loading->pop_back();
  const std::string key = keyOf(*model);
  return (session.models[key] = std::move(model)).get();
}

}  // namespace

Model* findModel(const std::string& name, int type) { return findLoaded(name + extensionOf(type)); }

int retrieveModel(const std::string& name, int type, Model** model) {
  std::string fileName = name + extensionOf(type);
  assert(session.directory.ends_with('/'));
  try {
    Loading loading;
    *model = load(session.directory, fileName, &loading);
    return ZEM_TK_NO_ERROR;
  } catch (const std::exception& e) {
    fprintf(stderr, "host: can't retrieve %s\n  %s\n", fileName.c_str(), e.what());
    return findFile(session.directory, fileName).empty() ? ZEM_TK_E_NOT_FOUND
                                                         : ZEM_TK_GENERAL_ERROR;
  }
}

int eraseModel(Model* model, bool withComponents) {
  if (model->users > 0) return ZEM_TK_E_IN_USE;
  releaseComponents(model, withComponents);
  session.models.erase(keyOf(*model));
  return ZEM_TK_NO_ERROR;
}

void eraseAll() {
  while (!session.models.empty()) {
    for (auto& [key, model] : session.models) {
      if (eraseModel(model.get(), true) == ZEM_TK_NO_ERROR) break;
    }
  }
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

int ZemFileSubtypeGet(const char16_t*, const void*, const void*, int* subtype) {
  *subtype = 0;
  return ZEM_TK_NO_ERROR;
}

int ZemMdlnameRetrieve(const char16_t* name, int type, ZemMdl* model) {
  Model* found = nullptr;
  int status = retrieveModel(plat::ToUtf8(name), type, &found);
  *model = handleOf(found);
  return status;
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

// No model is an instance of a family or had trouble when it was loaded.
int ZemFaminstanceGenericGet(ZemMdl, int, ZemMdl*) { return ZEM_TK_E_NOT_FOUND; }
int ZemSolidRetrievalErrorsGet(ZemMdl, void**) { return ZEM_TK_E_NOT_FOUND; }

int ZemMdlTypeGet(ZemMdl model, int* type) {
  *type = modelOf(model)->type;
  return ZEM_TK_NO_ERROR;
}

int ZemMdlFiletypeGet(ZemMdl model, int* fileType) { return ZemMdlTypeGet(model, fileType); }

int ZemMdlMdlnameGet(ZemMdl model, char16_t* mdlname) {
  return copyText(modelOf(model)->name, mdlname, ZEM_MDLNAME_SIZE);
}

int ZemMdlExtensionGet(ZemMdl model, char16_t* name) {
  return copyText(modelOf(model)->extension, name, ZEM_NAME_SIZE);
}

int ZemMdlDirectoryPathGet(ZemMdl model, char16_t* path) {
  return copyText(modelOf(model)->directory, path, ZEM_PATH_SIZE);
}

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

// A model as an item has the id 0, which no feature has.
int ZemMdlToModelitem(ZemMdl model, ZemModelitem* item) {
  *item = {modelOf(model)->type, 0, model};
  return ZEM_TK_NO_ERROR;
}

int ZemMdlIsSkeleton(ZemMdl, int* flag) { return answer(0, flag); }
int ZemMdlIsEcadBoard(ZemMdl, int* flag) { return answer(0, flag); }
int ZemMdlIsSolidWeld(ZemMdl, int* flag) { return answer(0, flag); }
int ZemMdlDetailOptionGet(ZemMdl, const char16_t*, char16_t*) { return ZEM_TK_E_NOT_FOUND; }

}  // namespace serve
