#include "toolkit/streams/pipe_stream.h"

#include "toolkit/processes/primitives.h"

namespace {

btkIOSerializer* orBinary(btkIOSerializer* serializer) {
  return serializer ? serializer : btkBinarySerializer::Instance();
}

}  // namespace

// ---- Reading

void btkIPipeStream::Attach(win::Handle readEnd, btkIOSerializer* serializer) {
  Close();
  pipe_ = std::make_unique<xipipebuf>(readEnd);
  btkICLStream::Attach(pipe_.get(), orBinary(serializer));
}

win::Handle btkIPipeStream::Detach() {
  const win::Handle readEnd = pipe_ ? pipe_->Detach() : win::INVALID_HANDLE;
  Close();
  return readEnd;
}

bool btkIPipeStream::DoClose() {
  pipe_.reset();
  return true;
}

// ---- Writing

void btkOPipeStream::Attach(win::Handle writeEnd, btkIOSerializer* serializer) {
  Close();
  pipe_ = std::make_unique<xopipebuf>(writeEnd);
  btkOCLStream::Attach(pipe_.get(), orBinary(serializer));
}

win::Handle btkOPipeStream::Detach() {
  const win::Handle writeEnd = pipe_ ? pipe_->Detach() : win::INVALID_HANDLE;
  Close();
  return writeEnd;
}

bool btkOPipeStream::DoClose() {
  const bool isWritten = !pipe_ || pipe_->Close();
  pipe_.reset();
  return isWritten;
}

// ---- Both

bool btkPipeStream::Open() {
  Close();
  win::Handle readEnd, writeEnd;
  isOpen_ = Pipe_Create(&writeEnd, &readEnd, false);
  if (!isOpen_) return false;
  input_.Attach(readEnd);
  output_.Attach(writeEnd);
  return true;
}

void btkPipeStream::Close() {
  input_.Close();
  output_.Close();
  isOpen_ = false;
}
