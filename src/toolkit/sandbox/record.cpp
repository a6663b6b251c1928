#include "toolkit/sandbox/record.h"

#include <cerrno>
#include <cstring>

#include "platform/win/error.h"

namespace {

std::string quoted(std::string_view text) { return '"' + std::string(text) + '"'; }

}  // namespace

btkSbErrors::btkSbErrors() : number(errno), last(win::GetLastError()) {}
void btkSbErrors::restore() const {
  errno = number;
  win::SetLastError(last);
}

void btkSbRecord::block(void* bytes, size_t count) {
  if (!isReading_) {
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
  if (isReading_) {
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

void btkSbRecord::same(const char* what, int64_t value) {
  const auto present = static_cast<int32_t>(value);
  int32_t kept = present;
  number(kept);
  if (kept != present) {
    fail(std::string(what) + " " + std::to_string(present) + " in place of " +
         std::to_string(kept));
  }
}

void btkSbRecord::same(const char* what, std::string_view value) {
  std::string kept(value);
  text(kept);
  if (kept != value) fail(std::string(what) + " " + quoted(value) + " in place of " + quoted(kept));
}

void btkSbRecord::sameTag(const char* what, bool value) {
  bool kept = value;
  tag(kept);
  if (kept != value) fail(std::string(what) + (value ? " in place of none" : " left out"));
}

void btkSbRecord::optionalBytes(void* bytes, size_t* count, size_t room, size_t unit) {
  sameTag("buffer", bytes);
  uint32_t kept = bytes ? static_cast<uint32_t>(*count) : 0;
  number(kept);
  if (isReading_ && (kept > room || (kept > 0 && !bytes))) return fail("no room for what it gets");
  block(bytes, kept * unit);
  if (isReading_) *count = kept;
}

void btkSbRecord::optionalBlock(void* bytes, size_t size) {
  size_t count = size;
  optionalBytes(bytes, &count, size);
  if (bytes && count != size) fail("the record is damaged");
}
