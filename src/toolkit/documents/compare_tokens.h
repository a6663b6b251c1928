// Inside the library: what a line of a compared file consists of.
#pragma once

#include <string>
#include <string_view>

#include "toolkit/documents/tolerance.h"

enum tokenClass : int32_t {
  TOKEN_NONE = 0,
  TOKEN_INTEGER = 1,
  TOKEN_REAL = 2,
  TOKEN_TEXT = 3,
  TOKEN_ANY = 4,  // "*"
};

struct compareToken {
  std::string text;  // with "e+5" for "D5"
  tokenClass kind;
  size_t skipped;  // characters before it

  bool isNumber() const { return kind == TOKEN_INTEGER || kind == TOKEN_REAL; }
  double value() const;
};

tokenClass token_class(std::string_view text);
compareToken next_token(std::string_view line, size_t* position);  // moves behind it

bool numbers_differ(const compareToken& a, const compareToken& b, const compareRules& rules);
bool tokens_differ(const compareToken& a, const compareToken& b, const compareRules& rules);

// "<< ABS_EPS = 1.0e-3": integers don't count. What isn't understood changes nothing.
void parse_tolerance_directive(std::string_view line, compareRules* rules);
