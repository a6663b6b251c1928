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
  // With `out` alone, a file would be created if there is no terminal.
  console_.open(kConsole, std::ios_base::in | std::ios_base::out);
}
