/*
 * Stores a text behind its counted header in one heap block and makes the other encoding on
 * demand. form() converts at the first request and publishes the result in other_ for all holders,
 * while PeekData reports just what exists. beginModify reuses the block if the caller is its sole
 * holder, the encoding matches and the size fits; otherwise it fills a new buffer and gives up the
 * reference to the old one. So callers must go on with the returned pointer.
 */
#include "toolkit/strings/strbuf.h"

#include <algorithm>
#include <cstring>
#include <iostream>
#include <new>
#include <string>

#include "toolkit/core/abort.h"
#include "toolkit/memory/alloc.h"
#include "toolkit/strings/any_text.h"

namespace {

constexpr char VERSION[] = "J-03";

// Copies a text to memory from malloc. The memory manager isn't used, because strings are passed to
// other shared libraries, which may free them.
template <class Unit>
Unit* makeCopy(std::basic_string_view<Unit> text) {
  auto* copy = static_cast<Unit*>(btk_heap_malloc((text.size() + 1) * sizeof(Unit)));
  if (!copy) return nullptr;
  text.copy(copy, text.size());
  copy[text.size()] = 0;
  return copy;
}

}  // namespace

// ---- Making and releasing

template <class Unit>
btkStrBuf* btkStrBuf::alloc(const char* name, size_t size, Unit** text) {
  if (size == 0) btk_abort("Buffer capacity cannot be zero", name, "strbuf.cpp", __LINE__);
  // Even a request for 1 byte of 16-bit text gets 2, so the terminating zero below fits.
  size = std::max(size, sizeof(Unit));
  void* block = size <= INT32_MAX ? btk_heap_malloc(sizeof(btkStrBuf) + size) : nullptr;
  if (!block) {
    btk_abort("No memory for a text", name, "strbuf.cpp", __LINE__);
    return nullptr;
  }
  auto* buffer = new (block) btkStrBuf(size, !btkIsNarrow<Unit>);
  auto* units = static_cast<Unit*>(buffer->text());
  units[0] = 0;
  if (text) *text = units;
  return buffer;
}

btkStrBuf* btkStrBuf::AllocMB(size_t size, char** text) {
  return alloc("btkStrBuf::Alloc", size, text);
}
btkStrBuf* btkStrBuf::AllocWC(size_t size, char16_t** text) {
  return alloc("btkStrBuf::Alloc", size, text);
}

btkStrBuf* btkStrBuf::AddRef(const char** narrow, const char16_t** wide) {
  // Relaxed order is enough: the caller already holds a reference, so the count can't drop to zero
  // meanwhile.
  count_.fetch_add(1, std::memory_order_relaxed);
  PeekData(narrow, wide);
  return this;
}

void btkStrBuf::ReleaseRef() {
  if (--count_ > 0) return;
  // The block comes from btk_heap_malloc, so it can't be given to delete; the destructor is run by
  // hand instead.
  this->~btkStrBuf();
  btk_heap_free(this);
}

btkStrBuf::~btkStrBuf() { btk_heap_free(other_); }

// ---- Reading

void btkStrBuf::PeekData(const char** narrow, const char16_t** wide) const {
  const void* other = other_.load(std::memory_order_acquire);
  if (narrow) *narrow = static_cast<const char*>(isWide_ ? other : text());
  if (wide) *wide = static_cast<const char16_t*>(isWide_ ? text() : other);
}

// Returns the text as narrow or as 16-bit text, and converts it if necessary. If several threads
// need the other form at once, each converts the text, and all use the result of the first one.
template <class Unit>
const Unit* btkStrBuf::form() {
  // True exactly if the requested form is the stored one: for a wide buffer and char16_t, true !=
  // false.
  if (isWide_ != btkIsNarrow<Unit>) return static_cast<const Unit*>(text());
  void* other = other_.load(std::memory_order_acquire);
  if (other) return static_cast<const Unit*>(other);
  const btkTextAs<Unit> converted(static_cast<const btkOtherUnit<Unit>*>(text()));
  Unit* made = makeCopy(converted.view());
  if (!made) {
    static constexpr Unit NOTHING = 0;
    btk_abort("No memory for a text", "btkStrBuf::GetData", "strbuf.cpp", __LINE__);
    return &NOTHING;
  }
  // If another thread was first, the exchange fails and loads that thread's pointer into `other`;
  // this copy is then dropped.
  if (other_.compare_exchange_strong(other, made, std::memory_order_acq_rel)) return made;
  btk_heap_free(made);
  return static_cast<const Unit*>(other);
}

btkStrBuf* btkStrBuf::GetData(const char** narrow, const char16_t** wide) {
  if (narrow) *narrow = form<char>();
  if (wide) *wide = form<char16_t>();
  return this;
}

const char* btkStrBuf::Version() const { return VERSION; }

btkStrBuf* btkStrBuf::QueryInterface(const char* tag, const char** narrow, const char16_t** wide) {
  if (!tag || strcmp(tag, VERSION) != 0) return nullptr;
  PeekData(narrow, wide);
  return this;
}

// ---- Changing

template <class Unit>
btkStrBuf* btkStrBuf::beginModify(size_t size, Unit** text, bool keep) {
  const bool isOwn = isWide_ != btkIsNarrow<Unit> && count_.load(std::memory_order_acquire) == 1;
  if (isOwn && size > 0 && size <= size_) {
    // The converted form would no longer match the changed text, so it is dropped.
    btk_heap_free(other_.exchange(nullptr));
    if (text) *text = static_cast<Unit*>(this->text());
    return this;
  }
  // A text that has grown once will probably grow again, so it gets twice the space.
  const size_t spare = isOwn && size > 0 ? std::min<size_t>(size_t{size_} * 2, INT32_MAX) : 0;
  Unit* units;
  // A sole holder of 100 bytes who asks for 120 gets 200, and for 300 gets 300. Replacing a shared
  // buffer adds no spare room.
  btkStrBuf* changed = alloc("btkStrBuf::BeginModify", std::max(size, spare), &units);
  if (!changed) return nullptr;
  if (keep) {
    const std::basic_string_view<Unit> kept = form<Unit>();
    // With 10 bytes for 16-bit text, at most 10 / 2 - 1 = 4 units are kept, which leaves room for
    // the zero.
    units[kept.copy(units, changed->size_ / sizeof(Unit) - 1)] = 0;
  }
  if (text) *text = units;
  // Must come after the copy, because `kept` points into this buffer, which may be freed here.
  ReleaseRef();
  return changed;
}

btkStrBuf* btkStrBuf::BeginModifyMB(size_t size, char** text, bool keep) {
  return beginModify(size, text, keep);
}
btkStrBuf* btkStrBuf::BeginModifyWC(size_t size, char16_t** text, bool keep) {
  return beginModify(size, text, keep);
}

void btkStrBuf_dump(btkStrBuf* buffer) {
  const char* text;
  buffer->GetData(&text, nullptr);
  std::clog << static_cast<void*>(buffer) << ": \"" << text << "\" (mRefCount=" << buffer->count_
            << ")" << std::endl;
}
