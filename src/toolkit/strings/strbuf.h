// A text that several holders share, in the form it was made in. The other form is made once, for all of them.
//
//   char* text;
//   btkStrBuf* buffer = btkStrBuf::AllocMB(size, &text);   // one reference; write the text and its 0
//   buffer = buffer->BeginModifyMB(larger, &text, true);   // maybe another one: a shared text is never written
//   buffer->ReleaseRef();
//
// Sizes are bytes with the 0. What asks for a text may be null. Between the two lines that change a text, nobody
// else may be given the buffer.
#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>

// Virtual, so that the module that made a buffer also frees it.
class btkStrBuf {
 public:
  // A size of 0 aborts, and so does one above 2 GB or without memory: that answer is null.
  static btkStrBuf* AllocMB(size_t size, char** text);
  static btkStrBuf* AllocWC(size_t size, char16_t** text);

  // Both forms live as long as the buffer isn't modified.
  virtual btkStrBuf* GetData(const char** narrow, const char16_t** wide);

  // A buffer for this holder alone, in place of his reference to this one. With `keep` it begins with the text,
  // as much as fits; what points into the old text may point nowhere. Null as above: he then keeps his reference.
  virtual btkStrBuf* BeginModifyMB(size_t size, char** text, bool keep);
  virtual btkStrBuf* BeginModifyWC(size_t size, char16_t** text, bool keep);
  virtual void EndModify() {}

  // One more reference. A form that isn't made yet is null.
  virtual btkStrBuf* AddRef(const char** narrow, const char16_t** wide);
  virtual void ReleaseRef();

  bool IsWide() const { return isWide_; }  // the form that it was made in

  virtual const char* Version() const;
  // This buffer when it has the version `tag`, else null. Adds no reference.
  virtual btkStrBuf* QueryInterface(const char* tag, const char** narrow, const char16_t** wide);
  void PeekData(const char** narrow, const char16_t** wide) const;  // a missing form is null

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
  void* text() const { return const_cast<btkStrBuf*>(this) + 1; }  // in the same block

  friend void btkStrBuf_dump(btkStrBuf* buffer);

  std::atomic<uint32_t> count_ = 1;
  const uint32_t size_;
  const bool isWide_;
  std::atomic<void*> other_ = nullptr;  // the text in the other form
};

// Prints the text and how many hold it to std::clog.
void btkStrBuf_dump(btkStrBuf* buffer);
