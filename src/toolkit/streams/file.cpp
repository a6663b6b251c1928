#include "toolkit/streams/file.h"

#include <algorithm>

#include "platform/win/files.h"
#include "toolkit/runtime/table.h"

namespace {

constexpr size_t kAreaSize = 4096;
constexpr auto kBoth = std::ios_base::in | std::ios_base::out;

struct Opening {
  uint32_t access, creation;  // no access: these bits don't go together
};

Opening openingOf(uint32_t mode) {
  constexpr uint32_t kReadWrite = win::FILE_READ | win::FILE_WRITE;
  switch (mode & (BTK_FILE_READ | BTK_FILE_WRITE | BTK_FILE_APPEND | BTK_FILE_TRUNCATE)) {
    case 1:
      return {win::FILE_READ, win::FILE_OPEN_EXISTING};
    case 2:
    case 18:
      return {win::FILE_WRITE, win::FILE_CREATE_ALWAYS};
    case 3:
    case 11:
      return {kReadWrite, win::FILE_OPEN_ALWAYS};
    case 10:
      return {win::FILE_WRITE, win::FILE_OPEN_ALWAYS};
    case 19:
      return {kReadWrite, win::FILE_CREATE_ALWAYS};
    default:
      return {0, 0};
  }
}

}  // namespace

// ---- Opening and closing

bool btkFileBuf::Open(const char* name, uint32_t mode) {
  Close();
  const Opening how = openingOf(mode);
  if (!name || how.access == 0) return false;
  return opened(btk_CreateFileA(name, how.access, win::FILE_SHARE_READ | win::FILE_SHARE_WRITE,
                                how.creation, win::ATTRIBUTE_NORMAL),
                mode);
}

bool btkFileBuf::OpenTemporary(bool appends, btkFSEntry* entry) {
  Close();
  btkFSEntry own;
  btkFSEntry* file = entry ? entry : &own;
  if (!file->SetToTempFile("fb")) return false;
  const uint32_t flags = win::ATTRIBUTE_NORMAL | (entry ? 0 : uint32_t{win::FILE_DELETE_ON_CLOSE});
  return opened(
      btk_CreateFileA(file->MB(), win::FILE_READ | win::FILE_WRITE, win::FILE_ALONE,
                      win::FILE_OPEN_EXISTING, flags),
      BTK_FILE_READ | BTK_FILE_WRITE | BTK_FILE_BINARY | (appends ? uint32_t{BTK_FILE_APPEND} : 0));
}

bool btkFileBuf::opened(win::Handle file, uint32_t mode) {
  if (file == win::INVALID_HANDLE) return false;
  file_ = file;
  mode_ = mode & ~(BTK_FILE_AT_END | BTK_FILE_TRUNCATE);
  start_ = 0;
  canSeek_ = win::SetFilePointerEx(file_, 0, &start_, win::FROM_HERE);
  if (mode & BTK_FILE_AT_END) end(&start_);
  return true;
}

bool btkFileBuf::Close() {
  if (file_ == win::INVALID_HANDLE) return true;
  const bool isWritten = settle();
  dropAreas();
  const bool isClosed = btk_CloseHandle(file_);
  file_ = win::INVALID_HANDLE;
  mode_ = 0;
  return isWritten && isClosed;
}

// ---- Position

bool btkFileBuf::moveTo(int64_t position) {
  return !canSeek_ || win::SetFilePointerEx(file_, position, nullptr, win::FROM_START);
}

bool btkFileBuf::end(int64_t* position) {
  return !canSeek_ || win::SetFilePointerEx(file_, 0, position, win::FROM_END);
}

int64_t btkFileBuf::position() const {
  if (pptr() > pbase()) {
    const int64_t added = isBinary() ? 0 : std::count(pbase(), pptr(), '\n');
    return start_ + (pptr() - pbase()) + added;
  }
  const int64_t taken = gptr() - eback();
  if (isBinary()) return start_ + taken;
  size_t at = 0;
  for (int64_t i = 0; i < taken; i++) at += isLineEnd(at) ? 2 : 1;
  return start_ + static_cast<int64_t>(at);
}

void btkFileBuf::dropAreas() {
  setg(nullptr, nullptr, nullptr);
  setp(nullptr, nullptr);
}

