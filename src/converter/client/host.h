// Declares the host's functions in the form in which the converter calls them, such as
// ZemMdlTypeGet(model, &type).
//
// Each function finds the host's function in the table that the host has passed at start-up, calls
// it with the application id as an additional argument, and returns its status. If the host lacks
// the function, that is reported and the result is ZEM_TK_GENERAL_ERROR, so callers must treat
// every status except 0 as a failure.
//
// client.h explains the start-up. records.h declares functions that don't need the host.
#pragma once

#include "converter/client/records.h"
#include "host/interface/pairs.h"
#include "host/interface/zem.h"

#define ZEM_FUNCTION(name, ...) int name(ZEM_PARAMETERS(__VA_ARGS__));
#define ZEM_FUNCTION_WITH_MESSAGE_DIR(name, ...) int name(ZEM_PARAMETERS(__VA_ARGS__));
#include "host/interface/functions.inc"

// Asks the host to end this application; the host does so once the running callback has returned.
void zem_term();

// Many functions of the host need a void** for an array that they return. The templates below also
// accept the address of a variable with another pointer type, such as a double**.
template <class T>
int ZemArrayAlloc(int count, int growthStep, T** array) {
  return ZemArrayAlloc(count, static_cast<int>(sizeof(T)), growthStep,
                       reinterpret_cast<void**>(array));
}
template <class T>
int ZemArrayObjectAdd(T** array, int count, const T* elements) {
  return ZemArrayObjectAdd(reinterpret_cast<void**>(array), count,
                           static_cast<const void*>(elements));
}
template <class T>
int ZemArrayFree(T** array) {
  return ZemArrayFree(reinterpret_cast<void**>(array));
}
