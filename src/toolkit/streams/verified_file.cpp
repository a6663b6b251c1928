#include "toolkit/streams/verified_file.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "platform/win/files.h"
#include "toolkit/runtime/table.h"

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
  isChecked_ = Mode() & BTK_FILE_WRITE;
  if (!isChecked_) return true;
  path_ = btk_disk().realPath(btk_disk().existingPath(Name().c_str()).c_str());
  check_.emplace(OutputBuffer(), capacity_);
  btkOStream::Attach(&check_->fork, nullptr);
  return true;
}

btkFileStream& btkVerifiedFileStream::Seek(int64_t offset, std::ios_base::seekdir from) {
  isChecked_ = false;
  return btkFileStream::Seek(offset, from);
}

btkFileStream& btkVerifiedFileStream::SeekPos(int64_t position) {
  isChecked_ = false;
  return btkFileStream::SeekPos(position);
}

bool btkVerifiedFileStream::Truncate(int64_t size) {
  isChecked_ = false;
  return btkFileStream::Truncate(size);
}

win::Handle btkVerifiedFileStream::HandOver(uint32_t direction) {
  isChecked_ = false;
  return btkFileStream::HandOver(direction);
}

void btkVerifiedFileStream::ApplySettings(btkIOSerializer* serializer) {
  if (check_) check_->tail.Init(capacity_);
  btkFileStream::ApplySettings(serializer);
}

bool btkVerifiedFileStream::DoClose() {
  int64_t size = 0;
  const bool isChecked = std::exchange(isChecked_, false) && OutputBuffer()->pubsync() == 0 &&
                         win::GetFileSizeEx(Handle(BTK_FILE_WRITE), &size);  // false for a pipe
  const int64_t position = Tell();
  const uint32_t mode = BTK_FILE_READ | (Mode() & BTK_FILE_BINARY);
  if (!btkFileStream::DoClose()) return false;
  if (!isChecked || position < size) return true;

  btkFileStream file;
  if (position > size || !file.Open(path_.c_str(), mode, Serializer())) return false;
  const std::string expected(check_->tail.Linearise(), check_->tail.Count());
  // Read twice as many bytes as expected, because each line feed takes two bytes in a text file.
  file.SeekPos(std::max<int64_t>(size - 2 * int64_t(expected.size()), 0));
  std::string found(2 * expected.size(), 0);
  found.resize(file.Read(found.data(), int64_t(found.size())));
  return found.ends_with(expected);
}
