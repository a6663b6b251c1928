/*
 * Connects the converter with its host. At start-up the host's function table, paths and language
 * are stored in startUp, which the stubs and the folder functions read. A stub finds its target by
 * name in that table, keeps it and adds the application id to the call. setup_text_dirs derives
 * the folders of texts from the stored root and tells the host the resource folder.
 * user_initialize_plus must have stored the table before a stub runs, and it returns at the first
 * step that fails.
 */
#include "converter/client/client.h"

#include <cassert>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <set>
#include <string>

#include "converter/client/file_operations.h"
#include "converter/client/host.h"
#include "driver/dvcon/options.h"
#include "foundation/dpg/error.h"
#include "platform/plat/standard_streams.h"
#include "platform/plat/text.h"
#include "platform/win/except.h"
#include "toolkit/core/hooks.h"
#include "toolkit/core/start.h"
#include "toolkit/core/status.h"
#include "toolkit/files/services/folders_by_name.h"
#include "toolkit/processes/trace_log.h"
#include "toolkit/report/errors.h"
#include "toolkit/report/run_mode.h"
#include "toolkit/report/serious_error.h"
#include "toolkit/runtime/text_mode.h"
#include "toolkit/services/release.h"
#include "toolkit/text/language.h"

namespace {

// What the host has passed to the converter, which is a plug-in of the host, at start-up. The
// function table and the C strings belong to the host.
struct {
  // -1 here and -2 in `language` mean that the host hasn't started the converter yet;
  // reportBeforeStart tests for both.
  int applicationId = -1;
  int language = -2;
  const char* hostRelease = "";
  const char* hostBuild = "";
  std::string textRoot;
  std::string libraryPath;
  std::u16string wideLibraryPath;
  // Must be sorted by name in the order of strcmp, because find_host_function searches it by
  // halves. Only the pointer is kept, so the table must outlive the lookups.
  const HostFunctionEntry* functions = nullptr;
  int functionCount = 0;
} startUp;

// Empty until setup_text_dirs fills them. The get functions return these buffers themselves, so a
// later change of language shows through pointers handed out earlier.
char menuDir[ZEM_PATH_SIZE];
char messageDir[ZEM_PATH_SIZE];
char resourceDir[ZEM_PATH_SIZE];

// Returns the host's function with this name. If the host doesn't have it, reports that and returns
// null. The toolkit gets each report, but prints none by default. So the first report for a
// function also prints a warning, because otherwise nobody could explain why a part of the result
// is missing.
void* requireHostFunction(const char* name) {
  assert(startUp.applicationId != -1);
  void* function = find_host_function(name);
  if (function) return function;
  dbg_err_crash(name, "couldn't find pointer to Tarn-side function");
  static std::set<std::string> warned;
  if (warned.insert(name).second) dpgWarning(1, "The host has no function %s\n", name);
  return nullptr;
}

// Copies a path into a buffer for a folder. A path that is too long is truncated.
void setDir(char (&directory)[ZEM_PATH_SIZE], const std::string& path) {
  snprintf(directory, sizeof(directory), "%s", path.c_str());
}

int storeResourceDir() { return ZemUIResourcepathStore(plat::ToUtf16(resourceDir).c_str()); }

void reportBeforeStart(const char* routine) {
  if (startUp.applicationId == -1 || startUp.language == -2) {
    dbg_err_crash(routine, "called before PDP_INIT_FUNC");
  }
}

}  // namespace

// ---- Host functions

void* find_host_function(const char* name) {
  // Halves the range from low to high until the name is met or the range is empty. With 7 entries
  // the first comparison is at index 3, and a greater name continues with 4 to 6. An empty table
  // gives high = -1, so no entry is read.
  const HostFunctionEntry* entries = startUp.functions;
  int low = 0;
  int high = startUp.functionCount - 1;
  while (low <= high) {
    int middle = low + (high - low) / 2;
    int order = strcmp(name, entries[middle].name);
    if (order == 0) return reinterpret_cast<void*>(entries[middle].function);
    if (order > 0) {
      low = middle + 1;
    } else {
      high = middle - 1;
    }
  }
  return nullptr;
}

