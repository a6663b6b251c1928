// Output files whose content is complete in memory before the first byte is written, and texts for
// them.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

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

// Where the node's shape goes in a format that has a sub-folder of its own ("geometry"), which is
// used when the recipe sorts files into folders.
std::string shapePath(const dvfFile* file, const dvfAssembly* node, const char* subFolder,
                      const char* extension);

// The name by which files refer to the material file of the job.
std::string materialFileName(const dvfFile* file);

// Numbers as printf writes them with "%g" and "%f", but with a decimal point in every language and
// zero without a sign.
std::string general(double number);
std::string fixed(double number);

}  // namespace writers
