/*
 * Offers the objects, dictionaries and sequences of the framework as plain functions that report
 * errors without throwing xthrowable pointers. Each collection function goes through guarded,
 * which clears the last exception, runs the action and, on failure, stores what was thrown in
 * lastException and returns an uninit value or nothing. Callers therefore check
 * cipHasLastException after a call and before the next collection call, which clears it again. The
 * object functions at the top don't touch that state and accept null and uninit pointers.
 */
#include "objects/flat.h"

#include <iostream>

#include "objects/traverser.h"

// ---- Any object

bool cipIsRefCounted(xobject* object) { return xisobject(object) && object->isRefCounted(); }

// Ends the caller's use of an object in the way its type requires: a counted object loses one
// reference, any other is destroyed at once. Null and uninit pointers are ignored.
void cipReleaseObject(xobject* object) {
  if (!xisobject(object)) return;
  if (object->isRefCounted()) {
    object->xrelease();
  } else {
    object->xdestroy();
  }
}

const xrtti* cipGetType(xobject* object) {
  return xisobject(object) ? &object->getRtti() : nullptr;
}

// For null or uninit the name is taken from a default xstring, so both cases go through the same
// conversion.
__xstring_c cipGetTypeName(xobject* object) {
  return (xisobject(object) ? object->getTypeName() : xstring()).getxstring_c();
}

// Null counts as a match for every type, while an uninit pointer matches none: it isn't an object,
// and !object is false for it.
bool cipIsSameType(xobject* object, const xrtti& type) {
  return xisobject(object) ? object->isSame(type) : !object;
}

// Treats null and uninit as cipIsSameType does, but leaves the decision for real objects to
// isAssignableFrom, not to isSame.
bool cipIsKindOf(xobject* object, const xrtti& type) {
  return xisobject(object) ? object->isAssignableFrom(type) : !object;
}

void cipPrintObject(xobject* object) {
  if (xisobject(object)) {
    cipPrint(object, std::cout);
  } else {
    // A pointer that isn't null and still isn't an object is the uninit marker, hence the two
    // words.
    std::cout << (object ? "uninit" : "nil");
  }
}

// ---- The last exception

namespace {

// The last exception that a function of this file has caught, or null. One reference to it is held;
// an exception whose type isn't reference-counted is deleted with cipClearLastException.
xthrowable* lastException = nullptr;

}  // namespace

void cipSetLastException(xthrowable* exception) {
  // Needed when the same exception is set again: clearing first could release its last reference,
  // and the attach below would then touch a destroyed object.
  if (exception == lastException) return;
  cipClearLastException();
  xrcattach(exception);
  lastException = exception;
}

// The variable is set to null before the release, so code that runs during the destruction doesn't
// find the old pointer there. A second call finds null and does nothing.
void cipClearLastException() { cipReleaseObject(std::exchange(lastException, nullptr)); }

// Adds a reference for the caller, who has to release it. The stored exception stays in place, so
// repeated calls return the same one.
xthrowable* cipGetLastException() {
  xrcattach(lastException);
  return lastException;
}

// Hands the stored reference over to the caller without adding one. Afterwards cipHasLastException
// returns false.
xthrowable* cipTakeLastException() { return std::exchange(lastException, nullptr); }

bool cipHasLastException() { return lastException; }

// ---- Collections

namespace {

// Returns the marker for "no value" of a type. Strings have their own marker function; if
// constexpr keeps the other branch from being instantiated for them.
template <class T>
T uninit() {
  if constexpr (std::is_same_v<T, xstring>)
    return xstring::uninit();
  else
    return xreserved<T>::uninit;
}

// Converts a result to the type that plain C functions return: a string to an __xstring_c, any
// other value to itself.
template <class T>
T plain(T value) {
  return value;
}
// Being no template, this overload is preferred for an xstring; other types use the one above.
__xstring_c plain(const xstring& value) { return value.getxstring_c(); }

// Runs `action` and returns its result. If it throws, stores the exception for cipGetLastException
// and returns `failed`.
template <class Result, class Action>
Result guarded(Result failed, Action action) {
  // Clearing first means that after a successful call no exception from an earlier one is left.
  cipClearLastException();
  try {
    return action();
  } catch (xthrowable* thrown) {
    // For a counted type, the exception arrives with one reference, storing it adds a second, and
    // the release below drops the first. That leaves exactly the one that lastException holds.
    cipSetLastException(thrown);
    thrown->xrelease();
  }
  return failed;
}

// Runs `action` with a collection, which is kept alive during the call. If it throws, stores the
// exception for cipGetLastException and returns `failed`.
template <class Result, class Collection, class Action>
Result with(Collection* collection, Result failed, Action action) {
  return guarded(failed, [&]() -> Result {
    // Thrown inside guarded, so a null or uninit collection is reported like any other failure.
    // The check must come before the handle is made.
    if (!xisobject(collection)) cipXNotInitialized::Throw();
    const xrchandle<Collection> held = collection;
    return action(*collection);
  });
}

// Adapts an action without a result to with, which needs one. The value is dropped, so callers
// learn of a failure only through cipHasLastException.
template <class Collection, class Action>
void change(Collection* collection, Action action) {
  with(collection, false, [&](Collection& held) {
    action(held);
    return true;
  });
}

template <class Collection>
Collection* createCollection() {
  return guarded(xuninit<Collection>(), [] {
    auto* created = new Collection;
    // Gives the new collection the one reference that the caller receives and later releases, for
    // instance with cipReleaseObject.
    created->xattach();
    return created;
  });
}

// Calls `read` to get a value from a collection, and stores the value in *result. Returns 1, 0 when
// the collection has no such value, or 129 (uninit) after an exception.
template <class T, class Collection, class Out, class Read>
xbool take(Collection* collection, Out* result, Read read) {
  T value = uninit<T>();
  const xbool found = with(collection, uninit<xbool>(),
                           [&](Collection& held) -> xbool { return read(held, &value); });
  // A string result is written in every case, so after a miss or an exception *result gets
  // whatever value holds, which starts as uninit. Other types are written only when found is 1: if
  // an int key is missing, *result keeps its old content. A null result skips the write.
  if (std::is_same_v<T, xstring> || found == 1) {
    if (result) *result = plain(value);
  }
  return found;
}

}  // namespace

