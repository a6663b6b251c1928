#include "converter/entry/workspace.h"

#include <unistd.h>

#include "converter/client/host.h"
#include "converter/client/host_handle.h"
#include "converter/entry/error.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/entry/options.h"
#include "converter/entry/session.h"
#include "converter/entry/source_files.h"
#include "driver/dvcon/jobs/job_file.h"
#include "driver/dvcon/progress.h"
#include "driver/dvcon/protocol.h"
#include "driver/dvcon/request.h"
#include "driver/dvcon/settings.h"
#include "driver/dvcon/start.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/recipe.h"
#include "structure/dvf/file.h"
#include "structure/dvf/source.h"

namespace {

constexpr char kServer[] = ":hdws:", kPackage[] = ":pws:", kUser[] = ":user:",
               kPassword[] = ":passwd:";

// What is known of the host's workspaces and servers. It is kept from one job to the next. An empty
// text means that there is no value.
struct {
  std::string last;     // the workspace that was opened last
  std::string package;  // the package that it came in (packageOf)
  std::string aliased;  // ALIAS:hdws:WORKSPACE
  std::string registeredAlias;
  std::string offlineAlias;
  std::string replicaSites;  // the host's setting before the first change
  bool replicaSitesKnown = false;
  bool replicaSitesChanged = false;
  bool authenticated = false;
} state;

std::string masked(const std::string& text) {
  char shown[1024];
  dpgPasswordMask(text.c_str(), shown, sizeof shown);
  return shown;
}

// Splits a text at a marker such as ":user:". `text` keeps what comes before it. Returns what comes
// after it, or "" if there is no marker.
std::string cut(std::string* text, const char* marker) {
  const size_t at = text->find(marker);
  if (at == std::string::npos) return "";
  const std::string rest = text->substr(at + std::string(marker).size());
  text->resize(at);
  return rest;
}

// ---- Workspaces on a server

// Sets an option that tells the host what to do about conflicts, so that it doesn't wait for a
// user's answer. `failure` is the message if that fails. Returns false after it has reported an
// error.
bool setConflictOption(const char* option, const char* value, const char* failure) {
  const int status = dtarnConfigoptSet(option, value);
  if (status == 0) return true;
  std::string current;
  if (dtarnConfigoptGet(option, &current) == 0 && dpgStricmp(current.c_str(), value) == 0) {
    return true;
  }
  dpgError(56327, 1, failure, status);
  return false;
}

struct Server {
  std::string workspace, name, user, password;
  bool hasUser = false, hasPassword = false;
};

Server parseServer(std::string text) {
  Server server;
  std::string rest = cut(&text, kServer);
  server.workspace = text;
  // The password is removed first, because the rest of the text is printed. This is done even if
  // the text contains no user name.
  server.hasPassword = rest.find(kPassword) != std::string::npos;
  server.password = cut(&rest, kPassword);
  server.hasUser = rest.find(kUser) != std::string::npos;
  server.user = cut(&rest, kUser);
  server.name = rest;
  return server;
}

bool authenticate(const Server& server) {
  if (!server.hasUser) {
    if (!state.authenticated && state.offlineAlias.empty()) {
      dpgWarning(1, "No Halden server user & password have been given, worker may lock-up\n");
    }
    return true;
  }
  if (!server.hasPassword) {
    dpgWarning(1, "No Halden server user password has been given, worker may lock-up\n");
  }
  monitorJob("Calling ZemBrowserAuthenticate with \"" + server.user + "\" \"***\"\n");
  const int status = ZemBrowserAuthenticate(dtarnWide(server.user.c_str()).c_str(),
                                            dtarnWide(server.password.c_str()).c_str());
  if (status != 0) {
    dpgError(DTARN_ERROR_AUTHENTICATION, 1, "The host refuses \"%s\" as a user of \"%s\" - %d\n",
             server.user.c_str(), server.name.c_str(), status);
    return false;
  }
  state.authenticated = true;
  return true;
}

// If the output folder contains a list of nearby file servers ("file_vaults.list"), makes the host
// use it.
void chooseReplicaSites(const dvfFile* file) {
  const dpgOwned<char> list(dpgFileNameBuild(file->outputDirectory, "file_vaults", "list"));
  if (!dpgFileExists(list.get())) return;
  if (!state.replicaSitesKnown) dtarnConfigoptGet("replica_sites", &state.replicaSites);
  state.replicaSitesKnown = true;
  dpgFileNameToBackslashes(list.get());
  const int status = dtarnConfigoptSet("replica_sites", list.get());
  if (status == 0) {
    state.replicaSitesChanged = true;
  } else {
    dpgError(56291, 1, "Call to set preferred replica sites failed - %d\n", status);
  }
}

// Reports that the data-management server can't be reached. Also asks for this process to be
// started anew, because a new process may succeed.
void askForRestart(const dtarnFile* job) {
  if (drcpFileGetInteger(job->file->recipe->adapter, "useHelperRestart", 1) == 0) return;
  dvconServerTell(dpgErrorGetLastText());
  if (dvconRunModeGet() == DVF_RUN_WORKER && dvconServerTypeGet() == DVF_SERVER_HELPER) {
    dvconServerRestart();
  }
}

// Tells the host the address of a data-management server. Returns the alias by which the host knows
// the server from now on, or "" on failure.
std::string registerServer(const dtarnFile* job, const Server& server) {
  if (!state.offlineAlias.empty()) {
    monitorJob("Offline mode - using server alias \"" + state.offlineAlias + "\"\n");
    return state.offlineAlias;
  }
  const std::string alias = "_KSTEL_SERVER_ALIAS_" + std::to_string(gettid());
  monitorJob("Calling ZemServerRegister with \"" + alias + "\" \"" + server.name + "\" \"" +
             server.workspace + "\"\n");
  dtarnOwnedText url;
  const int status =
      ZemServerRegister(dtarnWide(alias.c_str()).c_str(), dtarnWide(server.name.c_str()).c_str(),
                        dtarnWide(server.workspace.c_str()).c_str(), &url.data);
  monitorJob("ZemServerRegister returned " + std::to_string(status) + "\n");
  if (status != 0) {
    dpgError(56113, 1, "Failed to register Halden server \"%s\" \"%s\" - %d\n", server.name.c_str(),
             server.workspace.c_str(), status);
    askForRestart(job);
    return "";
  }
  return state.registeredAlias = alias;
}

using CheckoutOptions = dtarnHostHandle<ZemServercheckoutopts, ZemServercheckoutoptsFree>;

// The requested model may need other models, such as components. Chooses whether all or none of
// them are downloaded with it. Leaves `options` empty for the host's default, which is to download
// only the required ones.
void chooseDependents(const dtarnFile* job, CheckoutOptions* options) {
  const bool none = dvconSingleLevelModeGet() == DVCON_LEVELS_VIEW_SINGLE;
  const bool all = drcpFileGetInteger(job->file->recipe->adapter, "downloadAllDependents", 0);
  if (!none && !all) return;
  int status = ZemServercheckoutoptsAlloc(&options->data);
  if (status != 0) {
    dpgWarning(1,
               "Failed in Check-out Options; Will result in download of required dependents: "
               "error %d\n",
               status);
    return;
  }
  monitorJob(std::string("Using Download ") + (none ? "NONE" : "ALL") + " dependency option\n");
  status = ZemServercheckoutoptsDependencySet(options->data,
                                              none ? ZEM_CHECKOUT_NONE : ZEM_CHECKOUT_ALL);
  if (status != 0) {
    dpgPrint("Failed to specify dependency option for checkout:error %d\n", status);
  }
}

// Downloads the requested model from the data-management server into the workspace. If that fails,
// only a warning is printed, because loading the model may still succeed.
bool checkOut(const dtarnFile* job, const std::string& file, const char16_t* url) {
  CheckoutOptions options;
  chooseDependents(job, &options);
  dtarnOwnedText checkedOut;
  ZemServerconflicts conflicts = nullptr;
  const int status =
      ZemServerObjectsCheckout(nullptr, url, 0, options.data, &checkedOut.data, &conflicts);
  if (status == ZEM_TK_CHECKOUT_CONFLICT) {
    dpgWarning(1, "Call to ZemServerObjectsCheckout for [%s] returned conflict [%s]\n",
               file.c_str(), dtarnConflictDescription(conflicts).c_str());
  } else if (status != 0) {
    dpgWarning(1, "Call to ZemServerObjectsCheckout for [%s] returned error %d\n", file.c_str(),
               status);
  }
  return status == 0;
}

dtarnWorkspaceResult download(dtarnFile* job, const std::string& alias) {
  const std::string file = dpgFileNameSkipPath(dpgEmptyIfNull(job->file->rootSource->path));
  dvconProgressComplete();
  dvconStageReport(DVF_STAGE_LONG, ("Downloading " + file).c_str());
  dtarnOwnedText url;
  const int status = ZemServerModelNameToAliasedURL(dtarnWide(alias.c_str()).c_str(),
                                                    dtarnWide(file.c_str()).c_str(), &url.data);
  if (status != 0 || !url.data) {
    dpgWarning(1, "Call to ZemServerModelNameToAliasedURL for [%s] failed error %d\n", file.c_str(),
               status);
    return dtarnWorkspaceResult::kReady;
  }
  if (!checkOut(job, file, url.data) || !dtarnWantsSourceOnly(job)) {
    return dtarnWorkspaceResult::kReady;
  }
  if (dtarnSourceExport(job, url.data)) return dtarnWorkspaceResult::kExported;
  return dpgErrors.jobFailed ? dtarnWorkspaceResult::kFailed : dtarnWorkspaceResult::kReady;
}

dtarnWorkspaceResult openServer(dtarnFile* job, const std::string& text) {
  constexpr auto kFailed = dtarnWorkspaceResult::kFailed;
  if (drcpFileGetInteger(job->file->recipe->adapter, "setAutoConflictConfig", 1) != 0 &&
      (!setConflictOption("pdm_resolve_conflicts", "yes",
                          "Failed to set config option \"pdm_resolve_conflicts\" to yes - %d\n") ||
       !setConflictOption("pdm_checkout_on_use", "continue",
                          "Failed to set config option \"pdm_checkout_on_use\" to continue\n"))) {
    return kFailed;
  }
  const Server server = parseServer(text);
  if (!authenticate(server)) return kFailed;
  chooseReplicaSites(job->file);
  const std::string alias = registerServer(job, server);
  if (alias.empty()) return kFailed;
  const int status = ZemServerActivate(dtarnWide(alias.c_str()).c_str());
  if (status != 0) {
    dpgError(56114, 1, "Failed to activate Halden server \"%s\" \"%s\" \"%s\" - %d\n",
             server.name.c_str(), alias.c_str(), server.workspace.c_str(), status);
    return kFailed;
  }
  monitorJob("Halden server registration complete\n");
  state.aliased = alias + kServer + server.workspace;
  return download(job, alias);
}

// ---- Packages

// A package is a file that contains a whole workspace. Finds the package with this name. If it
// isn't where its name says, and the request came in a job file, also looks in the folder of the
// job file and in the output folder.
std::string findPackage(const dvfFile* file, const std::string& name) {
  if (dpgFileExists(name.c_str())) return name;
  if (!dvconJobFileKindGet()) return "";
  const std::string base = dpgFileNameSkipPath(name.c_str());
  const std::string jobFile = dpgEmptyIfNull(dvconJobFileGet());
  for (const std::string& folder : {jobFile.substr(0, jobFile.rfind('/') + 1),
                                    std::string(dpgEmptyIfNull(file->outputDirectory)) + "/"}) {
    if (dpgFileExists((folder + base).c_str())) return folder + base;
  }
  return "";
}

// Returns a text that identifies the package which `text` names, or "" for any other workspace.
// Each job can bring a package of its own under the same name.
std::string packageOf(const dvfFile* file, std::string text) {
  if (text.find(kPackage) == std::string::npos) return "";
  cut(&text, kPackage);
  const std::string path = findPackage(file, text);
  struct stat info;
  if (dpgStat(path.c_str(), &info) != 0) return path;
  return path + " " + std::to_string(info.st_ino) + " " + std::to_string(info.st_ctim.tv_sec) +
         "." + std::to_string(info.st_ctim.tv_nsec);
}

ZemServerImpexopts createImportOptions(const std::string& password) {
  monitorJob("Allocating import options\n");
  ZemServerImpexopts options = nullptr;
  const int status = ZemServerImpexoptsAlloc(&options);
  if (status != 0) {
    dpgError(56116, 1, "Failed to create import options for portable workspace - %d\n", status);
    return nullptr;
  }
  ZemServerImpexoptsSyncflagsSet(options, 0, 0, 0);
  const int result = ZemServerImpexoptsPasswordSet(options, dtarnWide(password.c_str()).c_str());
  if (result == 0 || password.empty()) return options;
  dpgError(56116, 1, "Failed to set the password of the portable workspace - %d\n", result);
  return nullptr;
}

dtarnWorkspaceResult openPackage(const dvfFile* file, std::string text) {
  monitorJob("Processing for portable workspace\n");
  std::string rest = ":" + cut(&text, kPackage);  // the password's marker may directly follow
  const std::string password = cut(&rest, kPassword);
  const std::string package = findPackage(file, text);
  if (package.empty()) {
    dpgError(56116, 1, "Failed to import portable workspace, file does not exists(%s)\n",
             text.c_str());
    return dtarnWorkspaceResult::kFailed;
  }
  const ZemServerImpexopts options = createImportOptions(password);
  // The password couldn't be passed to the host, which would then ask a user for it. So the job
  // fails here.
  if (!options && !password.empty()) return dtarnWorkspaceResult::kFailed;
  dvconStageReport(DVF_STAGE_LONG, ("Importing " + text).c_str());
  ZemServerconflicts conflicts = nullptr;
  const int status =
      ZemServerWorkspaceImport(dtarnWide(package.c_str()).c_str(), options, 1, &conflicts);
  if (status == 0) return dtarnWorkspaceResult::kReady;
  if (status == ZEM_TK_CHECKOUT_CONFLICT) {
    state.last.clear();  // the host is in the new workspace all the same
    dpgError(56116, 1, "Failed to import portable workspace with conflict\n");
  } else {
    dpgError(56116, 1, "Failed to import portable workspace with error (%d)\n", status);
  }
  return dtarnWorkspaceResult::kFailed;
}

// ---- All others

dtarnWorkspaceResult openNamed(const std::string& text) {
  const std::string name = masked(text);
  const int status = dtarnWorkspaceRegister(text);
  switch (status) {
    case ZEM_TK_NO_ERROR:
      return dtarnWorkspaceResult::kReady;
    case ZEM_TK_BAD_INPUTS:
      dpgError(56118, 1, "Bad Input to ZemWorkspaceRegister [%s]\n", name.c_str());
      break;
    case ZEM_TK_E_BUSY:
      dpgError(56119, 1, "Cannot register workspace [%s] - another one already registered\n",
               name.c_str());
      break;
    default:
      dpgError(56120, 1, "Cannot register workspace [%s] - Error %d\n", name.c_str(), status);
  }
  return dtarnWorkspaceResult::kFailed;
}

dtarnWorkspaceResult refuseOld(const std::string& text, const char* marker, int code,
                               const char* message) {
  dpgError(code, 1, message, masked(text.substr(text.find(marker))).c_str());
  return dtarnWorkspaceResult::kFailed;
}

dtarnWorkspaceResult open(dtarnFile* job, const std::string& text) {
  const auto holds = [&text](const char* marker) { return text.find(marker) != std::string::npos; };
  if (holds(kServer)) return openServer(job, text);
  if (holds(kPackage)) return openPackage(job->file, text);
  if (holds(":mgws:")) {
    return refuseOld(text, ":mgws:", 56116,
                     "Mossgate mgws WorkSpace not currently supported (%s)\n");
  }
  if (holds(":mgcs:")) {
    return refuseOld(text, ":mgcs:", 56117,
                     "Mossgate mgcs commonSpace not currently supported (%s)\n");
  }
  return openNamed(text);
}

void dtarnServerUnregister() {
  const std::string& alias = state.registeredAlias;
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_SESSION, "Unregistering server [%s]\n",
             alias.c_str());
  const int status = ZemServerUnregister(dtarnWide(alias.c_str()).c_str());
  if (status != 0) {
    dpgError(56309, 1, "Failed to unregister server \"%s\" - error %d\n", alias.c_str(), status);
  }
  state.registeredAlias.clear();
  state.last.clear();
  state.aliased.clear();
}

}  // namespace

