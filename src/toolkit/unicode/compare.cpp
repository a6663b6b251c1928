#include "toolkit/unicode/compare.h"

#include <unicode/uchar.h>
#include <unicode/ustring.h>

#include <algorithm>
#include <cstring>

#include "toolkit/unicode/classes.h"
#include "toolkit/unicode/escape_run.h"
#include "toolkit/unicode/utf_inline.h"

namespace {

// Folds a character: converts it so that characters that differ only in case give the same result.
// Returns the number of characters in the result.
using Fold = int(char32_t character, char32_t* folded);

constexpr int kLongestFolding = 31;  // limit that ICU guarantees

int foldFully(char32_t character, char32_t* folded) {
  char16_t from[2], to[kLongestFolding];
  UErrorCode error = U_ZERO_ERROR;
  const int32_t length = u_strFoldCase(to, kLongestFolding, from, utf::write(character, from),
                                       U_FOLD_CASE_DEFAULT, &error);
  int count = 0;
  for (int32_t at = 0; at < length; count++) at += utf::read(to + at, to + length, &folded[count]);
  return count;
}
int foldSimply(char32_t character, char32_t* folded) {
  *folded = u_foldCase(character, U_FOLD_CASE_DEFAULT);
  return 1;
}
int toCapital(char32_t character, char32_t* folded) {
  *folded = btk_toupper_u(character);
  return 1;
}
int toSmall(char32_t character, char32_t* folded) {
  *folded = btk_tolower_u(character);
  return 1;
}

Fold* foldOf(int isSimple, int mode) {
  return !isSimple ? foldFully : mode == 1 ? toCapital : mode == -1 ? toSmall : foldSimply;
}

// Iterates over a text whose characters are folded, which means that upper and lower case become
// the same. For UTF-8 the results are single bytes, whose order is that of the characters;
// otherwise they are whole characters. Invalid code units are returned unchanged.
template <class Unit>
class Folded {
 public:
  Folded(const Unit* text, size_t most, Fold* fold) : at_(text), left_(most), fold_(fold) {}

  int64_t next() {  // returns -1 at the end
    while (held_ == count_) {
      if (isAtEnd()) return -1;
      foldNext();
    }
    return units_[held_++];
  }

  // Skips the next character of both texts if it is the same. Such a character needn't be folded
  // (converted so that upper and lower case become the same). Returns false if the characters are
  // different.
  bool skipSame(Folded* other) {
    char32_t character, others;
    const int units = read(&character);
    if (units == 0 || other->read(&others) != units || character != others) return false;
    skip(units);
    other->skip(units);
    return true;
  }

 private:
  bool isAtEnd() const { return left_ == 0 || *at_ == 0; }
  const Unit* ahead(size_t most) const { return at_ + std::min(left_, most); }
  void skip(int units) {
    at_ += units;
    left_ -= units;
  }

  // Reads the next character and returns the number of its code units. Returns 0 if there is no
  // character to fold: at the end, at invalid text and within escape runs, which stand for
  // characters that an encoding lacks (escape_run.h).
  int read(char32_t* character) const {
    if (held_ < count_ || inRun_ > 0 || isAtEnd()) return 0;
    if (sizeof(Unit) == 1 && *at_ == BTK_RUN_START) return 0;
    return utf::read(at_, ahead(utf::kLongest), character);
  }

  void foldNext() {
    held_ = count_ = 0;
    char32_t character;
    const int units = read(&character);
    if (units == 0) {
      if constexpr (sizeof(Unit) == 1) {
        const char* runEnd =
            inRun_ ? nullptr : escape_run_check_utf8(at_, ahead(2 * BTK_RUN_UNITS + 2));
        if (runEnd) inRun_ = runEnd - at_;
        if (inRun_ > 0) inRun_--;
      }
      units_[count_++] = static_cast<std::make_unsigned_t<Unit>>(*at_);
      skip(1);
      return;
    }
    skip(units);
    char32_t folded[kLongestFolding];
    const int characters = fold_(character, folded);
    for (int i = 0; i < characters; i++) {
      if constexpr (sizeof(Unit) == 1) {
        char bytes[utf::kLongest];
        const int length = utf::write(folded[i], bytes);
        for (int j = 0; j < length; j++) units_[count_++] = static_cast<uint8_t>(bytes[j]);
      } else {
        units_[count_++] = folded[i];
      }
    }
  }

  const Unit* at_;
  size_t left_;
  Fold* const fold_;
  int inRun_ = 0;  // remaining bytes of the current escape run
  int held_ = 0, count_ = 0;
  char32_t units_[kLongestFolding * 3];
};

template <class Unit>
int compare(const Unit* a, const Unit* b, size_t count, Fold* fold) {
  Folded<Unit> first(a, count, fold), second(b, count, fold);
  for (;;) {
    while (first.skipSame(&second)) {}
    const int64_t x = first.next(), y = second.next();
    if (x != y) return x < y ? -1 : 1;
    if (x < 0) return 0;
  }
}

}  // namespace

#define COMPARE(form, Unit)                                                                 \
  int ustr_casecmp_##form(const Unit* a, const Unit* b) {                                   \
    return compare(a, b, SIZE_MAX, foldFully);                                              \
  }                                                                                         \
  int ustr_casecmp_##form##_mode(const Unit* a, const Unit* b, int isSimple, int mode) {    \
    return compare(a, b, SIZE_MAX, foldOf(isSimple, mode));                                 \
  }                                                                                         \
  int ustr_ncasecmp_##form(const Unit* a, const Unit* b, size_t count) {                    \
    return compare(a, b, count, foldFully);                                                 \
  }                                                                                         \
  int ustr_ncasecmp_##form##_mode(const Unit* a, const Unit* b, size_t count, int isSimple, \
                                  int mode) {                                               \
    return compare(a, b, count, foldOf(isSimple, mode));                                    \
  }
COMPARE(u8, char)
COMPARE(u16, char16_t)
COMPARE(u32, char32_t)

int ustr_bytecmp(const char* a, const char* b) {
  const int order = strcmp(a, b);
  return (order > 0) - (order < 0);
}
