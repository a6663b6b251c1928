#include "toolkit/names/patterns.h"

#include <algorithm>
#include <map>
#include <string>

#include "platform/plat/wildcards.h"
#include "toolkit/unicode/classes.h"

namespace {

int orderOf(char byte) { return static_cast<signed char>(byte); }
int orderOf(char16_t unit) { return unit; }

// Matches a text with a pattern that may have sets and alternatives, without trying all
// combinations. If a star can be reached in several ways, only the one with the most remaining text
// matters, because a star matches anything. So each star is processed once, and the pattern after
// it is tried at every later position.
template <class Unit>
class Matcher {
 public:
  Matcher(const Unit* pattern, const Unit* text, bool hidesPeriod)
      : pattern_(pattern), text_(text), hidesPeriod_(hidesPeriod) {}

  bool matches() { return goesOn(0, 0) || matchesBehindStars(); }

  bool matchesBehindStar() {
    behindStars_[0] = 0;
    return matchesBehindStars();
  }

 private:
  bool matchesBehindStars() {
    while (!behindStars_.empty()) {
      const auto [place, first] = *behindStars_.begin();
      behindStars_.erase(behindStars_.begin());
      if (!pattern_[place]) return true;
      isSettled_ = false;
      for (size_t at = first; !isSettled_; at++) {
        if (goesOn(place, at)) return true;
        if (!text_[at]) break;
      }
    }
    return false;
  }

  // Compares the pattern from position `place` with the text from position `at`. Returns true if
  // they match up to the end of both. If the pattern has another star, only compares the part
  // before it, notes where the star begins to match, and returns false.
  bool goesOn(size_t place, size_t at) {
    bool isPlain = true;  // false if the length of the match depends on the position in the text
    for (; pattern_[place]; place++) {
      const Unit wanted = pattern_[place];
      if (wanted == '*') {
        if (!isHidden(at)) noteStar(place, at);
        isSettled_ = isPlain;
        return false;
      }
      if (wanted == '[' || wanted == '{') isPlain = false;
      if (wanted == '?') {
        if (!text_[at] || isHidden(at)) return false;
        do at++;
        while (plat::IsInsideCharacter(text_[at]));
      } else if (wanted == '[') {
        if (!text_[at] || !isInSet(&place, orderOf(text_[at]))) return false;
        at++;
      } else if (wanted == '{') {
        if (!takesAlternative(&place, &at)) return false;
      } else {
        if (wanted == '\\') place++;
        if (!pattern_[place] || pattern_[place] != text_[at]) return false;
        at++;
      }
    }
    return !text_[at];
  }

  void noteStar(size_t place, size_t at) {
    const auto [star, isNew] = behindStars_.try_emplace(place + 1, at);
    if (!isNew) star->second = std::min(star->second, at);
  }

  bool isHidden(size_t at) const { return hidesPeriod_ && at == 0 && text_[0] == '.'; }

  // Returns true if a character belongs to a set such as "[a-c]". `place` is the position of the
  // set's '[' in the pattern and moves to its ']'. The first member of a set may be a ']' itself.
  bool isInSet(size_t* place, int character) const {
    size_t next = *place + 1;
    const bool isNegated = pattern_[next] == '!';
    if (isNegated) next++;
    bool isMember = false;
    do {
      const Unit low = memberAt(&next);
      Unit high = low;
      if (low && pattern_[next] == '-') high = memberAt(&++next);
      if (!low || !high) return false;
      isMember = orderOf(low) <= character && character <= orderOf(high);
    } while (!isMember && pattern_[next] != ']');
    while (pattern_[next] != ']') {
      if (!memberAt(&next)) return false;
    }
    *place = next;
    return isMember != isNegated;
  }

  // In a pattern, a set such as "[abc]" stands for one of its characters. Returns the character of
  // a set at position `next`, and moves `next` to the following one. At the end of the pattern,
  // returns 0 and doesn't move `next`.
  Unit memberAt(size_t* next) const {
    if (pattern_[*next] == '\\') ++*next;
    return pattern_[*next] ? pattern_[(*next)++] : 0;
  }

