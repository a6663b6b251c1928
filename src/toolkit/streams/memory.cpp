/*
 * Keeps data in pages of memory and gives it the interface of a stream buffer. Reads and writes go
 * directly to a page through a window; when a window is used up, btkRandomBuf asks its derived
 * class for the next one at the current position. The derived class learns of written bytes
 * through commit, which therefore precedes filling a read window, cutting, and moving the write
 * position. Windows point into pages, so they have to be dropped before those pages are freed.
 */
#include "toolkit/streams/memory.h"

#include <algorithm>
#include <cstring>
#include <new>

// ---- Pages

bool btkMemoryArray::Init(int64_t pageSize, uint32_t pageCount) {
  // Frees the old pages while pageSize_ is still theirs, so that PageFreed can rely on it. An
  // invalid size leaves the array uninitialised.
  Clear();
  if (pageSize <= 0) return false;
  Resize(pageCount);
  pageSize_ = pageSize;
  return true;
}

void btkMemoryArray::Resize(uint32_t count) {
  FreePages(count, UINT32_MAX);
  count_ = count;
}

char* btkMemoryArray::GetPage(uint32_t index) {
  // INT32_MAX - 1 is the highest index for which 2 * index + 2 below fits into 32 bits.
  if (pageSize_ == 0 || index > INT32_MAX - 1) return nullptr;
  if (char* page = PageData(index)) return page;
  // One word for the header, plus the data rounded up to whole words: 8 bytes take 2 words, 9
  // bytes take 3.
  const int64_t words = (pageSize_ - 1) / static_cast<int64_t>(sizeof(uint64_t)) + 2;
  // The trailing () sets header and data to zero. Gaps in a file read as zeros because of it.
  std::unique_ptr<uint64_t[]> page(new (std::nothrow) uint64_t[words]());
  if (!page) return nullptr;
  // Page 5 makes the count 12, so PageCount can be far above the number of allocated pages.
  if (index >= count_) count_ = 2 * index + 2;
  uint64_t* const header = (pages_[index] = std::move(page)).get();
  PageCreated(index, PageData(index), header);
  return PageData(index);
}

char* btkMemoryArray::PageData(uint32_t index) const {
  const auto found = pages_.find(index);
  return found == pages_.end() ? nullptr : reinterpret_cast<char*>(found->second.get() + 1);
}

bool btkMemoryArray::PageHeader(uint32_t index, uint64_t* header) const {
  const auto found = pages_.find(index);
  if (found != pages_.end()) *header = found->second[0];
  return found != pages_.end();
}

void btkMemoryArray::FreePages(uint32_t first, uint32_t count) {
  std::erase_if(pages_, [&](const auto& page) {
    const auto& [index, block] = page;
    // Unlike first + count, the subtraction can't overflow. Resize depends on that, as it passes
    // UINT32_MAX to free everything from an index on.
    const bool isOne = index >= first && index - first < count;
    // The block still exists during the call, but the map is being walked, so PageFreed must not
    // add or free pages.
    if (isOne) PageFreed(index, reinterpret_cast<char*>(block.get() + 1), block[0]);
    return isOne;
  });
}

// ---- Finding bytes

bool btkMemoryArray::split(int64_t offset, uint32_t* index, int64_t* place) const {
  // Keeps the index in the range that GetPage accepts.
  if (pageSize_ == 0 || offset < 0 || offset / pageSize_ >= INT32_MAX) return false;
  *index = static_cast<uint32_t>(offset / pageSize_);
  *place = offset % pageSize_;
  return true;
}

// The page must be allocated; the callers ensure this through Locate or Find.
bool btkMemoryArray::addressOf(uint32_t index, int64_t place, char** bytes, int64_t* left) const {
  *bytes = PageData(index) + place;
  *left = pageSize_ - place;
  return true;
}

bool btkMemoryArray::Locate(int64_t offset, uint32_t* index, int64_t* place) {
  return split(offset, index, place) && GetPage(*index);
}

bool btkMemoryArray::Find(int64_t offset, uint32_t* index, int64_t* place) const {
  return split(offset, index, place) && PageData(*index);
}

bool btkMemoryArray::LocatePtr(int64_t offset, char** bytes, int64_t* left) {
  uint32_t index;
  int64_t place;
  return Locate(offset, &index, &place) && addressOf(index, place, bytes, left);
}

bool btkMemoryArray::FindPtr(int64_t offset, char** bytes, int64_t* left) const {
  uint32_t index;
  int64_t place;
  return Find(offset, &index, &place) && addressOf(index, place, bytes, left);
}

void btkMemoryArray::Clear() {
  Resize(0);
  pageSize_ = 0;
}

void btkMemoryArray::Rotate(int64_t* offset) {
  if (pageSize_ == 0) return;
  const int64_t first = *offset / pageSize_;
  *offset %= pageSize_;
  if (first == 0 || first >= count_) return;
  // With 4 pages of 10 bytes and offset 25, the shift is 2: pages 2 and 3 become 0 and 1, pages 0
  // and 1 become 2 and 3, and the offset becomes 5.
  const auto shift = static_cast<uint32_t>(count_ - first);
  decltype(pages_) rotated;
  for (auto& [index, page] : pages_) {
    rotated[static_cast<uint32_t>((uint64_t{index} + shift) % count_)] = std::move(page);
  }
  pages_ = std::move(rotated);
}

