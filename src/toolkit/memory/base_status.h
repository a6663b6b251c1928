// Status codes of the functions for memory, arrays and everything built on them. 0 is success.
//
// These numbers are different from those in core/status.h. Functions return them as int32_t.
#pragma once

#include <cstdint>

enum class btkBaseStatus : int32_t {
#define BTK_BASE_STATUS(number, name) name = number,
#include "toolkit/memory/base_status.inc"
#undef BTK_BASE_STATUS
};

const char* error_macro_name(int32_t status);  // "Unknown error macro." for a number without a name
