// Options, macros, and commands with their buttons in menus and ribbons.

#include "host/standin/commands.h"

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <map>
#include <string>
#include <vector>

#include "host/standin/serve.h"
#include "host/standin/session.h"
#include "platform/plat/path.h"
#include "platform/plat/text.h"

using namespace host;

namespace {

struct Command {
  std::string name;
  ZemCommandAction action;
  std::vector<std::string> labels;  // of its buttons
};

std::vector<Command> commands;    // the id of a command is its index plus 1
std::vector<std::string> macros;  // the last one runs first
// The commands that the user is supposed to call, from host.json, the settings of this program.
// Each is given by its name or by the label of its button.
std::vector<std::string> wishes;
std::map<std::string, std::string> options;

Command* findCommand(int id) {
  const bool isKnown = id > 0 && id <= static_cast<int>(commands.size());
  return isKnown ? &commands[id - 1] : nullptr;
}

bool isCalled(const Command& command, const std::string& name) {
  return command.name == name || std::count(command.labels.begin(), command.labels.end(), name) > 0;
}

void runCommand(const std::string& name) {
  for (size_t i = 0; i < commands.size(); i++) {
    if (!isCalled(commands[i], name)) continue;
    commands[i].action(static_cast<int>(i) + 1, nullptr);
    return;
  }
  if (name == "ZemCmdWinCloseGroup") {
    closeWindows();
  } else if (name == "ZemCmdModelEraseNotDisp") {
    eraseAll();
  } else if (name != "ZemCmdModelErase") {
    fprintf(stderr, "host: there is no command %s\n", name.c_str());
  }
}

// Runs the command X for each "~ Command `X`;" in a macro. Other parts of a macro, which operate
// dialogs, are ignored.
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

void runWaiting() {
  while (!session.isEnding && !macros.empty()) {
    std::string macro = macros.back();
    macros.pop_back();
    runMacro(macro);
  }
}

ZemStatus addLabel(int command, const char* label) {
  Command* found = findCommand(command);
  if (!found) return ZEM_TK_BAD_INPUTS;
  found->labels.push_back(label);
  return ZEM_TK_NO_ERROR;
}

}  // namespace

void host::runMacros() {
  runWaiting();
  for (const std::string& wish : wishes) {
    if (session.isEnding) break;
    runCommand(wish);
    runWaiting();
  }
  macros.clear();
  commands.clear();
}

void host::readCommands(JsonObject& json) { wishes = json.get("commands", wishes); }

void host::readOptions(JsonObject& json) { options = json.get("options", options); }

namespace serve {

int ZemConfigoptGet(const char16_t* option, char16_t* value) {
  const std::string* found = lookUp(options, plat::ToUtf8(option));
  return found ? copyText(*found, value, ZEM_PATH_SIZE) : ZEM_TK_E_NOT_FOUND;
}

// An empty value removes the option.
int ZemConfigoptSet(const char16_t* option, const char16_t* value) {
  if (*value) {
    options[plat::ToUtf8(option)] = plat::ToUtf8(value);
  } else {
    options.erase(plat::ToUtf8(option));
  }
  return ZEM_TK_NO_ERROR;
}

int ZemTextureResetSearchpath() { return ZemConfigoptSet(u"texture_path", u""); }

int ZemTrailfileCommentWrite(const char16_t* comment) {
  session.lastComment = plat::ToUtf8(comment);
  return ZEM_TK_NO_ERROR;
}

int ZemMacroLoad(const char16_t* macro) {
  macros.push_back(plat::ToUtf8(macro));
  return ZEM_TK_NO_ERROR;
}

int ZemCmdActionAdd(const char* name, ZemCommandAction action, int, const void*, int, int,
                    int* command) {
  commands.push_back({name, action, {}});
  *command = static_cast<int>(commands.size());
  return ZEM_TK_NO_ERROR;
}

int ZemMenubarmenuPushbuttonAdd(const char*, const char*, const char* label, const char*,
                                const char*, int, int command, const char16_t*, const char*) {
  return addLabel(command, label);
}

// Reads the file that places the plug-in's commands in the ribbon. Each line names a command. Fails
// when the plug-in hasn't added one of them.
int ZemRibbonDefinitionfileLoad(const char16_t* file) {
  const std::string path = session.resourceDirectory + "/" + plat::ToUtf8(file);
  std::ifstream lines(plat::ExistingPath(path));
  if (!lines) return ZEM_TK_E_NOT_FOUND;
  for (std::string line; std::getline(lines, line);) {
    if (line.empty() || line[0] == '#') continue;
    const auto isIt = [&](const Command& command) { return command.name == line; };
    if (std::none_of(commands.begin(), commands.end(), isIt)) return ZEM_TK_INVALID_FILE;
  }
  return ZEM_TK_NO_ERROR;
}

int ZemCmdDesignate(int command, const char* label, const char*, const char*, const char16_t*,
                    const char*) {
  return addLabel(command, label);
}

}  // namespace serve
