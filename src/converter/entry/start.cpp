/*
 * The host enters through user_initialize, and dtarnAdapterInit then goes through the start in a
 * fixed order: libraries, arguments, host options, run mode. It builds an argument list of its own
 * and has the driver parse it. An interactive session only gets its commands. Any other mode
 * registers the command TARN2KS before it enters the job loop, because the queued macro calls that
 * command by name. If the start fails after the parsing, endAtOnce ends the host.
 */
#include "converter/entry/start.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <string>

#include "converter/client/client.h"
#include "converter/client/host.h"
#include "converter/entry/commands.h"
#include "converter/entry/error.h"
#include "converter/entry/file.h"
#include "converter/entry/job.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/entry/options.h"
#include "converter/entry/workspace.h"
#include "converter/products/outputs.h"
#include "driver/ddpl/file.h"
#include "driver/dvcon/options.h"
#include "driver/dvcon/progress.h"
#include "driver/dvcon/settings.h"
#include "driver/dvcon/start.h"
#include "foundation/dpg/charset.h"
#include "foundation/dpg/directory.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/guard.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/option.h"
#include "foundation/dpg/pool.h"
#include "foundation/dpg/system.h"
#include "readers/load/load.h"
#include "structure/dvf/assembly/assembly.h"
#include "writers/entries/entries.h"

namespace {

constexpr char kProgram[] = "tarn2ks";

void monitorStart(const char* line) {
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_START, "%s", line);
}

// Returns whether this release of the host supports the options for running without a user.
bool hasBatchOptions(int32_t release, int32_t dateCode) {
  // Date codes count only within releases 29 and 31: (29, 199) fails and (29, 200) passes.
  // Releases 30 and 32 fail with any date code, 33 and later pass with any.
  return (release == 29 && dateCode >= 200) || (release == 31 && dateCode >= 61) || release >= 33;
}

void setHostOptions() {
  int32_t release = 0, dateCode = 0;
  // Unless dtarnReleaseGet returns 1, the release counts as one without these options. An option
  // that the host refuses only gives a warning, here and below, so the start goes on.
  if (dtarnReleaseGet(&release, &dateCode) == 1 && hasBatchOptions(release, dateCode) &&
      dvconRunModeGet() != DVF_RUN_INTERACTIVE) {
    const char* option = dvconRunModeGet() == DVF_RUN_WORKER ? "worker_mode" : "adapter_mode";
    const int status = dtarnConfigoptSet(option, "yes");
    if (status != 0) {
      dpgWarning(1, "Failed to set config option %s=yes err=[%d]\n", option, status);
    }
  }
  if (dtarnConfigoptSet("retrieve_harness_asm", "yes") != 0) {
    dpgWarning(1, "This version does not support conversion of Harness parts independently\n");
  }
}

void writeComment(const std::string& comment) {
  ZemTrailfileCommentWrite(dtarnWide(comment.c_str()).c_str());
}

void writeStartComment() {
  constexpr size_t kCommentBytes = 256;
  const std::string start = std::string(kProgram) + " started, ";
  const char* log = dpgLogFileNameGet();
  const std::string comment = start + (log ? "using log file: " + std::string(log) : "no log file");
  writeComment(comment.substr(0, kCommentBytes - 1));
  // The text before the name of the log file takes 33 bytes. A name of 222 bytes still fits into
  // one comment. With 223 bytes the first comment is cut, and a second one repeats the name.
  // Without a log file the text has 28 bytes, so `log` isn't null here.
  if (comment.size() >= kCommentBytes) writeComment(std::string(log).substr(0, kCommentBytes - 2));
}

constexpr char kCloseWindows[] =
    "~ Activate `main_dlg_cur` `main_dlg_cur`;~ Command `ZemCmdWinCloseGroup`;";
constexpr char kEraseAll[] =
    "~ Activate `main_dlg_cur` `main_dlg_cur`;~ Close `main_dlg_cur` `appl_casc`;"
    "~ Command `ZemCmdModelErase`;~ Activate `file_erase` `OK`;"
    "~ Close `main_dlg_cur` `appl_casc`;~ Command `ZemCmdModelEraseNotDisp`;"
    "~ Activate `file_erase_nd` `ok_pb`;";
constexpr char kReenter[] = "~ Activate `main_dlg_cur` `main_dlg_cur`;~ Command `TARN2KS`;";

// True means only that the host has accepted the macro. Its commands run later, so their success
// isn't known here.
bool queueMacro(const std::string& macro) {
  const int status = ZemMacroLoad(dtarnWide(macro.c_str()).c_str());
  if (status != 0) dpgError(DTARN_ERROR_MACRO, 1, "The host refused a macro (%d)\n", status);
  return status == 0;
}

