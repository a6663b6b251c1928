// One flow of bytes into two: what is written goes to two streams, or what is read is copied to another one.
//
// The first stream counts. When the second one fails, it gets a line that says so and nothing more, and the first goes
// on. Both stay the caller's, who keeps them open while he uses the fork, and there until it is closed.
#pragma once

#include <streambuf>

#include "toolkit/streams/buffer.h"
#include "toolkit/streams/stream.h"

// Output that goes on at once, so that nothing waits here when a target is closed or moved.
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
  bool hasFailed_;  // the second
};

class btkForkIStreamBuf : public btkIStreamBuf {
 public:
  btkForkIStreamBuf(std::streambuf* source, std::streambuf* copy)
      : source_(source), copy_(copy), hasFailed_(!copy) {}

 private:
  int32_t ReadData(char* bytes, int32_t count) override;

  std::streambuf *source_, *copy_;
  bool hasFailed_;  // the copy
};

class btkForkOStream : public btkOStream {
 public:
  btkForkOStream(btkOStream* first, btkOStream* second);
  ~btkForkOStream() override { Close(); }

 protected:
  bool DoClose() override;  // flushes both, and closes neither. False when the first has failed

 private:
  btkForkOStreamBuf buffer_;
  btkOStream *first_, *second_;
};

// Reads ahead: the source isn't where the reader of the fork is.
class btkForkIStream : public btkIStream {
 public:
  btkForkIStream(btkIStream* source, btkOStream* copy);
  bool IsCut() const override { return source_->IsCut(); }

 private:
  btkIStream* source_;
  btkForkIStreamBuf buffer_;
};
