/*
 * Gives streams buffered access to a file handle, with optional conversion between LF in the
 * program and CR LF in the file. One memory area serves either input or output, and positions are
 * counted from `start_`. Before the direction changes, or the file is resized or closed, `settle`
 * writes the output or gives back input that was read ahead, so that handle and stream agree on
 * the position. Output that the disk refused waits in `refused_`, already converted. The stream
 * class owns or borrows such a buffer and turns failures into stream states.
 */
#include "toolkit/streams/file.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "platform/win/error.h"
#include "platform/win/files.h"
#include "platform/win/thread.h"
#include "toolkit/paths/file_handle.h"
#include "toolkit/runtime/table.h"

namespace {

constexpr auto kBoth = std::ios_base::in | std::ios_base::out;

struct Opening {
  uint32_t access, creation;  // access 0: this combination of modes isn't allowed
};

// Ignores the flags for binary mode and for starting at the end. Writing alone empties an existing
// file, while reading and writing together keeps it, or creates it if it is missing. Combinations
// not listed, such as reading with appending, give 0.
Opening openingOf(uint32_t mode) {
  switch (mode & (BTK_FILE_BOTH | BTK_FILE_APPEND | BTK_FILE_TRUNCATE)) {
    case BTK_FILE_READ:
      return {win::FILE_READ, win::FILE_OPEN_EXISTING};
    case BTK_FILE_WRITE:
    case BTK_FILE_WRITE | BTK_FILE_TRUNCATE:
      return {win::FILE_WRITE, win::FILE_CREATE_ALWAYS};
    case BTK_FILE_BOTH:
      return {win::FILE_READ | win::FILE_WRITE, win::FILE_OPEN_ALWAYS};
    case BTK_FILE_BOTH | BTK_FILE_APPEND:
      return {win::FILE_READ | win::FILE_APPEND, win::FILE_OPEN_ALWAYS};
    case BTK_FILE_WRITE | BTK_FILE_APPEND:
      return {win::FILE_APPEND, win::FILE_OPEN_ALWAYS};
    case BTK_FILE_BOTH | BTK_FILE_TRUNCATE:
      return {win::FILE_READ | win::FILE_WRITE, win::FILE_CREATE_ALWAYS};
    default:
      return {0, 0};
  }
}

}  // namespace

// ---- Opening and closing

bool btkFileBuf::Open(const char* name, uint32_t mode) {
  Close();
  if (staysBinary_) mode |= BTK_FILE_BINARY;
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
  const uint32_t access = win::FILE_READ | (appends ? win::FILE_APPEND : win::FILE_WRITE);
  // With `entry`, the caller learns the path and the file stays. Otherwise the path is lost on
  // return, so the system deletes the file on closing.
  const uint32_t flags = win::ATTRIBUTE_NORMAL | (entry ? 0 : uint32_t{win::FILE_DELETE_ON_CLOSE});
  return opened(
      btk_CreateFileA(file->MB(), access, win::FILE_ALONE, win::FILE_OPEN_EXISTING, flags),
      BTK_FILE_BOTH | BTK_FILE_BINARY | (appends ? BTK_FILE_APPEND : 0));
}

bool btkFileBuf::opened(win::Handle file, uint32_t mode) {
  if (file == win::INVALID_HANDLE) return false;
  file_ = file;
  mode_ = mode & ~(BTK_FILE_AT_END | BTK_FILE_TRUNCATE);
  isCut_ = false;
  start_ = 0;
  const uint32_t origin = mode & BTK_FILE_AT_END ? win::FROM_END : win::FROM_HERE;
  // This fails for pipes, which is how they are recognised. `start_` then just counts bytes from
  // 0.
  canSeek_ = win::SetFilePointerEx(file_, 0, &start_, origin);
  return true;
}

bool btkFileBuf::Close() {
  if (file_ == win::INVALID_HANDLE) return true;
  const win::Unendable unendable;
  const bool isWritten = settle();
  // The handle is closed before `isWritten` is looked at, so a failed write can't leave it open.
  return btk_CloseHandle(Detach()) && isWritten;
}

