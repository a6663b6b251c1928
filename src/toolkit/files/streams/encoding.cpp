#include "toolkit/files/encoding.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <limits>
#include <string>

#include "platform/plat/env.h"
#include "platform/plat/text.h"
#include "toolkit/files/location_call.h"
#include "toolkit/files/streams/file_system.h"
#include "toolkit/files/streams/text_stream.h"
#include "toolkit/files/streams/transcoder.h"
#include "toolkit/report/errors.h"
#include "toolkit/runtime/text_mode.h"
#include "toolkit/text/languages.h"
#include "toolkit/unicode/encodings.h"

namespace {

using namespace std::string_view_literals;

struct Mark {
  int32_t encoding;
  std::string_view bytes;
};
// The bytes with which Unicode files begin. UTF-32 is tried first, because its mark begins with
// that of UTF-16.
constexpr Mark kMarks[] = {{ENC_UTF32_LE, "\xFF\xFE\0\0"sv},
                           {ENC_UTF32_BE, "\0\0\xFE\xFF"sv},
                           {ENC_UTF16_LE, "\xFF\xFE"sv},
                           {ENC_UTF16_BE, "\xFE\xFF"sv},
                           {ENC_UTF8, "\xEF\xBB\xBF"sv}};
constexpr Mark kNoMark = {ENC_T_UNKNOWN, ""};

template <class Matches>
const Mark& findMark(Matches matches) {
  const Mark* const found = std::find_if(std::begin(kMarks), std::end(kMarks), matches);
  return found == std::end(kMarks) ? kNoMark : *found;
}

bool isKnown(int32_t encoding) {
  return encoding >= ENC_T_UNKNOWN && encoding < BTK_ENC_ROWS &&
         (encoding <= 0 || btk_encoding_name(encoding));
}

int32_t encodingOfNewFiles() {
  static const bool isUnicode = plat::FindEnv("PFA_WRITE_UNICODE");
  return isUnicode || btk_unicode_mode() ? int32_t{ENC_UTF8} : pfa_normalize_encoding(ENC_T_LANG);
}

int32_t settle(pfa_stream* stream, int32_t encoding) {
  static const bool alwaysConverts = plat::FindEnv("PFA_ALWAYS_TRANSCODE");
  constexpr int32_t kSubstitute = 0x1A;
  stream->transcoder = nullptr;
  if (encoding != ENC_T_RAW && (alwaysConverts || !pfa_same_encoding(encoding, ENC_T_INTERNAL))) {
    const int32_t substitute = stream->substitution ? stream->substitution : kSubstitute;
    auto transcoder = std::make_unique<pfaTranscoder>(encoding, substitute);
    if (!transcoder->isOpen()) return PFA_E_INVALID_INPUT;
    stream->transcoder = std::move(transcoder);
  }
  stream->fileEncoding = encoding;
  stream->isSettled = true;
  return PFA_E_NO_ERROR;
}

bool isRaw(const pfa* file) { return file->stream->isBinary || file->encoding == ENC_T_RAW; }

// ---- Finding the encoding of a file

int32_t readBlock(pfa* file, pfaMethod method, std::string* text) {
  char block[pfaTranscoder::kBlock];
  int32_t got = 0;
  const int32_t status =
      pfaloc_call_FLPPI(file, method, block, &got, static_cast<int32_t>(sizeof block));
  text->append(block, got);
  return status == PFA_E_QUIT ? PFA_E_NO_ERROR : status;
}

bool isAscii(std::string_view text) {
  return std::all_of(text.begin(), text.end(), [](char byte) { return (byte & 0x80) == 0; });
}

// Guesses the encoding of a file without a byte order mark. `text` is the beginning of the file.
// The encoding is UTF-8 if the first non-ASCII characters are valid in UTF-8, otherwise that of the
// user's language. With `mayReadOn`, up to a megabyte of the file is read to find such characters.
// Returns a pfaStatus.
int32_t guessEncoding(pfa* file, std::string text, bool mayReadOn, int32_t* encoding) {
  constexpr int kBlocks = 256;
  *encoding = pfa_normalize_encoding(ENC_T_LANG);
  for (int i = 0; i < kBlocks; i++) {
    const std::string cut = text.substr(text.size() - pfaCutBytes(text));
    text.resize(text.size() - cut.size());
    if (!plat::IsUtf8(text)) return PFA_E_NO_ERROR;
    // In the encoding of the user's language, characters that it lacks are written as escapes in
    // ASCII letters (unicode/escape.h), which are only understood when the file is read in it.
    if (text.find("=%%%") != text.npos && isAscii(text)) return PFA_E_NO_ERROR;
    if (!mayReadOn || !isAscii(text)) break;
    text = cut;
    if (const int32_t status = readBlock(file, PfaReadFile, &text)) return status;
    if (text.empty()) break;
    if (text == cut) return PFA_E_NO_ERROR;  // the file ends within a character
  }
  *encoding = ENC_UTF8;
  return PFA_E_NO_ERROR;
}

// Determines the encoding from the file's first bytes. In a terminal or pipe it isn't possible to
// go back, so only one line is read there, and kept for the first read. Returns a pfaStatus.
int32_t settleByContent(pfa* file) {
  constexpr std::string_view kContainer = "\x1D\x9F\xA5\xA6";
  pfa_stream* const stream = file->stream;
  const auto moveTo = [file](int64_t position) {
    return pfaloc_call_FLP(file, PfaSetFilePosition, &position);
  };
  int64_t start = 0;
  const bool canReturn = pfaloc_call_FLP(file, PfaGetFilePosition, &start) == 0 && moveTo(0) == 0;
  std::string text;
  if (const int32_t status = readBlock(file, canReturn ? PfaReadFile : PfaFgets, &text)) {
    return status;
  }
  if (text.empty() && stream->isSettled) return PFA_E_NO_ERROR;  // the file is still empty
  if (text.starts_with(kContainer)) {
    if (canReturn) moveTo(start);
    return PFA_E_QUIT;
  }
  const Mark& mark = findMark([&text](const Mark& each) { return text.starts_with(each.bytes); });
  int32_t encoding = mark.encoding;
  if (encoding == ENC_T_UNKNOWN) {
    const int32_t status = file->encoding == ENC_T_UNKNOWN
                               ? guessEncoding(file, text, canReturn, &encoding)
                               : (encoding = pfa_normalize_encoding(file->encoding), 0);
    if (status != 0) return status;
  }
  if (const int32_t status = settle(stream, encoding)) return status;

  stream->isMarkDue = text.empty();
  stream->markLength = static_cast<int32_t>(mark.bytes.size());
  start = std::max<int64_t>(start, stream->markLength);
  if (stream->transcoder) stream->transcoder->restart(start);
  if (canReturn) return moveTo(start);
  text.erase(0, mark.bytes.size());
  if (stream->transcoder) {
    return stream->transcoder->take(text, false) ? PFA_E_NO_ERROR : PFA_E_ERROR;
  }
  stream->held += text;
  return PFA_E_NO_ERROR;
}

}  // namespace