  // Compares the text at position `at` with alternatives such as "{ab,c}". If one of them fits,
  // returns true and moves `at` behind it. `place` is the position of the '{' in the pattern and
  // moves to the '}'.
  bool takesAlternative(size_t* place, size_t* at) const {
    size_t end = *at;
    for (size_t next = *place + 1; pattern_[next]; next++) {
      const Unit wanted = pattern_[next];
      if (wanted == ',' || wanted == '}') {
        while (pattern_[next] && pattern_[next] != '}') next++;
        *place = next;
        *at = end;
        return pattern_[next];
      }
      if (wanted == '{') continue;
      if (!text_[end]) return false;
      if (wanted == text_[end]) {
        end++;
        continue;
      }
      while (pattern_[next] && pattern_[next] != ',' && pattern_[next] != '}') next++;
      if (pattern_[next] != ',') return false;
      end = *at;
    }
    return false;
  }

  const Unit* const pattern_;
  const Unit* const text_;
  const bool hidesPeriod_;  // '*' and '?' don't match a '.' at the start
  // The stars that were found in the pattern so far. Maps the position after a star in the pattern
  // to the first position in the text at which that star can begin to match.
  std::map<size_t, size_t> behindStars_;
  // Set when the text has matched the pattern from the current star up to the next one. Then it is
  // no use to try later start positions, because they can't reach the next star earlier in the
  // text.
  bool isSettled_ = false;
};

template <class Unit>
const Unit* findWildcard(const Unit* text) {
  const std::basic_string_view<Unit> all(text);
  const size_t star = all.find('*');
  const size_t found = star != all.npos ? star : all.find('?');
  return found != all.npos ? text + found : nullptr;
}

template <class Unit>
bool matchesSimply(const Unit* text, const Unit* pattern) {
  using View = std::basic_string_view<Unit>;
  return !text || !pattern || plat::MatchWildcards(View(pattern), View(text));
}

}  // namespace

bool simple_glob_match(const char* text, const char* pattern) {
  return matchesSimply(text, pattern);
}
bool str_wildcard_match(const char* text, const char* pattern) {
  return matchesSimply(text, pattern);
}
bool wstr_wildcard_match(const char16_t* text, const char16_t* pattern) {
  return matchesSimply(text, pattern);
}

bool wglob_match_star(const char16_t* pattern, const char16_t* text, uint32_t flags) {
  const bool isAnyCase = flags & BTK_STAR_ANY_CASE;
  const auto isSame = [=](char16_t a, char16_t b) {
    return a == b || (isAnyCase && btk_towlower(a) == btk_towlower(b));
  };
  return plat::MatchWildcards<char16_t>(pattern, text, isSame, '*');
}

bool zem_glob_match(const char* pattern, const char* text, bool hidesPeriod) {
  return Matcher(pattern, text, hidesPeriod).matches();
}
bool zem_glob_match_w(const char16_t* pattern, const char16_t* text, bool hidesPeriod) {
  return Matcher(pattern, text, hidesPeriod).matches();
}
bool zem_glob_match_after_star(const char* rest, const char* text) {
  return Matcher(rest, text, false).matchesBehindStar();
}
bool zem_glob_match_after_star_w(const char16_t* rest, const char16_t* text) {
  return Matcher(rest, text, false).matchesBehindStar();
}

bool str_has_wildcard(const char* text) { return text && findWildcard(text); }
bool str_has_wild_chars(const char* text) { return str_has_wildcard(text); }
const char* str_find_wildcard(const char* text) { return findWildcard(text); }
const char16_t* wstr_find_wildcard(const char16_t* text) { return findWildcard(text); }

bool str_is_all_stars(const char* text, int32_t) {
  return text && std::string_view(text).find_first_not_of('*') == std::string_view::npos;
}

bool wstr_has_pattern_chars(const char16_t* text) {
  constexpr std::u16string_view kSpecial = u"*?[{";
  for (; *text; text++) {
    if (*text == '\\') {
      if (!*++text) return false;
    } else if (kSpecial.find(*text) != kSpecial.npos) {
      return true;
    }
  }
  return false;
}
