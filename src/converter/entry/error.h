// Codes of the converter's own errors. Errors that come from a call of the host have other codes.
//
// Errors that mean missing geometry are listed under "failErrorList" in the installed recipe, so
// they make the job fail. If a code is removed from that list, the product is written without the
// missing item.
#pragma once

#include <cstdint>

enum dtarnError : int32_t {
  DTARN_ERROR_MISSING_FILE = 56401,  // the file of a component wasn't found
  DTARN_ERROR_TOO_DEEP = 56402,
  DTARN_ERROR_COMPONENT = 56403,
  DTARN_ERROR_GEOMETRY = 56404,
  DTARN_ERROR_MODEL = 56405,  // the job's own model
  DTARN_ERROR_PLACEMENT = 56406,
  DTARN_ERROR_UNITS = 56407,
  DTARN_ERROR_LOOK = 56408,  // a colour, texture or normal is wrong; the shape is complete
  DTARN_ERROR_OTHER_MODEL = 56409,
  DTARN_ERROR_MACRO = 56410,
  DTARN_ERROR_CUT_SHORT = 56411,
  DTARN_ERROR_SURFACE = 56412,  // a face has no exact form and is written as triangles
  DTARN_ERROR_AUTHENTICATION = 56413,
  DTARN_ERROR_MODEL_IN_USE = 56414,
  DTARN_ERROR_VISIT = 56415,
  DTARN_ERROR_MODEL_STAYS = 56416,  // a model can't be replaced by another one of the same name
  DTARN_ERROR_NO_CHANGED_MODEL = 56417,
  DTARN_ERROR_NAME_TAKEN = 56418,
};
