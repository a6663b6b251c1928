// Base64 on the way to or from another buffer, without line breaks.
//
// What was written is only whole after Finish: neither sync nor the destructor can end an encoding.
#pragma once

#include <streambuf>
#include <vector>

class btkBase64StreamBuf : public std::streambuf {
 public:
  btkBase64StreamBuf() = default;
  btkBase64StreamBuf(std::streambuf* device, size_t chunk) { Attach(device, chunk); }
  btkBase64StreamBuf(const btkBase64StreamBuf&) = delete;

  // Starts anew. The device stays the caller's; about `chunk` bytes, 1 at least, are encoded or decoded at once.
  void Attach(std::streambuf* device, size_t chunk);
  void Release();
  bool Finish();  // writes what is left, padded. False: the device didn't take all of it
  bool IsDamaged() const { return isDamaged_; }  // what was read was cut, or no Base64

 protected:
  int_type overflow(int_type c) override;  // the end of file finishes, and gives 0 when that worked
  // Whatever isn't Base64 is passed over. What can't be decoded ends the data.
  int_type underflow() override;

 private:
  bool encode();

  std::streambuf* device_ = nullptr;
  std::vector<char> raw_;  // a multiple of three, so that only the end is padded
  std::vector<char> encoded_;
  bool isDamaged_ = false;
};
