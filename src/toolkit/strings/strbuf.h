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

// A text that several holders share. One shared library may make a buffer and another one free it,
// and the two may contain different versions of this class. The functions are virtual, so that
// always those of the library run that has made the buffer.
class btkStrBuf {
 public:
  // Makes a buffer with room for `size` bytes. If the size is 0 or above 2 GB, or there is no
  // memory, btk_abort is called. If that returns, the result is null.
  static btkStrBuf* AllocMB(size_t size, char** text);
  static btkStrBuf* AllocWC(size_t size, char16_t** text);

  // Gets the text in both forms, as narrow and as 16-bit text. The pointers are valid until the
  // buffer is modified or freed. Returns this buffer.
  virtual btkStrBuf* GetData(const char** narrow, const char16_t** wide);

  // Begins a change of the text. Returns a buffer with room for `size` bytes that nobody else uses;
  // this may be a new one. It replaces the caller's reference to this buffer. With `keep`, it
  // contains as much of the old text as fits. Pointers to the old text may become invalid.
  //
  // When memory is short, the result is null, and the caller's reference to this buffer stays
  // valid.
  virtual btkStrBuf* BeginModifyMB(size_t size, char** text, bool keep);
  virtual btkStrBuf* BeginModifyWC(size_t size, char16_t** text, bool keep);
  virtual void EndModify() {}

  // Adds a reference and returns this buffer. Also gets the text, as narrow and as 16-bit text; a
  // form that doesn't exist yet becomes null.
  virtual btkStrBuf* AddRef(const char** narrow, const char16_t** wide);
  virtual void ReleaseRef();

  bool IsWide() const { return isWide_; }  // true if it was made from 16-bit text

  virtual const char* Version() const;
  // Returns this buffer if Version() is equal to `tag`, otherwise null. So a shared library can
  // check whether it knows the type of a buffer that another one has made. Doesn't add a reference.
  virtual btkStrBuf* QueryInterface(const char* tag, const char** narrow, const char16_t** wide);
  // Returns the text, as narrow and as 16-bit text. A form that doesn't exist yet becomes null.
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
  // Returns the text in the form in which this buffer was made, narrow or 16-bit. It is stored
  // behind this object in the same memory block.
  void* text() const { return const_cast<btkStrBuf*>(this) + 1; }

  friend void btkStrBuf_dump(btkStrBuf* buffer);

  std::atomic<uint32_t> count_ = 1;
  const uint32_t size_;
  const bool isWide_;
  std::atomic<void*> other_ = nullptr;  // the text in the other form
};

// Prints the text and its number of references to std::clog.
void btkStrBuf_dump(btkStrBuf* buffer);
