/*
 * Turns a file into the text lines that a comparison looks at, and records the differences it
 * finds. Reading runs from readLines through read_significant_line, which skips blank and comment
 * lines, down to readWholeLine. Directive lines are held back and attached to the next text line,
 * so that applyDirectives can change the tolerances just before that line is compared. All log
 * output goes through CompareLog::write, which opens the file on its first call and goes silent
 * after a failure.
 */
#include "toolkit/documents/compare_files.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "toolkit/files/status.h"
#include "toolkit/files/stream.h"
#include "toolkit/report/console.h"
#include "toolkit/report/formatted.h"

namespace {

// Reads a whole line with its line feed. At the end of the file returns PFA_E_QUIT and an empty
// line.
int32_t readWholeLine(pfa* file, std::string* line) {
  line->clear();
  char piece[1024];
  // A line longer than the buffer arrives in several pieces, so they are joined until one ends
  // with a line feed.
  while (!line->ends_with('\n')) {
    int32_t length = 0;
    const int32_t status = pfa_read_line(file, sizeof(piece), &length, piece);
    if (status != PFA_E_NO_ERROR) {
      // A last line without a line feed is still a valid line. The end of the file is then
      // reported by the next call, which finds nothing.
      return status == PFA_E_QUIT && !line->empty() ? int32_t{PFA_E_NO_ERROR} : status;
    }
    line->append(piece, length);
  }
  return PFA_E_NO_ERROR;
}

}  // namespace

significantLine read_significant_line(pfa* file, std::string* line) {
  int32_t status;
  while ((status = readWholeLine(file, line)) == PFA_E_NO_ERROR) {
    if (line->ends_with('\n')) line->pop_back();
    if (line->ends_with('\r')) line->pop_back();
    // For a blank line the search returns npos, and substr would throw. Limiting it to the size
    // gives an empty view instead.
    const std::string_view rest =
        std::string_view(*line).substr(std::min(line->find_first_not_of(" \t\r"), line->size()));
    if (rest.starts_with("<<")) return LINE_DIRECTIVE;
    const bool isText =
        !rest.empty() && rest[0] != '!' && rest[0] != '<' && !rest.substr(1).starts_with('<');
    if (isText) return LINE_TEXT;
  }
  return status == PFA_E_QUIT ? LINE_NONE : LINE_FAILED;
}

std::optional<std::vector<CompareLine>> readLines(const char* name) {
  const std::unique_ptr<pfa, pfaDisposer> file(pfa_fopen_name(name, "r", 0));
  if (!file) return std::nullopt;
  std::vector<CompareLine> lines;
  std::vector<std::string> directives;
  std::string text;
  significantLine kind;
  // Depends on the order of the enum: only kinds with a usable line may be greater than LINE_NONE.
  while ((kind = read_significant_line(file.get(), &text)) > LINE_NONE) {
    if (kind == LINE_DIRECTIVE) {
      directives.push_back(text);
    } else {
      // The exchange empties the list, so each directive belongs to one text line only. Directives
      // after the last text line are dropped.
      lines.push_back({text, std::exchange(directives, {})});
    }
  }
  if (kind == LINE_FAILED) return std::nullopt;
  return lines;
}

void applyDirectives(const CompareLine& line, compareRules* rules) {
  for (const std::string& directive : line.directives) parse_tolerance_directive(directive, rules);
}

// ---- The log

void CompareLog::difference(int32_t line, const std::string& a, const std::string& b) {
  print("\nLine: %d    Differ: %s   %s", line, a.c_str(), b.c_str());
}

void CompareLog::lines(int32_t line, const std::string& a, const std::string& b) {
  print("\nLine: %d Differ: \n", line);
  print("  %s             VS \n  %s\n", a.c_str(), b.c_str());
}

void CompareLog::summary(size_t count1, size_t count2, int32_t differences) {
  print("\n\n\n      **********************************\n");
  if (count1 != count2) {
    both("     !!! Line Counts Are Different !!!\n");
    both("     File_1 : %d    File_2 = %d\n", static_cast<int>(count1), static_cast<int>(count2));
  }
  if (differences > 0) both("     Total num of diff lines: %d\n", differences);
}

void CompareLog::write(const std::string& text) {
  if (!file_ && !hasFailed_) {
    file_.reset(pfa_fopen_name("dbgfile.dat", "a", 0));
    hasFailed_ = !file_;
    // These calls enter write again. They must come after file_ or hasFailed_ is set, or the
    // opening would repeat without end.
    print("\n\n\n      ***** Tolerance Compare File *****\n");
    print("\n  File_1: %s     File_2: %s\n", names_[0], names_[1]);
  }
  if (hasFailed_) return;
  hasFailed_ = pfa_write_file(file_.get(), static_cast<int32_t>(text.size()), text.data()) != 0;
}

void CompareLog::print(const char* format, ...) {
  BTK_FORMATTED(text);
  write(text.value_or(""));
}

void CompareLog::both(const char* format, ...) {
  BTK_FORMATTED(text);
  write(text.value_or(""));
  // The text is passed as an argument, because a percent sign in it would be taken for a format.
  stdout_printf("%s", text.value_or("").c_str());
}
