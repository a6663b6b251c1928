// A stream buffer that encodes or decodes Base64 on the way to or from another buffer, without line
// breaks.
//
// Call Finish after writing: neither sync nor the destructor writes the last characters.
#pragma once

#include <streambuf>
#include <vector>

class btkBase64StreamBuf : public std::streambuf {
 public:
  btkBase64StreamBuf() = default;
  btkBase64StreamBuf(std::streambuf* device, size_t chunk) { Attach(device, chunk); }
  btkBase64StreamBuf(const btkBase64StreamBuf&) = delete;

  // Connects the buffer to another stream buffer, `device`, and drops the data that it still holds
  // for the previous one. The caller keeps ownership of `device`. About `chunk` bytes, at least 1,
  // are encoded or decoded at a time.
  void Attach(std::streambuf* device, size_t chunk);
  void Release();
  // Encodes and writes the last bytes, with padding. Returns false if `device` didn't accept
  // everything.
  bool Finish();
  // Returns true if the data that was read was cut off or couldn't be decoded.
  bool IsDamaged() const { return isDamaged_; }

 protected:
  // Writes one byte. If `c` is the end-of-file value, calls Finish instead. Returns the end-of-file
  // value on failure, any other value on success.
  int_type overflow(int_type c) override;
  // Reads and decodes the next bytes, and returns the first of them. Skips characters that aren't
  // Base64. Returns the end-of-file value at the end, or if the data can't be decoded.
  int_type underflow() override;

 private:
  bool encode();

  std::streambuf* device_ = nullptr;
  // Bytes in their normal form: those that will be encoded, or those that were decoded. The size is
  // a multiple of three, so only the end of the data needs padding.
  std::vector<char> raw_;
  std::vector<char> encoded_;
  bool isDamaged_ = false;
};
