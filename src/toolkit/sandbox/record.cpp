/*
 * Runs one list of fields over a string of bytes, which it writes when recording and reads when
 * replaying. What a caller hands to same() or sameTag() is compared with the recorded value, and a
 * difference ends in fail(). The first value that passes outside such a comparison ends the
 * question, which is all that QuestionOf() returns.
 */
#include "toolkit/sandbox/record.h"

#include <cerrno>
#include <cstring>

#include "platform/win/error.h"

namespace {

std::string inQuotes(std::string_view text) { return '"' + std::string(text) + '"'; }

}  // namespace

btkSbErrors::btkSbErrors() : number(errno), last(win::GetLastError()) {}
void btkSbErrors::restore() const {
  errno = number;
  win::SetLastError(last);
}

std::string btkSbRecord::QuestionOf(const std::function<void(btkSbRecord&)>& fields) {
  btkSbRecord record;
  record.mode_ = Mode::Asking;
  try {
    fields(record);
  } catch (const Answered&) {}
  return record.bytes_;
}

// When only asking, Answered is thrown before anything is appended, so the question holds just the
// compared values that came before the first answer.
void btkSbRecord::block(void* bytes, size_t count) {
  if (!isComparing_ && questionSize_ == std::string::npos) {
    if (mode_ == Mode::Asking) throw Answered();
    questionSize_ = bytes_.size();
  }
  if (mode_ != Mode::Reading) {
    bytes_.append(static_cast<const char*>(bytes), count);
  } else if (count > bytes_.size() - at_) {
    fail("the record is too short");
  } else if (count > 0) {
    memcpy(bytes, bytes_.data() + at_, count);
    at_ += count;
  }
}

void btkSbRecord::text(std::string& value) {
  auto length = static_cast<uint32_t>(value.size());
  number(length);
  if (mode_ == Mode::Reading) {
    // Checked before resize(), as a damaged length could otherwise ask for up to 4 GB.
    if (length > bytes_.size() - at_) return fail("the record is too short");
    value.resize(length);
  }
  block(value.data(), length);
}

void btkSbRecord::character(char& value) { block(&value, 1); }

void btkSbRecord::tag(bool& value) {
  char letter = value ? 't' : 'f';
  character(letter);
  if (letter != 't' && letter != 'f') fail("the record is damaged");
  value = letter == 't';
}

void btkSbRecord::errors() {
  number(outcome.number);
  number(outcome.last);
}

template <class Value>
Value btkSbRecord::recorded(Value present, void (btkSbRecord::*exchange)(Value&)) {
  isComparing_ = true;
  (this->*exchange)(present);
  isComparing_ = false;
  return present;
}

void btkSbRecord::same(const char* what, int64_t value) {
  const auto present = static_cast<int32_t>(value);
  const int32_t kept = recorded(present, &btkSbRecord::number<int32_t>);
  if (kept != present) {
    fail(std::string(what) + " " + std::to_string(present) + " in place of " +
         std::to_string(kept));
  }
}

void btkSbRecord::same(const char* what, std::string_view value) {
  const std::string kept = recorded(std::string(value), &btkSbRecord::text);
  if (kept != value)
    fail(std::string(what) + " " + inQuotes(value) + " in place of " + inQuotes(kept));
}

void btkSbRecord::sameTag(const char* what, bool value) {
  const bool kept = recorded(value, &btkSbRecord::tag);
  if (kept != value) fail(std::string(what) + (value ? " in place of none" : " left out"));
}

void btkSbRecord::optionalBytes(void* bytes, size_t* count, size_t room, size_t unit) {
  sameTag("buffer", bytes);
  uint32_t kept = bytes ? static_cast<uint32_t>(*count) : 0;
  number(kept);
  // This must come before block(), which writes into the caller's buffer. Both kept and room count
  // units, not bytes: 3 units of 2 bytes take 6 bytes.
  if (isReading() && (kept > room || (kept > 0 && !bytes))) return fail("no room for what it gets");
  block(bytes, kept * unit);
  if (isReading()) *count = kept;
}

void btkSbRecord::optionalBlock(void* bytes, size_t size) {
  size_t count = size;
  optionalBytes(bytes, &count, size);
  if (bytes && count != size) fail("the record is damaged");
}