// Gives the handle to the caller, placed where the stream was if settling succeeds. Bytes that
// still can't be written are dropped.
win::Handle btkFileBuf::Detach() {
  if (file_ != win::INVALID_HANDLE) settle();
  dropAreas();
  refused_.clear();
  mode_ = 0;
  return std::exchange(file_, win::INVALID_HANDLE);
}

// ---- Memory areas

char* btkFileBuf::area() {
  if (given_ && isBinary()) return given_;
  // At least two bytes, because text mode may have to hold a CR and the byte after it even when
  // `size_` is 1.
  if (!own_) own_ = std::make_unique_for_overwrite<char[]>(std::max<int64_t>(size_, 2));
  return own_.get();
}

// Neither writes nor moves the file, so callers settle first or accept the loss. The records of
// line ends go with the area that they describe.
void btkFileBuf::dropAreas() {
  setg(nullptr, nullptr, nullptr);
  setp(nullptr, nullptr);
  joined_.clear();
  endsWithReturn_ = false;
}

void btkFileBuf::SetBuffer(char* area, int64_t size) {
  if (file_ != win::INVALID_HANDLE) settle();
  dropAreas();
  own_.reset();
  const bool isGiven = area && size > 0;
  given_ = isGiven ? area : nullptr;
  // A size of 1 means unbuffered. A given area still belongs to the caller and has to outlive its
  // use here.
  size_ = isGiven ? size : 1;
}

void btkFileBuf::DiscardBuffer() {
  if (file_ == win::INVALID_HANDLE) return;
  // Taken first, because it depends on the areas. With `start_` 10 and three binary bytes waiting,
  // the stream stays at 13 although they are never written.
  const int64_t place = position();
  dropAreas();
  refused_.clear();
  if (moveTo(place)) start_ = place;
}

// ---- Position

bool btkFileBuf::moveTo(int64_t position) {
  return !canSeek_ || win::SetFilePointerEx(file_, position, nullptr, win::FROM_START);
}

int64_t btkFileBuf::descriptorPosition() const {
  int64_t position = start_;
  if (canSeek_) win::SetFilePointerEx(file_, 0, &position, win::FROM_HERE);
  return position;
}

int64_t btkFileBuf::position() const {
  if (isWriting()) {
    // Each LF will take two bytes in the file: with `start_` 100 and the three characters `a LF b`
    // waiting, the position is 104. `refused_` is already converted.
    const int64_t added = isBinary() ? 0 : std::count(pbase(), pptr(), '\n');
    return start_ + static_cast<int64_t>(refused_.size()) + (pptr() - pbase()) + added;
  }
  if (!eback()) return descriptorPosition();
  const int64_t taken = gptr() - eback();
  // Adds one for each line end already read. If `a CR LF b` became `a LF b`, `joined_` holds 1, so
  // after two characters the position is 2 + 1 = 3, just behind the LF.
  return start_ + taken +
         (std::lower_bound(joined_.begin(), joined_.end(), taken) - joined_.begin());
}

// Makes the position of the file handle equal to that of the stream: writes buffered data, or goes
// back behind the last byte that the program has read. Returns false if that fails. Data that was
// read ahead from a pipe or device is kept, because the device can't read it again.
bool btkFileBuf::settle() {
  if (isWriting()) {
    if (!flush()) return false;
  } else if (gptr() < egptr() || endsWithReturn_) {
    if (!canSeek_) return true;
    if (!moveTo(position())) return false;
  } else if (eback()) {
    // For a device that can't seek, `start_` is the only record of the position, so it must be
    // updated before the area is dropped.
    start_ = position();
  }
  dropAreas();
  return true;
}

std::streambuf::pos_type btkFileBuf::seekoff(off_type offset, std::ios_base::seekdir from,
                                             std::ios_base::openmode) {
  if (file_ == win::INVALID_HANDLE) return -1;
  // Asking for the position neither flushes nor moves anything, and also works for pipes.
  if (from == std::ios_base::cur && offset == 0) return position();
  if (!canSeek_) return -1;
  int64_t origin = from == std::ios_base::cur ? position() : 0, target;
  if (from == std::ios_base::end &&
      !(settle() && win::SetFilePointerEx(file_, 0, &origin, win::FROM_END))) {
    return -1;
  }
  if (__builtin_add_overflow(origin, offset, &target) || target < 0) return -1;
  // Text mode is excluded, because there an offset in the file isn't an offset in the area. With
  // `start_` 4096 and 4096 bytes read, target 5000 is byte 904 of the area, and the handle stays
  // where it is.
  if (isBinary() && eback() && target >= start_ && target - start_ <= egptr() - eback()) {
    setg(eback(), eback() + (target - start_), egptr());  // the target is in the buffer
    return target;
  }
  return settle() && moveTo(target) ? target : -1;
}

