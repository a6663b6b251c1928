/*
 * Splits lines into tokens and decides whether two tokens differ under given tolerances.
 * next_token cuts out a token, brings its exponent into one form and has token_class sort it.
 * tokens_differ compares the kinds first, then hands pairs of numbers to numbers_differ and the
 * rest to textsDiffer. parse_tolerance_directive reads the same tokens to change the rules that
 * those comparisons use.
 */
#include "toolkit/documents/tolerance.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <vector>

#include "toolkit/names/patterns.h"

namespace {

bool isDigit(char c) { return '0' <= c && c <= '9'; }
bool isSign(char c) { return c == '+' || c == '-'; }
// Fortran writes the exponents of double precision numbers with 'd'.
bool isExponent(char c) { return c == 'e' || c == 'E' || c == 'd' || c == 'D'; }
bool isSeparator(char c) { return std::string_view(" ,\t()").find(c) != std::string_view::npos; }
bool isNumeral(char c) { return isDigit(c) || c == '.'; }

// Returns a character of the line, or 0 after its end.
char at(std::string_view line, size_t position) {
  // Lets callers look ahead without checking the length, since 0 is neither a digit nor a sign.
  return position < line.size() ? line[position] : '\0';
}

// Returns an integer in its shortest form, so that "+007" and "7" are equal. Converting it to
// floating point would lose digits of long numbers.
std::string plainInteger(const std::string& text) {
  const size_t first = text.find_first_of("123456789");
  // Only zeros are left, so the sign is dropped and "-0" equals "0".
  if (first == text.npos) return "0";
  return (text[0] == '-' ? "-" : "") + text.substr(first);
}

bool isPattern(std::string_view text) { return text.find_first_of("*?") != text.npos; }

bool textsDiffer(const std::string& a, const std::string& b) {
  // A text is used as a pattern only if the other one isn't. Two patterns must be identical.
  if (isPattern(a) == isPattern(b)) return a != b;
  return isPattern(a) ? !str_wildcard_match(b.c_str(), a.c_str())
                      : !str_wildcard_match(a.c_str(), b.c_str());
}

}  // namespace

double compareToken::value() const {
  const char* const end = text.data() + text.size();
  double number = 0;
  // std::from_chars doesn't accept a leading '+', so it is skipped.
  const auto result = std::from_chars(text.data() + text.starts_with('+'), end, number);
  // When out of range, `number` keeps its 0. That suits "1.0e-999", while "1.0e+999" must become
  // infinite. The search for "e-" relies on next_token, which writes each exponent as 'e' with a
  // sign.
  const bool isTooLarge =
      result.ec == std::errc::result_out_of_range && text.find("e-") == text.npos;
  return isTooLarge ? std::copysign(HUGE_VAL, text[0] == '-' ? -1 : 1) : number;
}

tokenClass token_class(std::string_view text) {
  if (text.empty()) return TOKEN_NONE;
  if (text == "*") return TOKEN_ANY;
  int digits = 0, dots = 0, signs = 0, others = 0;
  bool hasExponent = false;
  for (size_t i = 0; i < text.size(); i++) {
    if (isDigit(text[i])) {
      digits++;
    } else if (text[i] == '.') {
      dots++;
    } else if (isSign(text[i])) {
      // A sign may only come first or right after an exponent's letter, so "3-4" is text.
      if (i > 0 && !isExponent(text[i - 1])) return TOKEN_TEXT;
      signs++;
    } else {
      others++;
      // "D-12" and "12E-" are labels: a number has digits on both sides of the exponent's letter.
      hasExponent =
          digits > 0 && isExponent(text[i]) && isSign(at(text, i + 1)) && isDigit(at(text, i + 2));
    }
  }
  // An exponent needs its sign here: "1e+5" is a real number, but "1e5" is text. next_token adds
  // the missing '+' before it asks for the kind.
  if (digits == 0 || dots > 1 || signs > 2 || others > 1 || (others == 1 && !hasExponent))
    return TOKEN_TEXT;
  return others == 1 || dots == 1 ? TOKEN_REAL : TOKEN_INTEGER;
}

