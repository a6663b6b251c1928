#include "toolkit/files/streams/wide_io.h"

#include <termios.h>
#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <string>
#include <utility>

#include "platform/plat/text.h"
#include "toolkit/files/stream.h"
#include "toolkit/report/errors.h"
#include "toolkit/runtime/streams.h"
#include "toolkit/unicode/characters.h"

namespace {

constexpr char16_t kUnknown = 0xFFFD;
constexpr int32_t kEnd = -1, kUnicodeEnd = 0xFFFF;

int nextOfStream(void* stream) { return btk_fgetc(static_cast<FILE*>(stream)); }
int nextOfFile(void* file) {
  uint8_t byte = 0;
  int32_t count = 0;
  return pfa_read_file(static_cast<pfa*>(file), 1, &count, &byte) == 0 && count == 1 ? byte : kEnd;
}

int toStream(int byte, void* stream) { return btk_fputc(byte, static_cast<FILE*>(stream)); }
int32_t blockToFile(void* file, int32_t count, const void* bytes) {
  return pfa_write_file(static_cast<pfa*>(file), count, bytes);
}
int toFile(int byte, void* file) {
  const auto character = static_cast<char>(byte);
  return blockToFile(file, 1, &character);
}

int32_t unicodeEnd(int32_t unit) { return unit == kEnd ? kUnicodeEnd : unit; }

}  // namespace

// ---- Single characters

int32_t zem_mbtowc(char16_t* unit, const char* bytes, int32_t count) {
  if (!bytes) return -1;
  if (!unit) return mb_char_len(*bytes);
  if (count == -1) count = utf8_char_bytes(bytes);
  if (count > 0 && *bytes == 0) {
    *unit = 0;
    return 1;
  }
  const int32_t length = count > 0 ? native_to_wchar_char(unit, bytes, count) : 0;
  return length > 0 ? length : -1;
}
int32_t zem_wctomb(char bytes[4], char16_t unit) { return utf8_wctomb(bytes, unit); }
int32_t mb_char_len(char lead) {
  const auto byte = static_cast<uint8_t>(lead);
  return byte < 0x80 ? 1 : byte < 0xE0 ? 2 : byte < 0xF0 ? 3 : 4;
}
int32_t wchar_mb_len(char16_t unit) {
  char bytes[4];
  return utf8_wctomb(bytes, unit);
}
int32_t wchar_native_len(char16_t unit) { return std::max(wchar_mb_len(unit), 1); }

// ---- Reading

namespace {

// Reads one UTF-8 character and returns it, or a negative number at the end. Returns kUnknown for
// an invalid character. If a byte turns out to belong to the next character, it is passed to
// giveBack(byte).
template <class GiveBack>
int32_t readUnit(btkByteSource* source, void* context, const GiveBack& giveBack) {
  const int lead = source(context);
  if (lead < 0x80) return lead;
  if (lead < 0xC0) return kUnknown;
  char bytes[4] = {static_cast<char>(lead)};
  const int32_t length = mb_char_len(*bytes);
  for (int32_t i = 1; i < length; i++) {
    const int byte = source(context);
    if (byte >= 0 && (byte & 0xC0) != 0x80) giveBack(byte);
    if (byte < 0 || (byte & 0xC0) != 0x80) return kUnknown;
    bytes[i] = static_cast<char>(byte);
  }
  char16_t unit;
  return native_to_wchar_char(&unit, bytes, length) == length ? unit : kUnknown;
}

// A source of bytes, and a byte of it that comes first, or kEnd.
struct Resumed {
  btkByteSource* source;
  void* context;
  int first;
};

int nextOfResumed(void* place) {
  auto* from = static_cast<Resumed*>(place);
  return from->first != kEnd ? std::exchange(from->first, kEnd) : from->source(from->context);
}

}  // namespace

int32_t getwc_by_language(btkByteSource* source, void* context) {
  Resumed from = {source, context, kEnd};
  int32_t unit;
  do unit = readUnit(nextOfResumed, &from, [&](int byte) { from.first = byte; });
  while (from.first != kEnd);
  return unit;
}
int32_t stream_getwc(FILE* stream) {
  return readUnit(nextOfStream, stream, [stream](int byte) { btk_ungetc(byte, stream); });
}
int32_t pfa_getwc(pfa* file) {
  return readUnit(nextOfFile, file, [file](int byte) { pfa_ungetc(byte, file); });
}

int32_t fget_unicode_wc(btkByteSource* source, void* context) {
  return unicodeEnd(getwc_by_language(source, context));
}
int32_t stream_get_unicode_wc(FILE* stream) { return unicodeEnd(stream_getwc(stream)); }
int32_t pfa_get_unicode_wc(pfa* file) { return unicodeEnd(pfa_getwc(file)); }

namespace {

// Reads at most `count` bytes of the current line and appends them to `text`. Returns the pfaStatus
// of pfa_read_line.
int32_t readPiece(pfa* file, int32_t count, std::string* text) {
  const size_t before = text->size();
  text->resize(before + count);
  int32_t got = 0;
  const int32_t status = pfa_read_line(file, count, &got, text->data() + before);
  text->resize(before + got);
  return status;
}

// Returns where the last character of a text begins, which may be incomplete. The text isn't empty.
size_t lastCharacter(const std::string& text) {
  size_t lead = text.size() - 1;
  while (lead > 0 && text.size() - lead < 4 && (text[lead] & 0xC0) == 0x80) lead--;
  return lead;
}

// Returns how many bytes are missing to complete the last character of a text, or 0 if it is
// complete.
int32_t missingBytes(const std::string& text) {
  const size_t lead = text.empty() ? 0 : lastCharacter(text);
  if (text.empty() || static_cast<uint8_t>(text[lead]) < 0xC0) return 0;
  return std::max(mb_char_len(text[lead]) - static_cast<int32_t>(text.size() - lead), 0);
}

}  // namespace

