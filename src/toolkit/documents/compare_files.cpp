#include "toolkit/documents/compare_files.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "toolkit/documents/compare_tokens.h"
#include "toolkit/files/status.h"
#include "toolkit/files/stream.h"
#include "toolkit/report/console.h"
#include "toolkit/report/formatted.h"

namespace {

constexpr int32_t kLineRoom = 300;  // a longer line counts as several

}  // namespace

std::optional<std::vector<CompareLine>> readLines(const char* name) {
  const std::unique_ptr<pfa, pfaDisposer> file(pfa_fopen_name(name, "r", 0));
  if (!file) return std::nullopt;
  std::vector<CompareLine> lines;
  std::vector<std::string> directives;
  char buffer[kLineRoom];
  int32_t length = 0, status;
  while ((status = pfa_read_line(file.get(), kLineRoom, &length, buffer)) == PFA_E_NO_ERROR) {
    std::string text(buffer, length);
    if (text.ends_with('\n')) text.pop_back();
    const std::string_view rest =
        std::string_view(text).substr(std::min(text.find_first_not_of(" \t\r"), text.size()));
    if (rest.starts_with("<<")) {
      directives.push_back(text);
    } else if (!rest.empty() && rest[0] != '!' && rest[0] != '<' &&
               !rest.substr(1).starts_with('<')) {
      lines.push_back({std::move(text), std::exchange(directives, {})});
    }
  }
  if (status != PFA_E_QUIT) return std::nullopt;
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
  stdout_printf("%s", text.value_or("").c_str());
}
