#include "driver/dvcon/progress.h"

#include <cstdarg>
#include <cstdio>

#include "driver/dvcon/state.h"
#include "foundation/dpg/message.h"
#include "platform/plat/time.h"

namespace {

// Returns the time, in the milliseconds of plat::TickMs, at which the parent process must be told
// again that the job continues. This is after half of the interval that it was promised, so that a
// late report still comes in time.
int64_t nextReport() {
  return plat::TickMs() + static_cast<int64_t>(dvconRunState.progressInterval) * 500;
}

std::string timeLine() { return "$TIME$ " + std::to_string(dvconRunState.progressInterval); }

// Sends a line to the parent process of a child: the byte 1, a letter that tells what the line is,
// and the text.
void childSend(char letter, const std::string& text) {
  const std::string line = std::string("\x01") + letter + text;
  dvconChildWrite(line.c_str(), static_cast<int>(line.size()));
}

bool isWorker() { return dvconRunState.runMode == DVF_RUN_WORKER; }
bool isChild() { return dvconRunState.runMode == DVF_RUN_CHILD; }

}  // namespace

void dvconProgressUpdate() {
  dvconRun& run = dvconRunState;
  if (run.progressInterval == 0 || plat::TickMs() < run.nextTick) return;
  if (isChild()) {
    childSend('A', "\n");
  } else if (isWorker()) {
    dvconServerLineSend(timeLine());
  } else {
    run.spinner = (run.spinner + 1) % 4;
    const char turning = run.smileySpinner ? "|(|)"[run.spinner] : "|/-\\"[run.spinner];
    const char* eyes = run.smileySpinner ? ":-" : "";
    if (run.lastPercent >= 0) {
      dpgPrintStatus("%d%% %s%c", run.lastPercent, eyes, turning);
    } else {
      dpgPrintStatus("%s%c", eyes, turning);
    }
  }
  run.nextTick = nextReport();
}

void dvconProgressPercent(int32_t done, int32_t total) {
  dvconRun& run = dvconRunState;
  if (run.progressInterval == 0 || total == 0 || plat::TickMs() < run.nextPercentTick) return;
  const auto percent = static_cast<int32_t>(int64_t{done} * 100 / total);
  if (percent == run.lastPercent) return;
  if (isChild()) {
    char text[16];
    snprintf(text, sizeof text, "%3d\n", percent);
    childSend('P', text);
  } else if (isWorker()) {
    dvconServerLineSend(timeLine());
  } else {
    dpgPrintStatus("%d%%", percent);
  }
  run.lastPercent = percent;
  run.nextPercentTick = nextReport();
}

void dvconStageReport(int32_t kind, const char* text) {
  dvconRun& run = dvconRunState;
  run.lastPercent = run.spinner = -1;
  if (isChild()) {
    const bool isShort = run.serverVersion >= DVCON_LINE_SERVER_VERSION && kind == DVF_STAGE_SHORT;
    childSend(isShort ? 's' : 'S', std::string(text) + "\n");
  } else if (isWorker()) {
    run.progressInterval = kind == DVF_STAGE_LONG    ? run.timeoutLong
                           : kind == DVF_STAGE_SHORT ? run.timeoutShort
                                                     : 0;
    if (run.progressInterval != 0) {
      dvconServerLineSend(timeLine() + " " + text);
      run.nextTick = nextReport();
    }
  }
  dpgPrintStamped("%s : ", text);
}

void dvconProgressComplete() {
  if (isChild()) childSend('C', "\n");
  if (isWorker()) dvconProgressUpdate();
  dpgPrint("COMPLETE\n");
}

void dvconMessageSend(const char* format, ...) {
  char text[1024];
  va_list arguments;
  va_start(arguments, format);
  vsnprintf(text, sizeof text, format, arguments);
  va_end(arguments);
  if (isChild()) {
    childSend('I', text);
  } else {
    dpgPrintStamped("%s", text);
  }
}

void dvconOutputFileSet(const char* name) {
  std::string& file = dvconRunState.outputFile;
  if (!name) {
    file.clear();
  } else if (file.empty()) {
    file = name;
    if (isChild()) childSend('O', file + "\n");
  }
}
