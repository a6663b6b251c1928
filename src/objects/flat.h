// The collections of basic types as plain functions, for callers that can't handle exceptions. Only
// programs outside the repository use this header.
//
// A function that fails returns the uninit value of its result type: 129, -2147483647, 9e125, the
// uninit string or the uninit marker. The exception is kept as the "last exception" until the next
// call of a collection function. Only one thread at a time may call these functions. The caller
// releases returned objects with cipReleaseObject, and returned strings with xstring_c_release.
#pragma once

#include "objects/xcontainers.h"

// ---- Any object

// Functions for objects of any class. Unlike the functions for collections below, they don't catch
// exceptions.
bool cipIsRefCounted(xobject* object);
void cipReleaseObject(xobject* object);  // an object that isn't counted is destroyed
const xrtti* cipGetType(xobject* object);
__xstring_c cipGetTypeName(xobject* object);
// Return whether an object belongs to exactly this type, or to this type or one derived from it.
// They return true for a null pointer and false for the uninit marker, the address that stands for
// a pointer which was never set.
bool cipIsSameType(xobject* object, const xrtti& type);
bool cipIsKindOf(xobject* object, const xrtti& type);
void cipPrintObject(xobject* object);  // on standard output, without a newline at the end

// ---- The last exception

void cipSetLastException(xthrowable* exception);
void cipClearLastException();
// Returns the last exception, or null. The caller gets a reference to it. If its type isn't
// reference-counted, the exception is only valid until the next call.
xthrowable* cipGetLastException();
xthrowable* cipTakeLastException();  // makes the caller the owner
bool cipHasLastException();

// ---- Collections: cipIntSeqGet, cipStringDictPut, ...

// Declares the functions for sequences and dictionaries with elements of one type, such as
// cipIntSeqGet; E is the part "Int" of their names. A function of type xbool returns 1 (true), 0
// (false) or 129 (failed). When it returns a value through a pointer, it writes that only on
// success; a string is always written.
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
