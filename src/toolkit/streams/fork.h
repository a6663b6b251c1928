// Streams that duplicate data: output goes to two streams, or input is copied to a second stream
// while it is read.
//
// Only the first stream counts for success. If writing to the second one fails, it gets a line that
// says so, and nothing more. The caller owns both streams and has to keep them open while the fork
// is in use.
#pragma once

#include <streambuf>

#include "toolkit/streams/buffer.h"
#include "toolkit/streams/stream.h"

// An output buffer that passes everything on at once, so that no data is left in it when a target
// is closed or moved.
class btkDirectOStreamBuf : public std::streambuf {
 protected:
  int_type overflow(int_type c) final;
};

class btkForkOStreamBuf : public btkDirectOStreamBuf {
 public:
  btkForkOStreamBuf(std::streambuf* first, std::streambuf* second)
      : first_(first), second_(second), hasFailed_(!second) {}

 protected:
  std::streamsize xsputn(const char* bytes, std::streamsize count) override;
  int sync() override;

 private:
  std::streambuf *first_, *second_;
  bool hasFailed_;  // whether writing to `second_` has failed
};

class btkForkIStreamBuf : public btkIStreamBuf {
 public:
  btkForkIStreamBuf(std::streambuf* source, std::streambuf* copy)
      : source_(source), copy_(copy), hasFailed_(!copy) {}

 private:
  int32_t ReadData(char* bytes, int32_t count) override;

  std::streambuf *source_, *copy_;
  bool hasFailed_;  // whether writing to `copy_` has failed
};

class btkForkOStream : public btkOStream {
 public:
  btkForkOStream(btkOStream* first, btkOStream* second);
  ~btkForkOStream() override { Close(); }

 protected:
  // Flushes both streams without closing them; false when the first one failed.
  bool DoClose() override;

 private:
  btkForkOStreamBuf buffer_;
  btkOStream *first_, *second_;
};

// Reads ahead from the source, so the source's position is usually further than that of the fork.
class btkForkIStream : public btkIStream {
 public:
  btkForkIStream(btkIStream* source, btkOStream* copy);
  bool IsCut() const override { return source_->IsCut(); }

 private:
  btkIStream* source_;
  btkForkIStreamBuf buffer_;
};
