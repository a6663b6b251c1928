#include "toolkit/streams/base64_buffer.h"

#include <algorithm>
#include <cassert>

#include "toolkit/codecs/base64.h"

void btkBase64StreamBuf::Attach(std::streambuf* device, size_t chunk) {
  assert(device && chunk > 0);
  device_ = device;
  isDamaged_ = false;
  const size_t groups = (chunk - 1) / 3 + 1;
  raw_.resize(3 * groups);
  encoded_.resize(4 * groups);
  setg(nullptr, nullptr, nullptr);
  setp(raw_.data(), raw_.data() + raw_.size());
}

void btkBase64StreamBuf::Release() {
  device_ = nullptr;
  isDamaged_ = false;
  setg(nullptr, nullptr, nullptr);
  setp(nullptr, nullptr);
}

// ---- Writing

bool btkBase64StreamBuf::encode() {
  const size_t count = btk_base64_encode(pbase(), pptr() - pbase(), encoded_.data());
  const auto length = static_cast<std::streamsize>(count);
  if (device_->sputn(encoded_.data(), length) != length) return false;
  setp(raw_.data(), raw_.data() + raw_.size());
  return true;
}

bool btkBase64StreamBuf::Finish() { return device_ && encode(); }

std::streambuf::int_type btkBase64StreamBuf::overflow(int_type c) {
  if (!Finish()) return traits_type::eof();
  if (!traits_type::eq_int_type(c, traits_type::eof())) sputc(traits_type::to_char_type(c));
  return traits_type::not_eof(c);
}

// ---- Reading

std::streambuf::int_type btkBase64StreamBuf::underflow() {
  if (gptr() < egptr()) return traits_type::to_int_type(*gptr());
  if (!device_ || isDamaged_) return traits_type::eof();
  size_t count = 0;
  while (count < encoded_.size()) {
    char* const to = encoded_.data() + count;
    const std::streamsize got =
        device_->sgetn(to, static_cast<std::streamsize>(encoded_.size() - count));
    if (got <= 0) break;
    count = std::remove_if(to, to + got, [](char c) { return !btk_base64_is_char(c); }) -
            encoded_.data();
  }
  // The last group may be incomplete if the data ends too early. Decode all complete groups of four
  // characters.
  const auto decoded = btk_base64_bytes({encoded_.data(), count / 4 * 4});
  isDamaged_ = !decoded || count % 4 != 0;
  if (!decoded || decoded->empty()) return traits_type::eof();
  std::copy(decoded->begin(), decoded->end(), raw_.begin());
  setg(raw_.data(), raw_.data(), raw_.data() + decoded->size());
  return traits_type::to_int_type(*gptr());
}