dtarnWorkspaceResult dtarnWorkspaceOpen(dtarnFile* job) {
  const std::string text = dpgEmptyIfNull(dtarnFileWorkspaceGet(job));
  monitorJob("Using WorkSpace [" + (text.empty() ? "<NULL>" : masked(text)) + "]\n");
  if (dtarnSessionIsUsers() || text.empty()) return dtarnWorkspaceResult::kReady;
  const std::string package = packageOf(job->file, text);
  if ((text == state.last || text == state.aliased) && package == state.package) {
    return dtarnWorkspaceResult::kReady;
  }
  if (!state.registeredAlias.empty()) dtarnServerUnregister();
  dvconStageReport(DVF_STAGE_LONG, "Registering Server");
  const dtarnWorkspaceResult result = open(job, text);
  if (result != dtarnWorkspaceResult::kFailed) dvconProgressComplete();
  if (result == dtarnWorkspaceResult::kReady) {
    state.last = text;
    state.package = package;
  }
  return result;
}

int dtarnWorkspaceRegister(const std::string& name) {
  if (name == state.last) return ZEM_TK_NO_ERROR;
  state.last.clear();
  const int status = ZemWorkspaceRegister(dtarnWide(name.c_str()).c_str());
  if (status == ZEM_TK_NO_ERROR) state.last = name;
  return status;
}

