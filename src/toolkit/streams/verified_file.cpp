#include "toolkit/streams/verified_file.h"

#include <algorithm>
#include <cstring>

// ---- Remembering the last bytes

void btkMemoryControlOStreamBuf::Init(int32_t capacity) {
  capacity_ = capacity > 0 ? capacity : 128;
  start_ = 0;
  ring_.clear();
}

const char* btkMemoryControlOStreamBuf::Linearise() {
  std::rotate(ring_.begin(), ring_.begin() + static_cast<ssize_t>(start_), ring_.end());
  start_ = 0;
  return ring_.data();
}

bool btkMemoryControlOStreamBuf::Matches(const char* bytes) const {
  const size_t older = ring_.size() - start_;
  return memcmp(bytes, ring_.data() + start_, older) == 0 &&
         memcmp(bytes + older, ring_.data(), start_) == 0;
}

std::streamsize btkMemoryControlOStreamBuf::xsputn(const char* bytes, std::streamsize count) {
  std::string_view rest(bytes, count);
  if (rest.size() > capacity_) rest.remove_prefix(rest.size() - capacity_);
  const size_t room = std::min(capacity_ - ring_.size(), rest.size());
  ring_ += rest.substr(0, room);
  for (const char byte : rest.substr(room)) {
    ring_[start_] = byte;
    start_ = (start_ + 1) % capacity_;
  }
  return count;
}

// ---- The file

bool btkVerifiedFileStream::Opened() {
  if (!(Mode() & BTK_FILE_WRITE)) return true;
  check_.emplace(OutputBuffer(), capacity_);
  btkOStream::Attach(&check_->fork, nullptr);
  return true;
}

void btkVerifiedFileStream::dropCheck() {
  if (!check_) return;
  btkOStream::Attach(check_->file, nullptr);
  check_.reset();
}

btkFileStream& btkVerifiedFileStream::Seek(int64_t offset, std::ios_base::seekdir from) {
  dropCheck();
  return btkFileStream::Seek(offset, from);
}

btkFileStream& btkVerifiedFileStream::SeekPos(int64_t position) {
  dropCheck();
  return btkFileStream::SeekPos(position);
}

void btkVerifiedFileStream::ApplySettings(btkIOSerializer* serializer) {
  const bool isChecked = check_.has_value();
  dropCheck();
  btkFileStream::ApplySettings(serializer);
  if (isChecked) Opened();
}

bool btkVerifiedFileStream::DoClose() {
  if (!check_) return btkFileStream::DoClose();
  const std::string expected(check_->tail.Linearise(), check_->tail.Count());
  dropCheck();
  const btkString name = Name();
  btkIOSerializer* serializer = Serializer();
  const int64_t position = Tell();
  btkFileStream::Seek(0, std::ios_base::end);
  const int64_t size = State() & BTK_STREAM_END ? -1 : Tell();  // a pipe has no size
  if (!btkFileStream::DoClose()) return false;
  if (position != size) return true;

  btkFileStream file;
  if (!file.OpenRead(name, serializer)) return false;
  // Read twice as many bytes as expected, because each line feed takes two bytes in a text file.
  file.SeekPos(std::max<int64_t>(size - 2 * int64_t(expected.size()), 0));
  std::string found(2 * expected.size(), 0);
  found.resize(file.Read(found.data(), int64_t(found.size())));
  return found.ends_with(expected);
}
