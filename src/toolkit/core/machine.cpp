#include "toolkit/core/machine.h"

#include <algorithm>
#include <cstdlib>
#include <ctime>
#include <iterator>
#include <string_view>

#include "platform/plat/env.h"
#include "platform/win/time.h"

namespace {

int32_t setting(const char* name) {
  const char* value = plat::GetEnv(name);
  return value ? atoi(value) : 0;
}

// ---- Types of machines

struct Names {
  const char* narrow;
  const char16_t* wide;
};
template <class Character>
std::basic_string_view<Character> nameIn(const Names& names) {
  if constexpr (sizeof(Character) == 1) {
    return names.narrow;
  } else {
    return names.wide;
  }
}

#define BTK_NAMES(name) \
  { name, u##name }
constexpr Names k32BitWindows = BTK_NAMES("x86_windows");
constexpr Names kBuiltIn = BTK_NAMES("x64_windows");

constexpr struct {
  Names name;
  int32_t bits;
  Names counterpart;
} kTypes[] = {
    {k32BitWindows, 32, kBuiltIn},
    {kBuiltIn, 64, k32BitWindows},
    {BTK_NAMES("sun_solaris_x64"), 64, BTK_NAMES("sun_solaris_x32")},
    {BTK_NAMES("sun_solaris_x32"), 32, BTK_NAMES("sun_solaris_x64")},
    {BTK_NAMES("sun4_solaris_64"), 64, BTK_NAMES("sun4_solaris")},
    {BTK_NAMES("sun4_solaris"), 32, BTK_NAMES("sun4_solaris_64")},
    {BTK_NAMES("x86_linux"), 32, BTK_NAMES("x64_linux")},
    {BTK_NAMES("x64_linux"), 64, BTK_NAMES("x86_linux")},
    {BTK_NAMES("apple_osx"), 64, BTK_NAMES("apple_osx")},
};
#undef BTK_NAMES

template <class Character>
auto findType(const Character* type) {
  if (!type) return std::end(kTypes);
  const auto wanted = *type ? std::basic_string_view(type) : nameIn<Character>(kBuiltIn);
  return std::find_if(std::begin(kTypes), std::end(kTypes),
                      [&](const auto& row) { return nameIn<Character>(row.name) == wanted; });
}

template <class Character>
int32_t bitsOf(const Character* type) {
  const auto* row = findType(type);
  return row == std::end(kTypes) ? 0 : row->bits;
}

template <class Character>
const Character* counterpartOf(const Character* type) {
  const auto* row = findType(type);
  return row == std::end(kTypes) ? nullptr : nameIn<Character>(row->counterpart).data();
}

}  // namespace

const btkMachine& btk_machine() {
  static const btkMachine machine = {win::GetSystemVersion(), win::GetMachineFacts(),
                                     time(nullptr) - btk_uptime()};
  return machine;
}

int64_t btk_uptime() { return static_cast<int64_t>(win::GetTickCount64() / 1000); }

int32_t btk_system_limit(int32_t index) {
  constexpr int32_t kLimits[] = {-1, -1, -1, 0, 64, 259, 32767, 259, 15, 63, 255, 15, 32767, 8};
  return index >= 0 && index < std::ssize(kLimits) ? kLimits[index] : -1;
}

// ---- Processors

int32_t btk_count_processor_cores(int32_t* processors) {
  const win::MachineFacts facts = win::GetMachineFacts();
  if (processors) *processors = static_cast<int32_t>(facts.processors);
  return static_cast<int32_t>(facts.cores);
}

int32_t btk_num_processor_cores() {
  static const int32_t wanted = setting("Z_NUM_PROCESSOR_CORES");
  return wanted > 0 ? wanted : static_cast<int32_t>(btk_machine().facts.cores);
}

int32_t btk_num_cpu_threads() {
  static const int32_t wanted = setting("Z_NUM_CPU_THREADS");
  const auto found = static_cast<int32_t>(btk_machine().facts.processors);
  return std::max(wanted > 0 ? wanted : found, btk_num_processor_cores());
}

btkStatus btk_processor_available(int32_t* isAvailable, uint32_t index) {
  if (!isAvailable || index >= btk_machine().facts.cores) return BTK_E_INVALID_ARG;
  *isAvailable = 1;
  return BTK_E_OK;
}

// ---- Types of machines

const char* btk_builtin_machine_type() { return kBuiltIn.narrow; }
const char16_t* btk_builtin_machine_type_w() { return kBuiltIn.wide; }

int32_t btk_machine_type_bits(const char* type) { return bitsOf(type); }
int32_t btk_machine_type_bits(const char16_t* type) { return bitsOf(type); }

const char* btk_machine_type_counterpart(const char* type) { return counterpartOf(type); }
const char16_t* btk_machine_type_counterpart(const char16_t* type) { return counterpartOf(type); }

extern "C" {
constinit const char* const ZEM_MACHINE_TYPE = kBuiltIn.narrow;
constinit const char* const ZEM_OS_TYPE = "WIN32";
}