bool dtarnWorkspaceCheckModel(ZemMdl model) {
  char16_t place[ZEM_PATH_SIZE] = {};
  if (ZemMdlDirectoryPathGet(model, place) != 0) return true;
  std::string workspace = dtarnNarrow(place);  // may also be a folder
  if (workspace.ends_with("||")) {             // a workspace without a server
    workspace.resize(workspace.size() - 2);
  } else if (workspace.find("hdws:") == std::string::npos) {
    return true;
  }
  dpgError(DTARN_ERROR_OTHER_MODEL, 1,
           "The host takes %s from the workspace %s, which an earlier job has left open, and not "
           "from a folder\n",
           dtarnModelNameExtGet(model).c_str(), workspace.c_str());
  return false;
}

void dtarnOfflineAliasSet(const char* alias) { state.offlineAlias = alias; }

const std::string& dtarnServerAliasGet() {
  return state.registeredAlias.empty() ? state.offlineAlias : state.registeredAlias;
}

const std::string& dtarnAliasedWorkspaceGet() { return state.aliased; }

std::string dtarnConflictDescription(ZemServerconflicts conflicts) {
  dtarnOwnedText description;
  if (conflicts) ZemServerconflictsDescriptionGet(conflicts, &description.data);
  return dtarnNarrow(description.data);
}

void dtarnWorkspaceClose() {
  if (!state.registeredAlias.empty()) dtarnServerUnregister();
  if (!state.replicaSitesChanged) return;
  state.replicaSitesChanged = false;
  const int status = dtarnConfigoptSet("replica_sites", state.replicaSites.c_str());
  if (status != 0) {
    dpgError(56292, 1, "Failed to reset the preferred replica sites - %d\n", status);
  }
}
