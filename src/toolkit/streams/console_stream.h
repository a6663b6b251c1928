// Text streams over the terminal of the process, wherever its standard streams lead.
//
// Without a terminal they are open all the same: the first read finds the end, the first write fails.
#pragma once

#include <fstream>

#include "toolkit/streams/stream.h"

class btkStdinStream : public btkIStream {
 public:
  btkStdinStream();

 private:
  std::filebuf console_;
};

// Both write to the same terminal, in the order in which they are flushed.
class btkStdoutStream : public btkOStream {
 public:
  btkStdoutStream();

 private:
  std::filebuf console_;
};
class btkStderrStream : public btkStdoutStream {};
