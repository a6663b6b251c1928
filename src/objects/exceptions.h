// Exceptions of the object framework.
//
// An exception is thrown as a pointer to xthrowable. The pointer comes with one reference, which
// the handler has to release:
//
//   catch (xthrowable* thrown) {
//     auto exception = xrchandle<xthrowable>::adopt(thrown);
//
// The description is a fixed text for each class. The other attributes tell what exactly went
// wrong.
#pragma once

#include "objects/xany.h"

// Declares an attribute of an exception class: its getter, its setter and the field that holds it.
#define X_ATTRIBUTE(type, name, field)                 \
 public:                                               \
  type get##name() const { return field; }             \
  void set##name(const type& value) { field = value; } \
                                                       \
 private:                                              \
  type field;

// The base is virtual, so that a class can also be derived from another one, such as
// cipfwdproxyBase. Otherwise its objects would have two reference counts.
class xthrowable : public virtual xobject {
 public:
  static const xrtti& rtti();  // "throwable"
  const xrtti& getRtti() const override { return rtti(); }
  void* castTo(const xrtti& type) override { return xcastTo<xthrowable, xobject>(this, type); }
};

[[noreturn]] void cipRaise(xthrowable* exception);

class cipXException : public xtyped<cipXException, xthrowable> {
 public:
  static const xrtti& rtti();
  explicit cipXException(const xstring& description = {}) : description_(description) {}

  X_ATTRIBUTE(xstring, Description, description_)
};

// ---- Raised by the framework

class cipXNegativeIndex : public xtyped<cipXNegativeIndex, cipXException> {
 public:
  static const xrtti& rtti();
  explicit cipXNegativeIndex(xint index = xintNil) : xtyped("Negative index"), index_(index) {}
  [[noreturn]] static void Throw(xint index);
  X_ATTRIBUTE(xint, Index, index_)
};

class cipXTypeMismatch : public xtyped<cipXTypeMismatch, cipXException> {
 public:
  static const xrtti& rtti();
  explicit cipXTypeMismatch(const xstring& typeName = {}, const xany& cipObject = xany::nil())
      : xtyped("Object type mismatch"), typeName_(typeName), cipObject_(cipObject) {}
  [[noreturn]] static void Throw(const xstring& typeName, const xany& cipObject);
  X_ATTRIBUTE(xstring, TypeName, typeName_)
  X_ATTRIBUTE(xany, CipObject, cipObject_)
};

class cipXNull : public xtyped<cipXNull, cipXException> {
 public:
  static const xrtti& rtti();
  cipXNull() : xtyped("Attempt to assign null to non-optional object") {}
  [[noreturn]] static void Throw();
};

class cipXNotInitialized : public xtyped<cipXNotInitialized, cipXException> {
 public:
  static const xrtti& rtti();
  cipXNotInitialized() : xtyped("Object is not initialized or has been destroyed") {}
  [[noreturn]] static void Throw();
};

class cipXInvalidSeqIndex : public xtyped<cipXInvalidSeqIndex, cipXException> {
 public:
  static const xrtti& rtti();
  explicit cipXInvalidSeqIndex(const xany& cipObject = xany::nil(), xint index = xintNil)
      : xtyped("Sequence index is out of range"), cipObject_(cipObject), index_(index) {}
  [[noreturn]] static void Throw(const xany& cipObject, xint index);
  X_ATTRIBUTE(xany, CipObject, cipObject_)
  X_ATTRIBUTE(xint, Index, index_)
};

class cipXInvalidDictIndex : public xtyped<cipXInvalidDictIndex, cipXException> {
 public:
  static const xrtti& rtti();
  explicit cipXInvalidDictIndex(const xany& cipObject = xany::nil(), xint index = xintNil)
      : xtyped("Dictionary index is out of range"), cipObject_(cipObject), index_(index) {}
  [[noreturn]] static void Throw(const xany& cipObject, xint index);
  X_ATTRIBUTE(xany, CipObject, cipObject_)
  X_ATTRIBUTE(xint, Index, index_)
};

class cipXRefCountable : public xtyped<cipXRefCountable, cipXException> {
 public:
  static const xrtti& rtti();
  explicit cipXRefCountable(const xany& cipObject = xany::nil())
      : xtyped("Object is reference countable"), cipObject_(cipObject) {}
  [[noreturn]] static void Throw(const xany& cipObject);
  X_ATTRIBUTE(xany, CipObject, cipObject_)
};

class cipXSerialization : public xtyped<cipXSerialization, cipXException> {
 public:
  static const xrtti& rtti();
  explicit cipXSerialization(const xstring& description = {},
                             const xrchandle<cipXException>& source = {})
      : xtyped(description), source_(source) {}
  [[noreturn]] static void Throw(const xstring& description,
                                 const xrchandle<cipXException>& source);
  static xrchandle<cipXSerialization> MakeHandle(const xstring& description,
                                                 const xrchandle<cipXException>& source);
  X_ATTRIBUTE(xrchandle<cipXException>, Source, source_)
};
