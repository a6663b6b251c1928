// Properties of the machine, and names of machine types.
#pragma once

#include <cstddef>
#include <cstdint>

#include "platform/win/system.h"
#include "toolkit/core/status.h"

struct btkMachine {
  win::SystemVersion version;
  win::MachineFacts facts;
  int64_t bootTime;  // seconds since 1970
};
const btkMachine& btk_machine();  // determined at the first call
int64_t btk_uptime();             // seconds

constexpr uint64_t kBtkAllocationUnit = 65536;
constexpr uint64_t kBtkRegionSize = 2 << 20;

// Returns a fixed limit by its index, or -1 when there is no limit or the index is unknown.
int32_t btk_system_limit(int32_t index);

// ---- How many processors to use
//
// The variables Z_NUM_PROCESSOR_CORES and Z_NUM_CPU_THREADS are read once.

int32_t btk_num_processor_cores();
int32_t btk_num_cpu_threads();  // at least the number of cores

// Returns the current number of cores, regardless of the variables above. `processors`, unless it
// is null, receives the number of logical processors.
int32_t btk_count_processor_cores(int32_t* processors);

// Returns BTK_E_INVALID_ARG for a wrong index.
btkStatus btk_processor_available(int32_t* isAvailable, uint32_t index);

// ---- Machine types such as "x64_windows" or "x86_linux"
//
// "" stands for the type for which this module was built.

const char* btk_builtin_machine_type();
const char16_t* btk_builtin_machine_type_w();

int32_t btk_machine_type_bits(const char* type);  // 32 or 64; 0 for an unknown type
int32_t btk_machine_type_bits(const char16_t* type);

// Returns the type with the other word size, or null for an unknown type.
const char* btk_machine_type_counterpart(const char* type);
const char16_t* btk_machine_type_counterpart(const char16_t* type);

// Exported for programs that load the module.
extern "C" {
extern __attribute__((visibility("protected"))) const char* const ZEM_MACHINE_TYPE;
extern __attribute__((visibility("protected"))) const char* const ZEM_OS_TYPE;
}
