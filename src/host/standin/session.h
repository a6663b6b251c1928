// This program's session: its settings and the models in memory.
#pragma once

#include <map>
#include <memory>
#include <string>

#include "host/standin/appearances.h"
#include "host/standin/model.h"

namespace host {

// Orders file names without regard to case. Only names that differ in nothing else are ordered by
// case, so PLATE.prt and plate.prt are different keys.
struct ByFileName {
  bool operator()(const std::string& a, const std::string& b) const;
};

struct Session {
  std::string release = "36";
  std::string build = "2019010";
  std::string dateCode = "M010";
  int locale = 0;
  int runMode = 0;
  std::map<int, std::string> languages;  // by locale: the value of its language variable
  std::string resourceDirectory;         // of the plug-in
  std::map<int, Color> colors;           // the colour map

  std::string directory;           // where models are looked for; ends in "/"
  std::string workspaceDirectory;  // of the active workspace, which is searched first; "" for none
  std::string workspacePlace;      // the plug-in's name for that directory: "hdws://ALIAS/NAME/"
  // All models in memory, by the names of their files, such as "plate.prt".
  std::map<std::string, std::unique_ptr<Model>, ByFileName> models;

  bool isEnding = false;    // the plug-in asked to be ended
  std::string lastComment;  // in the trail file
};
extern Session session;

// Reads host.json, the settings of this program, from the path `file`. Throws std::runtime_error
// when the file is missing or has an error.
void readSession(const std::string& file);

// Returns a model that is in memory, or null when there is none of this name and type. Case is
// ignored, unless the folder has several files whose names differ only in case.
Model* findModel(const std::string& name, int type);

// Finds the model in the session. Otherwise loads it with all its components from the active
// workspace or the working directory. Writes a message to standard error when that fails.
ZemStatus retrieveModel(const std::string& name, int type, Model** model);

// Reads the model that a component shows, but neither enters it in the session nor reads the files
// of its own components. Throws std::runtime_error, also when its file is missing.
std::unique_ptr<Model> readShown(const Model& assembly, const Component& component);

// Loads the file of `part` with `changes`, as a separate model, which is erased together with
// `part`. `name` tells such models of the same part apart: when one of this name is in memory, it
// is returned. Throws std::runtime_error.
Model* retrieveChanged(const Model& part, const std::string& name, const nlohmann::json& changes);

// Erases the model, and with `withComponents` also those of its components that no other model
// needs. Returns ZEM_TK_E_IN_USE while an assembly in memory shows the model.
ZemStatus eraseModel(Model* model, bool withComponents);

void eraseAll();

// ---- Changes

ZemStatus renameModel(Model* model,
                      const std::string& name);  // ZEM_TK_E_FOUND when the name is taken
bool forgetFamily(Model* generic);               // false when it has no instances
ZemStatus loadComponent(Model* assembly, Feature* component);
void dropComponent(Feature* component);
// Gives a component a model of its own, which `changes` distinguish from the present one. They may
// be an empty object.
ZemStatus changeComponent(Model* assembly, Feature* component, const nlohmann::json& changes);

// ---- Windows

// Shows the model in the current window. Returns false when this program has no screen.
bool displayModel(Model* model);
bool isDisplayed(const Model& model);
void renameDisplayed(const std::string& key, const std::string& newKey);
void closeWindows();

}  // namespace host
