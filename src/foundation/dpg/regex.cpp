#include "foundation/dpg/regex.h"

#include <algorithm>
#include <cstring>
#include <set>
#include <string_view>

#include "foundation/dpg/error.h"
#include "foundation/dpg/regex_steps.h"
#include "foundation/dpg/system.h"
#include "platform/plat/ascii.h"
#include "platform/plat/letters.h"

namespace {

// An expression with references to several groups can have more states than any memory holds, and
// it may come from a recipe beside a stranger's model. A search that has tried so many states ends
// with what it has found. One reference in the longest file name needs 165,000.
constexpr size_t kMostStates = 200'000;

// Tries all matches of an expression that begin at one position. The rest of a match depends only
// on the step of the compiled expression and the position in the text. So each such pair is tried
// once, and a pair that has failed isn't tried again for the next start position. This isn't
// possible if the expression refers to the text of an earlier group, as with \1.
class Search {
 public:
  Search(const meRegex& expression, std::string_view text, uint32_t flags)
      : expression_(expression),
        text_(text),
        flags_(flags),
        slots_(2 * static_cast<size_t>(expression.groupCount) + 2, -1),
        visited_(expression.hasReferences ? 0 : expression.steps.size() * (text.size() + 1)) {}

  // Returns the end of the longest match that begins at `start`, or -1.
  int32_t run(int32_t start) {
    int32_t best = -1;
    stack_.push_back({0, start});
    while (!stack_.empty()) {
      const Entry entry = stack_.back();
      stack_.pop_back();
      if (entry.step < 0) {
        slots_[static_cast<size_t>(~entry.step)] = entry.position;
        continue;
      }
      const int32_t end = follow(entry.step, entry.position);
      if (end <= best) continue;
      if ((flags_ & ME_REGEX_WHOLE) && end != length()) continue;
      best = end;
      captures = slots_;
    }
    return best;
  }

  std::vector<int32_t> captures;  // groups of the last match

 private:
  // A step of the compiled expression (a simple operation, such as matching a byte) and a position
  // in the text, from which the search continues when the current path fails. An entry with a
  // negative step only restores an earlier value: slots_[~step], where a group begins or ends,
  // becomes `position` again.
  struct Entry {
    int32_t step;
    int32_t position;
  };

  int32_t length() const { return static_cast<int32_t>(text_.size()); }

  // Carries out the steps of the compiled expression from number `index` on, beginning at
  // `position` in the text. Returns the end of the match, or -1 when the text doesn't match on this
  // path.
  int32_t follow(int32_t index, int32_t position) {
    while (visit(index, position)) {
      const meRegexStep& step = expression_.steps[static_cast<size_t>(index++)];
      switch (step.operation) {
        case ME_STEP_MATCH:
          return position;
        case ME_STEP_BYTES:
          if (position == length() || !byteSet(step)[byteAt(position)]) return -1;
          position++;
          break;
        case ME_STEP_ASSERT:
          if (!isPlace(step.first, position)) return -1;
          break;
        case ME_STEP_REFERENCE: {
          const int32_t size = referenceLength(step.first, position);
          if (size < 0) return -1;
          position += size;
          break;
        }
        case ME_STEP_SAVE: {
          int32_t& slot = slots_[static_cast<size_t>(step.first)];
          stack_.push_back({~step.first, slot});
          slot = position;
          break;
        }
        case ME_STEP_JUMP:
          index = step.first;
          break;
        case ME_STEP_SPLIT:
          stack_.push_back({step.second, position});
          index = step.first;
          break;
        case ME_STEP_REPEAT:
          index = wasVisited(step.first, position) ? step.second : step.first;
          break;
      }
    }
    return -1;
  }

  size_t stateNumber(int32_t step, int32_t position) const {
    return static_cast<size_t>(step) * (text_.size() + 1) + static_cast<size_t>(position);
  }

  std::vector<int32_t> stateWithCaptures(int32_t step, int32_t position) const {
    std::vector<int32_t> state = slots_;
    state.push_back(step);
    state.push_back(position);
    return state;
  }

  bool wasVisited(int32_t step, int32_t position) const {
    return expression_.hasReferences ? visitedStates_.count(stateWithCaptures(step, position)) > 0
                                     : visited_[stateNumber(step, position)];
  }

  // Remembers that the search has tried this step of the compiled expression at this position in
  // the text. Returns false when it was tried there before.
  bool visit(int32_t step, int32_t position) {
    if (expression_.hasReferences) {
      return visitedStates_.size() < kMostStates &&
             visitedStates_.insert(stateWithCaptures(step, position)).second;
    }
    const size_t state = stateNumber(step, position);
    if (visited_[state]) return false;
    return visited_[state] = true;
  }

  size_t byteAt(int32_t position) const {
    return static_cast<unsigned char>(text_[static_cast<size_t>(position)]);
  }

  const std::bitset<256>& byteSet(const meRegexStep& step) const {
    return expression_.byteSets[static_cast<size_t>(step.first)];
  }

  bool isWordAt(int32_t position) const {
    if (position < 0 || position >= length()) return false;
    const char c = text_[static_cast<size_t>(position)];
    return plat::IsLetter(c) || plat::IsDigit(c) || c == '_';
  }

  bool isPlace(int32_t assertion, int32_t position) const {
    const bool before = isWordAt(position - 1);
    const bool after = isWordAt(position);
    switch (assertion) {
      case '^':
        return position == 0 || byteAt(position - 1) == '\n';
      case '$':
        return position == length() || byteAt(position) == '\n';
      case '`':
        return position == 0 && (flags_ & ME_REGEX_BUFFER_START);
      case '\'':
        return position == length() && (flags_ & ME_REGEX_BUFFER_END);
      case '<':
        return !before && after;
      case '>':
        return before && !after;
      case 'b':
        return before != after;
      default:
        return before == after;
    }
  }

