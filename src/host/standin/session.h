// The host's session: its settings and the models in memory.
#pragma once

#include <map>
#include <memory>
#include <string>

#include "host/standin/appearances.h"
#include "host/standin/model.h"

namespace host {

// Ignores case, but tells PLATE.prt from plate.prt.
struct ByFileName {
  bool operator()(const std::string& a, const std::string& b) const;
};

struct Session {
  std::string release = "36";
  std::string build = "2019010";
  std::string dateCode = "M010";
  int locale = 0;
  int runMode = 0;
  std::map<int, std::string> languages;  // of locales: values of their variable
  std::string resourceDirectory;         // of the plug-in
  std::map<int, Color> colors;           // the colour map

  std::string directory;           // where models are looked for; ends in "/"
  std::string workspaceDirectory;  // of the active workspace, which is searched first; "" for none
  std::string workspacePlace;      // how the plug-in knows it: "hdws://ALIAS/NAME/"
  std::map<std::string, std::unique_ptr<Model>, ByFileName> models;  // "plate.prt"

  bool isEnding = false;    // the plug-in asked to be ended
  std::string lastComment;  // in the trail file
};
extern Session session;

// Settings from a JSON file. Throws std::runtime_error.
void readSession(const std::string& file);

// Null when no model of this name and type is in session. Names are compared without case, unless
// files whose names differ in nothing else lie side by side.
Model* findModel(const std::string& name, int type);

// The model from the session, or with all its components from the working directory. A status other
// than 0 comes with a message on standard error.
ZemStatus retrieveModel(const std::string& name, int type, Model** model);

// The same file with other keys, as a model of its own that leaves the session with `part`. Throws
// std::runtime_error.
Model* retrieveChanged(const Model& part, const std::string& name, const nlohmann::json& changes);

// With `withComponents` also the components that no other model needs. ZEM_TK_E_IN_USE while an
// assembly in session shows the model.
ZemStatus eraseModel(Model* model, bool withComponents);

void eraseAll();

// ---- Changes

ZemStatus renameModel(Model* model,
                      const std::string& name);  // ZEM_TK_E_FOUND when the name is taken
bool forgetFamily(Model* generic);               // false when it has no instances
ZemStatus loadComponent(Model* assembly, Feature* component);
void dropComponent(Feature* component);

// ---- Windows

// In the current window. False without a screen.
bool displayModel(Model* model);
bool isDisplayed(const Model& model);
void renameDisplayed(const std::string& key, const std::string& newKey);
void closeWindows();

}  // namespace host
