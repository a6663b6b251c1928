/*
 * Decides for single UTF-16 units whether they may appear in names. ASCII name characters pass at
 * once, other ASCII punctuation depends on the session mode, and units from 128 on must survive a
 * change of case and back. One flag, shared by all threads, decides whether refusals of that last
 * kind are reported.
 */
#include "toolkit/names/characters.h"

#include <atomic>
#include <string_view>

#include "toolkit/names/rules.h"
#include "toolkit/names/session_names.h"
#include "toolkit/report/errors.h"
#include "toolkit/runtime/text_slots.h"

namespace {

constexpr std::u16string_view kPunctuation = u"%^&+\"'`, !$().@;[]{}=#-~";
constexpr char16_t kCapitalIWithDot = 0x130, kSmallIWithoutDot = 0x131;

std::atomic<int32_t> isVerbose = 0;

// Returns false whether or not it prints, so that a check can end in `|| refuse(...)`.
template <class... Numbers>
bool refuse(const char* format, Numbers... numbers) {
  if (isVerbose) dbg_err_info("is_valid_wc_low", format, numbers...);
  return false;
}

// A unit equal to its uppercase is a capital or has no case; any other must be its own lowercase.
// With Unicode's simple mappings U+00B5 is refused: its uppercase is U+039C, whose lowercase is
// U+03BC.
bool keepsItsCase(char16_t unit) {
  if (unit == kCapitalIWithDot || unit == kSmallIWithoutDot) {
    return refuse("%d is an unstable Turkish I", unit);
  }
  const char16_t upper = btk_towupper(unit);
  const char16_t lower = btk_towlower(unit);
  if (upper == unit) {
    const char16_t back = btk_towupper(lower);
    return lower == unit || back == unit ||
           refuse("%d does not match uppercase %d of lowercase %d", unit, back, lower);
  }
  if (lower != unit) {
    return refuse("%d does not match uppercase %d or lowercase %d", unit, upper, lower);
  }
  const char16_t back = btk_towlower(upper);
  return back == unit ||
         refuse("%d does not match lowercase %d of uppercase %d", unit, back, upper);
}

}  // namespace

bool is_valid_wc(char16_t unit, bool extended) { return is_valid_wc_low(unit, extended, false); }

bool is_valid_wc_low(char16_t unit, bool extended, bool withoutPunctuation) {
  if (is_ascii_name_char(unit)) return true;
  if (unit == 0 || !extended) return false;
  if (unit >= 128) return keepsItsCase(unit);
  return !withoutPunctuation && kPunctuation.find(unit) != kPunctuation.npos &&
         unique_session_name_mode() == 1;
}

bool is_name_wchar(char16_t unit) { return is_valid_wc(unit, ext_name_chars()); }

// Unlike is_name_wchar, this accepts units from 128 on without the case test if `letters` is set.
bool is_name_wchar_letters(char16_t unit, bool letters) {
  return is_valid_wc(unit, false) ||
         (letters && (unit >= 128 || btk_iswdigit(unit) || btk_iswalpha(unit)));
}

// The int parameter keeps a unit such as U+0141 from being cut to 0x41, which is 'A'.
bool is_ascii_name_char(int character) {
  return ('A' <= character && character <= 'Z') || ('a' <= character && character <= 'z') ||
         ('0' <= character && character <= '9') || character == '_' || character == '-';
}

int32_t wc_check_set_verbose(int32_t on) { return isVerbose.exchange(on); }
int32_t wc_check_verbose() { return isVerbose; }

bool wtext_is_integer(const char16_t* text) {
  if (*text == '+' || *text == '-') text++;
  while (btk_iswdigit(*text)) text++;
  return !*text;
}
