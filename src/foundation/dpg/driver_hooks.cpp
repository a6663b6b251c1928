#include "foundation/dpg/driver_hooks.h"

#include "foundation/dpg/message_line.h"

namespace {

void printMessage(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  dpgMessageWrite(true, dpgMessageFormat(format, arguments));
  va_end(arguments);
}

}  // namespace

dpgDriverHooks dpgDriver = {
    printMessage,
    [] { return false; },
    [] {},
    [](int32_t, int32_t) { return 0; },
};
