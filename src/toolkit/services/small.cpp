#include "toolkit/services/small.h"

#include <atomic>
#include <optional>

#include "toolkit/memory/array.h"
#include "toolkit/report/run_mode.h"
#include "toolkit/runtime/table.h"

namespace {

constexpr int32_t kShowPicks = 1112;  // a run mode

constinit std::optional<btkObscuredAnswers> answers;

constinit std::atomic<uint32_t> auxiliary{0}, counter{0}, kept{0};

}  // namespace

uint32_t flags_set(uint32_t* word, uint32_t bits, int32_t on) {
  if (!word) return 0;
  const uint32_t before = *word;
  *word = on ? before | bits : before & ~bits;
  return before;
}

int32_t show_picks_mode() {
  static std::atomic<bool> isOn{btk_getenv("ZEM_SHOW_PICKS_MODE") != nullptr};
  if (!isOn && run_mode_active(kShowPicks)) isOn = true;
  return isOn;
}

void print_int_xarray(btkPortableStream* stream, const char* label, const int32_t* array) {
  msg_pfa_printf(stream, "%s", label);
  if (!array) {
    msg_pfa_printf(stream, "<NULL>\n");
    return;
  }
  int32_t size = 0, growth, count = 0, maximum;
  if (xar_check_tail(&array) == 0) xar_params(&array, &size, &growth, &count, &maximum);
  if (size != sizeof(*array)) {
    msg_pfa_printf(stream, "<INVALID>\n");
    return;
  }
  print_int_list(stream, "", array, count);
}

void set_obscured_answers(const btkObscuredAnswers& texts) { answers = texts; }

void obscured_answer(const btkScrambled* given, btkScrambled* answer) {
  if (!answers) {
    btk_scramble_clock(answer, "");
    return;
  }
  const bool isSame = btk_scramble_same_text(given, &answers->reference);
  btk_scramble_renew(answer, isSame ? &answers->whenSame : &answers->whenOther);
}

uint32_t set_aux_value(uint32_t value) { return auxiliary.exchange(value); }
uint32_t aux_value() { return auxiliary; }
uint32_t util_counter_next() { return ++counter; }
uint32_t util_counter_get() { return counter; }
uint32_t util_value_set(uint32_t value) { return kept = value; }
uint32_t util_value_get() { return kept; }
