// The table of functions that the host offers to the plug-in, and what the host notes about their
// calls.
//
// The table is made from host/interface/functions.inc. A function of that list works once it is
// defined in namespace `serve`. Until then it returns ZEM_TK_GENERAL_ERROR, and the host's report
// names it.
#pragma once

#include <string>
#include <vector>

#include "host/interface/pairs.h"
#include "host/interface/zem.h"

namespace host {

constexpr int kIdle = 1 << 30;  // in place of a status: return success without doing anything

struct Function {
  std::string name;
  bool isServed = false;
  bool isAbsent = false;       // left out of the table on purpose
  std::vector<int> answers;    // results of the first calls; 0 to work as usual
  bool answersAlways = false;  // `answers` has a single entry, which is for all calls
  int calls = 0;
  int held = 0;  // arrays, texts and records that it made and that aren't freed yet
};

Function* findFunction(const std::string& name);  // throws for an unknown name

// Returns the table, sorted by name. The first call makes it, so `isAbsent` has to be set before.
const std::vector<HostFunctionEntry>& functionTable();

// Returns the function that is working for the plug-in at the moment.
Function* runningFunction();

// Lists calls of functions that the host doesn't serve, and memory that the plug-in didn't free.
// Returns "" when there is neither.
std::string reportFunctions();

}  // namespace host

// The functions are declared weak, so one without a definition has a null address. That is how the
// table recognises it.
namespace serve {
#define ZEM_FUNCTION(name, ...) __attribute__((weak)) int name(ZEM_PARAMETERS(__VA_ARGS__));
#define ZEM_FUNCTION_WITH_MESSAGE_DIR(name, ...) \
  __attribute__((weak)) int name(ZEM_PARAMETERS(__VA_ARGS__), const char* messageDir);
#include "host/interface/functions.inc"
}  // namespace serve
