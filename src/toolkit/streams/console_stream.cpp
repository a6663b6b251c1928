#include "toolkit/streams/console_stream.h"

namespace {
constexpr char kConsole[] = "/dev/tty";
}

btkStdinStream::btkStdinStream() {
  Attach(&console_, btkAsciiSerializer::Instance());
  console_.open(kConsole, std::ios_base::in);
}

btkStdoutStream::btkStdoutStream() {
  Attach(&console_, btkAsciiSerializer::Instance());
  // Open the terminal for reading as well. If it were opened only for writing and there is no
  // terminal, the system would create a file called /dev/tty.
  console_.open(kConsole, std::ios_base::in | std::ios_base::out);
}
