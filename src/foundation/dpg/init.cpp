#include "foundation/dpg/init.h"

#include <unistd.h>

#include <bit>

#include "foundation/dpg/charset.h"
#include "foundation/dpg/directory.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/message_line.h"
#include "foundation/dpg/module.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/string_table.h"
#include "foundation/dpg/system.h"
#include "foundation/dpg/text.h"
#include "platform/plat/time.h"

int32_t dpgModule;
dpgLengthUnit dpgUnit = {"m", 1.0f, 1.0f};

namespace {

constexpr struct {
  const char* name;
  dpgLengthUnit unit;
} kUnits[] = {
    {"metre", {"m", 1.0f, 1.0f}},
    {"millimetre", {"mm", 0.001f, 1000.0f}},
    {"centimetre", {"cm", 0.01f, 100.0f}},
    {"kilometre", {"km", 1000.0f, 0.001f}},
    {"inch", {"in", 0.0254f, 39.370079f}},
    {"foot", {"ft", 0.3048f, 3.2808399f}},
    {"yard", {"yd", 0.9144f, 1.0936133f}},
    {"meter", {"m", 1.0f, 1.0f}},
    {"millimeter", {"mm", 0.001f, 1000.0f}},
    {"centimeter", {"cm", 0.01f, 100.0f}},
    {"kilometer", {"km", 1000.0f, 0.001f}},
};

}  // namespace

void dpgUnitRead() {
  const char* wanted = dpgGetenv("KSTEL_UNIT");
  if (!wanted) return;
  for (const auto& row : kUnits) {
    if (dpgStrcmp(wanted, row.name) == 0 || dpgStrcmp(wanted, row.unit.abbreviation) == 0) {
      dpgUnit = row.unit;
      return;
    }
  }
  dpgWarning(1, "Unknown units [%s] set by KSTEL_UNIT\n", wanted);
}

void dpgInit() {
  if (dpgModule) return;
  plat::ElapsedMs();  // starts the clock for time stamps
  // Calls dpgExitHandler when the process exits, but not in a child that the host (the CAD program)
  // has forked. atexit() isn't used, since it would crash under the thread sanitizer, which calls
  // such functions even after the host has unloaded this library.
  static const struct AtExit {
    const pid_t process = getpid();
    ~AtExit() {
      if (getpid() == process) dpgExitHandler();
    }
  } atExit;
  dpgModule = dpgMonitorModuleRegister("dpg");
  dpgMonitorModuleSetInfo(dpgModule, "General Utility Library", DPG_VERSION,
                          "1 options, 2 argument files, 4 clean-up after a job, 10 folders, 20 "
                          "file names, 40 character sets");
  if constexpr (std::endian::native != std::endian::little) {
    dpgFatal("This machine is defined to be a Little endian machine but doesn't appear to be!\n");
  }
  dpgUnitRead();
  dpgStringTableInit();
  dpgWorkingDirectoryInit();
  dpgSystemLanguageInit();
}
