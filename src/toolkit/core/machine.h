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

// Returns a limit of the system, such as the length of the longest path. `index` says which one: it
// is a position, counted from 0, in the table kLimits (machine.cpp). Returns -1 when there is no
// limit or no such position.
int32_t btk_system_limit(int32_t index);

// ---- How many processors to use
//
// By default, the functions below return what the machine has. The environment variables
// Z_NUM_PROCESSOR_CORES and Z_NUM_CPU_THREADS replace these numbers; they are read once.

int32_t btk_num_processor_cores();
int32_t btk_num_cpu_threads();  // at least the number of cores

// Returns the number of processor cores that the machine has now, even if an environment variable
// sets another number for btk_num_processor_cores. `processors` may be null; it receives the number
// of logical processors.
int32_t btk_count_processor_cores(int32_t* processors);

// Sets `isAvailable` to 1 and returns BTK_E_OK if the machine has a processor core with this index.
// Otherwise returns BTK_E_INVALID_ARG.
btkStatus btk_processor_available(int32_t* isAvailable, uint32_t index);

// ---- Machine types such as "x64_windows" or "x86_linux"
//
// In the functions below, a type is that of a machine, such as "x64_linux". "" stands for the type
// of machine for which this code was compiled.

const char* btk_builtin_machine_type();
const char16_t* btk_builtin_machine_type_w();

int32_t btk_machine_type_bits(const char* type);  // 32 or 64; 0 for an unknown type
int32_t btk_machine_type_bits(const char16_t* type);

// Returns the same machine type with the other word size: "x64_linux" for "x86_linux" and the other
// way round. Returns null for an unknown type.
const char* btk_machine_type_counterpart(const char* type);
const char16_t* btk_machine_type_counterpart(const char16_t* type);

// The machine type and the kind of system for which this library was compiled. Programs that load
// the library can read these symbols.
extern "C" {
extern __attribute__((visibility("protected"))) const char* const ZEM_MACHINE_TYPE;
extern __attribute__((visibility("protected"))) const char* const ZEM_OS_TYPE;
}