int32_t pfa_normalize_encoding(int32_t encoding) {
  switch (encoding) {
    case ENC_T_UNKNOWN:
      dbg_err_crash(__func__, "ENC_T_UNKNOWN not allowed");
      return ENC_UTF8;
    case ENC_T_INTERNAL:
      return ENC_UTF8;
    case ENC_T_LANG:
      encoding = btk_language_legacy_encoding(0);
      break;
    case ENC_T_LANG_ALT:
      encoding = btk_language_native_encoding(0);
      break;
  }
  return encoding == BTK_ENC_ROW_NATIVE ? int32_t{ENC_UTF8} : encoding;
}

bool pfa_same_encoding(int32_t a, int32_t b) {
  return a == b || pfa_normalize_encoding(a) == pfa_normalize_encoding(b);
}

bool pfa_encoding_has_bom(const pfa_stream* stream) {
  return stream && stream->isSettled && btk_is_unicode_encoding(stream->fileEncoding);
}

// ---- Determining the encoding

int32_t pfaSettleForReading(pfa* file) {
  // A file that was empty may have text by now, whose first bytes tell the encoding.
  if (file->stream->isSettled && !file->stream->isMarkDue) return PFA_E_NO_ERROR;
  return isRaw(file) ? settle(file->stream, ENC_T_RAW) : settleByContent(file);
}

int32_t pfaSettleForChanging(pfa* file) {
  if (isRaw(file)) return PFA_E_NO_ERROR;
  int64_t start = 0, size = 0;
  int32_t status = pfaloc_call_FLP(file, PfaGetFilePosition, &start);
  if (status == 0) status = pfaloc_call_FL(file, PfaUnwindFile);
  if (status == 0) status = pfaloc_call_FLP(file, PfaGetFilePosition, &size);
  if (status == 0) status = pfaloc_call_FLP(file, PfaSetFilePosition, &start);
  if (status == 0 && size > 0) status = settleByContent(file);
  // The status PFA_E_QUIT means here that the file is encrypted, so no text can be added to it.
  return status == PFA_E_QUIT ? int32_t{PFA_E_NOT_ALLOWED} : status;
}

namespace {

// Locks the start of a file, so that only one process at a time writes the byte order mark. The
// lock is on a single byte far behind any text. Another process may hold a lock on the whole file
// for long, so after a tenth of a second the writer goes on without the lock.
class BeginningLock {
 public:
  explicit BeginningLock(int descriptor) : descriptor_(descriptor) {
    constexpr int kTries = 100;
    for (int i = 0; i < kTries && !change(F_WRLCK) && (errno == EAGAIN || errno == EACCES); i++) {
      usleep(1000);
    }
  }
  ~BeginningLock() { change(F_UNLCK); }
  BeginningLock(const BeginningLock&) = delete;

