// A child process whose input and output are connected through pipes. Only programs outside the
// repository use this header.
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

  // Starts a child process, and returns false if that fails. The PIPE_ flags in `flags` say which
  // of its streams are pipes to this process. For the others, it uses the standard streams of this
  // process.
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
