// A reference-counted text that is stored in the form in which it was made. The other form is made
// once, for all holders.
//
//   char* text;
//   btkStrBuf* buffer = btkStrBuf::AllocMB(size, &text);  // one reference; write the text now
//   buffer = buffer->BeginModifyMB(larger, &text, true);  // returns a new buffer if it is shared
//   buffer->ReleaseRef();
//
// Sizes are in bytes and include the terminating zero. Pointers for results may be null. While a
// holder changes the text, the buffer must not be passed to anybody else.
#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>

// The functions are virtual, so the module that made a buffer also frees it.
class btkStrBuf {
 public:
  // If the size is 0 or above 2 GB or there is no memory, btk_abort is called, and if that returns,
  // the result is null.
  static btkStrBuf* AllocMB(size_t size, char** text);
  static btkStrBuf* AllocWC(size_t size, char16_t** text);

  // Both forms are valid until the buffer is modified or freed.
  virtual btkStrBuf* GetData(const char** narrow, const char16_t** wide);

  // Returns a buffer that belongs to this holder alone and replaces his reference to the old one.
  // With `keep` it contains as much of the text as fits; pointers into the old text may become
  // invalid. If this fails as in AllocMB, the result is null and the old reference stays valid.
  virtual btkStrBuf* BeginModifyMB(size_t size, char** text, bool keep);
  virtual btkStrBuf* BeginModifyWC(size_t size, char16_t** text, bool keep);
  virtual void EndModify() {}

  // Adds a reference. A form that doesn't exist yet becomes null.
  virtual btkStrBuf* AddRef(const char** narrow, const char16_t** wide);
  virtual void ReleaseRef();

  bool IsWide() const { return isWide_; }  // true if it was made from 16-bit text

  virtual const char* Version() const;
  // Returns this buffer if its version is `tag`, else null. Doesn't add a reference.
  virtual btkStrBuf* QueryInterface(const char* tag, const char** narrow, const char16_t** wide);
  // Returns the forms that exist. A form that doesn't exist yet becomes null.
  void PeekData(const char** narrow, const char16_t** wide) const;

  btkStrBuf(const btkStrBuf&) = delete;

 protected:
  virtual ~btkStrBuf();

 private:
  btkStrBuf(uint32_t size, bool isWide) : size_(size), isWide_(isWide) {}
  template <class Unit>
  static btkStrBuf* alloc(const char* name, size_t size, Unit** text);
  template <class Unit>
  btkStrBuf* beginModify(size_t size, Unit** text, bool keep);
  template <class Unit>
  const Unit* form();
  // Returns the text, which is stored behind this object in the same block.
  void* text() const { return const_cast<btkStrBuf*>(this) + 1; }

  friend void btkStrBuf_dump(btkStrBuf* buffer);

  std::atomic<uint32_t> count_ = 1;
  const uint32_t size_;
  const bool isWide_;
  std::atomic<void*> other_ = nullptr;  // the text in the other form
};

// Prints the text and its number of references to std::clog.
void btkStrBuf_dump(btkStrBuf* buffer);
