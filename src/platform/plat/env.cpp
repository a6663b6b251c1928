#include "platform/plat/env.h"

#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <string_view>

#include "platform/plat/file.h"
#include "platform/plat/growing_list.h"
#include "platform/plat/module.h"
#include "platform/plat/text.h"

namespace plat {
namespace {

struct Value {
  std::string text;
  Value* next;
};

// An environment variable that this system has set. An empty value hides the host's variable of the
// same name.
struct Variable {
  std::string text;  // the name of the variable
  Variable* next;
  std::atomic<Value*> values = nullptr;  // all values so far, since callers may still use old ones
  std::atomic<const char*> value = nullptr;  // the current value; null until the variable is set

  ~Variable() { FreeEntries(&values); }
};

constinit std::atomic<Variable*> variables{nullptr};

const char* OwnValue(std::string_view name) {
  const Variable* variable = FindEntry(variables.load(), name);
  return variable ? variable->value.load() : nullptr;
}

// Frees the list when the module is unloaded. The priority 101 makes this destructor run after all
// other code of the module.
__attribute__((destructor(101))) void FreeVariables() {
  if (!IsProcessExiting()) FreeEntries(&variables);
}

}  // namespace

const char* FindEnv(const char* name) {
  const char* own = OwnValue(name);
  if (!own) return getenv(name);
  return *own ? own : nullptr;
}

const char* GetEnv(const char* name) {
  const char* value = FindEnv(name);
  return value && *value ? value : nullptr;
}

bool PutEnv(const char* assignment) {
  const char* equals = strchr(assignment, '=');
  if (!equals || equals == assignment) {
    errno = EINVAL;
    return false;
  }
  Variable* variable = KeepEntry(&variables, std::string_view(assignment, equals));
  variable->value = KeepEntry(&variable->values, std::string_view(equals + 1))->text.c_str();
  return true;
}

std::vector<std::string> Environment() {
  std::vector<std::string> all;
  for (char** entry = environ; entry && *entry; entry++) {
    const std::string_view text = *entry;
    if (!OwnValue(text.substr(0, text.find('=')))) all.emplace_back(text);
  }
  for (const Variable* own = variables; own; own = own->next) {
    const char* value = own->value;
    if (value && *value) all.push_back(own->text + "=" + value);
  }
  return all;
}

std::vector<std::string> PathList() {
  const char* path = GetEnv("PATH");
  return Split(path ? path : "", ':');
}

std::string TempFolder() {
  std::string unsafe;
  for (const char* name : {"TMPDIR", "TEMP", "TMP"}) {
    const char* folder = GetEnv(name);
    if (folder && !AnyoneMayReplace(folder)) return folder;
    if (folder && unsafe.empty()) unsafe = folder;
  }
  return unsafe.empty() || access("/tmp", W_OK) == 0 ? "/tmp" : unsafe;
}

}  // namespace plat
