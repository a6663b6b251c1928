// Streams for the ends of pipes. A child process can use them as its input or output.
//
// Written data reaches the pipe only when the stream is flushed or closed. A program that writes to
// a pipe and reads from it as well has to flush first, and may write at most 64 KB before it reads.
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

  // Makes the stream read from the pipe `readEnd`, which it then owns. Closes the previous pipe. A
  // null `serializer` means that values are read as they are in memory.
  void Attach(win::Handle readEnd, btkIOSerializer* serializer = nullptr);
  // Gives up the pipe: returns its handle, which the caller has to close, or INVALID_HANDLE if
  // there is none. Data that was read ahead is lost.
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
  win::Handle Detach();  // flushes first
  // Returns the handle of the pipe. Flushes the stream first, so that a child's output comes after
  // the data written before.
  win::Handle GetHandle() override;

 protected:
  bool DoClose() override;  // false when the reader didn't accept everything

 private:
  std::unique_ptr<xopipebuf> pipe_;
};

// A new pipe, with streams for both of its ends.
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
