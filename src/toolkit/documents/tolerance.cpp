#include "toolkit/documents/tolerance.h"

#include <algorithm>
#include <string>
#include <unordered_set>
#include <vector>

#include "toolkit/documents/compare_files.h"
#include "toolkit/report/console.h"

namespace {

// Returns true if the line contains only a single '&', which marks a continued line.
bool isContinuationLine(std::string_view line) {
  const size_t mark = line.find_first_not_of(" ,\t\n\r");
  return mark != line.npos && line[mark] == '&' &&
         line.find_first_not_of(" ,\t\n\r", mark + 1) == line.npos;
}

// ---- Comparing

// Compares two lines and returns true if they are different. If there is a log, writes the
// difference to it.
bool linesDiffer(std::string_view line1, std::string_view line2, const compareRules& rules,
                 int32_t number = 0, CompareLog* log = nullptr) {
  if (isContinuationLine(line1) || isContinuationLine(line2)) return false;
  for (size_t position1 = 0, position2 = 0;;) {
    const size_t start1 = position1, start2 = position2;
    const compareToken a = next_token(line1, &position1), b = next_token(line2, &position2);
    if (a.kind == TOKEN_NONE && b.kind == TOKEN_NONE) return false;
    if (a.kind == TOKEN_NONE || b.kind == TOKEN_NONE) {
      if (log) {
        log->difference(number, std::string(a.kind == TOKEN_NONE ? " " : line1.substr(start1)),
                        std::string(b.kind == TOKEN_NONE ? " " : line2.substr(start2)));
      }
      return true;
    }
    if (rules.hasBlankCounts && a.skipped != b.skipped) {
      if (log) {
        log->difference(number, " " + std::to_string(a.skipped) + " blanks ",
                        " " + std::to_string(b.skipped) + " blanks ");
      }
      return true;
    }
    if (tokens_differ(a, b, rules)) {
      if (log) log->difference(number, a.text, b.text);
      return true;
    }
  }
}

// Returns true if one of the lines is equal to `text`. A continuation line matches every line of a
// file, but isn't itself taken for the partner of another line.
bool hasMatch(std::string_view text, const std::vector<CompareLine>& lines, compareRules rules) {
  const bool matchesAll = isContinuationLine(text);
  for (const CompareLine& line : lines) {
    applyDirectives(line, &rules);
    if (!matchesAll && isContinuationLine(line.text)) continue;
    if (!linesDiffer(text, line.text, rules)) return true;
  }
  return false;
}

// Writes all lines to the log that aren't in the other file, each with the text `marker`, and
// returns their number. Identical lines are found quickly in a set; only the remaining ones are
// compared with each line of the other file.
int32_t logUnmatched(const std::vector<CompareLine>& lines, const std::vector<CompareLine>& others,
                     compareRules rules, const char* marker, CompareLog* log) {
  std::unordered_set<std::string_view> texts;
  for (const CompareLine& other : others) texts.insert(other.text);
  int32_t count = 0;
  for (size_t i = 0; i < lines.size(); i++) {
    applyDirectives(lines[i], &rules);
    if (texts.contains(lines[i].text) || hasMatch(lines[i].text, others, rules)) continue;
    log->difference(static_cast<int32_t>(i + 1), marker, lines[i].text);
    count++;
  }
  return count;
}

}  // namespace

bool compare_lines_tol(std::string_view line1, std::string_view line2, const compareRules& rules) {
  return linesDiffer(line1, line2, rules);
}

int32_t file_has_matching_line(const char* name, std::string_view line, const compareRules& rules) {
  const auto lines = readLines(name);
  return lines ? int32_t{hasMatch(line, *lines, rules)} : int32_t{COMPARE_NOT_OPENED};
}

compareResult compare_files_tol(const char* name1, const char* name2, const compareRules& rules) {
  const auto lines1 = readLines(name1), lines2 = readLines(name2);
  if (!lines1 || !lines2) return COMPARE_NOT_OPENED;
  stdout_printf("\n   File_1 is: %s\n   File_2 is: %s\n", name1, name2);

  CompareLog log(name1, name2);
  compareRules current = rules;
  int32_t differences = 0;
  for (size_t i = 0; i < std::min(lines1->size(), lines2->size()); i++) {
    const CompareLine &line1 = (*lines1)[i], &line2 = (*lines2)[i];
    applyDirectives(line1, &current);
    applyDirectives(line2, &current);
    differences += linesDiffer(line1.text, line2.text, current, static_cast<int32_t>(i + 1), &log);
  }
  if (differences == 0 && lines1->size() == lines2->size()) return COMPARE_SAME;
  log.summary(lines1->size(), lines2->size(), differences);
  return COMPARE_DIFFERENT;
}

compareResult compare_files_any_order(const char* name1, const char* name2,
                                      const compareRules& rules) {
  const auto lines1 = readLines(name1), lines2 = readLines(name2);
  if (!lines1 || !lines2) return COMPARE_NOT_OPENED;
  stdout_printf("\n   File_1 is: %s\n   File_2 is: %s\n", name1, name2);

  CompareLog log(name1, name2);
  compareRules current = rules;
  current.hasBlankCounts = false;
  const int32_t differences = logUnmatched(*lines1, *lines2, current, "<", &log) +
                              logUnmatched(*lines2, *lines1, current, ">", &log);
  if (differences == 0 && lines1->size() == lines2->size()) return COMPARE_SAME;
  log.summary(lines1->size(), lines2->size(), (differences + 1) / 2);
  return COMPARE_DIFFERENT;
}
