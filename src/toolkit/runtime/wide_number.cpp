/*
 * Reads numbers at the start of 16-bit text, and checks whether a whole text is a number. For
 * reals, the possible characters are narrowed and given to strtod_l; whole numbers go to
 * btk_wcstol. The checks instead walk over the text with the skip helpers, each of which returns
 * the first position it doesn't accept, and then want nothing but blanks up to the terminating
 * zero. wstr_parse_fraction combines both ways.
 */
#include "toolkit/runtime/wide_number.h"

#include <cerrno>
#include <clocale>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <string>

#include "platform/plat/ascii.h"
#include "toolkit/runtime/format_spec.h"
#include "toolkit/runtime/text.h"
#include "toolkit/unicode/classes.h"

namespace {

using format::isDigit;

// Returns true for characters that can occur in a real number, also in "0x1p-3", "inf" and
// "nan(1)".
bool mayBeInReal(char16_t unit) {
  // strchr also finds the zero that ends its list, so 0 must be refused first, or a copy would run
  // past the end of the text. Units from 0x80 on could become another character in the cast:
  // U+042E would turn into '.'.
  if (unit == 0 || unit >= 0x80) return false;
  const char c = static_cast<char>(unit);
  return plat::IsDigit(c) || plat::IsLetter(c) || strchr("+-.()_", c);
}

const char16_t* skipSpace(const char16_t* at) {
  while (btk_u_isspace(*at)) at++;
  return at;
}
const char16_t* skipDigits(const char16_t* at) {
  while (isDigit(*at)) at++;
  return at;
}
const char16_t* skipSign(const char16_t* at) { return *at == '-' || *at == '+' ? at + 1 : at; }

}  // namespace

// ---- Reading

double wstr_to_double_end(const char16_t* text, const char16_t** end) {
  const char16_t* start = skipSpace(text);
  std::string digits;
  // Each unit becomes one char, so an offset in `digits` is also an offset from `start`. Copying
  // stops at the first unit that can't be in a number, such as the comma in "7,".
  for (const char16_t* at = start; mayBeInReal(*at); at++) digits += static_cast<char>(*at);
  char* stop = nullptr;
  const double value = strtod_l(digits.c_str(), &stop, newlocale(LC_ALL_MASK, "C", nullptr));
  if (end) *end = stop == digits.c_str() ? text : start + (stop - digits.c_str());
  return value;
}
double wstr_to_double(const char16_t* text) { return wstr_to_double_end(text, nullptr); }

int32_t wstr_to_long(const char16_t* text, const char16_t** end, int base) {
  const char16_t* start = skipSpace(text);
  char16_t* stop = nullptr;
  const int32_t value = btk_wcstol(start, &stop, base);
  // Without a number, `end` goes back before the skipped blanks.
  if (end) *end = stop == start ? text : stop;
  return value;
}
int32_t wstr_to_int(const char16_t* text) { return wstr_to_long(text, nullptr, 10); }

int wstr_to_long_errno(const char16_t* text, const char16_t** end, int base, int32_t* value) {
  // Otherwise an error left by an earlier call could be returned for a good number.
  errno = 0;
  const int32_t number = wstr_to_long(text, end, base);
  if (value) *value = number;
  return errno;
}

// ---- What a user may have typed

bool wstr_is_integer(const char16_t* text) {
  if (!text) return false;
  const char16_t* digits = skipSign(skipSpace(text));
  const char16_t* end = skipDigits(digits);
  return end > digits && *skipSpace(end) == 0;
}

namespace {

// Digits are needed on at least one side of the point. `mayEndInPoint` decides whether "5." and
// "5.e3" are accepted.
bool isReal(const char16_t* text, bool mayEndInPoint) {
  if (!text) return false;
  const char16_t* whole = skipSign(skipSpace(text));
  const char16_t* at = skipDigits(whole);
  const bool hasWhole = at > whole;
  bool hasFraction = false;
  if (*at == '.') {
    const char16_t* fraction = at + 1;
    at = skipDigits(fraction);
    hasFraction = at > fraction;
    if (!hasFraction && !mayEndInPoint) return false;
  }
  if (!hasWhole && !hasFraction) return false;
  if (*at == 'e' || *at == 'E') {
    const char16_t* exponent = skipSign(at + 1);
    at = skipDigits(exponent);
    if (at == exponent) return false;
    int number = 0;  // a number above 99 is too large anyway
    // Stopping at 100 keeps a long exponent from overflowing, and leading zeros do no harm: "0005"
    // gives 5. The sign is ignored, so "1e-45" is refused like "1e45".
    for (; exponent < at && number < 100; exponent++) number = number * 10 + (*exponent - '0');
    if (number >= 39) return false;
  }
  return *skipSpace(at) == 0;
}

}  // namespace

bool wstr_is_real(const char16_t* text) { return isReal(text, true); }
bool wstr_is_number(const char16_t* text) { return isReal(text, false); }

bool wstr_is_fraction(const char16_t* text) {
  return wstr_parse_fraction(text, nullptr, nullptr, nullptr);
}

bool wstr_parse_fraction(const char16_t* text, int32_t* whole, int32_t* numerator,
                         int32_t* denominator) {
  if (!text) return false;
  const char16_t* at = skipSpace(text);
  const bool isNegative = *at == '-';
  // The sign is removed here, and blanks may follow it. The numbers are thus read as zero or more,
  // so negating one later can't overflow.
  at = skipSpace(skipSign(at));

  // The text may contain one to three whole numbers, as in "3", "3/4" and "1 3/4". A slash can only
  // be before the last one.
  int32_t numbers[3];
  int count = 0;
  bool hasSlash = false;
  for (;;) {
    // wstr_to_long would skip blanks and accept a sign, so a digit is required first. A fourth
    // number is refused before it could be stored behind the array.
    if (!isDigit(*at) || count == 3) return false;
    if (wstr_to_long_errno(at, nullptr, 10, &numbers[count++]) != 0) return false;
    const char16_t* end = skipDigits(at);
    at = skipSpace(end);
    if (*at == 0) break;
    if (hasSlash) return false;
    if (*at == '/') {
      hasSlash = true;
      at = skipSpace(at + 1);
    } else if (at == end) {
      // Neither a blank nor a slash follows the digits, as in "3x".
      return false;
    }
  }
  // Only two numbers need the slash: "1 2 3" is accepted as 1 and 2/3.
  if (count == 2 && !hasSlash) return false;
  if (count > 1 && numbers[count - 1] == 0) return false;
  // In "-0 1/2", the fraction carries the sign.
  int32_t& signedNumber = numbers[count == 3 && numbers[0] == 0 ? 1 : 0];
  if (isNegative) signedNumber = -signedNumber;
  // The last two numbers are the fraction: "1 3/4" gives 1, 3 and 4, and "3/4" gives 0, 3 and 4. A
  // refused text never gets here, so it leaves the results unchanged.
  if (whole) *whole = count == 2 ? 0 : numbers[0];
  if (numerator) *numerator = count == 1 ? 0 : numbers[count - 2];
  if (denominator) *denominator = count == 1 ? 1 : numbers[count - 1];
  return true;
}

bool double_approx_equal(double a, double b) {
  constexpr double kZero = 1e-30, kTolerance = 1e-12;
  const bool isZero = std::abs(a) <= kZero, isOtherZero = std::abs(b) <= kZero;
  if (isZero || isOtherZero) return isZero == isOtherZero;
  // The tolerance depends on `a`: for 1e12 it's 1, so 1e12 + 0.5 is equal, but 1e12 + 2 isn't.
  return std::abs(a - b) <= std::abs(a) * kTolerance;
}
