#include "host/standin/plugin.h"

#include <dlfcn.h>

#include <cstdio>
#include <stdexcept>

#include "host/standin/commands.h"
#include "host/standin/functions.h"
#include "host/standin/session.h"
#include "platform/plat/env.h"
#include "platform/plat/module.h"
#include "platform/plat/path.h"
#include "platform/plat/text.h"

#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/lsan_interface.h>
#endif

namespace host {

namespace {

bool start(void* library, const std::string& path) {
  auto initialize =
      reinterpret_cast<ZemInitialize>(plat::ModuleSymbol(library, "user_initialize_plus"));
  if (!initialize) throw std::runtime_error(path + ": isn't a plug-in");
  const std::vector<HostFunctionEntry>& table = functionTable();
  const char* home = plat::GetEnv("KSTEL_HOME");
  char16_t message[ZEM_MESSAGE_SIZE] = {};
  const int applicationId = 1;
  const int language = 6;  // "usascii"
  int status = initialize(0, nullptr, session.release.c_str(), session.build.c_str(), 0, message,
                          home ? home : ".", plat::ToUtf16(path).c_str(), path.c_str(),
                          applicationId, 0, table.data(), static_cast<int>(table.size()), language);
  if (status == ZEM_TK_NO_ERROR) return true;
  fprintf(stderr, "host: the plug-in doesn't start: %d %s\n", status,
          plat::ToUtf8(message).c_str());
  return false;
}

void stop(void* library, const std::string& path) {
  auto terminate =
      reinterpret_cast<ZemTerminate>(plat::ModuleSymbol(library, "user_terminate_plus"));
  if (terminate) terminate();
#ifdef __SANITIZE_ADDRESS__
  __lsan_do_leak_check();  // while the library's own data can still be seen
#endif
  plat::ModuleUnload(library);
  if (dlopen(path.c_str(), RTLD_NOW | RTLD_NOLOAD)) {
    fprintf(stderr, "host: the plug-in stays in memory\n");
  }
}

// Whether all of the plug-in's conversions (jobs) have succeeded. The plug-in says so when it ends:
// its last comment in the trail file, a log of the session, ends with "N jobs, M failed".
bool haveJobsSucceeded() {
  const std::string& comment = session.lastComment;
  size_t at = comment.rfind(", ");
  if (at == std::string::npos || !comment.ends_with(" failed")) {
    fprintf(stderr, "host: the plug-in ended without a word about its jobs\n");
    return false;
  }
  return comment.compare(at, std::string::npos, ", 0 failed") == 0;
}

}  // namespace

bool runPlugin(const std::string& file) {
  std::string path = plat::ExistingPath(file);
  void* library = plat::ModuleLoad(path.c_str());
  if (!library) throw std::runtime_error(plat::ModuleError());
  session.isEnding = false;
  session.lastComment.clear();
  bool isStarted = start(library, path);
  if (isStarted) runMacros();
  stop(library, path);
  return isStarted && haveJobsSucceeded();
}

}  // namespace host
