// Tasks: functions of other plug-in libraries. The CAD program loads such a library and calls its
// functions for this plug-in.
#ifndef ZEM_TASKS_H
#define ZEM_TASKS_H

#include "host/interface/common.h"

using ZemToolkitDll = struct ZemToolkitDllObject*;

struct ZemTaggedValue {
  int32_t kind;  // ZEM_VALUE_... (steps.h)
  union {
    int32_t integer;
    int32_t flag;
    double number;
    char* text;
    char16_t* wideText;
  };
};

struct ZemArgument {
  char16_t name[ZEM_NAME_SIZE];
  ZemTaggedValue value;
};

static_assert(sizeof(ZemArgument) == 80);

#endif
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemToolkitDllLoad, (const char16_t*, application), (const char16_t*, library),
             (const char16_t*, textDirectory), (int, unused1), (ZemToolkitDll*, handle),
             (int*, loadStatus), (void*, unused2))
ZEM_FUNCTION(ZemToolkitTaskExecute, (ZemToolkitDll, handle), (const char*, task),
             (const ZemArgument*, arguments), (ZemArgument**, results))
ZEM_FUNCTION(ZemToolkitDllUnload, (ZemToolkitDll, handle))
ZEM_FUNCTION(ZemArgumentZemarrayFree, (ZemArgument**, arguments))
ZEM_FUNCTION(ZemValuedataWstringSet, (ZemTaggedValue*, value), (const char16_t*, text))

#endif
