#include "host/standin/functions.h"

#include <algorithm>
#include <cassert>
#include <map>
#include <stdexcept>
#include <type_traits>

#include "host/standin/serve.h"
#include "host/standin/session.h"
#include "host/standin/trace.h"

namespace host {

namespace {

std::map<std::string, Function> functions;
Function idle;  // stands for "no function runs for the plug-in"
Function* running = &idle;

// Returns the status that this call must return because host.json, the settings of this program,
// says so. Returns 0 when the function should work as usual.
int answerAsTold(const Function& function) {
  size_t call = function.answersAlways ? 0 : function.calls - 1;
  return call < function.answers.size() ? function.answers[call] : 0;
}

// Whether a type is a handle: a pointer to a type that is nowhere defined.
template <class T>
concept Handle = std::is_pointer_v<T> && std::is_class_v<std::remove_pointer_t<T>> && !requires {
  sizeof(std::remove_pointer_t<T>);
};

// Whether the plug-in has passed null for a handle, or an item without a model. Its call is then
// refused. For some types of handles null has a meaning, such as "the current view". The functions
// for these types always return false.
template <class T>
bool isMissing(T argument) {
  if constexpr (Handle<T>) return !argument;
  return false;
}
bool isMissing(ZemView) { return false; }                      // null stands for the current view
bool isMissing(ZemOutputBrepRepresentation) { return false; }  // null: the host's settings
bool isMissing(ZemOutputInclusion) { return false; }
bool isMissing(ZemServercheckoutopts) { return false; }
bool isMissing(ZemServerImpexopts) { return false; }
bool isMissing(const ZemModelitem* item) { return !item || !item->owner; }

// Calls `work`, the code behind a function of the interface, and returns its status. Also does what
// all functions have in common: counts and prints the call, and checks the arguments. `P` are the
// parameters without the first one, the application id.
template <class... P>
int call(Function* function, int (*work)(P...), P... arguments) {
  Function* caller = running;
  running = function;
  function->calls++;
  trace::begin(function->name.c_str(), arguments...);
  int status = answerAsTold(*function);
  if (status == kIdle) {
    trace::end(function->name.c_str(), ZEM_TK_NO_ERROR);
    running = caller;
    return ZEM_TK_NO_ERROR;
  }
  if (status == 0 && (isMissing(arguments) || ...)) status = ZEM_TK_BAD_INPUTS;
  if (status == 0) status = work ? work(arguments...) : ZEM_TK_GENERAL_ERROR;
  trace::end(function->name.c_str(), status, arguments...);
  running = caller;
  return status;
}

void endApplication(int) {
  session.isEnding = true;
  trace::begin("zem_term");
  trace::end("zem_term", 0);
}

// ---- The table

std::map<std::string, void (*)()> entries;

template <class Entry>
Function* add(const char* name, bool isServed, Entry entry) {
  entries[std::string(name) + "_v"] = reinterpret_cast<void (*)()>(entry);
  Function* function = &functions[name];
  function->name = name;
  function->isServed = isServed;
  return function;
}

bool isAbsent(const std::string& entryName) {
  auto function = functions.find(entryName.substr(0, entryName.size() - 2));
  return function != functions.end() && function->second.isAbsent;
}

// Defines a type for one function of the interface. Its static member run() is the function that
// the plug-in calls. Its member `function` points to the record that holds the name of the function
// and counts its calls.
#define ZEM_ENTRY(name, parameters, arguments)           \
  struct name##Entry {                                   \
    static inline Function* function;                    \
    static int run parameters { return call arguments; } \
  };
#define ZEM_FUNCTION(name, ...)                                     \
  ZEM_ENTRY(name, (int __VA_OPT__(, ) ZEM_PARAMETERS(__VA_ARGS__)), \
            (function, &serve::name __VA_OPT__(, ) ZEM_ARGUMENTS(__VA_ARGS__)))
#define ZEM_FUNCTION_WITH_MESSAGE_DIR(name, ...)                              \
  ZEM_ENTRY(name, (int, ZEM_PARAMETERS(__VA_ARGS__), const char* messageDir), \
            (function, &serve::name, ZEM_ARGUMENTS(__VA_ARGS__), messageDir))
#include "host/interface/functions.inc"

bool fillEntries() {
#define ZEM_FUNCTION(name, ...) \
  name##Entry::function = add(#name, &serve::name != nullptr, &name##Entry::run);
#define ZEM_FUNCTION_WITH_MESSAGE_DIR(name, ...) \
  name##Entry::function = add(#name, &serve::name != nullptr, &name##Entry::run);
#include "host/interface/functions.inc"
  entries["zem_term_plus"] = reinterpret_cast<void (*)()>(&endApplication);
  return true;
}
// Fills the table of the functions that the plug-in can call. This happens before main, which reads
// host.json, the settings of this program: they name some of these functions.
const bool isFilled = fillEntries();

}  // namespace

// Reads "answers" in host.json, which says what functions return instead of doing their work. For
// example, the value for "ZemMdlErase" can be -4 for all calls, [-4, 0] for the first calls, or
// "idle" to return 0 without doing anything, also in a list. "absent" leaves the function out of
// the table.
void readAnswers(JsonObject& json) {
  for (auto& [name, answer] : json.get<std::map<std::string, nlohmann::json>>("answers", {})) {
    try {
      Function* function = findFunction(name);
      const auto status = [&name = name](const nlohmann::json& one) {
        if (one == "idle") return kIdle;
        if (one.is_number_integer()) return one.get<int>();
        throw std::runtime_error("\"" + name + "\" should have numbers, \"idle\" or \"absent\"");
      };
      if (answer == "absent") {
        function->isAbsent = true;
      } else if (answer.is_array()) {
        for (const nlohmann::json& one : answer) function->answers.push_back(status(one));
      } else {
        function->answers = {status(answer)};
        function->answersAlways = true;
      }
    } catch (const std::exception& e) { json.fail("answers", e.what()); }
  }
}

Function* runningFunction() { return running; }

Function* findFunction(const std::string& name) {
  auto found = functions.find(name);
  if (found == functions.end()) throw std::runtime_error("there is no function " + name);
  return &found->second;
}

const std::vector<HostFunctionEntry>& functionTable() {
  static const std::vector<HostFunctionEntry> table = [] {
    std::vector<HostFunctionEntry> present;
    for (auto& [name, entry] : entries) {  // a map is sorted in plain byte order
      if (!isAbsent(name)) present.push_back({entry, name.c_str()});
    }
    return present;
  }();
  assert(
      std::none_of(table.begin(), table.end(), [](auto& entry) { return isAbsent(entry.name); }));
  return table;
}

// ---- Report

std::string reportFunctions() {
  std::string report;
  for (auto& [name, function] : functions) {
    if (function.calls > 0 && !function.isServed && function.answers.empty()) {
      report += "asked in vain: " + name + " (" + std::to_string(function.calls) + " calls)\n";
    }
    if (function.held != 0) {
      report += "never given back: " + std::to_string(function.held) + " of " + name + "\n";
    }
  }
  return report;
}

}  // namespace host
