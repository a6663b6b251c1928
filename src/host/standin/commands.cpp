#include "host/standin/commands.h"

#include <cstdio>
#include <map>
#include <string>
#include <vector>

#include "host/standin/serve.h"
#include "host/standin/session.h"
#include "platform/plat/text.h"

using namespace host;

namespace {

struct Command {
  std::string name;
  ZemCommandAction action;
};

std::vector<Command> commands;    // a command's id is its place plus 1
std::vector<std::string> macros;  // the last one runs first
std::map<std::string, std::string> options;

void runCommand(const std::string& name) {
  for (size_t i = 0; i < commands.size(); i++) {
    if (commands[i].name != name) continue;
    commands[i].action(static_cast<int>(i) + 1, nullptr);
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

void host::runMacros() {
  while (!session.isEnding && !macros.empty()) {
    std::string macro = macros.back();
    macros.pop_back();
    runMacro(macro);
  }
  macros.clear();
  commands.clear();
}

void host::readOptions(JsonObject& json) { options = json.get("options", options); }

namespace serve {

int ZemConfigoptGet(const char16_t* option, char16_t* value) {
  const std::string* found = lookUp(options, plat::ToUtf8(option));
  return found ? copyText(*found, value, ZEM_PATH_SIZE) : ZEM_TK_E_NOT_FOUND;
}

int ZemConfigoptSet(const char16_t* option, const char16_t* value) {
  options[plat::ToUtf8(option)] = plat::ToUtf8(value);
  return ZEM_TK_NO_ERROR;
}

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
  commands.push_back({name, action});
  *command = static_cast<int>(commands.size());
  return ZEM_TK_NO_ERROR;
}

int ZemMenubarmenuPushbuttonAdd(const char*, const char*, const char*, const char*, const char*,
                                int, int command, const char16_t*, const char*) {
  bool isKnown = command > 0 && command <= static_cast<int>(commands.size());
  return isKnown ? ZEM_TK_NO_ERROR : ZEM_TK_BAD_INPUTS;
}

}  // namespace serve
