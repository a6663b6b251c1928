// The host's session: its settings, the models in memory, the plug-in's commands and the macros
// that wait until the host is idle.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "host/standin/model.h"

namespace host {

struct Command {
  std::string name;
  ZemCommandAction action;
};

struct Session {
  std::string release = "36";
  std::string build = "2019010";
  std::string dateCode = "M010";
  int locale = 0;
  std::map<std::string, std::string> options;
  std::map<int, Color> colors;

  std::string directory;                                 // where models are looked for; ends in "/"
  std::map<std::string, std::unique_ptr<Model>> models;  // by file name in lower case
  std::vector<Command> commands;                         // a command's id is its place plus 1
  std::vector<std::string> macros;                       // the last one runs first

  bool isEnding = false;    // the plug-in asked to be ended
  std::string lastComment;  // in the trail file
};
extern Session session;

// Settings from a JSON file. Throws std::runtime_error.
void readSession(const std::string& file);

// Null when no model of this name and type is in session. Names are compared without case.
Model* findModel(const std::string& name, int type);

// The model from the session, or with all its components from the working directory. A status other
// than 0 comes with a message on standard error.
int retrieveModel(const std::string& name, int type, Model** model);

// With `withComponents` also the components that no other model needs. ZEM_TK_E_IN_USE while an
// assembly in session shows the model.
int eraseModel(Model* model, bool withComponents);

// Runs macros until none is left or the plug-in asks to be ended.
void runMacros();

}  // namespace host
