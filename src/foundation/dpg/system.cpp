/*
 * Wraps the environment and the process's arguments for the rest of the library, adding checks for
 * null and a UTF-8 mode that is settled once per process.
 */
#include "foundation/dpg/system.h"

#include <cstdio>
#include <string>

#include "foundation/dpg/memory.h"
#include "foundation/dpg/text.h"
#include "platform/plat/env.h"
#include "platform/plat/file.h"

bool dpgUtf8IsEnabled() {
  static const bool enabled = [] {
    const char* choice = plat::GetEnv("KSTEL_UTF8_ENCODING");
    // Only "FALSE", in upper or lower case, turns UTF-8 off; a value such as "0" leaves it on.
    if (choice) return dpgStricmp(choice, "FALSE") != 0;
    plat::PutEnv("KSTEL_UTF8_ENCODING=TRUE");
    return true;
  }();
  return enabled;
}

const char* dpgGetenv(const char* name) { return name ? plat::GetEnv(name) : nullptr; }

int dpgPutenv(const char* assignment) { return assignment && plat::PutEnv(assignment) ? 0 : -1; }

bool dpgIsSpace(int character) { return character == ' ' || (character >= 9 && character <= 13); }

void dpgArgsFromCommandLine(int* count, char** arguments) {
  if (dpgGetenv("KSTEL_DATA_BASE")) return;
  *count = 0;
  FILE* commandLine = plat::Fopen("/proc/self/cmdline", "rb");
  if (!commandLine) return;
  std::string argument;
  for (int byte = getc(commandLine); byte != EOF; byte = getc(commandLine)) {
    // A zero byte ends each argument, so two in a row yield an empty argument, which is kept.
    if (byte) {
      argument += static_cast<char>(byte);
    } else {
      arguments[(*count)++] = dpgStrdup(argument.c_str());
      argument.clear();
    }
  }
  fclose(commandLine);
}
