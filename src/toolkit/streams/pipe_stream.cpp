#include "toolkit/streams/pipe_stream.h"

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

win::Handle btkOPipeStream::GetHandle() {
  return pipe_ && pipe_->pubsync() == 0 ? pipe_->GetHandle() : win::INVALID_HANDLE;
}

bool btkOPipeStream::DoClose() {
  const bool isWritten = (!pipe_ || pipe_->Close()) && !(State() & BTK_STREAM_BAD);
  pipe_.reset();
  return isWritten;
}

// ---- Both

bool btkPipeStream::Open() {
  Close();
  btkPipeHandle readEnd, writeEnd;
  isOpen_ = btkPipeHandle::CreatePipe(&writeEnd, &readEnd);
  if (!isOpen_) return false;
  input_.Attach(readEnd.Handle());
  output_.Attach(writeEnd.Handle());
  return true;
}

void btkPipeStream::Close() {
  input_.Close();
  output_.Close();
  isOpen_ = false;
}
