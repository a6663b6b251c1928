#include "host/standin/session.h"

#include <algorithm>
#include <cassert>
#include <cstdio>
#include <cstdlib>
#include <stdexcept>

#include "host/standin/functions.h"
#include "host/standin/json.h"
#include "platform/plat/file.h"
#include "platform/plat/find.h"
#include "platform/plat/path.h"

namespace host {

Session session;

// ---- Settings

namespace {

// "ZemMdlErase": -4 (always), [-4, 0] (the first calls) or "absent" (not in the table).
void readAnswer(const std::string& name, const nlohmann::json& answer) {
  Function* function = findFunction(name);
  if (answer == "absent") {
    function->isAbsent = true;
  } else if (answer.is_number_integer()) {
    function->answers = {answer.get<int>()};
    function->answersAlways = true;
  } else {
    function->answers = answer.get<std::vector<int>>();
  }
}

}  // namespace

void readSession(const std::string& file) {
  nlohmann::json parsed = parseJson(file);
  JsonObject json(file, "", parsed);
  session.release = json.get("release", session.release);
  session.build = json.get("build", session.build);
  session.dateCode = json.get("datecode", session.dateCode);
  session.locale = json.get("locale", session.locale);
  session.options = json.get("options", session.options);
  for (auto& [index, color] : json.get<std::map<std::string, Color>>("colours", {})) {
    session.colors[atoi(index.c_str())] = color;
  }
  for (auto& [name, answer] : json.get<std::map<std::string, nlohmann::json>>("answers", {})) {
    try {
      readAnswer(name, answer);
    } catch (const std::exception& e) { json.fail("answers", e.what()); }
  }
  json.finish();
}

// ---- Models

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

Model* findLoaded(const std::string& fileName) {
  auto found = session.models.find(lowered(fileName));
  return found != session.models.end() ? found->second.get() : nullptr;
}

// The file itself, else its newest version ("frame.asm.12"); "" when there is none.
std::string findFile(const std::string& directory, const std::string& fileName) {
  std::string file = plat::ExistingPath(directory + fileName);
  if (plat::Exists(file.c_str())) return file;
  int newest = 0;
  for (const plat::FoundFile& found : plat::Find(directory + fileName + ".*")) {
    int version = atoi(found.name.c_str() + fileName.size() + 1);
    if (version <= newest) continue;
    newest = version;
    file = directory + found.name;
  }
  return newest > 0 ? file : "";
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
      throw std::runtime_error(model->file + ": component " + std::to_string(feature.id) + "\n  " +
                               e.what());
    }
    component->model->users++;
  }
}

Model* load(const std::string& directory, const std::string& fileName, Loading* loading) {
  if (Model* model = findLoaded(fileName)) return model;
  std::string key = lowered(fileName);
  if (std::count(loading->begin(), loading->end(), key) > 0) {
    throw std::runtime_error(fileName + ": is a component of itself");
  }
  std::string file = findFile(directory, fileName);
  if (file.empty()) throw std::runtime_error(directory + fileName + ": no such file");
  std::unique_ptr<Model> model = readModel(file);
  loading->push_back(key);
  try {
    loadComponents(model.get(), loading);
  } catch (...) {
    releaseComponents(model.get(), false);
    throw;
  }
  loading->pop_back();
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
  session.models.erase(lowered(model->name + "." + model->extension));
  return ZEM_TK_NO_ERROR;
}

// ---- Macros

namespace {

void eraseAll() {
  while (!session.models.empty()) {
    for (auto& [key, model] : session.models) {
      if (eraseModel(model.get(), true) == ZEM_TK_NO_ERROR) break;
    }
  }
}

void runCommand(const std::string& name) {
  for (size_t i = 0; i < session.commands.size(); i++) {
    if (session.commands[i].name != name) continue;
    session.commands[i].action(static_cast<int>(i) + 1, nullptr);
    return;
  }
  if (name == "ZemCmdModelEraseNotDisp") {
    eraseAll();  // no window shows a model
  } else if (name != "ZemCmdModelErase" && name != "ZemCmdWinCloseGroup") {
    fprintf(stderr, "host: a macro runs the unknown command %s\n", name.c_str());
  }
}

// "~ Command `X`;" runs X; what a macro does to dialogs has no meaning here.
void runMacro(const std::string& macro) {
  const std::string start = "~ Command `";
  size_t at = 0;
  while ((at = macro.find(start, at)) != std::string::npos) {
    at += start.size();
    size_t end = macro.find('`', at);
    if (end == std::string::npos) return;
    runCommand(macro.substr(at, end - at));
  }
}

}  // namespace

void runMacros() {
  while (!session.isEnding && !session.macros.empty()) {
    std::string macro = session.macros.back();
    session.macros.pop_back();
    runMacro(macro);
  }
}

}  // namespace host
