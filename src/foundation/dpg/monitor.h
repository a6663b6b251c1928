// Debug messages. Each library registers a module, and its messages appear only while one of their
// bits is set in the module's flags.
//
//   enum dglMonitorFlag : uint32_t { DGL_MONITOR_SURFACES = 0x1, ... };  // all bits, each once
//   int32_t dglModule;
//   void dglInit() {
//     if (dglModule) return;
//     dglModule = dpgMonitorModuleRegister("dgl");
//     dpgMonitorModuleSetInfo(dglModule, "Analytical Geometry Library", DPG_VERSION, "1 surfaces");
//   }
//   ... dpgMonitor(dglModule, DGL_MONITOR_SURFACES, "%d faces\n", count);
#pragma once

#include <cstdint>

#define DPG_VERSION "7.0.0.0 - (17.0.0.25)"

enum dpgMonitorSlot : int32_t {
  DPG_MONITOR_NONE = 0,         // module of libraries that aren't registered; never prints
  DPG_MONITOR_APPLICATION = 1,  // the converter and the driver
  DPG_MONITOR_FIRST_LIBRARY = 2,
};

constexpr uint32_t DPG_MONITOR_SET = 0x80000000;  // the flags of this module were set explicitly

struct dpgMonitorModule {
  const char* name;         // null in slot 0, "" in slot 1
  const char* description;  // static text or null
  const char* version;      // static text or null
  const char* topics;       // what each bit prints, for the user; static text or null
  uint32_t flags;
};

// A module is a part of the program whose debug messages can be switched on separately. Returns the
// index that dpgMonitor needs for the module with exactly this name. A module that doesn't exist
// yet is created.
int32_t dpgMonitorModuleRegister(const char* name);
void dpgMonitorModuleSetInfo(int32_t index, const char* description, const char* version,
                             const char* topics = nullptr);

int32_t dpgMonitorModuleCount();
dpgMonitorModule* dpgMonitorModuleGet(int32_t index);  // valid until the process ends

inline bool dpgMonitorIsOn(int32_t index, uint32_t bits) {
  return (dpgMonitorModuleGet(index)->flags & bits) != 0;
}

// Prints a debug message after "PROGRAM MONITOR:MODULE: ". `index` is the number of the module.
// Each kind of message has a bit, and a user can switch kinds on for each module. Prints nothing
// unless at least one of `bits` is switched on.
void dpgMonitor(int32_t index, uint32_t bits, const char* format, ...)
    __attribute__((format(printf, 3, 4)));
