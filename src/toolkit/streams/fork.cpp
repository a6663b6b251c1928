#include "toolkit/streams/fork.h"

#include <algorithm>
#include <string_view>

namespace {

// Writes bytes to `second`, the stream that gets a copy of the data. If that fails, sets
// `hasFailed` and returns false. If an earlier call has set it, writes nothing and returns false.
bool copyTo(std::streambuf* second, const char* bytes, std::streamsize count, bool* hasFailed) {
  constexpr std::string_view kNote = "Writing error happened";
  if (*hasFailed) return false;
  while (count > 0) {
    const std::streamsize done = second->sputn(bytes, count);
    if (done <= 0) {
      *hasFailed = true;
      second->sputn(kNote.data(), kNote.size());
      return false;
    }
    bytes += done;
    count -= done;
  }
  return true;
}

}  // namespace

// ---- Output

std::streambuf::int_type btkDirectOStreamBuf::overflow(int_type c) {
  if (traits_type::eq_int_type(c, traits_type::eof())) return traits_type::not_eof(c);
  const char byte = traits_type::to_char_type(c);
  return xsputn(&byte, 1) == 1 ? c : traits_type::eof();
}

std::streamsize btkForkOStreamBuf::xsputn(const char* bytes, std::streamsize count) {
  const std::streamsize done = first_->sputn(bytes, count);
  copyTo(second_, bytes, done, &hasFailed_);
  return done;
}

int btkForkOStreamBuf::sync() {
  if (!hasFailed_) hasFailed_ = second_->pubsync() != 0;
  return first_->pubsync();
}

btkForkOStream::btkForkOStream(btkOStream* first, btkOStream* second)
    : buffer_(first->OutputBuffer(), second->IsOpen() ? second->OutputBuffer() : nullptr),
      first_(first),
      second_(second) {
  if (first->IsOpen()) Attach(&buffer_, first->Serializer());
}

bool btkForkOStream::DoClose() {
  first_->Flush();
  second_->Flush();
  // A write that failed has marked only this stream, not the one behind it.
  return !(State() & BTK_STREAM_BAD) && (!first_->IsOpen() || first_->IsGood());
}

// ---- Input

int32_t btkForkIStreamBuf::ReadData(char* bytes, int32_t count) {
  // Return what has arrived and don't wait for more, because the peer may be waiting for an answer
  // first.
  if (traits_type::eq_int_type(source_->sgetc(), traits_type::eof())) return -1;
  const auto ready = std::clamp<std::streamsize>(source_->in_avail(), 1, count);
  const auto done = static_cast<int32_t>(source_->sgetn(bytes, ready));
  if (done <= 0) return -1;
  copyTo(copy_, bytes, done, &hasFailed_);
  return done;
}

btkForkIStream::btkForkIStream(btkIStream* source, btkOStream* copy)
    : source_(source),
      buffer_(source->InputBuffer(), copy->IsOpen() ? copy->OutputBuffer() : nullptr) {
  if (source->IsOpen()) Attach(&buffer_, source->Serializer());
}
