// Parsing formats without printing them: single specifications, and the messages of the host, whose
// arguments are numbered ("Model %0s has %1d parts"). Only programs outside the repository use this
// header.
#pragma once

#include <cstdint>
#include <string>

// ---- One specification

enum btkPrintfType : int32_t {
  BTK_PRINTF_INVALID = -1,
  BTK_PRINTF_INT = 1,
  BTK_PRINTF_DOUBLE = 2,
  BTK_PRINTF_TEXT = 3,
  BTK_PRINTF_WIDE_TEXT = 4,  // the formatter gets %s, as for paths: convert the argument first
  BTK_PRINTF_LONG = 5,       // a number of 32 bits
  BTK_PRINTF_PATH = 6,
  BTK_PRINTF_FILE_PATH = 7,
  BTK_PRINTF_INT64 = 8,
  BTK_PRINTF_POINTER = 9,
};

// Reads a single specification such as "%-5ld", and moves `*format` past it. `type` becomes the
// type of its argument, `spec` the same specification in the notation of print.h. Returns how many
// '*' it contains. Calls btk_abort when the specification is unknown.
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

// Determines how many arguments a message needs, and their types. The message is a text of the host
// application such as "Model %0s has %1d parts". Returns 0, or BTK_MESSAGE_WRONG if the message is
// invalid.
int32_t msg_format_scan_args(const char* format, btkMessageArguments* arguments);

// Converts the status of a file operation to an error code of the host application: 4 (not found)
// becomes -4, 105 (exists already) -5, 9 (can't be opened) -24, and any other number -1.
int32_t zem_status_to_tk_error(int32_t status);
