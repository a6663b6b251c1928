/*
 * Compares two reports in which a line's number determines its meaning and its tolerance. The
 * lines of both files are walked in pairs, and directives are applied before each pair is
 * compared. Rows of a matrix are collected until the third one and then compared together; other
 * lines go to compare_numeric_line. The volume's line has to come before the length's line,
 * because it supplies the scale for it.
 */
#include <algorithm>
#include <cmath>
#include <numbers>
#include <string>
#include <vector>

#include "toolkit/documents/compare_files.h"
#include "toolkit/report/console.h"
#include "toolkit/runtime/print.h"

namespace {

constexpr double kTolerance = 1e-5;
constexpr double kTiny = 1e-9;  // smaller volumes can't be used as a scale
// Further numbers on a line aren't compared, but they still count when the amounts of numbers are
// checked.
constexpr size_t kMostNumbers = 6;

// Only the lines that readLines keeps are counted, so comments and blank lines in a file don't
// shift these numbers.
enum reportLine : int32_t {  // numbers of lines, counted from 1
  LINE_VOLUME = 2,           // the cube root of the volume is the scale for lengths
  LINE_LENGTH = 7,
  LINE_FIRST_MATRIX = 10,
  LINE_SECOND_MATRIX = 16,
  LINE_ROUGH_FIRST = 22,
  LINE_ROUGH_LAST = 24,
  LINE_ANGLE = 26,  // in degrees
};

std::vector<double> scan_real_numbers(std::string_view line) {
  std::vector<double> numbers;
  for (size_t position = 0;;) {
    const compareToken token = next_token(line, &position);
    if (token.kind == TOKEN_NONE) return numbers;
    // Integers and words are passed over: "Volume 3 12.5" gives only 12.5.
    if (token.kind == TOKEN_REAL) numbers.push_back(token.value());
  }
}

// ---- Lines of numbers

double toleranceOf(int32_t line, double tolerance, double scale) {
  if (line == LINE_LENGTH) return tolerance * scale;
  if (LINE_ROUGH_FIRST <= line && line <= LINE_ROUGH_LAST) return std::max(tolerance, 2e-5);
  // The tolerance is converted from radians. 1e-5 would give about 0.00057 degrees, which is
  // raised to 0.002.
  if (line == LINE_ANGLE) return std::max(tolerance * 180 / std::numbers::pi, 0.002);
  return tolerance;
}

bool numbersDiffer(double a, double b, double tolerance) {
  // The braces matter: this form of std::minmax returns copies, while the one with two arguments
  // would return references to temporaries that are already gone.
  const auto [smaller, larger] = std::minmax({std::abs(a), std::abs(b)});
  // The tolerance is absolute near zero and relative elsewhere. With 1e-5, 0 and 8e-6 are equal,
  // and so are 100 and 100.0005, where the limit is about 0.001.
  return std::abs(a - b) > (tolerance >= smaller ? tolerance : tolerance * larger);
}

bool compare_numeric_line(const std::string& line1, const std::string& line2, double tolerance) {
  const std::vector<double> a = scan_real_numbers(line1), b = scan_real_numbers(line2);
  if (a.size() != b.size()) return true;
  // Without real numbers the texts must match exactly.
  if (a.empty()) return line1 != line2;
  for (size_t i = 0; i < std::min(a.size(), kMostNumbers); i++) {
    if (numbersDiffer(a[i], b[i], tolerance)) return true;
  }
  return false;
}

// ---- Matrices

struct Matrix {
  double rows[3][3] = {};

  void setRow(int32_t row, const std::string& line) {
    const std::vector<double> numbers = scan_real_numbers(line);
    // Numbers after the third are ignored. If there are fewer, the rest of the row keeps its
    // earlier values.
    std::copy_n(numbers.begin(), std::min<size_t>(numbers.size(), 3), rows[row]);
  }
  // The geometric mean of two diagonal elements serves as the natural size of element (i, j): 4
  // and 9 give 6. It needs the whole diagonal, so no row can be compared before the third has been
  // read.
  double scale(int32_t i, int32_t j) const { return std::sqrt(std::abs(rows[i][i] * rows[j][j])); }
  std::string text(int32_t row) const {
    char text[100];
    btk_snprintf(text, sizeof(text), "\t\t  %e  %e  %e\n", rows[row][0], rows[row][1],
                 rows[row][2]);
    return text;
  }
};

int32_t compare_matrix_rows(const Matrix& a, const Matrix& b, double tolerance, int32_t firstLine,
                            CompareLog* log) {
  int32_t differences = 0;
  for (int32_t i = 0; i < 3; i++) {
    bool differs = false;
    for (int32_t j = 0; j < 3; j++) {
      const auto [smaller, larger] = std::minmax({a.scale(i, j), b.scale(i, j)});
      // If either matrix has almost no size here, a relative limit would be meaningless, and the
      // tolerance is used as it is.
      differs |= std::abs(a.rows[i][j] - b.rows[i][j]) >
                 (smaller <= kTiny ? tolerance : tolerance * larger);
    }
    if (!differs) continue;
    log->lines(firstLine + i, a.text(i), b.text(i));
    differences++;
  }
  return differences;
}

}  // namespace

compareResult compare_fixed_report_files(const char* name1, const char* name2) {
  const auto lines1 = readLines(name1), lines2 = readLines(name2);
  if (!lines1 || !lines2) return COMPARE_NOT_OPENED;
  stdout_printf("\n   File_1 is: %s\n   File_2 is: %s\n", name1, name2);

  CompareLog log(name1, name2);
  compareRules rules{.relative = kTolerance};
  double scale = 1;
  Matrix matrix1, matrix2;
  int32_t differences = 0;
  for (size_t i = 0; i < std::min(lines1->size(), lines2->size()); i++) {
    const CompareLine &line1 = (*lines1)[i], &line2 = (*lines2)[i];
    const auto number = static_cast<int32_t>(i + 1);
    // Changes stay in force for the following lines. The second file's directives are applied last
    // and win.
    applyDirectives(line1, &rules);
    applyDirectives(line2, &rules);

    const int32_t matrixLine = number < LINE_SECOND_MATRIX ? LINE_FIRST_MATRIX : LINE_SECOND_MATRIX;
    const int32_t row = number - matrixLine;
    if (0 <= row && row < 3) {
      matrix1.setRow(row, line1.text);
      matrix2.setRow(row, line2.text);
      if (row == 2)
        differences += compare_matrix_rows(matrix1, matrix2, rules.relative, matrixLine, &log);
      continue;
    }
    if (number == LINE_VOLUME) {
      // Only the first file's volume is used. A volume of 27 gives the scale 3, and so a length
      // tolerance of 3e-5 by default.
      const std::vector<double> numbers = scan_real_numbers(line1.text);
      const double volume = numbers.empty() ? 0 : std::abs(numbers[0]);
      scale = volume > kTiny ? std::cbrt(volume) : rules.relative;
    }
    if (!compare_numeric_line(line1.text, line2.text, toleranceOf(number, rules.relative, scale)))
      continue;
    // The line feed is added because CompareLog::lines expects it in the first text; Matrix::text
    // already ends with one.
    log.lines(number, line1.text + "\n", line2.text);
    differences++;
  }
  // A different number of lines is enough to make the files different, even if all shared lines
  // agree.
  if (differences == 0 && lines1->size() == lines2->size()) return COMPARE_SAME;
  log.summary(lines1->size(), lines2->size(), differences);
  return COMPARE_DIFFERENT;
}
