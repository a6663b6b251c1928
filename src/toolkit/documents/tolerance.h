// Compares text files in which numbers may differ by rounding. Only programs outside the repository
// use this header.
//
// Differences are appended to the file "dbgfile.dat" in the current folder; names and totals are
// printed to standard output. A line such as "<< ABS_EPS = 1.0e-3 REL_EPS = 0.01" in either file
// sets the tolerances for the lines after it. Other lines are ignored when they are empty, begin
// with '!' or '<', or have '<' as their second character.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

struct pfa;

enum compareResult : int32_t { COMPARE_SAME = 0, COMPARE_DIFFERENT = 1, COMPARE_NOT_OPENED = 9 };

struct compareRules {
  // If true, "a b" and "a  b" are different, because they have different numbers of blanks. Has no
  // effect if the lines are compared in any order.
  bool hasBlankCounts = false;
  // If true, an integer and a real number may be equal, such as "1" and "1.0". If `absolute` is
  // larger than 1, two integers may then differ, too; otherwise they have to be the same.
  bool hasMixedNumbers = false;
  // Two numbers are equal if they differ by less than `absolute`, and by no more than `relative`
  // times the one that is farther from 0. The second condition is ignored if both numbers lie
  // between -absolute and +absolute.
  double absolute = 0;
  double relative = 0;
};

compareResult compare_files_tol(const char* name1, const char* name2, const compareRules& rules);
compareResult compare_files_any_order(const char* name1, const char* name2,
                                      const compareRules& rules);

// Compares reports with a fixed layout: lines 10 to 12 and 16 to 18 contain the rows of two
// matrices, and some other lines have their own tolerances. Only numbers are compared, except in
// lines without numbers.
compareResult compare_fixed_report_files(const char* name1, const char* name2);

// ---- The steps of these comparisons. They print and log nothing

// The result of read_significant_line, which reads the next line that isn't ignored, without its
// line end. LINE_DIRECTIVE means that the line sets tolerances (parse_tolerance_directive),
// LINE_NONE that the file has ended.
enum significantLine : int32_t {
  LINE_FAILED = -1,
  LINE_NONE = 0,
  LINE_TEXT = 1,
  LINE_DIRECTIVE = 10
};
significantLine read_significant_line(pfa* file, std::string* line);

// Reads tolerances from a line such as "<< ABS_EPS = 1.0e-3". They must be real numbers, not
// integers. An invalid line has no effect.
void parse_tolerance_directive(std::string_view line, compareRules* rules);

// Returns true if the lines are different, according to `rules`.
bool compare_lines_tol(std::string_view line1, std::string_view line2, const compareRules& rules);

// Searches a file for a line that is equal to `line` according to `rules`. Returns 1 if there is
// one, 0 if not, and COMPARE_NOT_OPENED if the file can't be read.
int32_t file_has_matching_line(const char* name, std::string_view line, const compareRules& rules);

// What a piece of a line is. Lines are compared piece by piece; the pieces are separated by blanks,
// commas, tabs and parentheses.
enum tokenClass : int32_t {
  TOKEN_NONE = 0,
  TOKEN_INTEGER = 1,
  TOKEN_REAL = 2,
  TOKEN_TEXT = 3,
  TOKEN_ANY = 4,  // "*"
};
struct compareToken {
  std::string text;  // exponents are written as "e+5", even if the file has "D5"
  tokenClass kind;
  size_t skipped;  // number of separators before the token

  bool isNumber() const { return kind == TOKEN_INTEGER || kind == TOKEN_REAL; }
  double value() const;
};
tokenClass token_class(std::string_view text);
// Reads the next piece of a line, beginning at `position`, and moves `position` behind it.
compareToken next_token(std::string_view line, size_t* position);
bool numbers_differ(const compareToken& a, const compareToken& b, const compareRules& rules);
bool tokens_differ(const compareToken& a, const compareToken& b, const compareRules& rules);
