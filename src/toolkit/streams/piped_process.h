// A child process whose input and output are connected through pipes.
//
//   btkPipedProcess child;
//   if (!child.CreatePiped("sort", nullptr, btkProcess::PIPE_INPUT | btkProcess::PIPE_OUTPUT)) ...
//   child.Input() << "b\na\n";
//   child.Input().Close();  // a child that reads all of its input waits for this
//   child.Output().ReadString(line, '\n');
//
// The pipes remain open after GetExitCode, so the rest of the output can be read. The destructor
// closes them. If parent and child both write while the pipes are full, both wait for ever. To
// prevent that, call CheckOutput and CheckInput, or wait for their events. For a child that never
// reads, use Input().SetTimeout.
#pragma once

#include "toolkit/streams/pipe_stream.h"
#include "toolkit/streams/process.h"

class btkPipedProcess : public btkProcess {
 public:
  ~btkPipedProcess() override { Close(); }

  // `flags` say which streams get a pipe (PIPE_INPUT and so on). For the others, the child uses
  // those of this process.
  bool CreatePiped(const char* command, const char* folder, uint32_t flags);

  btkOPipeStream& Input() { return input_; }
  btkIPipeStream& Output() { return output_; }
  btkIPipeStream& Errors() { return errors_; }

 protected:
  int32_t Detach() override;  // also closes the pipes

 private:
  void closePipes();

  btkOPipeStream input_;
  btkIPipeStream output_, errors_;
};
