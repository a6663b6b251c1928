#include "toolkit/files/streams/transcoder.h"

#include <algorithm>

#include "toolkit/files/streams/wide_io.h"
#include "toolkit/unicode/encodings.h"
#include "toolkit/unicode/stream_converter.h"
#include "toolkit/unicode/utf_inline.h"

static constexpr char32_t kReplacement = 0xFFFD;  // for half of a surrogate pair

int32_t pfaCutBytes(std::string_view text) {
  const auto most = static_cast<int32_t>(std::min<size_t>(text.size(), 3));
  for (int32_t count = 1; count <= most; count++) {
    const char byte = text[text.size() - count];
    if (!utf::isContinuation(byte)) return mb_char_len(byte) > count ? count : 0;
  }
  return 0;
}

pfaTranscoder::pfaTranscoder(int32_t encoding, int32_t substitute)
    : unitSize_(btk_encoding_row(encoding)->unit_size) {
  btk_uconv_open(&file_, encoding, substitute);
  btk_uconv_open(&narrow_, BTK_ENC_NARROW, substitute);
}

pfaTranscoder::~pfaTranscoder() {
  btk_uconv_close(&file_);
  btk_uconv_close(&narrow_);
}

// ---- Reading

bool pfaTranscoder::take(std::string_view bytes, bool isLast) {
  const int32_t waited = btk_uconv_to_pending(file_);
  char16_t* end = units_.data();
  const char* from = bytes.data();
  const btkStatus status =
      btk_uconv_to_unicode_offsets(file_, &end, units_.data() + units_.size(), &from,
                                   from + bytes.size(), offsets_.data(), isLast);
  const bool isNothing = bytes.empty() && end == units_.data();
  // At the end of the file there are no new bytes and no new text. Then keep the characters that
  // were converted last: the caller may still put some of them back, in order to read them again.
  if (isNothing) return status == BTK_E_OK;
  next_ = 0;
  end_ = static_cast<int32_t>(end - units_.data());
  waitingStart_ = blockEnd_ - waited;
  offsetStart_ = blockEnd_;
  blockEnd_ += static_cast<int64_t>(bytes.size());
  return status == BTK_E_OK;
}

int32_t pfaTranscoder::give(char* text, int32_t room, bool isLine) {
  const char16_t* from = units_.data() + next_;
  const char16_t* end = units_.data() + end_;
  if (isLine) {
    const size_t most = std::min(end_ - next_, room);  // each UTF-16 unit takes at least one byte
    const char16_t* const lineFeed = std::char_traits<char16_t>::find(from, most, u'\n');
    if (lineFeed) end = lineFeed + 1;
  }
  char* to = text;
  char* const toEnd = text + room;
  while (utf::toFixed(&to, toEnd, &from, end, 0) == BTK_UTF_ILLEGAL) {
    if (toEnd - to < utf::size<char>(kReplacement)) break;
    to += utf::write(kReplacement, to);
    from++;
  }
  next_ = static_cast<int32_t>(from - units_.data());
  return static_cast<int32_t>(to - text);
}

std::string pfaTranscoder::giveCharacter() {
  char32_t character = kReplacement;
  next_ += std::max(utf::read(&units_[next_], units_.data() + end_, &character), 1);
  char bytes[4];
  return {bytes, static_cast<size_t>(utf::write(character, bytes))};
}

bool pfaTranscoder::putBack(char byte) {
  if (next_ == 0 || units_[next_ - 1] != static_cast<uint8_t>(byte) || units_[next_ - 1] >= 0x80) {
    return false;
  }
  next_--;
  return true;
}

int64_t pfaTranscoder::positionOf(int32_t unit) const {
  return offsets_[unit] < 0 ? waitingStart_ + int64_t{unit} * unitSize_
                            : offsetStart_ + offsets_[unit];
}

// Returns the position in the file of the next character. After a line feed, returns the position
// directly behind it, even if the next character begins later because a shift sequence (bytes that
// switch to another character set) lies between them.
int64_t pfaTranscoder::position() const {
  if (next_ > 0 && units_[next_ - 1] == '\n') return positionOf(next_ - 1) + unitSize_;
  return isEmpty() ? blockEnd_ - btk_uconv_to_pending(file_) : positionOf(next_);
}

void pfaTranscoder::restart(int64_t position) {
  btk_uconv_reset(file_);
  btk_uconv_reset(narrow_);
  next_ = end_ = 0;
  blockEnd_ = position;
}

// ---- Writing

bool pfaTranscoder::encode(std::string_view* text, bool isLast, std::string* bytes) {
  char16_t units[1024];
  btkPivot pivot = {units, units, units, std::end(units)};
  const std::string_view part = text->substr(0, kBlock);
  text->remove_prefix(part.size());
  const char* from = part.data();
  btkStatus status = BTK_E_BUFFER_OVERFLOW;
  while (status == BTK_E_BUFFER_OVERFLOW) {
    char block[kBlock];
    char* to = block;
    status =
        btk_uconv_convert_ex(file_, &to, std::end(block), narrow_, &from, part.data() + part.size(),
                             &pivot, false, isLast && text->empty(), false);
    bytes->append(block, to);
  }
  return status == BTK_E_OK;
}
