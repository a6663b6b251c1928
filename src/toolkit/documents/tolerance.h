// Comparing text files whose numbers may differ by rounding.
//
// Differences are appended to "dbgfile.dat" in the current folder; names and counts go to standard output. Lines that
// are empty or begin with '!' don't count. A line such as "<< ABS_EPS = 1.0e-3 REL_EPS = 0.01" in either file sets the
// tolerances from there on.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

struct pfa;

enum compareResult : int32_t { COMPARE_SAME = 0, COMPARE_DIFFERENT = 1, COMPARE_NOT_OPENED = 9 };

struct compareRules {
  bool hasBlankCounts = false;   // "a b" and "a  b" differ; not with lines in any order
  bool hasMixedNumbers = false;  // "1" and "1.0" may be equal
  // Numbers are equal when they differ by less than `absolute`, and by no more than `relative` times the larger one
  // unless that is tiny.
  double absolute = 0;
  double relative = 0;
};

compareResult compare_files_tol(const char* name1, const char* name2, const compareRules& rules);
compareResult compare_files_any_order(const char* name1, const char* name2,
                                      const compareRules& rules);

// Reports of a fixed layout: lines 10 to 12 and 16 to 18 are the rows of two matrices, and some others have tolerances
// of their own. Only numbers count, and the text of lines without any.
compareResult compare_fixed_report_files(const char* name1, const char* name2);

// ---- The steps of these comparisons, for callers with their own. Nothing is printed or logged

// Reads the next line that counts, without its end. LINE_DIRECTIVE is one for parse_tolerance_directive, LINE_NONE the
// end of the file.
enum significantLine : int32_t {
  LINE_FAILED = -1,
  LINE_NONE = 0,
  LINE_TEXT = 1,
  LINE_DIRECTIVE = 10
};
significantLine read_significant_line(pfa* file, std::string* line);

// "<< ABS_EPS = 1.0e-3": integers don't count. What isn't understood changes nothing.
void parse_tolerance_directive(std::string_view line, compareRules* rules);

// True when the lines differ.
bool compare_lines_tol(std::string_view line1, std::string_view line2, const compareRules& rules);

// 1 when a line of the file is the same by the rules, else 0; COMPARE_NOT_OPENED when it can't be read.
int32_t file_has_matching_line(const char* name, std::string_view line, const compareRules& rules);

// What a line consists of: blanks, commas, tabs and parentheses separate its tokens.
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