std::streambuf::pos_type btkFileBuf::seekpos(pos_type position, std::ios_base::openmode which) {
  if (position == pos_type(-1)) return seekoff(0, std::ios_base::end, which);
  return seekoff(position, std::ios_base::beg, which);
}

bool btkFileBuf::SetBinary(bool binary) {
  staysBinary_ = binary;
  if (file_ == win::INVALID_HANDLE || binary == isBinary()) return true;
  // Waiting data must be dealt with under the old mode, since flush converts line ends by the
  // current one.
  if (!settle()) return false;
  mode_ ^= BTK_FILE_BINARY;
  return true;
}

bool btkFileBuf::SetLength(int64_t size) {
  if (size < 0 || !canSeek_ || !settle()) return false;
  const int64_t place = descriptorPosition();
  const bool isCut = moveTo(size) && win::SetEndOfFile(file_);
  // Goes back even if the size couldn't be changed. The position may lie behind the new end, such
  // as 80 in a file cut to 50.
  return moveTo(place) && isCut;
}

// ---- Reading

// Reads from the file into `bytes`. Returns the number of bytes read, or -1 at the end or after a
// failure.
int64_t btkFileBuf::read(char* bytes, int64_t count) {
  uint32_t done = 0;
  const auto piece = static_cast<uint32_t>(std::min<int64_t>(count, INT32_MAX));
  const bool isRead = win::ReadFile(file_, bytes, piece, &done);
  isCut_ = !isRead && win::GetLastError() != win::ERROR_PIPE_ENDED;
  return done > 0 ? int64_t{done} : -1;
}

// Replaces each CR LF in the text by a line feed and returns the new length. A CR at the end is
// held back until the next byte is known.
int64_t btkFileBuf::joinLineEnds(char* text, int64_t count) {
  // `a CR LF b CR c CR` becomes `a LF b CR c`: the result is 5, `joined_` gets 1, and the last CR
  // is held back. `to` never passes `from`, so the text can be converted in place.
  const char *from = text, *const end = text + count;
  char* to = text;
  while (from < end) {
    const void* found = memchr(from, '\r', end - from);
    const char* const next = found ? static_cast<const char*>(found) : end;
    if (to != from) memmove(to, from, next - from);
    to += next - from;
    from = next;
    if (from == end) break;
    if (from + 1 == end) {
      endsWithReturn_ = true;
      break;
    }
    if (from[1] == '\n') {
      joined_.push_back(to - text);
      from++;
    }
    *to++ = *from++;
  }
  return to - text;
}

// Reads the next bytes of the file into the buffer. Returns false if there are none, or if reading
// failed.
bool btkFileBuf::fill() {
  // Must come before the area and `joined_` change, as it is computed from them. A CR held back
  // doesn't count as read, so `start_` lies before it.
  start_ = position();
  char* const bytes = area();
  int64_t count = 0;
  if (std::exchange(endsWithReturn_, false)) bytes[count++] = '\r';
  joined_.clear();
  const int64_t got = read(bytes + count, std::max<int64_t>(size_ - count, 1));
  if (got > 0) count += got;
  // At the end of the data, a held CR is passed on as it is. Joining would only hold it back
  // again.
  if (!isBinary() && got > 0) count = joinLineEnds(bytes, count);
  setg(bytes, bytes, bytes + count);
  // If a CR was all that came, nothing can be returned yet. With `size_` 1 and CR LF next, the
  // first call holds the CR, and the second reads the LF and delivers one line feed.
  return count > 0 || (endsWithReturn_ && fill());
}