// ---- Windows

void btkRandomBuf::commit() {
  if (const int64_t count = pptr() - pbase(); count > 0) {
    Written(putStart_, pbase(), count);
    // Keeps PutPosition the same when the area is dropped: 100 with 5 bytes written becomes 105
    // with none.
    putStart_ += count;
  }
  // Without an area, the next write calls overflow, which gets a window at putStart_.
  setp(nullptr, nullptr);
}

void btkRandomBuf::resetGet(int64_t position) {
  getStart_ = position;
  setg(nullptr, nullptr, nullptr);
}

// Unlike commit, this drops bytes that weren't reported yet.
void btkRandomBuf::ResetWindows() {
  resetGet(0);
  putStart_ = 0;
  setp(nullptr, nullptr);
}

bool btkRandomBuf::fillGet(int64_t position) {
  commit();
  char* page;
  int64_t offset, available;
  if (!ReadWindow(position, &page, &offset, &available)) return false;
  // The area begins at the page's start, so stepping back within the page needs no new window. For
  // position 1030 and pages of 1024 bytes, the offset is 6 and getStart_ becomes 1024.
  setg(page, page + offset, page + offset + available);
  getStart_ = position - offset;
  return true;
}

std::streambuf::int_type btkRandomBuf::underflow() {
  if (gptr() == egptr() && !fillGet(GetPosition())) return traits_type::eof();
  return traits_type::to_int_type(*gptr());
}

std::streambuf::int_type btkRandomBuf::overflow(int_type c) {
  commit();
  if (traits_type::eq_int_type(c, traits_type::eof())) {
    // A read window that reaches beyond the cut would still show the removed bytes, or point into
    // a freed page.
    if (getStart_ + (egptr() - eback()) > putStart_) resetGet(GetPosition());
    SetSize(putStart_);
    return traits_type::not_eof(c);
  }
  char* bytes;
  int64_t available;
  if (!WriteWindow(putStart_, &bytes, &available)) return traits_type::eof();
  setp(bytes, bytes + available);
  // The new window has room, so this stores the byte without calling overflow again.
  return sputc(traits_type::to_char_type(c));
}

std::streambuf::int_type btkRandomBuf::pbackfail(int_type c) {
  const int64_t position = GetPosition();
  // Filling the window at the previous byte is what moves the position back. At position 0 there
  // is nothing to step back to.
  if (position == 0 || !fillGet(position - 1)) return traits_type::eof();
  if (!traits_type::eq_int_type(c, traits_type::eof())) *gptr() = traits_type::to_char_type(c);
  return traits_type::to_int_type(*gptr());
}

std::streambuf::pos_type btkRandomBuf::seekoff(off_type offset, std::ios_base::seekdir from,
                                               std::ios_base::openmode which) {
  const bool isInput = which & std::ios_base::in, isOutput = which & std::ios_base::out;
  int64_t start = 0;
  if (from == std::ios_base::cur) {
    // The two positions can differ, so a relative seek has to name exactly one of them.
    if (isInput == isOutput) return -1;
    start = isInput ? GetPosition() : PutPosition();
    // A mere query, as Tell makes it, leaves the windows alone and commits nothing.
    if (offset == 0) return start;
  } else if (from == std::ios_base::end) {
    sync();
    start = Size();
  }
  int64_t target;
  // Targets behind the end are allowed; only overflow and negative positions are refused.
  if (__builtin_add_overflow(start, offset, &target) || target < 0) return -1;
  if (isInput || tiedPositions) resetGet(target);
  if (isOutput || tiedPositions) {
    // Has to come before putStart_ changes, or pending bytes would be reported at the new
    // position.
    commit();
    putStart_ = target;
  }
  return target;
}

std::streambuf::pos_type btkRandomBuf::seekpos(pos_type position, std::ios_base::openmode which) {
  return seekoff(position, std::ios_base::beg, which);
}

int btkRandomBuf::sync() {
  commit();
  // Forces the next read to get a new window, which includes bytes added since the old one was
  // filled.
  resetGet(GetPosition());
  return 0;
}

bool btkRandomBuf::Truncate(int64_t position) {
  const int64_t before = PutPosition();
  if (seekpos(position, std::ios_base::out) == pos_type(-1)) return false;
  // Cuts at the write position, which was just moved there and is restored afterwards. With the
  // position at 10, Truncate(4) leaves it at 10, behind the new end.
  overflow(traits_type::eof());
  return seekpos(before, std::ios_base::out) == pos_type(before);
}

// ---- A file in memory

