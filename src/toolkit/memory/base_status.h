// Results of the operations on memory, arrays and what is built on them: 0 is success.
//
// A numbering of its own, beside that of core/status.h. The operations answer it as an int32_t.
#pragma once

#include <cstdint>

enum class btkBaseStatus : int32_t {
#define BTK_BASE_STATUS(number, name) name = number,
#include "toolkit/memory/base_status.inc"
#undef BTK_BASE_STATUS
};

const char* error_macro_name(int32_t status);  // "Unknown error macro." for a number without a name
