/*
 * Takes an output file of the job through four steps: start, open, write and finish. The
 * saveFile() that gets a text only wraps it in a callback for the other one, so both handle errors
 * in the same way. The number functions all end in format(), which uses std::to_chars because that
 * ignores the locale.
 */
#include "writers/shared/output_file.h"

#include <cerrno>
#include <charconv>

#include "foundation/dfu/file.h"
#include "foundation/dpg/charset.h"
#include "foundation/dpg/convert.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/output_text.h"
#include "platform/plat/error.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/driver_hooks.h"
#include "structure/dvf/file.h"

namespace writers {

bool saveFile(dvfFile* file, dvfOutputKind kind, const std::string& path,
              const std::string& content, int32_t openError, int32_t writeError, bool compressed) {
  const auto write = [&](dfuFile* stream) {
    dfuFileWrite(stream, static_cast<int64_t>(content.size()), 1, content.data());
    return true;
  };
  return saveFile(file, kind, path, write, openError, writeError, compressed);
}

bool saveFile(dvfFile* file, dvfOutputKind kind, const std::string& path,
              const std::function<bool(dfuFile*)>& write, int32_t openError, int32_t writeError,
              bool compressed) {
  // The stream is opened under the name returned here, whereas the messages show `path`.
  const std::string started = dvfFileStartOutput(file, kind, path);
  if (started.empty()) return false;
  dfuFile* stream = dfuFileOpenWrite(started.c_str(), compressed ? DFU_COMPRESSED : DFU_PLAIN);
  if (!stream) {
    const char* format = kind == DVF_OUTPUT_FILE_STRUCTURE
                             ? "Failed to open [%s] for writing: %s\n"
                             : "Failed to open output file [%s]: %s\n";
    dpgError(openError, 1, format, path.c_str(), plat::ErrorText(errno).c_str());
    return false;
  }
  const bool good = write(stream);
  // Finishing follows even a failed write and learns of it through `good`. In that case `write`
  // has already reported the error, so no second message is printed.
  if (dfuFileFinish(stream, good)) return true;
  if (!good) return false;
  dpgError(writeError, 1, "Failed to write [%s]: %s\n", path.c_str(),
           plat::ErrorText(errno).c_str());
  return false;
}

std::string shapePath(const dvfFile* file, const dvfAssembly* node, dvfOutputFolder folder,
                      const char* extension) {
  std::string name = dvfFileOutputPath(file, node->shapeFileName, nullptr, folder);
  if (name.ends_with(".???")) name.replace(name.size() - 3, 3, extension);
  return name;
}

std::string materialFileName(const dvfFile* file) {
  const dvfFile* top = dvfDriver.commandGetTop();
  return dpgFileNameSkipPath(dpgEmptyIfNull((top ? top : file)->outputName));
}

namespace {

std::string format(double number, std::chars_format kind, int precision) {
  char text[400];  // the largest number has 309 digits before the decimal point
  // std::to_chars doesn't append a terminating zero; the pointer it returns marks the end of the
  // text.
  return {text, std::to_chars(text, std::end(text), number, kind, precision).ptr};
}

}  // namespace

std::string general(double number, int digits) {
  // Adding 0.0 turns -0.0 into 0.0 and leaves other numbers unchanged.
  return format(number + 0.0, std::chars_format::general, digits);
}

std::string fixed(double number) { return decimal(number + 0.0, 6); }
std::string decimal(double number, int decimals) {
  return format(number, std::chars_format::fixed, decimals);
}

std::string languageText(const char* text) {
  return dpgEmptyIfNull(drcpOutputText(dpgLanguageCharSetGet(), dpgCharSetGetSystem(), text));
}

std::string distinctText(const char* text) {
  const std::string converted = languageText(text);
  const std::string back = dpgEmptyIfNull(
      dpgStringConvert(dpgCharSetGetSystem(), dpgLanguageCharSetGet(), converted.c_str()));
  // A character that became "?" doesn't survive the way back, so the texts differ and the original
  // is returned.
  return back == dpgEmptyIfNull(text) ? converted : text;
}

}  // namespace writers
