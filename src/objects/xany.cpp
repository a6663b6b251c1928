/*
 * Holds one value of varying kind in the variant value_, and converts it from and to C++ types and
 * the plain struct __xany_c. On the way in, reserved numbers, null objects and strings without
 * text are mostly turned into the kinds nil and uninit; on the way out, these become the reserved
 * value of the wanted type again. A conversion to a type that doesn't fit the kind ends in xabort,
 * whereas checkType throws. The comparisons look at the kinds first and only then at the contents.
 */
#include "objects/xany.h"

#include <cstring>

#include "objects/abort.h"
#include "objects/exceptions.h"

// Also the type that getRtti gives for nil and uninit.
const xrtti& xany::rtti() {
  static constexpr xrttibasic type("any");
  return type;
}

xany xany::nil() {
  // A default xany is uninit, so nil has to be set explicitly.
  xany result;
  result.value_ = Nil{};
  return result;
}

// ---- In

// Stores a number. The number that means nil becomes the kind nil; the one that means uninit is
// stored as an ordinary number.
template <class T>
void xany::store(T value) {
  if (value == xreserved<T>::nil) {
    value_ = Nil{};
  } else {
    value_ = value;
  }
}

xany::xany(xint value) { store(value); }
xany::xany(xlong value) { store(value); }
xany::xany(xbyte value) { store(value); }
xany::xany(xshort value) { store(value); }
xany::xany(xbool value) {
  // Here, as for xreal, the reserved number keeps its meaning and the value stays uninit. The
  // integer constructors above have no such test.
  if (value != xreserved<xbool>::uninit) store(value);
}
xany::xany(xreal value) {
  if (value != xreserved<xreal>::uninit) store(value);
}

xany::xany(const char* text) {
  const xstring string(text);
  if (string.isUninit()) return;
  // A pointer that isn't null but yields a string without text stands for nil. A null pointer
  // doesn't: it gets the kind string.
  if (text && string.IsNull()) {
    value_ = Nil{};
  } else {
    value_ = string;  // a null pointer gives a string without text
  }
}

xany::xany(const xstring& text) {
  // Unlike the constructor from a character pointer, this one turns every string without text into
  // nil.
  if (text.IsNull()) {
    value_ = Nil{};
  } else {
    value_ = text;
  }
}

xany::xany(xint value, const xrttienum& type) {
  if (value == xreserved<xint>::uninit) return;
  // The number just past the last value also means nil: with a value count of 3, the value 3 is
  // stored as nil.
  if (value == xreserved<xint>::nil || value == type.getValueCount()) {
    value_ = Nil{};
  } else {
    // Only the address of the descriptor is kept, so it must live as long as the value.
    value_ = Enum{value, &type};
  }
}

xany::xany(xobject* object) {
  // A pointer that is neither an object nor null leaves the value uninit. A real object is held by
  // a handle, so it lives at least as long as this value.
  if (xisobject(object)) {
    value_ = xrchandle<xobject>(object);
  } else if (!object) {
    value_ = Nil{};
  }
}

// ---- Out

template <class T>
T xany::number(const char* message, const char* function) const {
  if (isNil()) return xreserved<T>::nil;
  // The kind must match exactly, as numbers aren't widened: an xany holding the xint 5 aborts when
  // it is read as xlong. Enumerations are the exception and can be read as xint or xlong.
  if (const T* value = std::get_if<T>(&value_)) return *value;
  if constexpr (std::is_same_v<T, xint> || std::is_same_v<T, xlong>) {
    if (const Enum* value = std::get_if<Enum>(&value_)) return value->value;
  }
  if (!isUninit()) xabort(message, function);
  return xreserved<T>::uninit;
}

