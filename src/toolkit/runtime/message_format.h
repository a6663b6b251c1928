// Formats that aren't printed as they are: one specification at a time, and the host's messages, whose
// arguments have numbers ("Model %0s has %1d parts").
#pragma once

#include <cstdint>
#include <string>

// ---- One specification

enum btkPrintfType : int32_t {
  BTK_PRINTF_INVALID = -1,
  BTK_PRINTF_INT = 1,
  BTK_PRINTF_DOUBLE = 2,
  BTK_PRINTF_TEXT = 3,
  BTK_PRINTF_WIDE_TEXT =
      4,                // for the formatter it becomes %s, as paths do: turn the argument first
  BTK_PRINTF_LONG = 5,  // 32 bits
  BTK_PRINTF_PATH = 6,
  BTK_PRINTF_FILE_PATH = 7,
  BTK_PRINTF_INT64 = 8,
  BTK_PRINTF_POINTER = 9,
};

// Takes the specification that begins with the '%' at `*format`, in the spelling of print.h. The answer is the
// number of its '*'. One that isn't known aborts.
int parse_conver_spec(const char** format, btkPrintfType* type, std::string* spec);

// ---- Messages of the host

enum btkMessageType : int32_t {
  BTK_MESSAGE_NONE = 0,
  BTK_MESSAGE_INT = 1,
  BTK_MESSAGE_DOUBLE = 2,
  BTK_MESSAGE_WIDE_TEXT = 3,
  BTK_MESSAGE_TEXT = 4,
};
struct btkMessageArguments {
  int32_t count;
  struct {
    btkMessageType type;
    int64_t value;
  } at[10];
};

constexpr int32_t BTK_MESSAGE_WRONG = -30;

// What a message takes. 0, or BTK_MESSAGE_WRONG.
int32_t msg_format_scan_args(const char* format, btkMessageArguments* arguments);

// The status of a file operation as the host numbers it.
int32_t zem_status_to_tk_error(int32_t status);
