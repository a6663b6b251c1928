// Codes of the converter's own errors, besides those that name a call of the host.
#pragma once

#include <cstdint>

enum dtarnError : int32_t {
  DTARN_ERROR_PENDING = 56400,       // content that can't be converted yet
  DTARN_ERROR_MISSING_FILE = 56401,  // of a component that isn't loaded
  DTARN_ERROR_TOO_DEEP = 56402,
  DTARN_ERROR_COMPONENT = 56403,
  DTARN_ERROR_GEOMETRY = 56404,
  DTARN_ERROR_MODEL = 56405,  // the job's own model
};