bool btkFileBuf::writePending() {
  std::string bytes;
  for (const char* next = pbase(); next < pptr(); next++) {
    if (*next == '\n' && !isBinary()) bytes += '\r';
    bytes += *next;
  }
  return write(bytes.data(), static_cast<int64_t>(bytes.size()));
}

bool btkFileBuf::write(const char* bytes, int64_t count) {
  // Others may have appended meanwhile.
  if (!(mode_ & BTK_FILE_APPEND ? end(&start_) : moveTo(start_))) return false;
  while (count > 0) {
    const auto piece = static_cast<uint32_t>(std::min<int64_t>(count, INT32_MAX));
    uint32_t done = 0;
    if (!win::WriteFile(file_, bytes, piece, &done) || done != piece) return false;
    start_ += piece;
    bytes += piece;
    count -= piece;
  }
  return true;
}

// Nothing waits afterwards, and start_ is the position.
bool btkFileBuf::settle() {
  if (pptr() == pbase()) {
    start_ = position();
  } else if (!writePending()) {
    return false;
  }
  dropAreas();
  return true;
}

std::streambuf::pos_type btkFileBuf::seekoff(off_type offset, std::ios_base::seekdir from,
                                             std::ios_base::openmode) {
  if (file_ == win::INVALID_HANDLE) return -1;
  if (from == std::ios_base::cur && offset == 0) return position();
  if (!canSeek_) return -1;
  int64_t origin = from == std::ios_base::cur ? position() : 0, target;
  if (from == std::ios_base::end && !(settle() && end(&origin))) return -1;
  if (__builtin_add_overflow(origin, offset, &target) || target < 0) return -1;
  if (isBinary() && target >= start_ && target - start_ < egptr() - eback()) {
    setg(eback(), eback() + (target - start_), egptr());  // it has been read already
    return target;
  }
  if (!settle()) return -1;
  return start_ = target;
}

std::streambuf::pos_type btkFileBuf::seekpos(pos_type position, std::ios_base::openmode which) {
  if (position == pos_type(-1)) return seekoff(0, std::ios_base::end, which);
  return seekoff(position, std::ios_base::beg, which);
}

bool btkFileBuf::SetBinary(bool binary) {
  if (binary == isBinary()) return true;
  if (!settle()) return false;
  mode_ ^= BTK_FILE_BINARY;
  return true;
}

bool btkFileBuf::SetLength(int64_t size) {
  return size >= 0 && canSeek_ && settle() && moveTo(size) && win::SetEndOfFile(file_) &&
         moveTo(start_);
}

// ---- Bytes

std::streambuf::int_type btkFileBuf::underflow() {
  if (gptr() < egptr()) return traits_type::to_int_type(*gptr());
  if (!(mode_ & BTK_FILE_READ) || !settle() || !moveTo(start_)) return traits_type::eof();
  uint32_t count = 0;
  area_.resize(kAreaSize);
  if (!win::ReadFile(file_, area_.data(), kAreaSize, &count) || count == 0) {
    return traits_type::eof();
  }
  area_.resize(count);
  if (!isBinary()) {
    char next;  // a line's end isn't cut in two
    while (area_.back() == '\r' && win::ReadFile(file_, &next, 1, &count) && count == 1) {
      area_ += next;
    }
    raw_.swap(area_);
    area_.clear();
    for (size_t at = 0; at < raw_.size(); at++) {
      if (isLineEnd(at)) at++;
      area_ += raw_[at];
    }
  }
  setg(area_.data(), area_.data(), area_.data() + area_.size());
  return traits_type::to_int_type(*gptr());
}

std::streambuf::int_type btkFileBuf::overflow(int_type c) {
  if (!(mode_ & BTK_FILE_WRITE) || !settle()) return traits_type::eof();
  if (traits_type::eq_int_type(c, traits_type::eof())) return traits_type::not_eof(c);
  if (mode_ & BTK_FILE_APPEND && !end(&start_)) return traits_type::eof();
  area_.resize(kAreaSize);
  setp(area_.data(), area_.data() + area_.size());
  return sputc(traits_type::to_char_type(c));
}

