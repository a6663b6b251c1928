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

// Writes `content` to an output file of the job. The file gets its final name together with the
// job's other files. On failure, leaves no file and returns false. The error is reported with the
// code `openError` if the file couldn't be created, and with `writeError` if writing failed.
bool saveFile(dvfFile* file, dvfOutputKind kind, const std::string& path,
              const std::string& content, int32_t openError, int32_t writeError,
              bool compressed = false);

// Creates an output file of the job and calls `write`, which writes the content to the open file.
// `write` must return false if it fails, after reporting an error. The file gets its final name
// together with the job's other files. On failure, leaves no file and returns false. `openError` is
// the code of the error if the file can't be created, `writeError` if it can't be completed.
bool saveFile(dvfFile* file, dvfOutputKind kind, const std::string& path,
              const std::function<bool(dfuFile*)>& write, int32_t openError, int32_t writeError,
              bool compressed = false);

// Returns the full path of the file for a node's shape. `folder` and `extension` are those of the
// file format.
std::string shapePath(const dvfFile* file, const dvfAssembly* node, dvfOutputFolder folder,
                      const char* extension);

// Returns the name of the material file, which contains the colours and textures of all parts of
// the product. The result has the form in which geometry files and scenes refer to that file.
std::string materialFileName(const dvfFile* file);

// Format a number like printf with "%g" and "%f", but with a decimal point in every language and
// without a minus sign for zero.
std::string general(double number, int digits = 6);
std::string fixed(double number);

// Formats a number with `decimals` digits after the decimal point. A negative zero keeps its minus
// sign.
std::string decimal(double number, int decimals);

// Formats a list such as "0.5, 1, 0". Integers are written as such, other numbers with general().
template <class Number>
std::string list(const Number* numbers, size_t count, const char* separator = ", ",
                 int digits = 6) {
  std::string text;
  for (size_t i = 0; i < count; i++) {
    if (i) text += separator;
    if constexpr (std::is_integral_v<Number>) {
      text += std::to_string(numbers[i]);
    } else {
      text += general(numbers[i], digits);
    }
  }
  return text;
}

// Converts a text to the character set of the current language. Returns "" for null.
std::string languageText(const char* text);

// Does the same for names by which something is found. If the character set lacks a character, the
// text is returned unchanged. Otherwise "?" would stand for it, and two names could become equal.
std::string distinctText(const char* text);

}  // namespace writers
