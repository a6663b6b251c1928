#include "driver/dvcon/libraries/sync_library.h"

#include <cstring>
#include <string>

#include "driver/dvcon/progress.h"
#include "driver/dvcon/start.h"
#include "driver/dvcon/state.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/system.h"
#include "foundation/drcp/recipe.h"
#include "foundation/dso/shared_object.h"

namespace {

enum ErrorCode : int32_t {
  NAME_NOT_SET = 13026,
  HOME_NOT_SET = 13027,
  NOT_LOADED = 13028,
  NOT_USABLE = 13029,
  TOO_OLD = 13030,
  NOT_FOUND = 13034,
};

void monitor(const char* format, const char* text) {
  dpgMonitor(dvconProgramState.module, DVCON_MONITOR_REQUESTS, "%s%s\n", format, text);
}

// Returns the full path of the library that copies models from the data-management system to the
// disk, or "" after an error if it doesn't exist. `name` comes from the recipe, the conversion's
// settings.
std::string findLibrary(const char* name) {
  if (!*name) {
    dpgError(NAME_NOT_SET, 1, "TQRB file sync DLL name has not been set.\n");
    return "";
  }
  const char* home = dpgGetenv("ZOK_QRB_HOME");
  if (!home) {
    dpgError(HOME_NOT_SET, 1,
             "Environment variable ZOK_QRB_HOME not set - please check TQRB configuration\n");
    return "";
  }
  const dpgOwned<char> path(dpgFileNameCorrect((std::string(home) + "/" + name).c_str()));
  if (dpgFileExists(path.get())) return path.get();
  const std::string reason = std::string("Failed to find TQRB DLL \"") + path.get() +
                             "\" - please check TQRB configuration";
  dvconServerTell("ERROR: " + reason);
  dpgError(NOT_FOUND, 1, "%s\n", reason.c_str());
  return "";
}

bool resolveAll(dvconSyncLibrary* sync) {
  dsoFileResolve(sync->library, "Worker_sync_model_nodependents", &sync->syncModelAlone);
  dsoFileResolve(sync->library, "Worker_sync_models", &sync->syncModels);
  dsoFileResolve(sync->library, "Worker_use_utf8_encoding", &sync->useUtf8);
  const bool isWhole = dsoFileResolve(sync->library, "Worker_initialize", &sync->initialize) &&
                       dsoFileResolve(sync->library, "Worker_sync_model", &sync->syncModel) &&
                       dsoFileResolve(sync->library, "Worker_clean_model", &sync->cleanModel) &&
                       dsoFileResolve(sync->library, "Worker_terminate", &sync->terminate);
  dpgMonitor(dvconProgramState.module, DVCON_MONITOR_REQUESTS,
             "Function address Worker_sync_model, Worker_sync_model_nodependents, "
             "Worker_sync_models : [%p], [%p], [%p]\n",
             reinterpret_cast<void*>(sync->syncModel),
             reinterpret_cast<void*>(sync->syncModelAlone),
             reinterpret_cast<void*>(sync->syncModels));
  dpgMonitor(dvconProgramState.module, DVCON_MONITOR_REQUESTS,
             "Function address WorkerUseUTF8Encoding : [%p]\n",
             reinterpret_cast<void*>(sync->useUtf8));
  return isWhole;
}

bool initialize(drcpFile* recipe, void* extra, dvconSyncLibrary* sync) {
  const char* log = dpgLogFileNameGet();
  std::string logName = log ? dpgFileNameSkipPath(log) : "";
  char* text = log ? logName.data() : nullptr;
  if (log) monitor("logString is ", text);
  char* message = nullptr;
  const int version = sync->initialize(drcpFileGetInteger(recipe->adapter, "TQRBVersionMax", 1),
                                       extra, &sync->context, &text, &message);
  if (version <= 0) {
    dpgError(NOT_USABLE, 1, "Initialization of TQRB worker failed (%d)\n", version);
    dvconSyncFailureReport(recipe, version, message);
    return false;
  }
  const int oldest = drcpFileGetInteger(recipe->adapter, "TQRBVersionMin", 1);
  if (version < oldest) {
    dpgError(TOO_OLD, 1, "Incompatible TQRB worker version (%d), at least version %d required.\n",
             version, oldest);
    sync->terminate(sync->context, &message);
    return false;
  }
  dvconProgressComplete();
  monitor("TQRB file sync version ", std::to_string(version).c_str());
  if (text && text != logName.data()) dpgPrint("TQRB Log: %s\n", text);
  const char wanted = 1;
  sync->utf8 = sync->useUtf8 && dpgUtf8IsEnabled() && sync->useUtf8(&wanted) == 1;
  monitor("TQRB worker returned support for UTF8 Encoding ", sync->utf8 ? "TRUE" : "FALSE");
  return true;
}

}  // namespace

bool dvconFileSyncLoad(drcpFile* recipe, void* extra, dvconSyncLibrary* sync) {
  const char* name = drcpFileGetString(recipe->adapter, "TQRBDllName", "");
  const std::string path = findLibrary(name);
  if (path.empty()) return false;
  monitor("Loading TQRB DLL: ", path.c_str());
  dvconStageReport(DVF_STAGE_LONG, "Initializing TQRB");
  *sync = {};
  sync->library = dsoFileOpen(path.c_str(), false);
  if (!sync->library) {
    dpgError(NOT_LOADED, 1, "Failed to load TQRB DLL \"%s\"\n", path.c_str());
    return false;
  }
  const bool complete = resolveAll(sync);
  if (!complete) { dpgError(NOT_USABLE, 1, "TQRB worker interface missing in DLL \"%s\"\n", name); }
  if (complete && initialize(recipe, extra, sync)) return true;
  dsoFileClose(sync->library);
  *sync = {};
  return false;
}

void dvconSyncLibraryClose(dvconSyncLibrary* sync) {
  if (!sync->library) return;
  monitor("Terminating TQRB ...", "");
  char* message = nullptr;
  sync->terminate(sync->context, &message);
  monitor("Termination complete.", "");
  dvconSyncMessageMonitor(message);
  dsoFileClose(sync->library);
  *sync = {};
}

void dvconSyncFailureReport(const drcpFile* recipe, int result, const char* message) {
  if (message && dpgMessage.errorLevel >= 1) {
    const std::string text = "TQRB ERROR: " + dvconPasswordMask(message, strlen(message));
    dvconServerTell(text);
    dpgPrint("%s\n", text.c_str());
  }
  const bool hasHelper =
      dvconRunState.runMode == DVF_RUN_WORKER && dvconRunState.serverType == DVF_SERVER_HELPER;
  if (result == DVCON_SYNC_RESTART && hasHelper &&
      drcpFileGetInteger(recipe->adapter, "useHelperRestart", 1) != 0) {
    monitor("Server restarting for TQRB error ", std::to_string(result).c_str());
    dvconServerRestart();
  }
}

void dvconSyncMessageMonitor(const char* message) {
  if (message) monitor("    ", message);
}