char16_t* pfa_fgetws(char16_t* line, int32_t room, pfa* file) {
  if (room < 1) return nullptr;
  *line = 0;
  std::u16string text;
  int32_t status = 0;
  for (bool isFull = room == 1; !isFull && status == 0 && !text.ends_with(u'\n');) {
    // Each byte becomes at most one UTF-16 unit. Only if there is less room than a character has
    // bytes, the piece may end within that, and up to three more bytes complete it.
    const size_t free = room - 1 - text.size();
    std::string bytes;
    status = readPiece(file, static_cast<int32_t>(free), &bytes);
    for (int32_t i = 0; i < 3 && status == 0 && missingBytes(bytes) > 0; i++) {
      status = readPiece(file, 1, &bytes);
    }
    if (bytes.empty()) break;
    std::u16string piece = plat::ToUtf16(bytes);
    size_t taken = bytes.size();
    while (piece.size() > free) {
      taken = lastCharacter(bytes.substr(0, taken));
      piece = plat::ToUtf16(bytes.substr(0, taken));
    }
    if (piece.empty() && text.empty()) {  // no character can be stored in this buffer
      piece = kUnknown;
      taken = bytes.size();
    }
    for (size_t i = bytes.size(); i > taken; i--) {
      pfa_ungetc(static_cast<uint8_t>(bytes[i - 1]), file);
    }
    text += piece;
    isFull = taken < bytes.size() || text.size() + 1 == static_cast<size_t>(room);
  }
  if (status != 0 && status != PFA_E_QUIT) {
    const std::string name = plat::ToUtf8(file->text);
    dbg_err_crash("pfa_fgetws", "error %d reading %s", status, name.c_str());
    return nullptr;
  }
  line[text.copy(line, text.size())] = 0;
  return text.empty() && room > 1 ? nullptr : line;
}

char16_t* console_read_line_no_echo(char16_t* line, int32_t room) {
  termios before;
  if (tcgetattr(STDIN_FILENO, &before) != 0) return nullptr;
  // An interrupt from the keyboard would end the process before the terminal settings are restored.
  // So the keys for interrupts only end the line, and the signal is sent afterwards.
  termios quiet = before;
  quiet.c_lflag &= ~static_cast<tcflag_t>(ECHO | ISIG);
  const bool hasSignals = before.c_lflag & ISIG;
  if (hasSignals) {
    quiet.c_cc[VEOL] = before.c_cc[VINTR];
    quiet.c_cc[VEOL2] = before.c_cc[VQUIT];
  }
  if (tcsetattr(STDIN_FILENO, TCSAFLUSH, &quiet) != 0) return nullptr;
  int signal = 0;
  int32_t count = 0, unit = 0;
  while (signal == 0 && unit != '\n' && count + 1 < room) {
    unit = btk_fgetwc(btk_stdin());
    if (unit < 0) break;
    if (hasSignals && unit == before.c_cc[VINTR]) signal = SIGINT;
    if (hasSignals && unit == before.c_cc[VQUIT]) signal = SIGQUIT;
    // Ignore the key that suspends the process: the terminal would be left without echo.
    if (hasSignals && unit == before.c_cc[VSUSP]) continue;
    line[count++] = static_cast<char16_t>(unit);
  }
  const bool isRestored = tcsetattr(STDIN_FILENO, TCSAFLUSH, &before) == 0;
  if (signal != 0) killpg(tcgetpgrp(STDIN_FILENO), signal);  // as the terminal would have done
  if (room > 0) line[signal == 0 ? count : 0] = 0;
  return signal == 0 && count > 0 && isRestored ? line : nullptr;
}

// ---- Writing

char16_t put_unicode_wc(char16_t unit, btkByteSink* sink, void* context) {
  char bytes[4] = {' '};
  const int32_t count = wchar_native_len(unit);
  utf8_wctomb(bytes, unit);
  for (int32_t i = 0; i < count; i++) sink(static_cast<uint8_t>(bytes[i]), context);
  return unit;
}
char16_t stream_put_unicode_wc(char16_t unit, FILE* stream) {
  return put_unicode_wc(unit, toStream, stream);
}
char16_t pfa_put_unicode_wc(char16_t unit, pfa* file) { return put_unicode_wc(unit, toFile, file); }

char16_t put_wc(char16_t unit, btkBlockSink* sink, void* context) {
  char bytes[4];
  const int32_t count = utf8_wctomb(bytes, unit);
  if (count > 0) sink(context, count, bytes);
  return unit;
}
char16_t pfa_putwc(char16_t unit, pfa* file) { return put_wc(unit, blockToFile, file); }

int32_t pfa_fputws(const char16_t* text, pfa* file) {
  const std::string bytes = plat::ToUtf8(text);
  return pfa_write_file(file, static_cast<int32_t>(bytes.size()), bytes.data());
}
