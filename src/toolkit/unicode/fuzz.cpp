// Fuzzing of text in every encoding (foundation/fuzz/fuzz.h).
#include "toolkit/fuzz.h"

#include <memory>
#include <string_view>

#include "toolkit/unicode/encodings.h"
#include "toolkit/unicode/stream_converter.h"

namespace {

using fuzz::below;
using fuzz::check;

// Returns a random encoding, but never that of the system, whose text is copied without checks.
int32_t anyEncoding() {
  for (;;) {
    const auto encoding = static_cast<int32_t>(1 + below(BTK_ENC_ROWS - 1));
    if (btk_encoding_name(encoding)) return encoding;
  }
}

uint32_t anySubstitute() {
  const uint32_t all[] = {BTK_SUBST_STOP, '?', BTK_SUBST_RUN, BTK_SUBST_ESCAPE};
  return all[below(std::size(all))];
}

// Returns the text, sometimes repeated: texts of more than 512 code units are stored in several
// chunks (chunkbuf.h).
std::string sometimesLong(const std::string& bytes) {
  std::string text = bytes;
  // One time in four, up to 59 copies are appended, so a sample of 10 bytes can reach 600 and
  // cross the limit of a chunk.
  for (size_t times = below(4) == 0 ? below(60) : 0; times > 0; times--) text += bytes;
  return text;
}

// Converts a text in three ways: only measuring it, into a new text, and into a buffer of random
// size. Checks that the results agree, and returns the converted text.
template <class Unit, class ToBuffer, class ToBlock>
std::basic_string<Unit> convert(ToBuffer toBuffer, ToBlock toBlock, btkStatus* status) {
  Unit* block = nullptr;
  size_t length = 0, measured = 0, written = 0;
  *status = toBlock(&block, &length);
  // This comes before any look at the status, so a failed conversion must deliver a block too.
  check(block, "a text without memory");
  const std::basic_string<Unit> text(block, length);
  btk_dealloc(block);
  // Measuring must report the status of the full conversion, not an overflow, though there is no
  // room at all.
  check(toBuffer(nullptr, 0, &measured) == *status && measured == length, "measure");

  // From 1 to length + 8 units, so the text is cut in some rounds and fits in others.
  const size_t room = 1 + below(length + 8);
  const std::unique_ptr<Unit[]> part(new Unit[room]);
  const btkStatus cut = toBuffer(part.get(), room, &written);
  check(cut == *status || cut == BTK_E_BUFFER_OVERFLOW, "status");
  check(written < room && part[written] == 0, "end of the text");
  // If the whole text has "\1run\2" where the buffer ends with "\1ru\2", `written` is 4 and only
  // the first 3 units are compared.
  const bool isRun = written > 2 && part[written - 1] == 2;  // the last run may have been shortened
  check(text.compare(0, written - isRun, part.get(), written - isRun) == 0, "the same text");
  return text;
}

// Both lambdas put the source arguments behind whatever convert() passes: a buffer, its room and a
// length, or a block and a length.
template <class Unit, class ToBuffer, class ToBlock>
std::basic_string<Unit> read(ToBuffer toBuffer, ToBlock toBlock, std::string_view text,
                             int32_t encoding, btkStatus* status) {
  return convert<Unit>(
      [&](auto... to) { return toBuffer(to..., text.data(), text.size(), encoding); },
      [&](auto... to) { return toBlock(to..., text.data(), text.size(), encoding); }, status);
}

void readNarrow(const std::string& sample) {
  const std::string bytes = sometimesLong(sample);
  const int32_t encoding = anyEncoding();
  btkStatus status, other;
  const auto wide =
      read<char16_t>(mbs_to_u16_enc_buf, mbs_to_u16_enc_alloc, bytes, encoding, &status);
  const auto characters =
      read<char32_t>(mbs_to_u32_enc_buf, mbs_to_u32_enc_alloc, bytes, encoding, &other);
  // A character takes one or two units in UTF-16, so UTF-32 can't be longer.
  check(status == other && characters.size() <= wide.size(), "UTF-32");
  const auto utf8 = read<char>(mbs_to_u8_enc_buf, mbs_to_u8_enc_alloc, bytes, encoding, &other);
  check(status == other && utf8.size() >= characters.size(), "UTF-8");
}

void writeNarrow(const std::string& sample) {
  const std::string bytes = sometimesLong(sample);
  // Any bytes serve as units here, even halves of surrogate pairs; an odd last byte is dropped.
  const std::u16string wide(reinterpret_cast<const char16_t*>(bytes.data()), bytes.size() / 2);
  const int32_t encoding = anyEncoding();
  const uint32_t substitute = anySubstitute();
  btkStatus status;
  const std::string narrow = convert<char>(
      [&](char* to, size_t room, size_t* length) {
        return u16_to_mbs_enc_buf(to, room, length, encoding, wide.data(), wide.size(), substitute,
                                  nullptr);
      },
      [&](char** to, size_t* length) {
        return u16_to_mbs_enc_alloc(to, length, encoding, wide.data(), wide.size(), substitute,
                                    nullptr);
      },
      &status);
  // Only escapes keep the characters that the encoding lacks, so other substitutes can't be read
  // back.
  if (substitute != BTK_SUBST_ESCAPE || status != BTK_E_OK) return;
  const auto back =
      read<char16_t>(mbs_to_u16_enc_buf, mbs_to_u16_enc_alloc, narrow, encoding, &status);
  // The conversion is expected to end at the first zero. Without one, find() returns npos and
  // substr() gives the whole text.
  check(status == BTK_E_OK && back == wide.substr(0, wide.find(u'\0')), "there and back");
}

void rewriteNarrow(const std::string& sample) {
  const std::string bytes = sometimesLong(sample);
  const int32_t source = anyEncoding(), target = anyEncoding();
  const uint32_t substitute = anySubstitute();
  btkStatus status;
  convert<char>(
      [&](char* to, size_t room, size_t* length) {
        return mbs_to_mbs_enc_buf(to, room, length, target, bytes.data(), bytes.size(), source,
                                  substitute, nullptr);
      },
      [&](char** to, size_t* length) {
        return mbs_to_mbs_enc_alloc(to, length, target, bytes.data(), bytes.size(), source,
                                    substitute, nullptr);
      },
      &status);
}

// Converts a text with a stream converter: as a whole, or in random pieces into small buffers.
template <class To, class From, class Convert>
std::basic_string<To> stream(Convert convert, const std::basic_string<From>& text, bool isWhole) {
  std::basic_string<To> result;
  size_t at = 0;
  // Runs at least once, so that an empty text also gets a call that says it is the last.
  do {
    // A piece has 0 to 8 units, so it may be empty or end inside a character.
    const size_t length = isWhole ? text.size() : std::min(text.size() - at, below(9));
    const std::vector<From> piece(text.begin() + at, text.begin() + at + length);
    const From* from = piece.data();
    at += length;
    btkStatus status;
    // A full target isn't an error: `from` has moved on, and the same piece continues into a new
    // part.
    do {
      std::vector<To> part(isWhole ? 1000 : 1 + below(9));
      To* to = part.data();
      status = convert(&to, to + part.size(), &from, piece.data() + length, at == text.size());
      result.append(part.data(), to);
    } while (status == BTK_E_BUFFER_OVERFLOW);
    // The converter must take the whole piece even if it ends inside a character, and keep the
    // beginning for the next call.
    check(status == BTK_E_OK && from == piece.data() + length, "a whole piece");
  } while (at < text.size());
  return result;
}

void readStream(const std::string& bytes) {
  btkUConverter* file;
  check(btk_uconv_open(&file, anyEncoding(), below(2) ? -1 : '?') == BTK_E_OK, "opening");
  const auto read = [&](auto... to) { return btk_uconv_to_unicode(file, to...); };
  const auto write = [&](auto... to) { return btk_uconv_from_unicode(file, to...); };
  // One converter serves all passes, so the last call of each must leave it ready for a new text.
  const auto wide = stream<char16_t>(read, bytes, true);
  check(stream<char16_t>(read, bytes, false) == wide, "reading in pieces");
  check(stream<char>(write, wide, false) == stream<char>(write, wide, true), "writing in pieces");
  btk_uconv_close(&file);
}

std::vector<fuzz::Reader> makeReaders() {
  const std::u16string_view wide =
      u"ab\xE9=%%%-68%= \x65E5\x672C\1run\x85\2\xD83D\xDE00 =%%x\1y\x42F\x20AC";
  // In "=%%%OE4%=" the letters have the values 25, 15 and 5, which make the unit 0x65E5. The six
  // letters of "q0SrF-" make a surrogate pair.
  const std::vector<std::string> narrow = {
      "d\xE9j\xE0 \x80\xA4=%%%OE4%=\1o\2 =%%%q0SrF-%=.",
      "\x93\xFA\x96\x7B\x83\x5C=%%%-68%=\1\x85\2",
      "a\x1B$BF|K\\\x1B(B=%%%-68%=", "\xE6\x97\xA5\xF0\x9F\x98\x80 \1\xC2\x85\2"};
  // Readers take bytes, so the wide text is passed as 2 bytes per unit, which writeNarrow turns
  // back into units.
  return {
      {"narrow text", readNarrow, narrow},
      {"wide text", writeNarrow, {{reinterpret_cast<const char*>(wide.data()), 2 * wide.size()}}},
      {"from one into another", rewriteNarrow, narrow},
      {"stream", readStream, narrow}};
}

}  // namespace

int main(int argc, char** argv) { return fuzz::run(argc, argv, makeReaders); }
