// The collections of basic types for callers that take no exceptions.
//
// A function that fails answers the uninit value of its result (129, -2147483647, 9e125, the uninit
// string, the uninit marker) and keeps the exception until the next call of one of them. One thread
// at a time. Whoever is given an object gives it back with cipReleaseObject, and a string with
// xstring_c_release.
#pragma once

#include "objects/xcontainers.h"

// ---- Any object. These pass exceptions on

bool cipIsRefCounted(xobject* object);
void cipReleaseObject(xobject* object);  // an object that isn't counted is destroyed
const xrtti* cipGetType(xobject* object);
__xstring_c cipGetTypeName(xobject* object);
// True for null, false for the uninit marker.
bool cipIsSameType(xobject* object, const xrtti& type);
bool cipIsKindOf(xobject* object, const xrtti& type);
void cipPrintObject(xobject* object);  // on standard output, without a line end

// ---- The last exception

void cipSetLastException(xthrowable* exception);
void cipClearLastException();
// With a reference for the caller. One that isn't counted stays ours until the next call.
xthrowable* cipGetLastException();
xthrowable* cipTakeLastException();  // hands it over
bool cipHasLastException();

// ---- Collections: cipIntSeqGet, cipStringDictPut, ...

// A truth is 0, 1 or 129. String results are written in any case, others on success only.
#define X_DECLARE(E, T, In, Out)                                                        \
  xbasicdictionary<T>* cip##E##DictCreate();                                            \
  xbool cip##E##DictGet(xbasicdictionary<T>* dictionary, const char* key, Out* value);  \
  xbool cip##E##DictValueAt(xbasicdictionary<T>* dictionary, int slot, Out* value);     \
  xbool cip##E##DictKeyAt(xbasicdictionary<T>* dictionary, int slot, __xstring_c* key); \
  void cip##E##DictRemove(xbasicdictionary<T>* dictionary, const char* key);            \
  void cip##E##DictRemoveAt(xbasicdictionary<T>* dictionary, int slot);                 \
  void cip##E##DictPut(xbasicdictionary<T>* dictionary, const char* key, In value);     \
  void cip##E##DictSetValueAt(xbasicdictionary<T>* dictionary, int slot, In value);     \
  xbasicsequence<T>* cip##E##SeqCreate();                                               \
  Out cip##E##SeqGet(xbasicsequence<T>* sequence, int index);                           \
  int cip##E##SeqGetArraySize(xbasicsequence<T>* sequence);                             \
  void cip##E##SeqInsert(xbasicsequence<T>* sequence, int index, In value);             \
  void cip##E##SeqInsertSequence(xbasicsequence<T>* sequence, int index,                \
                                 xbasicsequence<T>* other);                             \
  void cip##E##SeqRemoveRange(xbasicsequence<T>* sequence, int a, int b);               \
  void cip##E##SeqSet(xbasicsequence<T>* sequence, int index, In value);

X_DECLARE(Bool, xbool, xbool, xbool)
X_DECLARE(Int, xint, xint, xint)
X_DECLARE(Real, xreal, xreal, xreal)
X_DECLARE(String, xstring, const char*, __xstring_c)
#undef X_DECLARE
