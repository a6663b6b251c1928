// Comparing text files whose numbers may differ by rounding.
//
// Differences are appended to "dbgfile.dat" in the current folder; names and counts go to standard output. Lines that
// are empty or begin with '!' don't count. A line such as "<< ABS_EPS = 1.0e-3 REL_EPS = 0.01" in either file sets the
// tolerances from there on.
#pragma once

#include <cstdint>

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
