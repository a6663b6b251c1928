// Inside the library: reads the files that are compared, and writes the log of their differences.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "toolkit/documents/tolerance.h"
#include "toolkit/files/pfa.h"

struct CompareLine {
  std::string text;
  std::vector<std::string> directives;  // directive lines before this line
};

// Reads a file that will be compared with another one. Returns its lines without comments and empty
// lines, or nothing if the file can't be read completely.
std::optional<std::vector<CompareLine>> readLines(const char* name);
void applyDirectives(const CompareLine& line, compareRules* rules);

// Writes the differences between two files to the log "dbgfile.dat". The log is opened by the first
// difference. If it can't be written, it is omitted.
class CompareLog {
 public:
  CompareLog(const char* name1, const char* name2) : names_{name1, name2} {}

  void difference(int32_t line, const std::string& a, const std::string& b);
  void lines(int32_t line, const std::string& a, const std::string& b);
  void summary(size_t count1, size_t count2, int32_t differences);

 private:
  void write(const std::string& text);
  void print(const char* format, ...);
  void both(const char* format, ...);

  const char* names_[2];
  std::unique_ptr<pfa, pfaDisposer> file_;
  bool hasFailed_ = false;
};
