#include "driver/dvcon/options.h"

#include <cassert>
#include <cstdlib>
#include <cstring>
#include <vector>

#include "driver/dvcon/jobs/texture_info.h"
#include "driver/dvcon/start.h"
#include "driver/dvcon/state.h"
#include "foundation/dpg/convert.h"
#include "foundation/dpg/directory.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/init.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/option.h"
#include "foundation/dpg/system.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/recipe.h"

namespace {

enum OptionCode : int32_t { OPTION_HELP = 1, OPTION_OUTPUT_NAME = 27, OPTION_OUTPUT_PATH = 28 };

int fileCount;
char** fileList;

// How this process must connect to its parent process, according to the options.
struct Channel {
  int32_t kind = DVCON_CHANNEL_NONE;
  std::string host;
  std::string port;
};

// Converts a file name of the command line from UTF-8 to the system's character set. Returns the
// name unchanged if this set lacks one of its characters.
std::string fileNameFrom(const char* utf8) {
  const std::string name = dpgStringUtf8ToSystem(utf8);
  return strcmp(dpgStringSystemToUtf8(name.c_str()), utf8) == 0 ? name : utf8;
}

uint32_t hexadecimal(const char* text) { return static_cast<uint32_t>(strtoul(text, nullptr, 16)); }

void changeLevel(int32_t* level, const char* number) {
  *level = number ? atoi(number) : *level + 1;
}

// Sets how many levels of an assembly are converted: 1 is the model alone, a negative number means
// no limit.
void setDepth(const char* number) {
  dvconRunState.startDepth = dvconRunState.depth = atoi(number);
  if (dvconRunState.depth != 0) return;
  dpgError(13061, 1, "The depth [%s] of -d leaves nothing to convert: 1 is the model alone\n",
           number);
  dvconRunStop();
}

// Chooses where messages go besides the log. With DPG_CONSOLE_NONE, those about wrong options still
// get to the console.
void setConsole(int32_t console) {
  dvconRunState.isSilent = console == DPG_CONSOLE_NONE;
  if (!dvconRunState.isSilent) dpgMessageSetConsole(console);
  dvconRunState.consoleChosen = true;
}

void setVariable(const std::string& name, const std::string& value) {
  dpgPutenv((name + "=" + value).c_str());
  if (name == "KSTEL_UNIT") dpgUnitRead();
}

// Lists the modules that print debug messages, a line each with the meaning of its bits.
std::string monitorModules() {
  std::string list;
  for (int32_t i = DPG_MONITOR_APPLICATION; i < dpgMonitorModuleCount(); i++) {
    const dpgMonitorModule* module = dpgMonitorModuleGet(i);
    if (module->topics) list += std::string("  -vm") + module->name + ": " + module->topics + "\n";
  }
  return list;
}

void setMonitorFlags(const char* name, const char* flags) {
  const int32_t index = name && *name ? dpgMonitorModuleRegister(name) : DPG_MONITOR_APPLICATION;
  dpgMonitorModule* module = dpgMonitorModuleGet(index);
  char* end;
  module->flags = static_cast<uint32_t>(strtoul(flags, &end, 16)) | DPG_MONITOR_SET;
  if (module->topics && !*end) return;
  dpgWarning(1, "-vm%s %s: these modules print debug messages, chosen by hexadecimal bits:\n%s",
             module->name, flags, monitorModules().c_str());
}

void startWorker(const char* type) {
  dvconRunState.runMode = DVF_RUN_WORKER;
  dvconRunState.workerType = type;
  dvconTimeoutsSet(nullptr);
}

void setOutputName(const char* text) {
  std::string name = text;
  if (dpgLowered(name).ends_with(".kss")) name.resize(name.size() - 4);
  dvconRunState.outputName = name;
}

// From now on, the files of the command line are job files, not models. `joined` is the file name
// that follows the option's letter directly, as in "-jNAME", or null.
void takeJobFiles(const char* joined) {
  dvconRunState.jobFiles = true;
  if (joined) dpgArgsAddFile(std::string(joined).data(), &fileList, &fileCount);
}

// Carries out "-jzip": the files of the command line are archives with job files. But in an argument
// such as "-jzip_order.paj", which follows "-j" directly, "zip" begins the name of the job file.
// `joined` is then the rest of the name, else null.
void takeJobArchives(const char* joined) {
  if (joined) return takeJobFiles(("zip" + std::string(joined)).c_str());
  dvconRunState.jobFiles = dvconRunState.jobArchives = true;
}

// Type of the functions that carry out an option. `first` and `second` are the option's values, or
// null. An option that tells how to reach the parent process writes that to `channel`. A null
// function stands for an option that no longer does anything.
using Effect = void (*)(const char* first, const char* second, Channel* channel);

struct Option {
  dpgOption entry;
  Effect apply;
};

// EFFECT makes a function from the statements that carry out an option. `a` and `b` are the
// option's values. The table below has one line for each option, whatever its length.
// clang-format off
#define EFFECT(...) \
  []([[maybe_unused]] const char* a, [[maybe_unused]] const char* b, \
     [[maybe_unused]] Channel* channel) { __VA_ARGS__; }

// All options with what they do. If several names match the start of an argument, the first one
// counts.
const Option builtInOptions[] = {
    {{"?", DPG_OPTION_FLAG, OPTION_HELP}, EFFECT(dvconUsage(false))},
    {{"h", DPG_OPTION_FLAG, OPTION_HELP}, EFFECT(dvconUsage(false))},
    {{"CP", DPG_OPTION_FLAG, 2}, EFFECT(channel->kind = DVCON_CHANNEL_PIPES)},
    {{"CS", DPG_OPTION_JOINED_AND_NEXT, 3}, EFFECT(*channel = Channel{DVCON_CHANNEL_SOCKET, a, b})},
    {{"DA", DPG_OPTION_VALUE, 4}, EFFECT(dvconRunState.workerAlias = a)},
    {{"De", DPG_OPTION_JOINED_AND_NEXT, 5}, EFFECT(setVariable(a, b))},
    {{"Dr", DPG_OPTION_JOINED_AND_NEXT, 6}, EFFECT(drcpGlobalSetValue(a, b))},
    {{"ED", DPG_OPTION_FLAG, 7}, EFFECT(dvconRunState.runMode = DVF_RUN_CHILD)},
    {{"EP", DPG_OPTION_FLAG, 8}, EFFECT(dvconRunState.runMode = DVF_RUN_INTERACTIVE)},
    {{"EW", DPG_OPTION_VALUE, 9}, EFFECT(startWorker(a))},
    {{"H", DPG_OPTION_FLAG, 17}, EFFECT(dvconUsage(true))},
    {{"I", DPG_OPTION_FLAG, 18}, EFFECT(dvconVersionPrint())},
    {{"TI", DPG_OPTION_VALUE, 19}, nullptr},
    {{"TD", DPG_OPTION_VALUE, 20}, nullptr},
    {{"d", DPG_OPTION_VALUE, 21}, EFFECT(setDepth(a))},
    {{"qavconnect", DPG_OPTION_FLAG, 22}, EFFECT(dvconNameCaseSet(DVF_ORIENTATION_COLLABORATION))},
    {{"mockup", DPG_OPTION_FLAG, 23}, EFFECT(dvconNameCaseSet(DVF_ORIENTATION_MOCKUP))},
    {{"jzip", DPG_OPTION_JOINED_OPTIONAL, 24}, EFFECT(takeJobArchives(a))},
    {{"j", DPG_OPTION_JOINED_OPTIONAL, 25}, EFFECT(takeJobFiles(a))},
    {{"attrxml", DPG_OPTION_VALUE, 26}, EFFECT(dvconRunState.attributeFile = fileNameFrom(a))},
    {{"o", DPG_OPTION_VALUE, OPTION_OUTPUT_NAME}, EFFECT(setOutputName(a))},
    {{"p", DPG_OPTION_VALUE, OPTION_OUTPUT_PATH}, EFFECT(dvconRunState.outputPath = fileNameFrom(a))},
    {{"r", DPG_OPTION_VALUE, 29}, EFFECT(dvconRunState.recipeName = a)},
    {{"vc1", DPG_OPTION_FLAG, 30}, EFFECT(setConsole(DPG_CONSOLE_OUTPUT))},
    {{"vc2", DPG_OPTION_FLAG, 31}, EFFECT(setConsole(DPG_CONSOLE_ERROR))},
    {{"vc", DPG_OPTION_FLAG, 32}, EFFECT(setConsole(DPG_CONSOLE_NONE))},
    {{"vd", DPG_OPTION_JOINED_OPTIONAL_AND_NEXT, 33},
     EFFECT(dpgWarning(1, "No debugging information, -vd option will have no effect\n"))},
    {{"ve", DPG_OPTION_JOINED_OPTIONAL, 34}, EFFECT(changeLevel(&dpgMessage.errorLevel, a))},
    {{"vL", DPG_OPTION_VALUE, 35}, EFFECT(dvconLogFileSet(a, DVCON_LOG_APPEND))},
    {{"vl", DPG_OPTION_VALUE, 36}, EFFECT(dvconLogFileSet(fileNameFrom(a).c_str(), DVCON_LOG_REPLACE))},
    {{"vm", DPG_OPTION_JOINED_OPTIONAL_AND_NEXT, 37}, EFFECT(setMonitorFlags(a, b))},
    {{"vn", DPG_OPTION_VALUE, 38}, EFFECT(dvconLogFileSet(a, DVCON_LOG_NUMBERED))},
    {{"vs", DPG_OPTION_FLAG, 39}, EFFECT(dvconRunState.newLogPerJob = true)},
    {{"vp", DPG_OPTION_VALUE, 40}, EFFECT(dpgProcessVerbosity = hexadecimal(a))},
    {{"vT", DPG_OPTION_FLAG, 41}, EFFECT(dpgMessage.stampMode = DPG_STAMP_ELAPSED)},
    {{"vt", DPG_OPTION_FLAG, 42}, EFFECT(dpgMessage.stampMode = DPG_STAMP_DATE)},
    {{"vw", DPG_OPTION_JOINED_OPTIONAL, 43}, EFFECT(changeLevel(&dpgMessage.warningLevel, a))},
    {{"a", DPG_OPTION_VALUE, 44}, EFFECT(dvconRunState.additionalFiles.push_back(fileNameFrom(a)))},
    {{"Smiley", DPG_OPTION_FLAG, 1000}, EFFECT(dvconRunState.smileySpinner = true)},
};
// The table of options ends here, and with it the need for EFFECT and for long lines.
// clang-format on
#undef EFFECT

std::vector<dpgOption> options;  // ends with a terminating entry

// Carries out the option with the number `code`. `first` and `second` are its values, or null.
// `channel` receives what the option says of the connection to the parent process. Returns false if
// the option is unknown.
bool applyOption(int32_t code, const char* first, const char* second, Channel* channel) {
  const bool namesOutput = code == OPTION_OUTPUT_NAME || code == OPTION_OUTPUT_PATH;
  if (namesOutput && (dvconFlagsGet() & 0xF) == 0) code = OPTION_HELP;
  for (const Option& option : builtInOptions) {
    if (option.entry.code != code) continue;
    if (option.apply) option.apply(first, second, channel);
    return true;
  }
  if (code != DVCON_OPTION_FILTER && code != DVCON_OPTION_INPUT) return false;
  // The current folder changes while models are loaded, so the full path of the file is stored.
  const dpgOwned<char> path(dpgFileNameCorrect(fileNameFrom(first).c_str()));
  dvconRun& run = dvconRunState;
  (code == DVCON_OPTION_FILTER ? run.filterFile : run.inputFile) = path.get();
  return true;
}

// The command line can name an XML file that lists models. Reads them, unless the command line
// names models itself.
void dvconInputXmlFileListRead() {
  const char* path = dvconRunState.inputFile.c_str();
  if (fileCount > 0 || !*path) return;
  dpgMonitor(dvconProgramState.module, DVCON_MONITOR_LINES,
             "Reading XML for texture info from Input xmlpath: %s \n", path);
  std::vector<std::string> models;
  if (!dvconXmlReadFileList(path, &models)) return dvconRunStop();
  for (std::string& model : models) dpgArgsAddFile(model.data(), &fileList, &fileCount);
}

void connectToParent(const Channel& channel) {
  if (channel.kind == DVCON_CHANNEL_PIPES) dvconCommsPipeSet();
  if (channel.kind == DVCON_CHANNEL_SOCKET &&
      dvconServerConnect(channel.host.c_str(), atoi(channel.port.c_str())) != 0) {
    dpgError(13054, 1, "Failed to initialize socket connection to %s:%s\n", channel.host.c_str(),
             channel.port.c_str());
    dvconRunStop();
  }
}

}  // namespace