// Defines the dictionary and sequence functions for one element type. E goes into the function
// names, T is the element type of the collection, In the type of value parameters and Out the type
// of results. Keys are read as xstring whatever T is. InsertSequence checks and holds the second
// sequence itself, because with does this only for the first.
#define X_DEFINE(E, T, In, Out)                                                                   \
  xbasicdictionary<T>* cip##E##DictCreate() { return createCollection<xbasicdictionary<T>>(); }   \
  xbool cip##E##DictGet(xbasicdictionary<T>* dictionary, const char* key, Out* value) {           \
    return take<T>(dictionary, value, [=](auto& d, T* found) { return d.get(key, found); });      \
  }                                                                                               \
  xbool cip##E##DictValueAt(xbasicdictionary<T>* dictionary, int slot, Out* value) {              \
    return take<T>(dictionary, value, [=](auto& d, T* found) { return d.valueAt(slot, found); }); \
  }                                                                                               \
  xbool cip##E##DictKeyAt(xbasicdictionary<T>* dictionary, int slot, __xstring_c* key) {          \
    return take<xstring>(dictionary, key,                                                         \
                         [=](auto& d, xstring* found) { return d.keyAt(slot, found); });          \
  }                                                                                               \
  void cip##E##DictRemove(xbasicdictionary<T>* dictionary, const char* key) {                     \
    change(dictionary, [=](auto& d) { d.remove(key); });                                          \
  }                                                                                               \
  void cip##E##DictRemoveAt(xbasicdictionary<T>* dictionary, int slot) {                          \
    change(dictionary, [=](auto& d) { d.removeAt(slot); });                                       \
  }                                                                                               \
  void cip##E##DictPut(xbasicdictionary<T>* dictionary, const char* key, In value) {              \
    change(dictionary, [=](auto& d) { d.put(key, value); });                                      \
  }                                                                                               \
  void cip##E##DictSetValueAt(xbasicdictionary<T>* dictionary, int slot, In value) {              \
    change(dictionary, [=](auto& d) { d.setValueAt(slot, value); });                              \
  }                                                                                               \
  xbasicsequence<T>* cip##E##SeqCreate() { return createCollection<xbasicsequence<T>>(); }        \
  Out cip##E##SeqGet(xbasicsequence<T>* sequence, int index) {                                    \
    return plain(with(sequence, uninit<T>(), [=](auto& s) { return s.get(index); }));             \
  }                                                                                               \
  int cip##E##SeqGetArraySize(xbasicsequence<T>* sequence) {                                      \
    return with(sequence, uninit<xint>(), [](auto& s) { return s.getarraysize(); });              \
  }                                                                                               \
  void cip##E##SeqInsert(xbasicsequence<T>* sequence, int index, In value) {                      \
    change(sequence, [=](auto& s) { s.insert(index, value); });                                   \
  }                                                                                               \
  void cip##E##SeqInsertSequence(xbasicsequence<T>* sequence, int index,                          \
                                 xbasicsequence<T>* other) {                                      \
    change(sequence, [=](auto& s) {                                                               \
      if (!xisobject(other)) cipXNotInitialized::Throw();                                         \
      const xrchandle<xbasicsequence<T>> held = other;                                            \
      s.insertSequence(index, *held);                                                             \
    });                                                                                           \
  }                                                                                               \
  void cip##E##SeqRemoveRange(xbasicsequence<T>* sequence, int a, int b) {                        \
    change(sequence, [=](auto& s) { s.removeRange(a, b); });                                      \
  }                                                                                               \
  void cip##E##SeqSet(xbasicsequence<T>* sequence, int index, In value) {                         \
    change(sequence, [=](auto& s) { s.set(index, value); });                                      \
  }

// The first line yields functions such as cipBoolDictGet. For Bool, Int and Real the three types
// are equal; String differs, taking const char* and returning __xstring_c, which is why results
// pass through plain.
X_DEFINE(Bool, xbool, xbool, xbool)
X_DEFINE(Int, xint, xint, xint)
X_DEFINE(Real, xreal, xreal, xreal)
X_DEFINE(String, xstring, const char*, __xstring_c)
