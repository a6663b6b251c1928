// Streams over the ends of pipes. A child can have one for its input or output.
//
// Output reaches the pipe when it is flushed or closed. Who reads from a pipe that he writes to himself flushes
// first, and writes no more than the system keeps (64 KB).
#pragma once

#include "toolkit/streams/channel.h"
#include "toolkit/streams/process.h"

class btkIPipeStream : public btkICLStream, public btkProcess::IStream {
 public:
  btkIPipeStream() = default;
  explicit btkIPipeStream(win::Handle readEnd, btkIOSerializer* serializer = nullptr) {
    Attach(readEnd, serializer);
  }
  ~btkIPipeStream() override { Close(); }

  // Closes what was attached before, and later this end. Null: values in host order.
  void Attach(win::Handle readEnd, btkIOSerializer* serializer = nullptr);
  // The end is the caller's from now on; INVALID_HANDLE when there is none. What was read ahead is lost.
  win::Handle Detach();
  win::Handle GetHandle() override { return pipe_ ? pipe_->GetHandle() : win::INVALID_HANDLE; }

 protected:
  bool DoClose() override;

 private:
  std::unique_ptr<xipipebuf> pipe_;
};

class btkOPipeStream : public btkOCLStream, public btkProcess::OStream {
 public:
  btkOPipeStream() = default;
  explicit btkOPipeStream(win::Handle writeEnd, btkIOSerializer* serializer = nullptr) {
    Attach(writeEnd, serializer);
  }
  ~btkOPipeStream() override { Close(); }

  void Attach(win::Handle writeEnd, btkIOSerializer* serializer = nullptr);
  win::Handle Detach();              // after writing what waits
  win::Handle GetHandle() override;  // after writing what waits: a child's output comes behind it

 protected:
  bool DoClose() override;  // false when the reader didn't take all

 private:
  std::unique_ptr<xopipebuf> pipe_;
};

// Both ends of a new pipe.
class btkPipeStream : public btkObject {
 public:
  ~btkPipeStream() override { Close(); }

  bool Open();
  void Close();
  bool IsOpen() const { return isOpen_; }
  btkIPipeStream& Input() { return input_; }
  btkOPipeStream& Output() { return output_; }

 private:
  bool isOpen_ = false;
  btkIPipeStream input_;
  btkOPipeStream output_;
};
