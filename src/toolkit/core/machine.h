// The machine: what it has, and how the types of machines are named.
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
const btkMachine& btk_machine();  // measured once
int64_t btk_uptime();             // seconds

constexpr uint64_t kBtkAllocationUnit = 65536;
constexpr uint64_t kBtkRegionSize = 2 << 20;

// Fixed numbers by their index; -1 for an unknown index and for no limit.
int32_t btk_system_limit(int32_t index);

// ---- Processors to use. Z_NUM_PROCESSOR_CORES and Z_NUM_CPU_THREADS may set them, once for the module

int32_t btk_num_processor_cores();
int32_t btk_num_cpu_threads();  // not less than the cores

// What is there now, whatever the settings say. `processors` may be null.
int32_t btk_count_processor_cores(int32_t* processors);

btkStatus btk_processor_available(int32_t* isAvailable, uint32_t index);  // else 35

// ---- Types of machines: "x64_windows", "x86_linux" ... "" stands for the one this was built as

const char* btk_builtin_machine_type();
const char16_t* btk_builtin_machine_type_w();

int32_t btk_machine_type_bits(const char* type);  // 0 for an unknown one
int32_t btk_machine_type_bits(const char16_t* type);

// The one with the other word size; null for an unknown one.
const char* btk_machine_type_counterpart(const char* type);
const char16_t* btk_machine_type_counterpart(const char16_t* type);

// For whoever loads the module.
extern "C" {
extern __attribute__((visibility("protected"))) const char* const ZEM_MACHINE_TYPE;
extern __attribute__((visibility("protected"))) const char* const ZEM_OS_TYPE;
}