std::streamsize btkFileBuf::xsputn(const char* bytes, std::streamsize count) {
  const bool isLarge = count > static_cast<std::streamsize>(kAreaSize);
  if (!isLarge || !isBinary()) return std::streambuf::xsputn(bytes, count);
  return mode_ & BTK_FILE_WRITE && settle() && write(bytes, count) ? count : 0;
}

int btkFileBuf::sync() {
  if (file_ == win::INVALID_HANDLE) return -1;
  return settle() && moveTo(start_) ? 0 : -1;  // a child that shares the file goes on there
}

// ---- The stream

void btkFileStream::attach(std::unique_ptr<btkFileBuf> buffer, const char* name, uint32_t mode,
                           btkIOSerializer* serializer) {
  buffer_ = std::move(buffer);
  name_ = name;
  mode_ = mode;
  Attach(buffer_.get(), serializer);
}

bool btkFileStream::Open(const char* name, uint32_t mode, btkIOSerializer* serializer) {
  Close();
  if (!serializer) serializer = btkAsciiSerializer::Instance();
  if (serializer->IsBinary()) mode |= BTK_FILE_BINARY;
  auto buffer = std::make_unique<btkFileBuf>();
  if (!buffer->Open(name, mode)) return false;
  attach(std::move(buffer), name, mode, serializer);
  return Opened();
}

bool btkFileStream::OpenTemporary(btkIOSerializer* serializer, bool appends, btkFSEntry* entry) {
  Close();
  auto buffer = std::make_unique<btkFileBuf>();
  if (!buffer->OpenTemporary(appends, entry)) return false;
  attach(std::move(buffer), entry ? entry->MB() : "$dummy$",
         BTK_FILE_READ | BTK_FILE_WRITE | BTK_FILE_BINARY,
         serializer ? serializer : btkAsciiSerializer::Instance());
  return true;
}

bool btkFileStream::DoClose() {
  Unlock();
  const bool isClosed = !buffer_ || buffer_->Close();
  buffer_.reset();
  name_ = "";
  mode_ = 0;
  return isClosed;
}

void btkFileStream::ApplySettings(btkIOSerializer* serializer) {
  if (!serializer || !buffer_) return;
  const bool isTemporary = name_ == "$dummy$";  // binary whatever is written to it
  const bool isDone = isTemporary || buffer_->SetBinary(serializer->IsBinary());
  SetSerializer(serializer);
  if (!isDone) SetState(BTK_STREAM_BAD);
}

win::Handle btkFileStream::Handle(uint32_t direction) const {
  return buffer_ && mode_ & direction ? buffer_->Handle() : win::INVALID_HANDLE;
}

btkFileStream& btkFileStream::afterSeek(int64_t position) {
  if (position == -1) {
    SetState(BTK_STREAM_END);
  } else {
    ClearEnd();
  }
  return *this;
}

btkFileStream& btkFileStream::Seek(int64_t offset, std::ios_base::seekdir from) {
  return afterSeek(buffer_ ? int64_t{buffer_->pubseekoff(offset, from, kBoth)} : -1);
}

btkFileStream& btkFileStream::SeekPos(int64_t position) {
  return afterSeek(buffer_ ? int64_t{buffer_->pubseekpos(position, kBoth)} : -1);
}

int64_t btkFileStream::Tell() {
  return buffer_ ? int64_t{buffer_->pubseekoff(0, std::ios_base::cur, kBoth)} : -1;
}

bool btkFileStream::Truncate(int64_t size) {
  return mode_ & BTK_FILE_WRITE && buffer_->SetLength(size);
}

bool btkFileStream::Lock(int32_t kind, int64_t position, int32_t length, bool waits) {
  Unlock();
  if (!buffer_ || position < 0) return false;
  lockStart_ = position;
  lockLength_ = static_cast<uint64_t>(int64_t{length});
  const uint32_t how =
      (kind == 2 ? uint32_t{win::LOCK_ALONE} : 0) | (waits ? 0 : uint32_t{win::LOCK_AT_ONCE});
  return isLocked_ = win::LockFileEx(buffer_->Handle(), how, lockStart_, lockLength_);
}

void btkFileStream::Unlock() {
  if (isLocked_) win::UnlockFileEx(buffer_->Handle(), lockStart_, lockLength_);
  isLocked_ = false;
}