void dvconOptionsInit() {
  if (!options.empty()) return;
  for (const Option& option : builtInOptions) options.push_back(option.entry);
  options.push_back({"", DPG_OPTION_END, 0});
}

void dvconOptionsAdd(const dpgOption* entries, size_t size) {
  const size_t count = size / sizeof(dpgOption);
  if (count < 2) return;
  assert(entries[count - 1].type == DPG_OPTION_END);
  dvconOptionsInit();
  options.pop_back();
  options.insert(options.end(), entries, entries + count);
}

bool dvconOptionExists(int32_t code) {
  for (const dpgOption& option : options) {
    if (option.code == code) return true;
  }
  return false;
}

int dvconArgumentsParse(int argumentCount, char** arguments, bool connect, char*** files) {
  dvconOptionsInit();
  dvconRunState.outputPath.clear();
  dvconRunState.outputName.clear();
  dvconRunState.recipeName.clear();
  dpgArgsFree(fileCount, fileList);
  fileCount = 0;
  fileList = nullptr;

  const char* first = nullptr;
  const char* second = nullptr;
  int code = 0;
  Channel channel;
  while (dpgErrors.pendingAction == DPG_ABORT_NONE &&
         (code = dpgOptionNext(argumentCount, arguments, nullptr, options.data(), &fileCount,
                               &fileList, &first, &second)) != 0) {
    const bool known = code > 0 && applyOption(code, first, second, &channel);
    if (!known) {
      dpgPrint("Option -h gives further help\n");
      dvconRunStop();
    }
  }
  dpgOptionNext(0, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr);
  if (dpgErrors.pendingAction != DPG_ABORT_NONE) return 0;
  if (dvconRunState.isSilent) dpgMessageSetConsole(DPG_CONSOLE_NONE);

  dvconCoreDumpSetup();
  if (connect) connectToParent(channel);
  dvconInputXmlFileListRead();
  *files = fileList;
  return fileCount;
}

int dvconLogFileSet(const char* file, int32_t mode) {
  uint32_t flags = 0;
  if (mode == DVCON_LOG_APPEND) flags = DPG_LOG_APPEND;
  if (mode == DVCON_LOG_NUMBERED) flags = DPG_LOG_NUMBERED;
  if (file) dpgPathCreate(file + (*file == '>'), false);
  const int status = dpgLogFileOpen(file, flags);
  if (status == 0) {
    const int32_t console = dpgMessage.console;
    dpgMessage.console = DPG_CONSOLE_LOG_ONLY;
    dvconBannerPrint();
    dpgMessage.console = console;
  }
  return status;
}
