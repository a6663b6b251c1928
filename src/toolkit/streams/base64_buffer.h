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

  // Starts again with a new device, which the caller keeps. About `chunk` bytes, at least 1, are
  // encoded or decoded at a time.
  void Attach(std::streambuf* device, size_t chunk);
  void Release();
  // Writes the remaining bytes with padding; false: the device didn't accept everything.
  bool Finish();
  // Whether the data that was read was cut off or couldn't be decoded.
  bool IsDamaged() const { return isDamaged_; }

 protected:
  // The end-of-file value calls Finish; returns 0 on success.
  int_type overflow(int_type c) override;
  // Skips characters that aren't Base64. Data that can't be decoded ends the input.
  int_type underflow() override;

 private:
  bool encode();

  std::streambuf* device_ = nullptr;
  // Its size is a multiple of three, so only the end of the data needs padding.
  std::vector<char> raw_;
  std::vector<char> encoded_;
  bool isDamaged_ = false;
};
