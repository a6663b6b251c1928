#include "toolkit/documents/model_file.h"

#include <algorithm>
#include <cstdio>
#include <string>

#include "toolkit/files/names.h"
#include "toolkit/files/operations.h"
#include "toolkit/files/stream.h"

namespace {

constexpr std::string_view kHeaderTag = "#ZEM", kBanner = "#Tarn";
constexpr int32_t kHeaderRoom = 80, kLineRoom = 161, kProbeRoom = 1023, kChunk = 32768;

int32_t readLine(pfa* file, int32_t room, std::string* line) {
  line->resize(room);
  int32_t length = 0;
  const int32_t status = pfa_read_line(file, room, &length, line->data());
  line->resize(length);
  return status;
}

// Removes each carriage return before a line feed from a text that arrives in pieces. A carriage
// return at the end of a piece is kept until the next byte is known.
class Corrector {
 public:
  std::string correct(std::string_view bytes) {
    std::string text;
    for (const char byte : bytes) {
      if (hasReturn_ && byte != '\n') text += '\r';
      hasReturn_ = byte == '\r';
      if (!hasReturn_) text += byte;
    }
    return text;
  }
  std::string_view rest() const { return hasReturn_ ? "\r" : ""; }

 private:
  bool hasReturn_ = false;
};

int32_t write(pfa* file, std::string_view text) {
  if (text.empty()) return PFA_E_NO_ERROR;
  return pfa_write_file(file, static_cast<int32_t>(text.size()), text.data());
}

int32_t copyCorrected(pfa* source, pfa* target) {
  Corrector corrector;
  std::string chunk(kChunk, '\0');
  int32_t status = PFA_E_NO_ERROR;
  while (status == PFA_E_NO_ERROR) {
    int32_t got = 0;
    status = pfa_read_file(source, kChunk, &got, chunk.data());
    if (status == PFA_E_NO_ERROR) {
      status = write(target, corrector.correct({chunk.data(), static_cast<size_t>(got)}));
    }
  }
  return status == PFA_E_QUIT ? write(target, corrector.rest()) : status;
}

// Writes a corrected copy of `source` as the next version of `target`. If writing or closing fails,
// the new version is deleted, because an incomplete file would be taken for the newest version.
// Returns a pfaStatus.
int32_t writeNextVersion(pfa* source, pfa* target) {
  const int32_t opened = pfa_fopen_a(target, PFA_NEXT, "wb");
  if (opened != 0) return opened;
  int32_t status = copyCorrected(source, target);
  const int32_t closed = pfa_close(target);
  if (status == 0) status = closed;
  if (status != 0) static_cast<void>(pfa_delete_file(target, PFA_DELETE_NAMED));
  return status;
}

}  // namespace

bool is_model_banner_line(std::string_view line) { return line.starts_with(kBanner); }

// Returns true if the lines of a model file end with a carriage return and a line feed. `line` is
// the first line of the file. If only that line was corrected already, the last line of the text
// before the data (the banner) still shows it.
static bool hasReturns(pfa* file, std::string line) {
  if (line.ends_with("\r\n")) return true;
  do {
    if (readLine(file, kLineRoom, &line) != PFA_E_NO_ERROR) return false;
  } while (!is_model_banner_line(line));
  return line.ends_with("\r\n");
}

bool model_header_check(pfa* file, int32_t* status, btkModelRelease& release) {
  release[0] = 0;
  std::string header;
  const int32_t read = readLine(file, kHeaderRoom, &header);
  if (status) *status = read;
  if (read != PFA_E_NO_ERROR) return false;
  const bool isModel = header.starts_with(kHeaderTag);
  if (isModel) sscanf(header.c_str(), "%*s %*s %*d %*d %*d %*d %*d %*d %4s", release);
  const bool needsCorrecting = isModel && hasReturns(file, header);
  pfa_rewind(file);
  return needsCorrecting;
}

bool convert_model_line_ends(pfa* source, pfa* target, int32_t* status, btkModelRelease* release) {
  btkModelRelease found = "";
  int32_t result = pfa_fopen_a(source, PFA_AS_NAMED, "rb");
  bool isDone = false;
  if (result == 0) {
    if (model_header_check(source, &result, found)) {
      result = writeNextVersion(source, target);
      isDone = result == 0;
    }
    static_cast<void>(pfa_close(source));  // errors don't matter, because the file was only read
  }
  if (release) std::copy_n(found, sizeof(found), *release);
  if (status) *status = result;
  return isDone;
}

bool convert_model_line_ends_by_name(const char* source, const char* target, int32_t* status,
                                     btkModelRelease* release) {
  const pfaOwner from(pfa_alloc_parsed(source)), to(pfa_alloc_parsed(target));
  if (from && to) return convert_model_line_ends(from.get(), to.get(), status, release);
  if (status) *status = PFA_E_INVALID_INPUT;
  return false;
}

int32_t pfa_file_is_compressed(pfa* file, int32_t* offset) {
  if (!file || !offset) return PFA_E_NOT_VALID;
  *offset = 0;
  const auto hasMagic = [file](int32_t* got) {
    uint8_t magic[2] = {};
    return pfa_read_file(file, sizeof(magic), got, magic) == PFA_E_NO_ERROR && magic[0] == 0x1F &&
           magic[1] == 0x9D;
  };
  int32_t position = 0, got = 0;
  if (hasMagic(&position)) return 1;
  std::string line;
  do {
    if (readLine(file, kProbeRoom, &line) != PFA_E_NO_ERROR) return 0;
    position += static_cast<int32_t>(line.size());
  } while (!is_model_banner_line(line));
  *offset = position;
  return hasMagic(&got);
}