// ZEM_STUB defines the function `name` of the host interface. At its first call, this function
// looks up the host's own function, which is called `name_v`. It passes all calls on to that.
// clang-format off
#define ZEM_STUB(name, types, arguments, ...)                                                     \
  int name(ZEM_PARAMETERS(__VA_ARGS__)) {                                                         \
    static int (*target) types = nullptr;                                                         \
    if (!target) {                                                                                \
      target = reinterpret_cast<decltype(target)>(requireHostFunction(#name "_v"));               \
      if (!target) return ZEM_TK_GENERAL_ERROR;                                                   \
    }                                                                                             \
    return target arguments;                                                                      \
  }
// Puts the application id before the caller's arguments; __VA_OPT__ drops the comma if there are
// none. After a failed lookup the target stays null, so the next call searches and reports again.
#define ZEM_FUNCTION(name, ...)                                                                   \
  ZEM_STUB(name, (int __VA_OPT__(, ) ZEM_TYPES(__VA_ARGS__)),                                     \
           (startUp.applicationId __VA_OPT__(, ) ZEM_ARGUMENTS(__VA_ARGS__)), __VA_ARGS__)
#define ZEM_FUNCTION_WITH_MESSAGE_DIR(name, ...)                                                  \
  ZEM_STUB(name, (int, ZEM_TYPES(__VA_ARGS__), const char*),                                      \
           (startUp.applicationId, ZEM_ARGUMENTS(__VA_ARGS__), messageDir), __VA_ARGS__)
#include "host/interface/functions.inc"
// clang-format on

void zem_term() {
  void* function = requireHostFunction("zem_term_plus");
  if (function) reinterpret_cast<void (*)(int)>(function)(startUp.applicationId);
}

int get_host_release(int* release) {
  static int number = -1;
  // atoi reads the leading digits, so "36" gives 36. The number is kept from the first call on; a
  // call before start-up would keep the 0 of the empty default.
  if (number == -1) number = atoi(startUp.hostRelease);
  if (number < 29) return -1;
  *release = number;
  return 0;
}

// ---- Directories

const char* get_menu_dir() { return menuDir; }
const char* get_message_dir() { return messageDir; }
const char* get_resource_dir() { return resourceDir; }

int setup_text_dirs(int language) {
  lang_set_current(language);
  const std::string root = startUp.textRoot + "/text";
  std::string base = root;
  // Tries the language's own folder, then that of language 6, which is "usascii". If neither
  // exists, `base` stays the `text` folder itself, and the menus are expected in text/menus.
  for (const char* name : {lang_locale_entry(language), lang_locale_entry(6)}) {
    // An empty name would lead to the `text` folder itself and could end the search before the
    // fallback is tried.
    if (*name == 0 || !path_is_directory((root + "/" + name).c_str())) continue;
    base = root + "/" + name;
    break;
  }
  setDir(messageDir, base);
  setDir(menuDir, base + "/menus");
  setDir(resourceDir, base + "/resource");
  return storeResourceDir();
}

int copy_resource_dir(char* directory) {
  if (!directory) return ZEM_TK_BAD_INPUTS;
  if (resourceDir[0] == 0) return ZEM_TK_E_NOT_FOUND;
  // Copies the whole buffer, not just the string, so `directory` needs ZEM_PATH_SIZE characters
  // even for a short path.
  memcpy(directory, resourceDir, sizeof(resourceDir));
  return ZEM_TK_NO_ERROR;
}

int reset_resource_dir() {
  // The menu and message folders stay those of the language.
  setDir(resourceDir, startUp.textRoot + "/text/resource");
  return storeResourceDir();
}

int get_library_path_w(char16_t* path) {
  ZemStringToWstring(path, startUp.libraryPath.c_str());
  return ZEM_TK_NO_ERROR;
}

int get_text_root_w(char16_t* path) {
  ZemStringToWstring(path, startUp.textRoot.c_str());
  return ZEM_TK_NO_ERROR;
}

int set_app_context(int applicationId, const char* textRoot) {
  reportBeforeStart("set_app_context");
  startUp.applicationId = applicationId;
  startUp.textRoot = textRoot;
  // Uses the language from start-up, even if setup_text_dirs has selected another since.
  return setup_text_dirs(startUp.language);
}

// The text root returned here points into startUp. It may become invalid when set_app_context or a
// new start assigns another root.
int get_app_context(int* applicationId, const char** textRoot) {
  reportBeforeStart("get_app_context");
  *applicationId = startUp.applicationId;
  *textRoot = startUp.textRoot.c_str();
  return ZEM_TK_NO_ERROR;
}

// ---- Start and end

namespace {

int takeTextMode() {
  int isUnicode = 0;
  int status = ZemToolkitUnicodeencodingIsEnabled(&isUnicode);
  if (status == ZEM_TK_NO_ERROR && !isUnicode) btk_unicode_disable();
  return status;
}

int takeRunMode() {
  int mode = 0;
  // The host's own status is replaced: -4, for example, is returned as ZEM_TK_GENERAL_ERROR.
  if (ZemRunmodeGet(&mode) != ZEM_TK_NO_ERROR) return ZEM_TK_GENERAL_ERROR;
  set_run_mode(mode);
  btk_set_serious_error_signal(mode != 0);
  return ZEM_TK_NO_ERROR;
}

int runAdapter(int argument1, void* argument2, char16_t* message) {
  char* version = nullptr;
  // Without a display version, the release from start-up takes its place. Only the display version
  // goes to ZemStringFree, and only after user_initialize has returned, because that function
  // reads it.
  bool isHosts = ZemHostDisplayversionGet(&version) == ZEM_TK_NO_ERROR && version;
  ZemUndoclearBypassInitialize();
  int status = user_initialize(argument1, argument2, isHosts ? version : startUp.hostRelease,
                               startUp.hostBuild, message);
  if (isHosts) ZemStringFree(version);
  return status;
}

// Makes sure that a crash writes a "traceback.log" into the folder in which the host was started.
void leaveTraceback() {
  InstallTraceHook();
  dvconCrashHook = [](int signal, void* info, void* context) {
    win::Failure failure = win::FailureOf(signal, info, context);
    btk_call_traceback_hook(&failure);
  };
}

}  // namespace

#define ZEM_EXPORT extern "C" __attribute__((visibility("default")))

ZEM_EXPORT int user_initialize_plus(int argument1, void* argument2, const char* hostRelease,
                                    const char* hostBuild, int, char16_t* message,
                                    const char* textRoot, const char16_t* wideLibraryPath,
                                    const char* libraryPath, int applicationId, int,
                                    const HostFunctionEntry* functions, int functionCount,
                                    int language) {
  // Only a lack of memory ends the start here; other results of btk_initialize are passed over.
  const int32_t loaded = btk_initialize();
  btk_terminate();
  if (loaded == BTK_E_NO_MEMORY) return ZEM_TK_OUT_OF_MEMORY;
  plat::OpenMissingStreams();
  // These must be stored before takeTextMode(), the first step that calls the host. Release and
  // build stay the host's strings, while the paths are copied and must not be null.
  startUp.hostRelease = hostRelease;
  startUp.hostBuild = hostBuild;
  startUp.textRoot = textRoot;
  startUp.wideLibraryPath = wideLibraryPath;
  startUp.libraryPath = libraryPath;
  startUp.applicationId = applicationId;
  startUp.functions = functions;
  startUp.functionCount = functionCount;
  startUp.language = language;

  if (int status = takeTextMode()) return status;
  dtarnUseFileOperations();  // must follow takeTextMode(), which may reset the toolkit's functions
  leaveTraceback();
  set_host_release(hostRelease, hostBuild);
  // A step below may fail without writing a message, so no old contents may remain.
  message[0] = 0;
  if (int status = tk_uinit_VersionSkewCheck(libraryPath, wideLibraryPath, message)) return status;
  if (int status = setup_text_dirs(language)) return status;
  // Unlike the other steps, this one signals failure with 0.
  if (zemdev_pass_version_info(own_build_number()) == 0) return ZEM_TK_GENERAL_ERROR;
  if (int status = takeRunMode()) return status;
  return runAdapter(argument1, argument2, message);
}

ZEM_EXPORT void user_terminate_plus() { user_terminate(); }
