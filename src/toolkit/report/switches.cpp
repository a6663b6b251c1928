/*
 * Holds process-wide switches in atomics and function-local statics, so that threads can read and
 * set them without taking a lock. The test switch combines an environment variable, looked up
 * once, with the run mode, which is asked at each call while the variable is unset. The registry
 * prefix depends on that switch: it is built at the first call made while tests are running and
 * stays the same afterwards.
 */
#include "toolkit/report/switches.h"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <string>
#include <string_view>

#include "platform/plat/env.h"
#include "platform/plat/text.h"
#include "toolkit/core/context.h"
#include "toolkit/report/run_mode.h"
#include "toolkit/unicode/utf_inline.h"

// ---- Tests

int32_t regression_testing() {
  static const bool measures = plat::FindEnv("Z_PERF");
  return measures || run_mode_is_regression() || run_mode_active(BTK_RUN_TEST);
}

namespace {

// Returns the end of a text, at most 32 bytes. Backslashes become blanks, so that the result can be
// used as the name of a single registry key.
std::string ending(std::string_view text) {
  constexpr size_t kMost = 32;
  // A cut at a byte count can split a UTF-8 character. The loop below drops the leftover
  // continuation bytes, so the result may be shorter than 32 bytes.
  if (text.size() > kMost) text.remove_prefix(text.size() - kMost);
  while (!text.empty() && utf::isContinuation(text[0])) text.remove_prefix(1);
  std::string step(text);
  std::replace(step.begin(), step.end(), '\\', ' ');
  return step;
}

// With ZOK_REGISTRY_REGTEST set to "a\b" and the start folder "C:\x", the prefix is "regtest\a
// b\C: x". Without a library context or a folder, it ends after the last backslash.
void makePrefix(char (&prefix)[260]) {
  std::string text = "regtest\\";
  if (const char* own = plat::GetEnv("ZOK_REGISTRY_REGTEST")) text += ending(own) + "\\";
  const LIBS_CTX* library = btk_get_library_context();
  const char16_t* folder = library ? library->root->startFolder : nullptr;
  if (folder) text += ending(plat::ToUtf8(folder));
  // copy() writes no terminator but returns the number of characters copied, which is where the 0
  // belongs.
  prefix[text.copy(prefix, sizeof(prefix) - 1)] = 0;
}

}  // namespace

void regtest_registry_prefix(const char** prefix) {
  if (!prefix || !regression_testing()) return;
  static constinit char text[260] = "";
  static constinit std::once_flag once;
  // The buffer is static, so the pointer handed out stays valid and the caller must not free it.
  std::call_once(once, makePrefix, text);
  *prefix = text;
}

// ---- Input mode

namespace {
constinit std::atomic<int32_t> inputMode{0};
}

int32_t get_input_mode() { return inputMode; }
int32_t btkStoreInputMode(int32_t mode) { return inputMode.exchange(mode); }

// ---- Others

namespace {

constexpr int32_t kShowPicks = 1112;  // a run mode

constinit std::atomic<int32_t> events{0};
constinit std::atomic<int32_t> flag{0};
constinit std::atomic<uint32_t> auxiliary{0}, counter{0}, kept{0};

}  // namespace

int32_t event_throttle(int32_t event) {
  if (event == BTK_THROTTLE_RESET) events = 0;
  if (event != BTK_THROTTLE_COUNT) return 1;
  constexpr int32_t kEnough = 50;
  return ++events >= kEnough;
}

int32_t util_flag() { return flag; }
int32_t set_util_flag(int32_t value) { return flag.exchange(value); }

int32_t show_picks_mode() {
  static std::atomic<bool> isOn{plat::FindEnv("ZEM_SHOW_PICKS_MODE") != nullptr};
  // Only true is ever stored here, so threads that arrive together can't undo each other's result.
  if (!isOn && run_mode_active(kShowPicks)) isOn = true;
  return isOn;
}

uint32_t set_aux_value(uint32_t value) { return auxiliary.exchange(value); }
uint32_t aux_value() { return auxiliary; }
uint32_t util_counter_next() { return ++counter; }
uint32_t util_counter_get() { return counter; }
uint32_t util_value_set(uint32_t value) { return kept = value; }
uint32_t util_value_get() { return kept; }
