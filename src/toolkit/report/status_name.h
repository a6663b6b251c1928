// Only programs outside the repository call this function.
#pragma once

#include <cstdint>

const char* tk_status_name(int32_t status);  // "ZEM_TK_NO_ERROR" for 0; "" for an unknown code