// Stops in front of a line feed without passing it, so further calls keep returning TOKEN_NONE.
compareToken next_token(std::string_view line, size_t* position) {
  const size_t start = *position;
  size_t i = start;
  while (i < line.size() && isSeparator(line[i])) i++;
  compareToken token{"", TOKEN_NONE, i - start};
  for (; i < line.size() && !isSeparator(line[i]) && line[i] != '\n'; i++) {
    const char c = line[i];
    const char next = at(line, i + 1);
    // A sign between two digits begins a new number, so "1.5-2.5" consists of two numbers.
    if (isSign(c) && !token.text.empty() && isNumeral(line[i - 1]) && isNumeral(next)) break;
    const bool hasSign = isSign(next);
    // "2.5D3" becomes "2.5e+3". What was read so far must be a number, so "abcd5" stays a single
    // text. The token ends after the exponent's digits, and "1e5.5" gives "1e+5" and ".5".
    if (isExponent(c) && isDigit(at(line, i + 1 + hasSign)) &&
        (token_class(token.text) == TOKEN_INTEGER || token_class(token.text) == TOKEN_REAL)) {
      token.text += 'e';
      token.text += hasSign ? next : '+';
      for (i += 1 + hasSign; isDigit(at(line, i)); i++) token.text += line[i];
      break;
    }
    token.text += c;
  }
  *position = i;
  token.kind = token_class(token.text);
  return token;
}

bool numbers_differ(const compareToken& a, const compareToken& b, const compareRules& rules) {
  if (a.text == b.text) return false;
  const double larger = std::max(std::abs(a.value()), std::abs(b.value()));
  const double difference = std::abs(a.value() - b.value());
  if (a.kind == TOKEN_INTEGER && b.kind == TOKEN_INTEGER) {
    if (!rules.hasMixedNumbers || rules.absolute <= 1) {
      return plainInteger(a.text) != plainInteger(b.text);
    }
    // Both limits must hold. With absolute 5 and relative 0.01, 1000 and 1004 are equal (4 <=
    // 10.04), but 100 and 104 differ (4 > 1.04).
    return difference > rules.absolute || difference > rules.relative * larger;
  }
  // With an absolute tolerance of 0 no difference is below it, yet "1.0" and "1.00" must still be
  // equal. Hence the comparison with 0.
  if (!(difference < rules.absolute)) return difference != 0;
  // The relative limit is skipped for numbers within the absolute tolerance of zero. With 1e-3 and
  // 1e-5, 0.0001 and 0.0002 are equal, but 2.0 and 2.0005 differ.
  return larger > rules.absolute && difference > rules.relative * larger;
}

bool tokens_differ(const compareToken& a, const compareToken& b, const compareRules& rules) {
  // "*" stands for any token, even for TOKEN_NONE at the end of a line.
  if (a.kind == TOKEN_ANY || b.kind == TOKEN_ANY) return false;
  if (a.isNumber() && b.isNumber())
    return (a.kind != b.kind && !rules.hasMixedNumbers) || numbers_differ(a, b, rules);
  return a.kind != b.kind || textsDiffer(a.text, b.text);
}

void parse_tolerance_directive(std::string_view line, compareRules* rules) {
  std::vector<double*> marks;
  std::vector<double> numbers;
  for (size_t position = 0;;) {
    const compareToken token = next_token(line, &position);
    if (token.kind == TOKEN_NONE) break;
    if (token.kind == TOKEN_REAL) {
      numbers.push_back(token.value());
    } else if (token.text == "ABS_EPS" || token.text == "abs_eps") {
      marks.push_back(&rules->absolute);
    } else if (token.text == "REL_EPS" || token.text == "rel_eps" || token.text == "mp_eps") {
      marks.push_back(&rules->relative);
    }
  }
  // Names and numbers are paired by their order, and nothing is written before the counts match.
  // The "=" needs blanks around it, because "ABS_EPS=1.0e-3" would be a single text token.
  if (marks.size() != numbers.size()) return;
  for (size_t i = 0; i < marks.size(); i++) *marks[i] = numbers[i];
}
