// Inside the library: the files that are compared, and the log of their differences.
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
  std::vector<std::string> directives;  // before it
};

// The lines that count. Nothing when the file can't be read to its end.
std::optional<std::vector<CompareLine>> readLines(const char* name);
void applyDirectives(const CompareLine& line, compareRules* rules);

// It is opened by the first difference. One that can't be written is left out.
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