std::streambuf::int_type btkFileBuf::underflow() {
  if (gptr() < egptr()) return traits_type::to_int_type(*gptr());
  if (!(mode_ & BTK_FILE_READ) || (isWriting() && !settle())) return traits_type::eof();
  return fill() ? traits_type::to_int_type(*gptr()) : traits_type::eof();
}

std::streamsize btkFileBuf::xsgetn(char* bytes, std::streamsize count) {
  std::streamsize done = 0;
  while (done < count) {
    const std::streamsize left = count - done;
    if (const int64_t ready = std::min<int64_t>(egptr() - gptr(), left); ready > 0) {
      memcpy(bytes + done, gptr(), ready);
      setg(eback(), gptr() + ready, egptr());
      done += ready;
    } else if (left < size_ || !isBinary()) {
      if (traits_type::eq_int_type(underflow(), traits_type::eof())) break;
    } else {
      // The area is used up here, so settling drops it and leaves the handle at the stream's
      // position. Large binary reads then go straight to the caller's memory.
      if (!(mode_ & BTK_FILE_READ) || !settle()) break;
      const int64_t got = read(bytes + done, left);
      if (got <= 0) break;
      start_ += got;
      done += got;
    }
  }
  return done;
}

// ---- Writing

// Writes to the file. Returns how many bytes were written, which is less than all after a failure.
int64_t btkFileBuf::write(std::string_view bytes) {
  int64_t written = 0;
  for (bool isWritten = true; isWritten && !bytes.empty();) {
    uint32_t done = 0;
    const auto piece = static_cast<uint32_t>(std::min<size_t>(bytes.size(), INT32_MAX));
    isWritten = win::WriteFile(file_, bytes.data(), piece, &done);
    bytes.remove_prefix(done);
    written += done;
  }
  start_ += written;
  return written;
}

// Writes buffered data. Returns false if the disk didn't accept all of it. The rest is kept for the
// next flush, so nothing is written twice.
bool btkFileBuf::flush() {
  const std::string_view waiting(pbase(), pptr() - pbase());
  // Bytes refused earlier must go first, so new ones are written directly only if there are none.
  if (isBinary() && refused_.empty()) {
    refused_ = waiting.substr(write(waiting));
  } else {
    for (const char byte : waiting) {
      if (byte == '\n' && !isBinary()) refused_ += '\r';
      refused_ += byte;
    }
    // If `a LF b` waits and the disk takes two bytes, the file gets `a CR`, and `LF b` stays for
    // the next time.
    refused_.erase(0, write(refused_));
  }
  setp(pbase(), epptr());
  return refused_.empty();
}

std::streambuf::int_type btkFileBuf::overflow(int_type c) {
  if (!(mode_ & BTK_FILE_WRITE) || !settle()) return traits_type::eof();
  if (traits_type::eq_int_type(c, traits_type::eof())) return traits_type::not_eof(c);
  const char byte = traits_type::to_char_type(c);
  if (size_ == 1 || eback()) {  // unbuffered, or the area holds input from a device that can't seek
    const std::string_view written =
        byte == '\n' && !isBinary() ? "\r\n" : std::string_view(&byte, 1);
    return write(written) == std::ssize(written) ? c : traits_type::eof();
  }
  // Appended bytes go to the end, so the position has to count from there.
  if (mode_ & BTK_FILE_APPEND) win::SetFilePointerEx(file_, 0, nullptr, win::FROM_END);
  start_ = descriptorPosition();
  setp(area(), area() + size_);
  return sputc(byte);
}

std::streamsize btkFileBuf::xsputn(const char* bytes, std::streamsize count) {
  if (count < size_ || !isBinary()) return std::streambuf::xsputn(bytes, count);
  // Settling first keeps the order: smaller writes that still wait in the area reach the file
  // before this block.
  return mode_ & BTK_FILE_WRITE && settle() ? write({bytes, static_cast<size_t>(count)}) : 0;
}

int btkFileBuf::sync() { return file_ != win::INVALID_HANDLE && settle() ? 0 : -1; }

// ---- The stream

std::unique_ptr<btkFileBuf> btkFileStream::CreateFileBuf() {
  return std::make_unique<btkFileBuf>();
}