// Starts the loop that converts the waiting jobs, normally by a macro that the host runs as soon as
// it is idle. Two environment variables change that: the loop then starts at once, or only when the
// user presses a button.
void enterJobLoop() {
  // This variable is asked first, so it wins if both are set. The loop then runs before
  // user_initialize has returned to the host.
  if (dpgGetenv("KSTEL_TARN2KS_DIRECT_TO_MAIN")) {
    monitorStart("Calling dtarnFileConvertMain directly\n");
    dtarnFileConvertMain();
  } else if (!dpgGetenv("KSTEL_TARN2KS_NO_PUSH_BUTTON")) {
    monitorStart("Using Tarn Macro to re-enter adapter\n");
    // If the host refuses the macro, the jobs are run at once rather than left waiting.
    if (!dtarnMacroReenter()) dtarnFileConvertMain();
  }
}

// Ends the host without running a job, because the start has failed or an option asks for the end.
// Before that, writes the number of failed jobs into the host's log.
void endAtOnce() {
  // An error during the start counts as at least one failed job, but a higher count stays: 0
  // becomes 1, and 3 stays 3.
  if (dpgErrorGetLastCode() != 0) dvconFailureCountSet(std::max(dvconFailureCountGet(), 1));
  dtarnResultWrite();
  zem_term();
}

}  // namespace

// dtarnAdapterInit returns 0 even after a failed start, so the host can get an error status only
// from the guard.
int user_initialize(int, void*, const char*, const char*, char16_t*) {
  return dpgGuard<int>(ZEM_TK_GENERAL_ERROR, dtarnAdapterInit);
}

void user_terminate() { dpgPurgeLast(); }

void dtarnBannerInit(const char* programName) {
  // Tells the host that texts and file names are in UTF-8. In another character set they would be
  // garbled.
  dpgPutenv("KSTEL_UTF8_ENCODING=TRUE");
  dvconInit(programName, nullptr, "Convert Tarn files to Lumo View file formats.\n",
            "Release " DPG_VERSION);
  dpgMonitorModuleSetInfo(
      DPG_MONITOR_APPLICATION, nullptr, nullptr,
      "1 start, 10 jobs, 20 what leaves the host's session, 40 special features of the top "
      "assembly, "
      "80 features of assemblies, 100 how components are converted, 200 parts, 400 placements, "
      "800 drawings, 1000 faces, 2000 annotations, 4000 curves, 10000 texts of dimensions, "
      "40000 textures, 80000 layers, 100000 parameters, 200000 welds, 400000 colours, 1000000 "
      "states");
  dvfReadersInit();
  dvfWritersInit();
  ddplInit(dtarnDplFileConvert);
  dvconModelNameHook = dtarnRequestNameModel;
  // Both are released with free, so what is stored in them must come from malloc or be null.
  dvfRelease.hostModelKey = free;
  dvfRelease.hostHandle = free;
  if (const char* language = dpgGetenv("ZEM_LANG")) {
    dtarnState.languageCode = dpgLanguageFromLocale(language);
  }
  dtarnReleaseGet(nullptr, &dtarnState.dateCode);
}

int dtarnAdapterInit() {
  dtarnBannerInit(kProgram);
  if (strcmp(dpgCurrentDirectoryGet(), dpgInitialDirectoryGet()) != 0) {
    dtarnDirectoryChange(dpgCurrentDirectoryGet());
  }

  const char* batchFile = dpgGetenv("KSTELTARNBATCHFILE");
  std::string program = kProgram;
  // With KSTELTARNBATCHFILE=/tmp/jobs the driver gets "@/tmp/jobs", and without the variable
  // "-EP".
  std::string argument = batchFile ? "@" + std::string(batchFile) : "-EP";
  char* arguments[] = {program.data(), argument.data(), nullptr};
  char** files = nullptr;
  const int fileCount = dvconArgumentsParse(2, arguments, true, &files);
  setHostOptions();
  // The file may go only after the parsing, which needs it. Adding 1 skips the '@'.
  if (batchFile) dpgRemove(argument.c_str() + 1);
  writeStartComment();
  dpgOptionsEnvironmentClear(nullptr);
  if (dpgErrors.pendingAction != DPG_ABORT_NONE) {
    endAtOnce();
    return 0;
  }
  if (dvconRunModeGet() == DVF_RUN_INTERACTIVE) {
    dtarnInteractiveCommandsAdd(dvconRecipeNameGet(), dvconOutputPathGet());
    return 0;
  }
  if (dvconWorkerSetup(fileCount, files) != 0 ||
      !dtarnButtonCommandAdd("TARN2KS", dtarnFileConvertContinue, "tarn2ks", 56091, 56092)) {
    endAtOnce();
    return 0;
  }
  dvconProgressComplete();
  // Must precede the job loop, because registerServer in workspace.cpp returns this alias, if
  // there is one, instead of registering a server.
  if (const char* alias = dpgGetenv("KSTEL_TARN2KS_OFFLINE")) {
    dtarnOfflineAliasSet(alias);
    dpgPrint("Halden offline mode enabled - server alias \"%s\"\n", alias);
  }
  enterJobLoop();
  return 0;
}

bool dtarnMacroReenter() { return queueMacro(kReenter); }

bool dtarnMacroEraseAndReenter() {
  // The parts are joined without a separator, so each must end with ';'. The re-entry stands last,
  // so that the next job comes after the erase commands.
  return queueMacro(std::string(kCloseWindows) + kEraseAll + kReenter);
}
