// Output files whose content is complete in memory before the first byte is written, and texts for
// them.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <type_traits>

#include "structure/dvf/names/output_files.h"

struct dfuFile;
struct dvfAssembly;

namespace writers {

// Writes the file, which then comes into place with the others of its job. False after reporting
// what failed, with the codes given; no file is left then.
bool saveFile(dvfFile* file, dvfOutputKind kind, const std::string& path,
              const std::string& content, int32_t openError, int32_t writeError,
              bool compressed = false);

// The same for content that `write` gives to the open file. It answers false after a report.
bool saveFile(dvfFile* file, dvfOutputKind kind, const std::string& path,
              const std::function<bool(dfuFile*)>& write, int32_t openError, int32_t writeError,
              bool compressed = false);

// The full name of the file for the node's shape in a format that has this folder and extension.
std::string shapePath(const dvfFile* file, const dvfAssembly* node, dvfOutputFolder folder,
                      const char* extension);

// The name by which files refer to the material file of the job.
std::string materialFileName(const dvfFile* file);

// Numbers as printf writes them with "%g" and "%f", but with a decimal point in every language and
// zero without a sign.
std::string general(double number);
std::string fixed(double number);

// With so many decimals; zero keeps its sign.
std::string decimal(double number, int decimals);

// "0.5, 1, 0", each as above or an integer.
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

// In the character set of the language; "" for null.
std::string languageText(const char* text);

}  // namespace writers
