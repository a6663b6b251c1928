#include "foundation/dpg/monitor.h"

#include <cassert>
#include <cstdarg>
#include <deque>
#include <string>

#include "foundation/dpg/message.h"
#include "foundation/dpg/message_line.h"
#include "platform/plat/lasting.h"

namespace {

// The names of all modules that print debug messages, and the modules themselves. These are deques,
// since pointers to their elements stay valid when they grow.
plat::Lasting<std::deque<std::string>> names;
plat::Lasting<std::deque<dpgMonitorModule>> modules([] {
  return std::deque<dpgMonitorModule>{
      {nullptr, nullptr, nullptr, nullptr, 0},
      {"", nullptr, nullptr, nullptr, DPG_MONITOR_SET},
  };
});

}  // namespace

int32_t dpgMonitorModuleRegister(const char* name) {
  for (size_t i = DPG_MONITOR_FIRST_LIBRARY; name && i < modules->size(); i++) {
    const char* known = modules->at(i).name;
    if (known && std::string(name) == known) return static_cast<int32_t>(i);
  }
  const char* kept = name ? names->emplace_back(name).c_str() : nullptr;
  modules->push_back({kept, nullptr, nullptr, nullptr, DPG_MONITOR_SET});
  return dpgMonitorModuleCount() - 1;
}

void dpgMonitorModuleSetInfo(int32_t index, const char* description, const char* version,
                             const char* topics) {
  dpgMonitorModule* module = dpgMonitorModuleGet(index);
  module->description = description;
  module->version = version;
  module->topics = topics;
}

int32_t dpgMonitorModuleCount() { return static_cast<int32_t>(modules->size()); }

dpgMonitorModule* dpgMonitorModuleGet(int32_t index) {
  assert(index >= 0 && index < dpgMonitorModuleCount());
  return &(*modules)[static_cast<size_t>(index)];
}

void dpgMonitor(int32_t index, uint32_t bits, const char* format, ...) {
  if (!dpgMonitorIsOn(index, bits)) return;
  const char* name = dpgMonitorModuleGet(index)->name;
  dpgPrintStamped("%s MONITOR:%s: ", dpgProgramNameGet(), name ? name : "");
  va_list arguments;
  va_start(arguments, format);
  dpgMessageWrite(false, dpgMessageFormat(format, arguments));
  va_end(arguments);
}
