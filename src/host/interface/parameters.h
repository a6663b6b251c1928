// Named values of models, features and annotation elements.
#ifndef ZEM_PARAMETERS_H
#define ZEM_PARAMETERS_H

#include "host/interface/common.h"

// Lays out parameter values and declares the calls that find and read them. ZemParameterVisit
// passes a ZemParameter to its callbacks and ZemParameterInit fills one from an owner and a name;
// the value getters then take it and write a ZemParamvalue.
enum ZemParamType : int {
  ZEM_PARAM_DOUBLE = 50,
  ZEM_PARAM_STRING = 51,
  ZEM_PARAM_INTEGER = 52,
  ZEM_PARAM_BOOLEAN = 53,
  ZEM_PARAM_NOTE_ID = 54,
  ZEM_PARAM_VOID = 57,
};

// `type` tells which union member is valid, so read it first: 51 means `line`, 53 means `boolean`,
// which is just 16 bits wide.
struct ZemParamvalue {
  int32_t type;  // ZEM_PARAM_...
  union {
    double number;
    char16_t line[ZEM_LINE_SIZE];
    int32_t integer;
    int16_t boolean;
  };
};

struct ZemNamedParamvalue {
  char16_t name[ZEM_NAME_SIZE];
  ZemParamvalue value;
};

struct ZemParameter {
  ZemModelitem owner;
  char16_t name[ZEM_NAME_SIZE];
};

// The double aligns the union to 8 bytes, so 4 bytes of padding follow `type`, and the union takes
// the other 168.
static_assert(sizeof(ZemParamvalue) == 176 && offsetof(ZemParamvalue, number) == 8);

using ZemParameterFilter = int (*)(const ZemParameter* parameter, void* data);
using ZemParameterAction = int (*)(const ZemParameter* parameter, int status, void* data);

#endif
#ifdef ZEM_FUNCTION

// The filter comes before the action here, the reverse of ZemSolidQuiltVisit.
ZEM_FUNCTION(ZemParameterVisit, (const ZemModelitem*, owner), (ZemParameterFilter, filter),
             (ZemParameterAction, action), (void*, data))
ZEM_FUNCTION(ZemParameterInit, (const ZemModelitem*, owner), (const char16_t*, name),
             (ZemParameter*, parameter))
ZEM_FUNCTION(ZemParameterValueGet, (const ZemParameter*, parameter), (ZemParamvalue*, value))
ZEM_FUNCTION(ZemParameterValueWithUnitsGet, (const ZemParameter*, parameter),
             (ZemParamvalue*, value), (ZemUnit*, unit))
ZEM_FUNCTION(ZemParameterUnitsGet, (const ZemParameter*, parameter), (ZemUnit*, unit))
ZEM_FUNCTION(ZemParameterDesignationVerify, (const ZemParameter*, parameter), (int*, flag))

#endif