btkMemoryBuf* btkMemoryBuf::Open(int64_t pageSize, int64_t initialSize) {
  Close();
  if (pageSize <= 0 || initialSize < 0) return nullptr;
  // Rounds up without a sum that could overflow: 2500 bytes in pages of 1024 make 3 pages. The
  // file's size stays 0.
  const int64_t count = initialSize / pageSize + (initialSize % pageSize != 0);
  return count <= INT32_MAX && pages_.Init(pageSize, static_cast<uint32_t>(count)) ? this : nullptr;
}

void btkMemoryBuf::Close() {
  ResetWindows();
  pages_.Clear();
  size_ = 0;
}

bool btkMemoryBuf::Written(int64_t position, const char*, int64_t count) {
  // The bytes are already in the page, so only the size can change. Overwriting in the middle
  // leaves it as it is.
  size_ = std::max(size_, position + count);
  return true;
}

bool btkMemoryBuf::WriteWindow(int64_t position, char** bytes, int64_t* available) {
  return pages_.LocatePtr(position, bytes, available);
}

bool btkMemoryBuf::ReadWindow(int64_t position, char** page, int64_t* offset, int64_t* available) {
  char* bytes;
  // The size is checked first, so reading at the end allocates nothing. A gap before the end gets
  // a page of zeros.
  if (position >= size_ || !pages_.LocatePtr(position, &bytes, available)) return false;
  *offset = position % pages_.PageSize();
  *page = bytes - *offset;
  *available = std::min(size_ - position, *available);
  return true;
}

int64_t btkMemoryBuf::SetSize(int64_t position) {
  // Fill what is cut off with zeros, so that it doesn't reappear when the file grows again.
  if (position < size_) {
    // Cutting 3000 bytes to 1500 with pages of 1024 clears page 1 from byte 476 on and frees the
    // pages from 2 on.
    const int64_t pageSize = pages_.PageSize(), offset = position % pageSize;
    auto first = static_cast<uint32_t>(position / pageSize);
    if (offset > 0) {
      if (char* page = pages_.PageData(first)) memset(page + offset, 0, pageSize - offset);
      first++;
    }
    pages_.FreePages(first, pages_.PageCount());
  }
  return size_ = position;
}

btkString btkMemoryBuf::Text() const {
  std::string text;
  for (uint32_t i = 0; static_cast<int64_t>(text.size()) < size_; i++) {
    const char* page = pages_.PageData(i);
    // A page that isn't allocated stands for zeros, so the text ends here as at a zero byte.
    if (!page) break;
    const int64_t count = std::min<int64_t>(pages_.PageSize(), size_ - text.size());
    const int64_t length = strnlen(page, count);
    text.append(page, length);
    if (length < count) break;
  }
  return btkString(text.c_str());
}

// ---- The stream

void btkMemStream::Attach(std::unique_ptr<std::streambuf> buffer, btkIOSerializer* serializer) {
  Close();
  buffer_ = std::move(buffer);
  if (!buffer_) return;
  btkIOStream::Attach(buffer_.get(), serializer ? serializer : btkBinarySerializer::Instance());
}

bool btkMemStream::Open(int64_t pageSize, btkIOSerializer* serializer) {
  auto buffer = std::make_unique<btkMemoryBuf>();
  // Fails before Attach, so the stream keeps its previous buffer.
  if (!buffer->Open(pageSize, 0)) return false;
  Attach(std::move(buffer), serializer);
  return true;
}

std::unique_ptr<std::streambuf> btkMemStream::Detach() {
  // Taken out before Close, because DoClose destroys what buffer_ holds.
  std::unique_ptr<std::streambuf> buffer = std::move(buffer_);
  Close();
  return buffer;
}

bool btkMemStream::DoClose() {
  buffer_.reset();
  return true;
}

btkString btkMemStream::GetText() const {
  // Gives null both without a buffer and for one of another type, so the text is empty in both
  // cases.
  const auto* buffer = dynamic_cast<const btkMemoryBuf*>(buffer_.get());
  return buffer ? buffer->Text() : btkString();
}

btkMemStream& btkMemStream::afterSeek(int64_t position) {
  if (position == -1) {
    SetState(BTK_STREAM_BAD);
  } else {
    ClearEnd();
  }
  return *this;
}

btkMemStream& btkMemStream::Seek(int64_t offset, std::ios_base::seekdir from,
                                 std::ios_base::openmode which) {
  return afterSeek(buffer_ ? int64_t{buffer_->pubseekoff(offset, from, which)} : -1);
}

btkMemStream& btkMemStream::SeekPos(int64_t position, std::ios_base::openmode which) {
  return afterSeek(buffer_ ? int64_t{buffer_->pubseekpos(position, which)} : -1);
}

int64_t btkMemStream::Tell(std::ios_base::openmode which) {
  return buffer_ ? int64_t{buffer_->pubseekoff(0, std::ios_base::cur, which)} : -1;
}

int64_t btkMemStream::Size() {
  if (!buffer_) return 0;
  const int64_t position = Tell(std::ios_base::in);
  const int64_t size = buffer_->pubseekoff(0, std::ios_base::end, std::ios_base::in);
  // Undoes the seek to the end, so that reading continues where it was.
  buffer_->pubseekpos(position, std::ios_base::in);
  return size;
}
