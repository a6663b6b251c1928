// A value of any type, together with its kind.
//
// Each basic type has two reserved values: nil ("no value") and uninit ("never set"). An xany that
// is made from one of them has the kind nil or uninit; reading it as that type gives the reserved
// value again. Reading a value as another type than the stored one ends in btk_abort. So ask for
// the kind first, or use checkType, which throws.
#pragma once

#include <variant>

#include "objects/xrchandle.h"
#include "objects/xrtti.h"
#include "objects/xstring.h"

// The types of values that an xany can hold, in the order of the types in xany::value_.
enum xanykind : uint32_t {
  XANY_UNINIT,
  XANY_NIL,
  XANY_INT,
  XANY_LONG,
  XANY_BYTE,
  XANY_SHORT,
  XANY_BOOL,
  XANY_REAL,
  XANY_STRING,
  XANY_ENUM,
  XANY_OBJECT,
};

// An xany as a plain C structure, to be passed between libraries. It has references of its own,
// which the receiver releases with xany_c_release.
struct __xany_c {
  struct Enum {
    xint value;
    const xrttienum* type;
  };

  uint32_t kind;  // xanykind, which tells the member in use
  union {
    xint asInt;
    xlong asLong;
    xbyte asByte;
    xshort asShort;
    xbool asBool;
    xreal asReal;
    __xstring_c asString;
    Enum asEnum;
    xobject* asObject;
  };
};
void xany_c_release(__xany_c* value);

class xany {
 public:
  static const xrtti& rtti();  // "any"

  xany() = default;  // uninit
  xany(xint value);
  xany(xlong value);
  xany(xbyte value);
  xany(xshort value);
  xany(xbool value);
  xany(xreal value);
  xany(const char* text);
  xany(const xstring& text);
  xany(xint value, const xrttienum& type);
  xany(xobject* object);
  explicit xany(const __xany_c& value);  // adds references of its own
  template <class T>
  xany(const xrchandle<T>& object) : xany(xrchandle<xobject>(object).get()) {}
  xany(bool) = delete;  // use xbool, which can also be nil or uninit

  static xany nil();

  xany(const xany&) = default;
  xany(xany&& other) noexcept : value_(std::exchange(other.value_, Uninit{})) {}
  // Exchanges the values, so that the old value is released last: it may contain `other`.
  xany& operator=(xany other) noexcept {
    value_.swap(other.value_);
    return *this;
  }

  // Convert the value to a plain type. When it is nil or uninit, they return the number or string
  // that means nil or uninit in that type (xbasic.h).
  explicit operator xint() const;   // int or enumeration
  explicit operator xlong() const;  // long or enumeration
  explicit operator xbyte() const;
  explicit operator xshort() const;
  explicit operator xbool() const;
  explicit operator xreal() const;
  explicit operator xstring() const;
  explicit operator xobject*() const;  // no reference is added

  __xany_c getxany_c() const;

  xanykind getKind() const { return static_cast<xanykind>(value_.index()); }
  const xrtti& getRtti() const;  // "any" for nil and uninit
  xstring getTypeName() const;

  bool isUninit() const { return getKind() == XANY_UNINIT; }
  bool isNil() const { return getKind() == XANY_NIL; }
  // Return true when the value has this type. They also return true when it is nil or uninit.
  bool isInt() const { return is(XANY_INT); }
  bool isLong() const { return is(XANY_LONG); }
  bool isByte() const { return is(XANY_BYTE); }
  bool isShort() const { return is(XANY_SHORT); }
  bool isBool() const { return is(XANY_BOOL); }
  bool isReal() const { return is(XANY_REAL); }
  bool isString() const { return is(XANY_STRING); }
  bool isEnum() const { return is(XANY_ENUM); }
  bool isObject() const { return is(XANY_OBJECT); }

  bool isA(const xrtti& type, bool nilAnswer) const;
  // Checks that the value can be used where `type` is required; with `optional`, nil is allowed,
  // too. Throws cipXNull or cipXTypeMismatch when it can't.
  void checkType(const xrtti& type, bool optional = false) const;

