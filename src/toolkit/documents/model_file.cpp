#include "toolkit/documents/model_file.h"

#include <cstdio>
#include <memory>

#include "toolkit/files/status.h"
#include "toolkit/files/stream.h"

namespace {

using File = std::unique_ptr<pfa, pfaDisposer>;

constexpr std::string_view kHeaderTag = "#ZEM", kBanner = "#Tarn";
constexpr int32_t kHeaderRoom = 80, kLineRoom = 161, kProbeRoom = 1023, kChunk = 32768;

int32_t readLine(pfa* file, int32_t room, std::string* line) {
  line->resize(room);
  int32_t length = 0;
  const int32_t status = pfa_read_line(file, room, &length, line->data());
  line->resize(length);
  return status;
}

std::string releaseOf(const std::string& header) {
  char release[5] = "";
  sscanf(header.c_str(), "%*s %*s %*d %*d %*d %*d %*d %*d %4s", release);
  return release;
}

// A carriage return waits for the byte behind it, which may be in the next chunk.
class Corrector {
 public:
  void add(std::string_view bytes) {
    for (const char byte : bytes) {
      if (hasReturn_ && byte != '\n') text_ += '\r';
      hasReturn_ = byte == '\r';
      if (!hasReturn_) text_ += byte;
    }
  }
  const std::string& finish() {
    if (hasReturn_) text_ += '\r';
    hasReturn_ = false;
    return text_;
  }

 private:
  std::string text_;
  bool hasReturn_ = false;
};

int32_t readCorrected(const char* name, Corrector* corrector) {
  const File file(pfa_fopen_name(name, "rb", 0));
  if (!file) return PFA_E_ERROR;
  std::string chunk(kChunk, '\0');
  int32_t got = 0, status;
  while ((status = pfa_read_file(file.get(), kChunk, &got, chunk.data())) == PFA_E_NO_ERROR)
    corrector->add({chunk.data(), static_cast<size_t>(got)});
  return status == PFA_E_QUIT ? PFA_E_NO_ERROR : status;
}

// What was written may still fail when the file is closed.
int32_t writeFile(const char* name, const std::string& text) {
  pfa* file = pfa_fopen_name(name, "wb", PFA_NEXT);
  if (!file) return PFA_E_CANT_WRITE;
  const int32_t written = pfa_write_file(file, static_cast<int32_t>(text.size()), text.data());
  const int32_t closed = pfa_dispose(&file);
  if (file) pfa_dispose(&file);
  return written != PFA_E_NO_ERROR ? written : closed;
}

}  // namespace

bool is_model_banner_line(std::string_view line) { return line.starts_with(kBanner); }

modelHeader model_header_check(const char* name) {
  const File file(pfa_fopen_name(name, "rb", 0));
  if (!file) return {PFA_E_ERROR, "", false};
  std::string line;
  const int32_t status = readLine(file.get(), kHeaderRoom, &line);
  if (status != PFA_E_NO_ERROR || !line.starts_with(kHeaderTag)) return {status, "", false};
  const std::string release = releaseOf(line);
  if (line.ends_with("\r\n")) return {status, release, true};
  do {
    if (readLine(file.get(), kLineRoom, &line) != PFA_E_NO_ERROR) return {status, release, false};
  } while (!is_model_banner_line(line));
  return {status, release, line.ends_with("\r\n")};
}

bool convert_model_line_ends(const char* source, const char* target, int32_t* status) {
  const modelHeader header = model_header_check(source);
  *status = header.status;
  if (!header.needsCorrecting) return false;
  Corrector corrector;
  *status = readCorrected(source, &corrector);
  const std::string& text = corrector.finish();
  if (text.size() > INT32_MAX) *status = PFA_E_NO_SPACE;
  if (*status == PFA_E_NO_ERROR) *status = writeFile(target, text);
  return *status == PFA_E_NO_ERROR;
}

bool pfa_file_is_compressed(pfa* file, int32_t* offset) {
  *offset = 0;
  const auto hasMagic = [file](int32_t* got) {
    uint8_t magic[2] = {};
    return pfa_read_file(file, sizeof(magic), got, magic) == PFA_E_NO_ERROR && magic[0] == 0x1F &&
           magic[1] == 0x9D;
  };
  int32_t position = 0, got = 0;
  if (hasMagic(&position)) return true;
  std::string line;
  do {
    if (readLine(file, kProbeRoom, &line) != PFA_E_NO_ERROR) return false;
    position += static_cast<int32_t>(line.size());
  } while (!is_model_banner_line(line));
  *offset = position;
  return hasMagic(&got);
}
