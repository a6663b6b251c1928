// Reads requests as the parent process sends them.
//
//   a server:         $SERVER$ KIND VERSION [$RUN$ ...]
//                     $RUN$ NAME TYPE [REPRESENTATION [- [LOCATION [OUTPUT]]]]
//                     $JOB$ FILE
//                     $EXIT$
//   a parent driver:  C, then the texts of the request in lines that begin with
//                     F (file), W (workspace), P (variant in the file), M (simplified
//                     representation), R (recipe), N (output name) or O (output folder),
//                     then C again
//                     T (time-outs), V (verbosity), X (exit)

#include <cstdlib>
#include <cstring>
#include <sstream>

#include "driver/dvcon/jobs/job_request.h"
#include "driver/dvcon/start.h"
#include "driver/dvcon/state.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/system.h"
#include "foundation/dpg/text.h"

namespace {

constexpr int kLineBytes = 32768;            // room for every field of a request, with long paths
constexpr int32_t kJobServerVersion = 1000;  // for servers that send no "$SERVER$" line
constexpr int32_t kRunServerVersion = 700;

using Request = dvconRequestTexts;

enum LineState { LINE_LOST, LINE_WHOLE, LINE_UNUSABLE };

// Reads a line from the parent process and removes its "\n". A line that is too long or contains a
// zero byte is skipped up to its end. It can't be used, because a part of it could mean something
// else.
LineState readLine(std::string* line) {
  char bytes[kLineBytes];
  const auto isCut = [&bytes](int length) {
    return length == kLineBytes - 1 && bytes[length - 1] != '\n';
  };
  int length = dvconChildReadLine(bytes, kLineBytes);
  if (length < 0 || !dvconIdleEnd()) return LINE_LOST;
  line->assign(bytes, static_cast<size_t>(length));
  if (line->ends_with('\n')) line->pop_back();
  if (!isCut(length)) return line->find('\0') == std::string::npos ? LINE_WHOLE : LINE_UNUSABLE;
  while (isCut(length)) length = dvconChildReadLine(bytes, kLineBytes);
  return length < 0 ? LINE_LOST : LINE_UNUSABLE;
}

// The functions below that return an int return the same values as dvconChildCommandRead: 1 for a
// request, 0 for none, -1 for an unusable one.

// Tells the parent process that its request can't become a job, with the text of the last error as
// the reason. Returns -1.
int refuse() {
  dvconChildCompleteCommand(-1);
  dpgErrors.jobFailed = false;  // else the next job fails, if the recipe lists this error
  return -1;
}

// ---- Requests of a server

void assumeServerVersion(int32_t version) {
  if (dvconRunState.serverVersion == 0) dvconRunState.serverVersion = version;
  // The lines below tell the name of the log to the server that has sent the request. So the log
  // must begin before them.
  dvconJobLogBegin();
  if (dvconRunState.serverVersion < DVCON_LINE_SERVER_VERSION) return;
  const char* log = dpgLogFileNameGet();
  const std::string line =
      std::string("$MSG$ LOGID: ") + (log ? dpgFileNameSkipPath(log) : "<NO LOG>") + "\n";
  dvconChildWrite(line.c_str(), static_cast<int>(line.size()));
}

void readServer(const std::string& line) {
  std::istringstream fields(line);
  std::string word, kind;
  int32_t version = 0;
  if (fields >> word >> kind >> version) {
    if (dpgStricmp(kind.c_str(), "helper") == 0) dvconRunState.serverType = DVF_SERVER_HELPER;
    if (dpgStricmp(kind.c_str(), "hqn") == 0) dvconRunState.serverType = DVF_SERVER_HQN;
    dvconRunState.serverVersion = version;
  }
  if (dvconProgramState.encodingSent || !dpgUtf8IsEnabled()) return;
  constexpr char kEncoding[] = "$MSG$ file.encoding=UTF-8\n";
  dvconProgramState.encodingSent = dvconServerMessageSend(strlen(kEncoding), kEncoding) == 0;
}

int readJob(const std::string& line, Request* request) {
  assumeServerVersion(kJobServerVersion);
  const std::string file = line.size() > 6 ? line.substr(6) : "";
  if (dvconProgramState.printJob || dvconProgramState.clashJob || dvconProgramState.publishJob) {
    request->file = file;
    return 1;
  }
  return dvconJobRequestRead(file, false, request) ? 1 : refuse();
}

// The parent process sends a request as a line that begins with "$RUN$". This is a word that can
// stand in the second field of the line, and what it means for the request.
struct ObjectType {
  const char* word;
  const char* type;  // null: the word itself
  bool nameIsWhole;  // it has its extension and contains no instance name
  int32_t singleLevelMode;
};
const ObjectType objectTypes[] = {
    {"ignore", nullptr, true, DVCON_LEVELS_ALL},
    {"ignoreviewsingle", nullptr, true, DVCON_LEVELS_VIEW_SINGLE},
    {"viewsingle", "asm", false, DVCON_LEVELS_VIEW_SINGLE},
    {"singlelevel", "asm", false, DVCON_LEVELS_SINGLE},
    {"view", "asm", false, DVCON_LEVELS_ALL},
    {"drwall", "drw", false, DVCON_LEVELS_ALL},
};

int32_t fileTypeOf(const std::string& type) {
  if (type == "asm") return DVCON_FILE_ASSEMBLY;
  if (type == "prt") return DVCON_FILE_PART;
  return type == "drw" ? DVCON_FILE_DRAWING : DVCON_FILE_UNKNOWN;
}

// Splits a name such as "INSTANCE<GENERIC>" or "<INSTANCE><GENERIC>". It means a member of a family
// of models (variants that are stored in one file): `instance` receives the name of the variant,
// and `name` that of the model in whose file it is. Other names are unchanged.
void splitInstance(std::string* name, std::string* instance) {
  const size_t bracket = name->rfind('<');
  if (!name->ends_with('>') || bracket == std::string::npos) return;
  *instance = name->substr(0, bracket);
  *name = name->substr(bracket + 1, name->size() - bracket - 2);
  if (instance->size() >= 2 && instance->front() == '<' && instance->back() == '>') {
    *instance = instance->substr(1, instance->size() - 2);
  }
}

int readRun(const std::string& line, Request* request) {
  constexpr char kWorkspace[] = "wsname:";
  assumeServerVersion(kRunServerVersion);
  std::istringstream fields(line);
  std::string word, name, type, representation, unused, location, output;
  fields >> word >> name >> type >> representation >> unused >> location >> output;
  if (type.empty()) {
    dpgError(13050, 1, "Request without a name and a type [%s]\n",
             dvconPasswordMask(line.c_str(), line.size()).c_str());
    return refuse();
  }
  if (representation != "master_rep") request->form = dvconDecoded(representation);

  dpgStrlwr(type.data());
  bool nameIsWhole = false;
  for (const ObjectType& known : objectTypes) {
    if (type != known.word) continue;
    nameIsWhole = known.nameIsWhole;
    dvconSingleLevelModeSet(known.singleLevelMode);
    if (known.singleLevelMode != DVCON_LEVELS_ALL) dvconRunState.depth = 1;
    if (known.type) type = known.type;
    break;
  }
  dvconFileTypeSet(fileTypeOf(type));
  dpgMonitor(dvconProgramState.module, DVCON_MONITOR_REQUESTS,
             "Conversion Type 0x%x, Object type [%s], File type[%d]\n",
             static_cast<unsigned>(dvconRunState.singleLevelMode), type.c_str(),
             dvconRunState.fileType);

  if (!nameIsWhole) {
    splitInstance(&name, &request->part);
    request->part = dvconDecoded(request->part);
    const std::string extension = "." + type;
    const char* version = dpgFileNameVersion(name.c_str());
    const size_t end = version ? version - name.c_str() : name.size();
    const bool hasExtension =
        end >= extension.size() && dpgStrnicmp(name.c_str() + end - extension.size(),
                                               extension.c_str(), extension.size()) == 0;
    if (!hasExtension) name += extension;
  }
  if (location.starts_with(kWorkspace)) {
    request->workspace = dvconDecoded(location.substr(strlen(kWorkspace)));
  } else if (!location.empty()) {
    name = location + (location.ends_with('/') ? "" : "/") + name;
  }
  request->file = dvconDecoded(name);
  request->recipe = dvconRunState.recipeName;
  request->outputDirectory = output.empty() ? dvconRunState.outputPath : dvconDecoded(output);
  dvconMonitorLine(DVCON_MONITOR_REQUESTS, "dvconChildCommandRead read $RUN$\n");
  return 1;
}

int readFromServer(Request* request) {
  if (dvconRunState.serverType == DVF_SERVER_HELPER) {
    constexpr char kReady[] = "$HELPER$ READY\n";
    dvconServerMessageSend(strlen(kReady), kReady);
  }
  while (true) {
    std::string line;
    const LineState state = readLine(&line);
    if (state == LINE_LOST) {
      dvconMonitorLine(DVCON_MONITOR_REQUESTS, "dvconChildCommandRead read error return exit\n");
      return 0;
    }
    if (state == LINE_UNUSABLE) {
      if (!line.starts_with("$RUN$") && !line.starts_with("$JOB$")) continue;
      dpgError(13050, 1, "Request is too long or damaged\n");
      return refuse();
    }
    if (line.starts_with("$SERV")) {
      readServer(line);
      const size_t run = line.find("$RUN$");
      if (run == std::string::npos) continue;
      line.erase(0, run);
    }
    if (line.starts_with("$RUN$")) return readRun(line, request);
    if (line.starts_with("$JOB$")) return readJob(line, request);
    if (line.starts_with("$EXIT$")) {
      dvconMonitorLine(DVCON_MONITOR_REQUESTS, "dvconChildCommandRead read $EXIT$\n");
      return 0;
    }
    if (line.empty()) continue;
    dpgWarning(1, "[%s] is no request: it is ignored\n",
               dvconPasswordMask(line.c_str(), line.size()).c_str());
  }
}

// ---- Requests of a parent driver

int readConvert(Request* request) {
  constexpr struct {
    char letter;
    std::string Request::*text;
  } kFields[] = {{'F', &Request::file},       {'M', &Request::form},
                 {'N', &Request::outputName}, {'O', &Request::outputDirectory},
                 {'P', &Request::part},       {'R', &Request::recipe},
                 {'W', &Request::workspace}};
  bool whole = true;
  while (true) {
    std::string line;
    const LineState state = readLine(&line);
    if (state == LINE_LOST) {
      dvconMonitorLine(DVCON_MONITOR_REQUESTS, "dvconChildCommandRead read error - exit\n");
      return 0;
    }
    whole = whole && state == LINE_WHOLE;
    if (line.empty()) continue;
    for (const auto& field : kFields) {
      if (line[0] == field.letter) request->*field.text = line.substr(1);
    }
    if (line[0] != 'C') continue;
    if (!whole) {
      dpgError(13050, 1, "Request is too long or damaged\n");
      return refuse();
    }
    dvconMonitorLine(DVCON_MONITOR_REQUESTS, "dvconChildCommandRead read Convert\n");
    return 1;
  }
}

void readTimeouts(const char* text) {
  int version = 0, shortTime = 0, longTime = 0;
  sscanf(text, "%d %d %d", &version, &shortTime, &longTime);
  if (shortTime < 1 || longTime < 1) shortTime = longTime = 0;
  dvconRunState.serverVersion = version;
  dvconRunState.timeoutShort = dvconRunState.progressInterval = shortTime;
  dvconRunState.timeoutLong = longTime;
  dvconMonitorLine(DVCON_MONITOR_REQUESTS, "dvconChildCommandRead read Timeout values\n");
}

void readVerbosity(const std::string& text) {
  if (text.starts_with('M')) {
    std::istringstream fields(text.substr(1));
    std::string module, flags;
    if (fields >> module >> flags) {
      dpgMonitorModuleGet(dpgMonitorModuleRegister(module.c_str()))->flags =
          static_cast<uint32_t>(strtoul(flags.c_str(), nullptr, 16)) | DPG_MONITOR_SET;
    }
  } else if (!text.starts_with('D')) {
    sscanf(text.c_str(), "%d %d %x", &dpgMessage.errorLevel, &dpgMessage.warningLevel,
           &dpgProcessVerbosity);
  }
  dvconMonitorLine(DVCON_MONITOR_REQUESTS, "dvconChildCommandRead read Verbose\n");
}

int readFromDriver(Request* request) {
  while (true) {
    std::string line;
    const LineState state = readLine(&line);
    if (state == LINE_LOST) {
      dvconMonitorLine(DVCON_MONITOR_REQUESTS, "dvconChildCommandRead read error return exit\n");
      return 0;
    }
    if (state == LINE_UNUSABLE || line.empty()) continue;
    switch (line[0]) {
      case 'C':
        return readConvert(request);
      case 'T':
        readTimeouts(line.c_str() + 1);
        break;
      case 'V':
        readVerbosity(line.substr(1));
        break;
      case 'X':
        dvconMonitorLine(DVCON_MONITOR_REQUESTS, "dvconChildCommandRead read eXit\n");
        return 0;
      default:
        dpgError(13003, 1, "Unknown command %c given\n", line[0]);
        break;
    }
  }
}

// Returns whether the worker has done as many requests as it may, and must end now. A new process
// then replaces it.
bool limitReached() {
  const int32_t limit = dvconRunState.exitCommandCount;
  if (limit <= 0 || dvconRunState.requestsRead < limit) return false;
  dvconMonitorLine(DVCON_MONITOR_REQUESTS, "dvconChildCommandRead read exit command count\n");
  if (dpgErrors.configuredAction == DPG_ABORT_RESTART &&
      dpgErrors.pendingAction == DPG_ABORT_NONE) {
    dpgPrint("Restarting after %d conversions\n", dvconRunState.requestsRead);
    dvconServerRestart();
  } else {
    dpgPrint("Exiting after %d conversions\n", dvconRunState.requestsRead);
  }
  return true;
}

}  // namespace

int dvconChildCommandRead(char** recipe, char** file, char** workspace, char** part, char** form,
                          char** outputName, char** outputDirectory) {
  for (char** text : {recipe, file, workspace, part, form, outputName, outputDirectory}) {
    *text = nullptr;
  }
  if (limitReached()) return 0;

  Request request;
  const int result =
      dvconRunState.runMode == DVF_RUN_WORKER ? readFromServer(&request) : readFromDriver(&request);
  if (result != 1) return result;
  const auto copy = [](const std::string& text) { return dpgStrdup(dpgNullIfEmpty(text)); };
  *recipe = copy(request.recipe);
  *file = copy(request.file);
  *workspace = copy(request.workspace);
  *part = copy(request.part);
  *form = copy(request.form);
  *outputName = copy(request.outputName);
  *outputDirectory = copy(request.outputDirectory);
  ++dvconRunState.requestsRead;
  return 1;
}