  // Returns how many bytes a back-reference such as \1 matches at `position`, or -1 when the text
  // there differs from what the group has matched.
  int32_t referenceLength(int32_t group, int32_t position) const {
    const int32_t start = slots_[static_cast<size_t>(2 * group)];
    const int32_t end = slots_[static_cast<size_t>(2 * group) + 1];
    if (start < 0 || end < start) return -1;
    const std::string_view captured =
        text_.substr(static_cast<size_t>(start), static_cast<size_t>(end - start));
    return text_.substr(static_cast<size_t>(position)).starts_with(captured) ? end - start : -1;
  }

  const meRegex& expression_;
  std::string_view text_;
  uint32_t flags_;
  std::vector<int32_t> slots_;  // start and end of each group
  std::vector<Entry> stack_;
  std::vector<bool> visited_;
  std::set<std::vector<int32_t>> visitedStates_;  // used if the expression has back-references
};

void storeGroups(meRegex* expression, int32_t start, int32_t end,
                 const std::vector<int32_t>& captures) {
  expression->groups.assign(static_cast<size_t>(expression->groupCount) + 1, {-1, -1});
  expression->groups[0] = {start, end};
  for (size_t group = 1; group < expression->groups.size(); group++) {
    if (captures[2 * group + 1] < 0) continue;
    expression->groups[group] = {captures[2 * group] - start, captures[2 * group + 1] - start};
  }
}

// An expression for one character in UTF-8: a first byte, and those that continue it.
constexpr char kOneCharacter[] = "[^\\n\\x80-\\xBF][\\x80-\\xBF]*";

// Folds the letters beyond ASCII, whose case an expression doesn't know. ASCII letters are
// unchanged: in an expression, \W isn't \w.
std::string foldedBeyondAscii(std::string_view text) {
  const auto isAscii = [](char c) { return (c & 0x80) == 0; };
  std::string folded;
  for (auto at = text.begin(); at != text.end();) {
    const auto foreign = std::find_if_not(at, text.end(), isAscii);
    const auto end = std::find_if(foreign, text.end(), isAscii);
    folded.append(at, foreign) += plat::Folded({foreign, end});
    at = end;
  }
  return folded;
}

// Converts a list of wildcard patterns such as "*.prt, part?.asm" to a regular expression.
std::string expressionFromList(const std::string& text, const char* separators) {
  std::string expression;
  for (size_t begin = 0; begin < text.size();) {
    const size_t end = std::min(text.find_first_of(separators, begin), text.size());
    size_t first = begin;
    size_t last = end;
    while (first < last && dpgIsSpace(text[first])) first++;
    while (first < last && dpgIsSpace(text[last - 1])) last--;
    begin = end + 1;
    if (first == last) continue;
    expression += expression.empty() ? "\\(" : "\\|\\(";
    for (const char c : text.substr(first, last - first)) {
      if (c == '*') {
        expression += ".*";
      } else if (c == '?') {
        expression += kOneCharacter;
      } else {
        if (strchr("$.^+", c)) expression += '\\';
        expression += c;
      }
    }
    expression += "\\)";
  }
  return expression;
}

}  // namespace

int meRegexExec(meRegex* expression, const char* text, int length, int startMin, int startMax,
                uint32_t search) {
  if (!(expression->flags & ME_REGEX_COMPILED) || startMin < 0 || startMax > length) return 0;
  if ((expression->flags & ME_REGEX_ANCHORED) || (search & ME_REGEX_WHOLE)) {
    if (startMin > 0) return 0;
    startMax = 0;
  }
  Search attempts(*expression, {text, static_cast<size_t>(length)}, search);
  for (int i = 0; i <= startMax - startMin; i++) {
    const int start = search & ME_REGEX_BACKWARD ? startMax - i : startMin + i;
    const int end = attempts.run(start);
    if (end < 0) continue;
    storeGroups(expression, start, end, attempts.captures);
    return 1;
  }
  return 0;
}

void meRegexFree(meRegex* expression) { *expression = {}; }

meRegex* RegexFromStr(const char* text, const char* separators, bool ignoreCase) {
  if (!text) return nullptr;
  std::string pattern = dpgGetenv("KSTEL_REGEX_DONT_MODIFY_STR")
                            ? text
                            : expressionFromList(text, separators ? separators : "");
  if (ignoreCase) pattern = foldedBeyondAscii(pattern);
  auto* expression = new meRegex;
  const uint32_t flags = ignoreCase ? uint32_t{ME_REGEX_IGNORE_CASE} : 0;
  const int status = meRegexComp(expression, pattern.c_str(), flags);
  if (status == ME_REGEX_OK) return expression;
  dpgError(1, 1, "Failed to compile expression with meRegexComp for [%s][%d]\n", pattern.c_str(),
           status);
  delete expression;
  return nullptr;
}

int dpgRegexMatch(meRegex* expression, const char* text) {
  if (!expression) return -1;
  std::string whole = text ? text : "";
  if (expression->flags & ME_REGEX_IGNORE_CASE) whole = foldedBeyondAscii(whole);
  const int length = static_cast<int>(whole.size());
  return meRegexExec(expression, whole.c_str(), length, 0, length,
                     ME_REGEX_BUFFER_START | ME_REGEX_BUFFER_END | ME_REGEX_WHOLE);
}

void dpgRegexFree(meRegex** expression) {
  delete *expression;
  *expression = nullptr;
}