void btkFileStream::attach(std::unique_ptr<btkFileBuf> buffer, const char* name,
                           btkIOSerializer* serializer) {
  own_ = std::move(buffer);
  buffer_ = own_.get();
  name_ = name;
  btkIOStream::Attach(buffer_, serializer ? serializer : btkAsciiSerializer::Instance());
}

void btkFileStream::Attach(btkFileBuf* buffer, btkIOSerializer* serializer) {
  Close();
  // Only borrowed: the buffer isn't put into `own_`, so DoClose doesn't close its file.
  buffer_ = buffer;
  if (!buffer) return;
  if (!serializer) serializer = btkAsciiSerializer::Instance();
  btkIOStream::Attach(buffer, serializer);
  ApplySettings(serializer);
}

bool btkFileStream::Open(const char* name, uint32_t mode, btkIOSerializer* serializer) {
  const btkString file = name;  // a copy, because `name` may be that of this stream
  Close();
  if (serializer && serializer->IsBinary()) mode |= BTK_FILE_BINARY;
  auto buffer = CreateFileBuf();
  if (!buffer->Open(file, mode)) return false;
  attach(std::move(buffer), file, serializer);
  return Opened();
}

bool btkFileStream::OpenTemporary(btkIOSerializer* serializer, bool appends, btkFSEntry* entry) {
  Close();
  auto buffer = CreateFileBuf();
  if (!buffer->OpenTemporary(appends, entry)) return false;
  attach(std::move(buffer), entry ? entry->MB() : "$dummy$", serializer);
  return true;
}

bool btkFileStream::DoClose() {
  // Needs the buffer and an open handle, so it comes before both are given up.
  Unlock();
  // If a write has failed, Close returns false even if the disk has room again, because the data
  // that followed was dropped.
  const bool isClosed = (!own_ || own_->Close()) && !(State() & BTK_STREAM_BAD);
  own_.reset();
  buffer_ = nullptr;
  name_ = "";
  return isClosed;
}

void btkFileStream::ApplySettings(btkIOSerializer* serializer) {
  if (!serializer || !buffer_) return;
  const bool isTemporary = name_ == "$dummy$";  // a temporary file is always binary
  // The buffer changes its mode first, so that waiting output goes out in the old form. The new
  // serializer is set even if that fails.
  const bool isDone = isTemporary || buffer_->SetBinary(serializer->IsBinary());
  SetSerializer(serializer);
  if (!isDone) SetState(BTK_STREAM_BAD);
}

win::Handle btkFileStream::Handle(uint32_t direction) const {
  return Mode() & direction ? buffer_->Handle() : win::INVALID_HANDLE;
}

// Brings the handle to the stream's position, so that another user of it can go on there. The
// stream still holds the handle afterwards.
win::Handle btkFileStream::HandOver(uint32_t direction) {
  const win::Handle file = Handle(direction);
  return file == win::INVALID_HANDLE || buffer_->pubsync() == 0 ? file : win::INVALID_HANDLE;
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
  return Mode() & BTK_FILE_WRITE && buffer_->SetLength(size);
}

bool btkFileStream::Lock(int32_t kind, int64_t position, int32_t length, bool waits) {
  Unlock();
  if (!buffer_ || position < 0) return false;
  lockStart_ = position;
  // The sign is kept in the conversion, so -1 becomes 18446744073709551615, a range beyond the end
  // of any file.
  lockLength_ = static_cast<uint64_t>(int64_t{length});
  const uint32_t how =
      (kind == 2 ? uint32_t{win::LOCK_ALONE} : 0) | (waits ? 0 : uint32_t{win::LOCK_AT_ONCE});
  isLocked_ = btkLockRange(buffer_->Handle(), how, lockStart_, lockLength_);
  // Drop the data in the buffer, which other processes may have changed in the file before it was
  // locked.
  if (isLocked_ && buffer_->pubsync() != 0) SetState(BTK_STREAM_BAD);
  return isLocked_;
}

void btkFileStream::Unlock() {
  if (!isLocked_) return;
  // Waiting output must reach the file while the range is still locked, or other processes could
  // read old data.
  if (buffer_->pubsync() != 0) SetState(BTK_STREAM_BAD);
  btkUnlockRange(buffer_->Handle(), lockStart_, lockLength_);
  isLocked_ = false;
}
