// Text streams for the terminal of the process, even if its standard streams are redirected. Only
// programs outside the repository use this header.
//
// Without a terminal, the first read finds the end of the data, and the first write fails.
#pragma once

#include <fstream>

#include "toolkit/streams/stream.h"

class btkStdinStream : public btkIStream {
 public:
  btkStdinStream();

 private:
  std::filebuf console_;
};

// Writes to the terminal, even if standard output is redirected to a file. btkStderrStream does the
// same. Texts from the two appear in the order in which they are flushed.
class btkStdoutStream : public btkOStream {
 public:
  btkStdoutStream();

 private:
  std::filebuf console_;
};
class btkStderrStream : public btkStdoutStream {};