xany::operator xint() const {
  return number<xint>("Can not convert xany to xint.", "xany::operator int");
}
xany::operator xlong() const {
  return number<xlong>("Can not convert xany to xlong.", "xany::operator __int64");
}
xany::operator xbyte() const {
  return number<xbyte>("Can not convert xany to xbyte.", "xany::operator signed char");
}
xany::operator xshort() const {
  return number<xshort>("Can not convert xany to xshort.", "xany::operator short");
}
xany::operator xbool() const {
  return number<xbool>("Can not convert xany to xbool.", "xany::operator unsigned char");
}
xany::operator xreal() const {
  return number<xreal>("Can not convert xany to xreal.", "xany::operator double");
}

xany::operator xstring() const {
  if (isNil()) return {};
  if (const xstring* text = std::get_if<xstring>(&value_)) return *text;
  if (!isUninit()) xabort("Can not convert xany to xstring.", "xany::operator class xstring");
  return xstring::uninit();
}

xany::operator xobject*() const {
  if (isNil()) return nullptr;
  // The caller gets a plain pointer. It is good only while this value or another holder keeps the
  // object.
  if (const auto* object = std::get_if<xrchandle<xobject>>(&value_)) return object->get();
  if (!isUninit()) xabort("Can not convert xany to xobject.", "xany::operator class xobject *");
  return xuninit<xobject>();
}

// ---- The plain form

xany::xany(const __xany_c& value) {
  // Numbers go into the variant directly, not through store, so a reserved number keeps its
  // numeric kind here.
  switch (value.kind) {
    case XANY_UNINIT:
      break;
    case XANY_NIL:
      value_ = Nil{};
      break;
    case XANY_INT:
      value_ = value.asInt;
      break;
    case XANY_LONG:
      value_ = value.asLong;
      break;
    case XANY_BYTE:
      value_ = value.asByte;
      break;
    case XANY_SHORT:
      value_ = value.asShort;
      break;
    case XANY_BOOL:
      value_ = value.asBool;
      break;
    case XANY_REAL:
      value_ = value.asReal;
      break;
    case XANY_STRING:
      value_ = xstring(value.asString, true);
      break;
    case XANY_ENUM:
      value_ = value.asEnum;
      break;
    // The constructor takes a reference of its own and turns a null pointer into nil.
    case XANY_OBJECT:
      *this = xany(value.asObject);
      break;
    default:
      xabort("Can not be here.", "xany::operator =");
  }
}

// The result has its own share in a string or object and must be given to xany_c_release once. The
// std::get calls can't fail, because each case asks for the type that belongs to the kind.
__xany_c xany::getxany_c() const {
  __xany_c plain = {};
  plain.kind = getKind();
  switch (getKind()) {
    case XANY_UNINIT:
    case XANY_NIL:
      break;
    case XANY_INT:
      plain.asInt = std::get<xint>(value_);
      break;
    case XANY_LONG:
      plain.asLong = std::get<xlong>(value_);
      break;
    case XANY_BYTE:
      plain.asByte = std::get<xbyte>(value_);
      break;
    case XANY_SHORT:
      plain.asShort = std::get<xshort>(value_);
      break;
    case XANY_BOOL:
      plain.asBool = std::get<xbool>(value_);
      break;
    case XANY_REAL:
      plain.asReal = std::get<xreal>(value_);
      break;
    case XANY_ENUM:
      plain.asEnum = std::get<Enum>(value_);
      break;
    case XANY_STRING:
      plain.asString = std::get<xstring>(value_).getxstring_c();
      break;
    case XANY_OBJECT:
      plain.asObject = std::get<xrchandle<xobject>>(value_).get();
      // Balanced by xrcrelease in xany_c_release; without it the object could die while the plain
      // form still points to it.
      xrcattach(plain.asObject);
      break;
  }
  return plain;
}

void xany_c_release(__xany_c* value) {
  // The struct is emptied before anything is released, so a second call doesn't release the same
  // string or object again.
  const __xany_c last = std::exchange(*value, {});
  if (last.kind == XANY_STRING) {
    // The local string takes over the share, and its destructor gives it back at the end of the
    // block.
    const xstring text(last.asString, false);
  } else if (last.kind == XANY_OBJECT) {
    xrcrelease(last.asObject);
  }
}

