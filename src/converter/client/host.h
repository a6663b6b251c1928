// The host's functions, as the converter calls them: ZemMdlTypeGet(model, &type).
//
// Each stub looks its function up in the table that the host handed over at start-up, adds the
// application id and answers what the host answers. A function that the host lacks is reported at
// each call and answers ZEM_TK_GENERAL_ERROR, so callers treat every status but 0 as a failure.
//
// Start-up and the table: client.h. Functions that need no host (texts, values): records.h.
#pragma once

#include "converter/client/records.h"
#include "host/interface/pairs.h"
#include "host/interface/zem.h"

#define ZEM_FUNCTION(name, ...) int name(ZEM_PARAMETERS(__VA_ARGS__));
#define ZEM_FUNCTION_WITH_MESSAGE_DIR(name, ...) int name(ZEM_PARAMETERS(__VA_ARGS__));
#include "host/interface/functions.inc"

// Asks the host to end this application; the host does so once the running callback has returned.
void zem_term();

// The functions for arrays take the address of any typed array variable.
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
