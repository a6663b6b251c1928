// The table of functions that this program offers to the plug-in, and what this program notes about
// their calls.
//
// The table is made from host/interface/functions.inc. A function of that list works once it is
// defined in namespace `serve`. Until then it returns ZEM_TK_GENERAL_ERROR, and this program's
// report names it.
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

// Returns the table of the functions that the plug-in can call, sorted by name. The table is made
// at the first call. To leave a function out of it, set the function's member `isAbsent` before.
const std::vector<HostFunctionEntry>& functionTable();

// Returns the interface function that the plug-in has called and that hasn't returned yet.
Function* runningFunction();

// Lists calls of functions that have no code here, and memory that the plug-in didn't free. Returns
// "" when there is neither.
std::string reportFunctions();

}  // namespace host

// This program's own code for the functions that the plug-in can call. Some of these functions have
// no code here. The declarations are weak, so that the address of such a function is null instead
// of an error of the linker.
namespace serve {
#define ZEM_FUNCTION(name, ...) __attribute__((weak)) int name(ZEM_PARAMETERS(__VA_ARGS__));
#define ZEM_FUNCTION_WITH_MESSAGE_DIR(name, ...) \
  __attribute__((weak)) int name(ZEM_PARAMETERS(__VA_ARGS__), const char* messageDir);
#include "host/interface/functions.inc"
}  // namespace serve