// ---- Type

const xrtti& xany::getRtti() const {
  switch (getKind()) {
    case XANY_INT:
      return xrttiOf<xint>();
    case XANY_LONG:
      return xrttiOf<xlong>();
    case XANY_BYTE:
      return xrttiOf<xbyte>();
    case XANY_SHORT:
      return xrttiOf<xshort>();
    case XANY_BOOL:
      return xrttiOf<xbool>();
    case XANY_REAL:
      return xrttiOf<xreal>();
    case XANY_STRING:
      return xstring::rtti();
    case XANY_ENUM:
      return *std::get<Enum>(value_).type;
    case XANY_OBJECT:
      // Gives the type of the object itself, which may be derived from the one it was stored as.
      return std::get<xrchandle<xobject>>(value_)->getRtti();
    default:
      return rtti();
  }
}

xstring xany::getTypeName() const { return getRtti().getName(); }

bool xany::isA(const xrtti& type, bool nilAnswer) const {
  // Nil has no type of its own to test, so the caller decides what it counts as.
  return isNil() ? nilAnswer : getRtti().isAssignableFrom(type);
}

void xany::checkType(const xrtti& type, bool optional) const {
  if (isNil()) {
    // Nil passes only where it is optional. An uninit value isn't treated as nil; it is tested
    // with the type "any".
    if (!optional) cipXNull::Throw();
  } else if (!getRtti().isAssignableFrom(type)) {
    cipXTypeMismatch::Throw(type.name(), *this);
  }
}

// ---- Comparison

namespace {

// Compares two strings like strcmp. A string without text (nil or uninit) comes before an empty
// one.
int compareTexts(const xstring& a, const xstring& b) {
  // If only `a` has no text, this is 0 - 1 = -1, so `a` comes first; if both have none, it is 0.
  if (a.IsNull() || b.IsNull()) return b.IsNull() - a.IsNull();
  return strcmp(a.c_str(), b.c_str());
}

}  // namespace

bool operator==(const xany& a, const xany& b) {
  // Equal kinds make std::get on `a` below succeed. It also means that the xint 5 and the xlong 5
  // are unequal.
  if (a.getKind() != b.getKind()) return false;
  return std::visit(
      [&]<class T>(const T& right) {
        const T& left = std::get<T>(a.value_);
        // Types without data, such as Nil, are equal as soon as the kinds are.
        if constexpr (std::is_empty_v<T>)
          return true;
        else if constexpr (std::is_same_v<T, xany::Enum>)
          return left.value == right.value && left.type->isSame(*right.type);
        else
          return left == right;
      },
      b.value_);
}

xbool operator<(const xany& a, const xany& b) {
  // Only `b` decides about a nil answer. With nil on the left and 5 on the right the kinds differ,
  // and the answer is false.
  if (b.getKind() <= XANY_NIL) return xboolNil;
  if (a.getKind() != b.getKind()) return false;
  // Objects are ordered by address through std::less, because the built-in < gives no reliable
  // order for unrelated pointers.
  return std::visit(
      [&]<class T>(const T& right) -> xbool {
        const T& left = std::get<T>(a.value_);
        // Already answered above, but std::visit needs a branch that compiles for every type in
        // the variant.
        if constexpr (std::is_empty_v<T>)
          return xboolNil;
        else if constexpr (std::is_same_v<T, xany::Enum>)
          return left.type->isSame(*right.type) && left.value < right.value;
        else if constexpr (std::is_same_v<T, xstring>)
          return compareTexts(left, right) < 0;
        else if constexpr (std::is_same_v<T, xrchandle<xobject>>)
          return std::less<>()(left.get(), right.get());
        else
          return left < right;
      },
      b.value_);
}
