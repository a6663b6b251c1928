/*
 * Keeps one log for the whole process, to which function calls write lines indented by their
 * depth, along with a stack of the names of calls that haven't returned. llog_enter writes its
 * line and then goes one level deeper; llog_vreturn goes back up first and then writes, so both
 * lines of a call have the same indentation. Calls beyond the maximal depth are counted, but
 * neither named nor written. The state in `callLog` has no lock.
 */
#include "toolkit/report/call_log.h"

#include <string>
#include <vector>

#include "platform/plat/lasting.h"
#include "toolkit/files/stream.h"
#include "toolkit/report/errors.h"
#include "toolkit/report/formatted.h"
#include "toolkit/runtime/arguments.h"
#include "toolkit/runtime/table.h"

namespace {

constexpr size_t kMostNames = 100;
constexpr size_t kLongestPath = 259;

struct CallLog {
  pfa* file = nullptr;
  std::string path;
  int32_t depth = 0;
  int32_t maxDepth = 100;
  std::vector<std::string> names;
  // Needed because a call may lack a name: it was too deep, its name was empty, or `names` was
  // full. llog_vreturn then neither compares nor removes one.
  std::vector<bool> calls;  // for each call that hasn't returned, whether its name is in `names`

  // The depth is that outside the call, so with a maxDepth of 2, calls at depths 0, 1 and 2 are
  // written and one at depth 3 isn't.
  bool isWritten() const { return file && depth <= maxDepth; }
};

plat::Lasting<CallLog> callLog;

// Needs an open file, which callers check with isWritten. At depth 2 the line is
// "llog:|...|...|text".
void writeLine(const std::string& text) {
  std::string line = "llog:|";
  for (int32_t i = 0; i < callLog->depth; i++) line += "...|";
  line += text + '\n';
  // If writing to the log fails, that is ignored, since there is nobody to whom it could be
  // reported.
  static_cast<void>(pfa_write_file(callLog->file, static_cast<int32_t>(line.size()), line.data()));
  llog_flush();
}

}  // namespace

bool llog_open(const char* path) {
  CallLog& log = *callLog;
  if (log.file || !btk_getenv("ZEM_LLOG")) return false;
  log.file = pfa_fopen_name(path, "w", PFA_NEXT);
  if (!log.file) return false;
  log.path = path;
  btkCut(&log.path, kLongestPath);
  // Calls left over from an earlier log are forgotten; maxDepth stays as it was set.
  llog_reset_names();
  log.calls.clear();
  log.depth = 0;
  return true;
}

int32_t llog_close() {
  pfa_dispose(&callLog->file);
  return 1;
}

int32_t llog_flush() {
  if (callLog->file) pfa_flush(callLog->file);
  return 1;
}

bool llog_is_open() { return callLog->file; }
const char* llog_file_name() { return callLog->path.c_str(); }

int32_t llog_enter(const char* name) {
  CallLog& log = *callLog;
  const bool isWritten = log.isWritten();
  log.calls.push_back(isWritten && llog_push_name(name));
  if (isWritten) writeLine(name);
  log.depth++;
  return 1;
}

int32_t llog_printf(const char* format, ...) {
  BTK_WITH_ARGUMENTS(llog_vprintf(format, arguments));
}
int32_t llog_vprintf(const char* format, va_list arguments) {
  if (callLog->isWritten()) writeLine(btkFormatted(format, arguments).value_or(""));
  return 1;
}

int32_t llog_return(const char* name, const char* format, ...) {
  BTK_WITH_ARGUMENTS(llog_vreturn(name, format, arguments));
}
int32_t llog_vreturn(const char* name, const char* format, va_list arguments) {
  CallLog& log = *callLog;
  // Must come before isWritten, so that the same depth is tested as in llog_enter.
  log.depth--;
  // A return without any recorded call counts as named, so that the comparison below reports it.
  const bool isNamed = log.calls.empty() || log.calls.back();
  if (!log.calls.empty()) log.calls.pop_back();
  if (!log.isWritten()) return 1;
  if (isNamed) {
    if (log.names.empty() || log.names.back() != name) {
      dbg_err_crash("llog_return", "function name does not match stack");
    }
    // If dbg_err_crash returns, the latest name is removed even though it didn't match, and the
    // line is still written.
    llog_pop_name(nullptr, 0);
  }
  writeLine(std::string(name) + ' ' + btkFormatted(format, arguments).value_or(""));
  return 1;
}

bool llog_set_max_depth(int32_t depth) {
  if (depth < callLog->depth) return false;
  callLog->maxDepth = depth;
  return true;
}
int32_t llog_get_max_depth() { return callLog->maxDepth; }

bool llog_push_name(const char* name) {
  std::vector<std::string>& names = callLog->names;
  if (!name || !*name || names.size() >= kMostNames) return false;
  names.push_back(name);
  return true;
}

bool llog_pop_name(char* buffer, int32_t room) {
  std::vector<std::string>& names = callLog->names;
  if (names.empty()) return false;
  // copy() returns the number of characters copied, which is where the final 0 belongs: with room
  // for 4, "name" becomes "nam".
  if (buffer && room > 0) buffer[names.back().copy(buffer, room - 1)] = 0;
  names.pop_back();
  return true;
}

void llog_reset_names() { callLog->names.clear(); }
