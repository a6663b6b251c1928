// Writes output files whose content is complete in memory, and formats numbers and texts for them.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <type_traits>

#include "structure/dvf/journal/journal.h"
#include "structure/dvf/names/output_place.h"

struct dfuFile;
struct dvfAssembly;

namespace writers {

// Writes a file, which gets its final name together with the other files of the job. On failure it
// reports an error with one of the given codes, leaves no file and returns false.
bool saveFile(dvfFile* file, dvfOutputKind kind, const std::string& path,
              const std::string& content, int32_t openError, int32_t writeError,
              bool compressed = false);

// Like the function above, but `write` sends the content to the open file. `write` returns false
// after it has reported an error.
bool saveFile(dvfFile* file, dvfOutputKind kind, const std::string& path,
              const std::function<bool(dfuFile*)>& write, int32_t openError, int32_t writeError,
              bool compressed = false);

// Returns the full path of the file for a node's shape, in a format with this folder and extension.
std::string shapePath(const dvfFile* file, const dvfAssembly* node, dvfOutputFolder folder,
                      const char* extension);

// Returns the name by which other files refer to the material file of the job.
std::string materialFileName(const dvfFile* file);

// Format a number like printf with "%g" and "%f", but with a decimal point in every language and
// without a minus sign for zero.
std::string general(double number);
std::string fixed(double number);

// Formats a number with this many decimals; a negative zero keeps its sign.
std::string decimal(double number, int decimals);

// Formats a list such as "0.5, 1, 0". Integers are written as such, other numbers with general().
template <class Number>
std::string list(const Number* numbers, size_t count, const char* separator = ", ") {
  std::string text;
  for (size_t i = 0; i < count; i++) {
    if (i) text += separator;
    if constexpr (std::is_integral_v<Number>) {
      text += std::to_string(numbers[i]);
    } else {
      text += general(numbers[i]);
    }
  }
  return text;
}

// Converts a text to the character set of the current language. Returns "" for null.
std::string languageText(const char* text);

}  // namespace writers
