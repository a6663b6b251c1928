// Codes of the converter's own errors, besides those that name a call of the host.
//
// Those that mean missing geometry stand in "failErrorList" of the installed recipe, which makes them
// fail the job. With a shorter list the product is written without the missing thing.
#pragma once

#include <cstdint>

enum dtarnError : int32_t {
  DTARN_ERROR_MISSING_FILE = 56401,  // of a component that isn't loaded
  DTARN_ERROR_TOO_DEEP = 56402,
  DTARN_ERROR_COMPONENT = 56403,
  DTARN_ERROR_GEOMETRY = 56404,
  DTARN_ERROR_MODEL = 56405,  // the job's own model
  DTARN_ERROR_PLACEMENT = 56406,
  DTARN_ERROR_UNITS = 56407,
  DTARN_ERROR_LOOK = 56408,  // colours and normals: the shape is whole
  DTARN_ERROR_OTHER_MODEL = 56409,
  DTARN_ERROR_MACRO = 56410,
  DTARN_ERROR_CUT_SHORT = 56411,
  DTARN_ERROR_SURFACE = 56412,  // the exact form of a face, which has triangles instead
  DTARN_ERROR_AUTHENTICATION = 56413,
  DTARN_ERROR_MODEL_IN_USE = 56414,
  DTARN_ERROR_VISIT = 56415,
  DTARN_ERROR_MODEL_STAYS = 56416,  // another one would have to take its place
  DTARN_ERROR_NO_CHANGED_MODEL = 56417,
  DTARN_ERROR_NAME_TAKEN = 56418,
};