  // Values of different types are never equal, and neither is less than the other.
  friend bool operator==(const xany& a, const xany& b);
  // Compares with a number. The reserved numbers that mean nil and uninit are equal to a value that
  // is nil or uninit.
  friend bool operator==(const xany& a, xint b) {
    return b == xreserved<xint>::uninit ? a.isUninit() : a == xany(b);
  }
  // Returns 1 or 0, or 128 (nil) when `b` is nil or uninit. So don't use this operator for sorting.
  friend xbool operator<(const xany& a, const xany& b);
  friend bool operator<=(const xany& a, const xany& b) { return a == b || (a < b) != 0; }
  friend bool operator>=(const xany& a, const xany& b) { return b <= a; }

 private:
  struct Uninit {};
  struct Nil {};
  using Enum = __xany_c::Enum;

  bool is(xanykind kind) const { return getKind() <= XANY_NIL || getKind() == kind; }
  template <class T>
  void store(T value);
  template <class T>
  T number(const char* message, const char* function) const;

  std::variant<Uninit, Nil, xint, xlong, xbyte, xshort, xbool, xreal, xstring, Enum,
               xrchandle<xobject>>
      value_;
};

xstring cipPrintToString(const xany& value);

// ---- Reflection

namespace xanyDetail {
template <class Member>
struct Owner;
template <class Result, class Class>
struct Owner<Result (Class::*)()> {
  using Type = Class;
};
template <class Result, class Class>
struct Owner<Result (Class::*)() const> {
  using Type = Class;
};
template <class Argument, class Class>
struct Owner<void (Class::*)(Argument)> {
  using Type = Class;
  using Value = std::remove_cvref_t<Argument>;
};
}  // namespace xanyDetail

[[noreturn]] void cipThrowNotWritable(xobject* object);

// Reads an attribute of an object by calling its getter, which is given as a template argument:
// xattribute<&ND_Style_L01::getName> reads the attribute "Name". Throws cipXTypeMismatch for an
// object of another class.
template <auto getter>
xany xattribute(xobject* object) {
  using Class = typename xanyDetail::Owner<decltype(getter)>::Type;
  xrchandle<Class> holder(xnarrow<Class>(object));
  if (!xisobject(holder.get())) return xany::nil();
  return xany((holder.get()->*getter)());
}

// True for types whose values an xany can hold. (Sequences may have elements of other types, too.)
// An xrchandle<T> is recognised by its template, because T may be incomplete here.
template <class T>
inline constexpr bool xisHandle = false;
template <class T>
inline constexpr bool xisHandle<xrchandle<T>> = true;
template <class T>
inline constexpr bool xisValue = std::is_arithmetic_v<T> || std::is_same_v<T, xstring> ||
                                 std::is_same_v<T, xany> || xisHandle<T>;

// Converts the value to the type T: xint, xstring, xany, a handle and so on. Throws
// cipXTypeMismatch when the value has another type. Both nil and uninit give a null handle, so
// callers never get the uninit marker.
template <class T>
T xvalueOf(const xany& value) {
  if constexpr (std::is_same_v<T, xany>) {
    return value;
  } else if constexpr (xisHandle<T>) {
    if (value.isUninit()) return nullptr;
    if (!value.isObject()) value.checkType(xrttiOf<T>(), true);
    return T(xnarrow<std::remove_pointer_t<decltype(T().get())>>(static_cast<xobject*>(value)));
  } else {
    if (!value.isUninit()) value.checkType(xrttiOf<T>(), true);
    return static_cast<T>(value);
  }
}

// Writes an attribute of an object by calling its setter, which is given as a template argument.
// For example, xassign<&ND_Style_L01_i::setName> is the setter of the attribute "Name" in an
// xrttiattr.
template <auto setter>
void xassign(xobject* object, const xany& value) {
  using Owner = xanyDetail::Owner<decltype(setter)>;
  auto* holder = dynamic_cast<typename Owner::Type*>(object);
  if (!holder) cipThrowNotWritable(object);
  (holder->*setter)(xvalueOf<typename Owner::Value>(value));
}

// Returns the description of an attribute that has a getter and a setter, for the list of
// attributes in a type descriptor. The attribute has the type of the setter's parameter.
template <auto getter, auto setter>
constexpr xrttiattr xrttiRow(const char* name, bool optional = false) {
  using Value = typename xanyDetail::Owner<decltype(setter)>::Value;
  return {name, xrttiOf<Value>, optional, xattribute<getter>, xassign<setter>};
}

template <class T>
xobject* xmake() {
  return new T;
}