 private:
  bool change(short type) const {
    struct flock byte = {};
    byte.l_type = type;
    byte.l_whence = SEEK_SET;
    byte.l_start = std::numeric_limits<off_t>::max() - 1;
    byte.l_len = 1;
    return fcntl(descriptor_, F_OFD_SETLK, &byte) == 0;
  }

  const int descriptor_;
};

// Writes the byte order mark if the file is still empty. Several processes may append to the same
// new file at the same time, and only the first may write the mark. Returns a pfaStatus.
int32_t appendMark(pfa* file, int descriptor, std::string_view mark) {
  const BeginningLock lock(descriptor);
  int64_t size = 0;
  const bool isBegun = pfaloc_call_FL(file, PfaUnwindFile) == 0 &&
                       pfaloc_call_FLP(file, PfaGetFilePosition, &size) == 0 && size > 0;
  if (isBegun) return PFA_E_NO_ERROR;
  const int32_t status = pfaWriteBytes(file, mark);
  return status != 0 ? status : pfa_flush(file);
}

}  // namespace

// Writes the byte order mark at the start of a file. Terminals and pipes get none, because it would
// be visible. Returns a pfaStatus.
static int32_t writeMark(pfa* file) {
  pfa_stream* const stream = file->stream;
  stream->isMarkDue = false;
  int64_t start = -1;
  if (pfaloc_call_FLP(file, PfaGetFilePosition, &start) != 0 || start != 0) return PFA_E_NO_ERROR;
  const int32_t encoding = stream->fileEncoding;
  const Mark& mark = findMark([encoding](const Mark& each) { return each.encoding == encoding; });
  stream->markLength = static_cast<int32_t>(mark.bytes.size());
  if (mark.bytes.empty()) return PFA_E_NO_ERROR;
  const int descriptor = pfafs_appending_descriptor(file);
  return descriptor < 0 ? pfaWriteBytes(file, mark.bytes)
                        : appendMark(file, descriptor, mark.bytes);
}

int32_t pfaSettleForWriting(pfa* file) {
  pfa_stream* const stream = file->stream;
  if (stream->isSettled) return stream->isMarkDue ? writeMark(file) : int32_t{PFA_E_NO_ERROR};
  if (isRaw(file)) return settle(stream, ENC_T_RAW);
  if (stream->mayHaveText) {
    const int32_t status = pfaSettleForChanging(file);
    if (status != 0 || stream->isSettled) return status;
  }
  const int32_t encoding = file->encoding == ENC_T_UNKNOWN ? encodingOfNewFiles()
                                                           : pfa_normalize_encoding(file->encoding);
  const int32_t status = settle(stream, encoding);
  return status != 0 ? status : writeMark(file);
}

// ---- Setting the encoding

int32_t pfa_put_encode(pfa* file, int32_t encoding) {
  if (!pfa_is_valid(file)) return PFA_E_NOT_VALID;
  pfa_stream* const stream = file->stream;
  if (stream && stream->isSettled) {
    if (encoding == ENC_T_RAW) return pfa_drop_transcoding(file);
    dbg_err_crash(__func__, "can't change encoding in mid-stream");
    return PFA_E_NOT_ALLOWED;
  }
  if (pfa_is_dir(file) || !isKnown(encoding)) return PFA_E_INVALID_INPUT;
  file->encoding = encoding;
  if (stream && encoding != ENC_T_RAW) stream->isBinary = false;
  return PFA_E_NO_ERROR;
}

int32_t pfa_drop_transcoding(pfa* file) {
  if (!pfa_is_valid(file)) return PFA_E_NOT_VALID;
  pfa_stream* const stream = file->stream;
  if (stream && stream->transcoder) {
    // Go back to the position of the next character, because the bytes after it have been read
    // ahead and must be read again.
    int64_t position = 0;
    int32_t status = pfa_get_file_position(file, &position);
    if (status == 0) status = pfa_set_file_position(file, position);
    if (status != 0) return status;
    stream->transcoder = nullptr;
    stream->fileEncoding = ENC_T_RAW;
  }
  if (stream) stream->isMarkDue = false;
  file->encoding = ENC_T_RAW;
  return PFA_E_NO_ERROR;
}

int32_t pfa_get_encode(const pfa* file) {
  if (!pfa_is_valid(file)) return -1;
  return file->stream && file->stream->isSettled ? file->stream->fileEncoding : file->encoding;
}

bool pfa_is_text_stream(const pfa* file) {
  if (!pfa_is_valid(file)) return false;
  const pfa_stream* const stream = file->stream;
  if (stream && stream->isSettled) return stream->transcoder != nullptr;
  return file->encoding != ENC_T_RAW && !(stream && stream->isBinary);
}

int32_t pfa_put_ool_handling(pfa* file, int32_t handling) {
  if (!pfa_is_valid(file)) return PFA_E_NOT_VALID;
  if (!file->stream) file->stream = new pfa_stream;
  if (file->stream->isSettled) {
    dbg_err_crash(__func__, "can't change handling in mid-stream");
    return PFA_E_NOT_ALLOWED;
  }
  file->stream->substitution = handling;
  return PFA_E_NO_ERROR;
}
