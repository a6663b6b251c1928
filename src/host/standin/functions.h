// The host's function table: what the plug-in finds by name, and what the host notes about each
// call.
//
// The table is made from host/interface/functions.inc. A function of the list works once it is
// defined in namespace `serve`; until then the host answers like one that lacks it, and says so in
// its report.
#pragma once

#include <string>
#include <vector>

#include "host/interface/pairs.h"
#include "host/interface/zem.h"

namespace host {

constexpr int kIdle = 1 << 30;  // in place of a status: success, and nothing done

struct Function {
  std::string name;
  bool isServed = false;
  bool isAbsent = false;       // left out of the table on purpose
  std::vector<int> answers;    // for the first calls, 0 to work as usual
  bool answersAlways = false;  // the one answer holds for all calls
  int calls = 0;
  int held = 0;  // arrays, texts and records of its making that haven't come back
};

Function* findFunction(const std::string& name);  // throws for an unknown name

// Sorted by name. Made at the first call, so `isAbsent` must be set before.
const std::vector<HostFunctionEntry>& functionTable();

// The function that works for the plug-in at the moment.
Function* runningFunction();

// What the plug-in asked in vain, and what it kept. Empty when all is well.
std::string reportFunctions();

}  // namespace host

// Weak: a function without a definition has no address, which is how the table knows.
namespace serve {
#define ZEM_FUNCTION(name, ...) __attribute__((weak)) int name(ZEM_PARAMETERS(__VA_ARGS__));
#define ZEM_FUNCTION_WITH_MESSAGE_DIR(name, ...) \
  __attribute__((weak)) int name(ZEM_PARAMETERS(__VA_ARGS__), const char* messageDir);
#include "host/interface/functions.inc"
}  // namespace serve
