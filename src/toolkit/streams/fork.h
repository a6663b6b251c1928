// Streams that duplicate data: output goes to two streams, or input is copied to a second stream
// while it is read.
//
// Only the first stream counts for success. If writing to the second one fails, a message about
// that is written to it, and nothing more after that. The caller owns both streams and has to keep
// them open while the fork is in use.
#pragma once

#include <streambuf>

#include "toolkit/streams/buffer.h"
#include "toolkit/streams/stream.h"

// An output buffer that keeps nothing but passes everything on at once. So no data is left in it
// when the stream behind it is closed or moved.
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
  // Flushes the two streams to which this stream writes all data, but doesn't close them. Returns
  // false if the first one has failed. A failure of the second one doesn't matter.
  bool DoClose() override;

 private:
  btkForkOStreamBuf buffer_;
  btkOStream *first_, *second_;
};

// A stream that reads from `source` and writes everything that it reads to `copy`. It reads ahead,
// so the position of `source` is usually further than that of this stream.
class btkForkIStream : public btkIStream {
 public:
  btkForkIStream(btkIStream* source, btkOStream* copy);
  bool IsCut() const override { return source_->IsCut(); }

 private:
  btkIStream* source_;
  btkForkIStreamBuf buffer_;
};
