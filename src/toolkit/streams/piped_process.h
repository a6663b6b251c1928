// A child whose input is written and whose output is read through pipes.
//
//   btkPipedProcess child;
//   if (!child.CreatePiped("sort", nullptr, btkProcess::PIPE_INPUT | btkProcess::PIPE_OUTPUT)) ...
//   child.Input() << "b\na\n";
//   child.Input().Close();  // a child that reads to the end of its input waits for this
//   child.Output().ReadString(line, '\n');
//
// The pipes stay open after GetExitCode, so that the rest can be read, and close with the object. A child that writes
// while its parent writes, too, makes both wait when the pipes are full: ask CheckOutput and CheckInput, or wait for
// their events. Input().SetTimeout helps against a child that never reads.
#pragma once

#include "toolkit/streams/pipe_stream.h"
#include "toolkit/streams/process.h"

class btkPipedProcess : public btkProcess {
 public:
  ~btkPipedProcess() override { Close(); }

  // Streams without a PIPE_ flag are those of this process.
  bool CreatePiped(const char* command, const char* folder, uint32_t flags);

  btkOPipeStream& Input() { return input_; }
  btkIPipeStream& Output() { return output_; }
  btkIPipeStream& Errors() { return errors_; }

 protected:
  int32_t Detach() override;  // closes the pipes, too

 private:
  void closePipes();

  btkOPipeStream input_;
  btkIPipeStream output_, errors_;
};
