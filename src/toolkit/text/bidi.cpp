// Reorders a line in which some letters are written from right to left.
//
// The line is split where its direction changes. Parts whose direction differs from that of the
// whole line are reversed. If the line runs from right to left, it is then reversed as a whole.
// Numbers in parts from right to left are reversed beforehand, so they remain readable in the end.
#include "toolkit/text/bidi.h"

#include <unicode/utf16.h>

#include <algorithm>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "toolkit/runtime/text_mode.h"
#include "toolkit/runtime/text_slots.h"
#include "toolkit/text/copies.h"
#include "toolkit/unicode/escape_run.h"

namespace {

enum Control : char16_t {
  LEFT_MARK = 0x200E,
  RIGHT_MARK = 0x200F,
  LEFT_EMBEDDING = 0x202A,
  RIGHT_EMBEDDING = 0x202B,
  END_OF_CONTROL = 0x202C,
  LEFT_OVERRIDE = 0x202D,
  RIGHT_OVERRIDE = 0x202E,
};

using Direction = std::optional<bool>;  // true: from right to left

bool isDigit(char16_t unit) { return btk_iswdigit(unit) != 0; }
bool isRightToLeftLetter(char16_t unit) { return btk_iswrtl(unit) != 0; }
bool isNeutral(char16_t unit) {
  if (unit < 0x80) return !btk_iswalpha(unit);
  return !isRightToLeftLetter(unit) && (!btk_unicode_mode() || btk_iswpunct(unit));
}

// Returns the end of the escape run that begins at `at`, or `at` if there is none. An escape run is
// a sequence of units that stands for a character which an encoding lacks (unicode/escape_run.h).
size_t runEnd(std::u16string_view line, size_t at) {
  if (line[at] != BTK_RUN_START) return at;
  const size_t mark = line.find_first_of(u"\1\2", at + 1);
  return mark != line.npos && line[mark] == BTK_RUN_END ? mark + 1 : at;
}

// Finds the positions where the direction of a line changes.
class Boundaries {
 public:
  Boundaries(std::u16string_view line, bool base)
      : base_(base),
        current_(base),
        firstDigits_(std::ranges::find_if_not(line, isDigit) - line.begin()) {
    for (size_t at = 0; at < line.size();) {
      const size_t end = std::max(runEnd(line, at), at + 1);
      take(line, at, end - at > 1);
      at = end;
    }
    if (neutral_ && current_ != base_) found.push_back(*neutral_);
  }

  std::vector<size_t> found;

 private:
  void take(std::u16string_view line, size_t at, bool isRun) {
    Direction forced = mark_ ? mark_ : override_;
    switch (const char16_t unit = line[at]) {
      case LEFT_MARK:
      case RIGHT_MARK:
        mark_ = unit == RIGHT_MARK;
        return;
      case LEFT_OVERRIDE:
      case RIGHT_OVERRIDE:
        override_ = unit == RIGHT_OVERRIDE;
        return;
      case LEFT_EMBEDDING:
      case RIGHT_EMBEDDING:
        isEmbedded_ = true;
        if (!mark_) forced = unit == RIGHT_EMBEDDING;
        break;
      case END_OF_CONTROL:
        mark_ = override_ = forced = std::nullopt;
        if (!std::exchange(isEmbedded_, false)) return;
        break;
      case '\t':
        return;
      default:
        break;
    }
    if (!forced && isDigit(line[at])) {
      neutral_.reset();
    } else if (!forced && (isRun || isNeutral(line[at]))) {
      if (!neutral_) neutral_ = at;
    } else {
      mark_.reset();
      takeStrong(at, forced.value_or(isRightToLeftLetter(line[at])));
    }
  }

  void takeStrong(size_t at, bool direction) {
    if (direction != current_) {
      const bool isFirst = at <= firstDigits_;  // only digits precede this letter
      found.push_back(neutral_ && direction == base_ ? *neutral_ : isFirst ? 0 : at);
      current_ = direction;
    }
    neutral_.reset();
  }

  const bool base_;
  bool current_;
  const size_t firstDigits_;  // number of digits at the start of the line
  Direction mark_, override_;
  bool isEmbedded_ = false;
  std::optional<size_t> neutral_;  // start of the neutral characters since the last letter
};

// ---- Changing a piece of the line

using Place = std::u16string::iterator;

// Reverses a part of the line. The two units of a surrogate pair stay in their order.
void reverse(Place begin, Place end) {
  std::reverse(begin, end);
  for (Place at = begin; end - at > 1; at++) {
    if (U16_IS_TRAIL(at[0]) && U16_IS_LEAD(at[1])) std::iter_swap(at, at + 1), at++;
  }
}

void reverseBetweenTabs(Place begin, Place end) {
  while (begin < end) {
    const Place tab = std::find(begin, end, '\t');
    reverse(begin, tab);
    begin = tab == end ? end : tab + 1;
  }
}

// Reverses each number in a part of the line. Signs such as the point in "12.50" belong to a number
// only if a digit follows.
void reverseNumbers(Place begin, Place end) {
  while (begin < end) {
    const size_t run = runEnd({&*begin, static_cast<size_t>(end - begin)}, 0);
    if (run > 0 || !isDigit(*begin)) {
      begin += std::max<size_t>(run, 1);
      continue;
    }
    Place next = begin, numberEnd = begin;
    while (next < end && (isDigit(*next) || std::u16string_view(u"#$%,./:").find(*next) < 7)) {
      if (isDigit(*next++)) numberEnd = next;
    }
    std::reverse(begin, numberEnd);
    begin = numberEnd;
  }
}

void mirror(Place begin, Place end) {
  static constexpr std::u16string_view kPairs = u"()<>[]{}\1\2";
  for (; begin < end; begin++) {
    const size_t found = kPairs.find(*begin);
    if (found != kPairs.npos) *begin = kPairs[found ^ 1];
  }
}

}  // namespace

bool bidi_reorder_line(char16_t* text, char16_t** result, bool isRightToLeft) {
  std::u16string line = text;
  const size_t length = std::min(line.find('\n'), line.size());
  std::vector<size_t> ends = Boundaries({text, length}, isRightToLeft).found;
  const bool isChanged = isRightToLeft || !ends.empty();
  ends.push_back(length);

  Place begin = line.begin();
  bool isPieceRightToLeft = isRightToLeft;
  for (const size_t end : ends) {
    const Place pieceEnd = line.begin() + end;
    if (isPieceRightToLeft) reverseNumbers(begin, pieceEnd);
    if (isPieceRightToLeft != isRightToLeft) reverseBetweenTabs(begin, pieceEnd);
    if (isPieceRightToLeft) mirror(begin, pieceEnd);
    begin = pieceEnd;
    isPieceRightToLeft = !isPieceRightToLeft;
  }
  if (isRightToLeft) reverse(line.begin(), line.begin() + length);
  *result = isChanged ? wstr_dup(line.c_str()) : text;
  return isChanged;
}
