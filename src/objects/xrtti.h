// Type descriptors. They describe what values can be in an xany, so that code can process values of
// any type without knowing their classes.
//
// A descriptor is a constant, which the rtti() function of its class returns. It refers to other
// types by their rtti() functions. These are called only when they are needed, so types can refer
// to each other in circles:
//
//   const xrtti& ND_Style_L01::rtti() {
//     static constexpr xrttigetter bases[] = {ND_StyleBase_L01::rtti};
//     static constexpr xrttiattr attributes[] = {
//         xrttiRow<&ND_Style_L01::getName, &ND_Style_L01_i::setName>("Name"),
//         // Optional, and without a setter:
//         {"Size", xrttiOf<xint>, true, xattribute<&ND_Style_L01::getSize>}};
//     static constexpr xrttistruct type("nd_styles_l01::Style_L01", bases, attributes);
//     return type;
//   }
//
// Descriptors with the same name stand for the same type. Registered types can be found by name.
// The second argument is a function that makes blank objects of the type:
//
//   xrtti::Register(ND_Style_L01::rtti(), xmake<ND_Style_L01_i>);
//
// xrttiRow, xattribute and xmake are defined in xany.h.
//
// Descriptors are objects themselves, but nobody counts or deletes them. Their classes have
// descriptors, too: that of xrttistruct is called "xrttistruct". The classes define their
// destructors explicitly, because a compiler makes no constants of a class with an implicit virtual
// destructor.
#pragma once

#include <span>
#include <vector>

#include "objects/xobject.h"

class xany;
class xrtti;
class xrttiattrseq;
class xstring;
template <class T>
class xrchandle;

using xrttigetter = const xrtti& (*)();
using xmaker = xobject* (*)();

enum class xrttikind : uint8_t {
  basic,
  enumeration,
  object,  // a class without contents of its own
  structure,
  unions,
  array,
  sequence,
  dictionary,
};

class xrtti : public xtyped<xrtti, xobject> {
 public:
  static const xrtti& rtti();
  bool canDestroy() override { return false; }

  constexpr xrttikind kind() const { return kind_; }
  constexpr const char* name() const { return name_; }  // "module::Type", "intseq", ...
  xstring getName() const;

  bool isSame(const xrtti& other) const;
  // Returns true when a value of this type can be used where the type `expected` is required: when
  // both are the same type or `expected` is "any". For objects, `expected` may also be "object" or
  // a base type.
  bool isAssignableFrom(const xrtti& expected) const;
  bool isRefCounted() const;

  // Attach a pointer to a type under a name, and read it again. All descriptors with the same type
  // name share these pointers. The caller owns what they point to.
  void setProperty(const char* name, void* value) const;
  void* getProperty(const char* name) const;

  // Makes a type known by its name, for Find and create. It replaces an earlier type of the same
  // name. `maker` creates blank objects of the type, in which no attribute is set.
  static void Register(const xrtti& type, xmaker maker = nullptr);
  static const xrtti* Find(const char* name);
  // Creates a blank object of the type `name`: none of its attributes is set. It has no reference
  // yet, so put it into a handle. Returns null when the type is unknown or was registered without a
  // `maker`.
  static xobject* create(const char* name);

 protected:
  constexpr xrtti(xrttikind kind, const char* name) : name_(name), kind_(kind) {}

 private:
  const char* name_;
  xrttikind kind_;
};

class xrttibasic : public xtyped<xrttibasic, xrtti> {
 public:
  static const xrtti& rtti();
  constexpr ~xrttibasic() override {}
  constexpr explicit xrttibasic(const char* name) : xtyped(xrttikind::basic, name) {}
};

class xrttienum : public xtyped<xrttienum, xrtti> {
 public:
  static const xrtti& rtti();
  constexpr ~xrttienum() override {}
  static constexpr xrttikind kindOf = xrttikind::enumeration;
  static constexpr const char* kindName = "xrttienum";

  constexpr xrttienum(const char* name, std::span<const char* const> valueNames)
      : xtyped(xrttikind::enumeration, name), valueNames_(valueNames) {}

  int getValueCount() const { return static_cast<int>(valueNames_.size()); }
  xstring getValueName(int value) const;      // nil outside the range
  int getValueIndex(const char* name) const;  // nil when there is no such name

 private:
  std::span<const char* const> valueNames_;
};

// ---- Objects

class xrttiobject : public xtyped<xrttiobject, xrtti> {
 public:
  static const xrtti& rtti();
  constexpr ~xrttiobject() override {}
  constexpr explicit xrttiobject(const char* name, bool refCounted = true)
      : xrttiobject(xrttikind::object, name, {}, refCounted) {}

  bool isRefCounted() const { return refCounted_; }
  int getBaseCount() const { return static_cast<int>(bases_.size()); }
  const xrttiobject* getBase(int index) const;  // null outside the range

 protected:
  constexpr xrttiobject(xrttikind kind, const char* name, std::span<const xrttigetter> bases,
                        bool refCounted)
      : xtyped(kind, name), refCounted_(refCounted), bases_(bases) {}

 private:
  bool refCounted_;
  std::span<const xrttigetter> bases_;
};

// Describes an attribute of a structure or a member of a union: its name, its type, and how to read
// and write it. Where an xobject is needed, it is wrapped in an xrttiattrobject (xcontainers.h).
struct xrttiattr {
  const char* name;
  xrttigetter type;
  bool optional;  // may be nil
  xany (*accessor)(xobject* holder);
  // Writes the attribute. Null for an attribute that isn't stored because it is computed from
  // others.
  void (*setter)(xobject* holder, const xany& value) = nullptr;

  xstring getName() const;
  const xrtti& getType() const { return type(); }
  bool isOptional() const { return optional; }
  xany getValue(xobject* holder) const;
};

class xrttistruct : public xtyped<xrttistruct, xrttiobject> {
 public:
  static const xrtti& rtti();
  constexpr ~xrttistruct() override {}
  static constexpr xrttikind kindOf = xrttikind::structure;
  static constexpr const char* kindName = "xrttistruct";

  constexpr xrttistruct(const char* name, std::span<const xrttigetter> bases,
                        std::span<const xrttiattr> attributes, bool refCounted = true)
      : xtyped(xrttikind::structure, name, bases, refCounted), attributes_(attributes) {}

  // Returns the attributes that the structure declares itself, without those of its base types.
  std::span<const xrttiattr> attributes() const { return attributes_; }
  int getAttrCount() const { return static_cast<int>(attributes_.size()); }
  const xrttiattr* getAttr(int index) const;
  const xrttiattr* findAttr(const char* name, bool searchBases) const;
  // Return the attributes together with those of the base types, which come first.
  std::vector<const xrttiattr*> attributesWithBases() const;
  xrttiattrseq* getAllAttrs(bool withBases) const;  // a new one, until xdestroy

 private:
  std::span<const xrttiattr> attributes_;
};

struct xrttimember {
  xint label;
  xrttiattr attribute;
};

class xrttiunion : public xtyped<xrttiunion, xrttiobject> {
 public:
  static const xrtti& rtti();
  constexpr ~xrttiunion() override {}
  static constexpr xrttikind kindOf = xrttikind::unions;
  static constexpr const char* kindName = "xrttiunion";

  constexpr xrttiunion(const char* name, const xrttiattr* discriminator,
                       std::span<const xrttimember> members,
                       const xrttiattr* defaultMember = nullptr,
                       std::span<const xrttigetter> bases = {}, bool refCounted = true)
      : xtyped(xrttikind::unions, name, bases, refCounted),
        discriminator_(discriminator),
        members_(members),
        defaultMember_(defaultMember) {}

  const xrttiattr* getDiscriminator() const { return discriminator_; }
  std::span<const xrttimember> members() const { return members_; }
  int getMemberCount() const { return static_cast<int>(members_.size()); }
  int getMemberDiscriminator(int index) const;  // nil outside the range
  const xrttiattr* getMember(int index) const;
  const xrttiattr* getDefaultMember() const { return defaultMember_; }

  // Returns the member of the union that a label selects, or the default member when no label fits.
  // Only when there is neither, the base types are searched.
  const xrttiattr* findMember(int label, bool searchBases) const;
  const xrttiattr* findMember(const xany& label, bool searchBases) const;

 private:
  const xrttiattr* discriminator_;
  std::span<const xrttimember> members_;
  const xrttiattr* defaultMember_;
};

class xrttiarray : public xtyped<xrttiarray, xrttiobject> {
 public:
  static const xrtti& rtti();
  constexpr ~xrttiarray() override {}
  static constexpr xrttikind kindOf = xrttikind::array;
  static constexpr const char* kindName = "xrttiarray";

  using Accessor = xany (*)(xobject* holder, const xint* indices);

  constexpr xrttiarray(const char* name, std::span<const xint> dimensions, xrttigetter elementType,
                       bool elementOptional, Accessor accessor, bool refCounted = true)
      : xtyped(xrttikind::array, name, {}, refCounted),
        elementOptional_(elementOptional),
        dimensions_(dimensions),
        elementType_(elementType),
        accessor_(accessor) {}

  int getDimensionCount() const { return static_cast<int>(dimensions_.size()); }
  int getDimension(int index) const;  // nil outside the range
  const xrtti& getElementType() const { return elementType_(); }
  bool isElementOptional() const { return elementOptional_; }
  // Returns an element of an array. `indices` has one index for each dimension; when there are too
  // few, returns nil.
  xany getElement(xobject* holder, const xrchandle<xintsequence>& indices) const;
  xany getElementAt(xobject* holder, const xint* indices) const;

 private:
  bool elementOptional_;
  std::span<const xint> dimensions_;
  xrttigetter elementType_;
  Accessor accessor_;
};

class xrttisequence : public xtyped<xrttisequence, xrttiobject> {
 public:
  static const xrtti& rtti();
  constexpr ~xrttisequence() override {}
  static constexpr xrttikind kindOf = xrttikind::sequence;
  static constexpr const char* kindName = "xrttisequence";

  using Length = int (*)(xobject* holder);
  using Accessor = xany (*)(xobject* holder, int index);

  constexpr xrttisequence(const char* name, xrttigetter elementType, bool elementOptional,
                          Length length, Accessor accessor, bool refCounted = true)
      : xtyped(xrttikind::sequence, name, {}, refCounted),
        elementOptional_(elementOptional),
        elementType_(elementType),
        length_(length),
        accessor_(accessor) {}

  const xrtti& getElementType() const { return elementType_(); }
  bool isElementOptional() const { return elementOptional_; }
  int getLength(xobject* holder) const { return length_(holder); }
  xany getElement(xobject* holder, int index) const;

 private:
  bool elementOptional_;
  xrttigetter elementType_;
  Length length_;
  Accessor accessor_;
};

// The type of a dictionary, whose keys are always strings. To go through the entries, call getKeyAt
// and getValueAt for the slots 0 to getCapacity() - 1. They return false when a slot is empty.
class xrttidictionary : public xtyped<xrttidictionary, xrttiobject> {
 public:
  static const xrtti& rtti();
  constexpr ~xrttidictionary() override {}
  static constexpr xrttikind kindOf = xrttikind::dictionary;
  static constexpr const char* kindName = "xrttidictionary";

  struct Access {
    int (*capacity)(xobject* holder);
    bool (*lookup)(xobject* holder, const char* key, xany& value);
    bool (*keyAt)(xobject* holder, int slot, xstring& key);
    bool (*valueAt)(xobject* holder, int slot, xany& value);
  };

  constexpr xrttidictionary(const char* name, xrttigetter valueType, bool valueOptional,
                            const Access& access, bool refCounted = true)
      : xtyped(xrttikind::dictionary, name, {}, refCounted),
        valueOptional_(valueOptional),
        valueType_(valueType),
        access_(access) {}

  const xrtti& getValueType() const { return valueType_(); }
  bool isValueOptional() const { return valueOptional_; }
  int getCapacity(xobject* holder) const { return access_.capacity(holder); }
  bool lookup(xobject* holder, const char* key, xany& value) const {
    return access_.lookup(holder, key, value);
  }
  bool getKeyAt(xobject* holder, int slot, xstring& key) const {
    return access_.keyAt(holder, slot, key);
  }
  bool getValueAt(xobject* holder, int slot, xany& value) const {
    return access_.valueAt(holder, slot, value);
  }

 private:
  bool valueOptional_;
  xrttigetter valueType_;
  Access access_;
};

[[noreturn]] void xrttiThrowKind(const char* expected);
// Converts a type descriptor to its class, such as xrttistruct for the type of a structure. Throws
// cipXTypeMismatch when the type is of another kind.
template <class Kind>
const Kind& xrttiAs(const xrtti& type) {
  if (type.kind() != Kind::kindOf) xrttiThrowKind(Kind::kindName);
  return static_cast<const Kind&>(type);
}

// ---- What is known beside the descriptors

// Returns the pointer that xrtti::setProperty has attached to the type `typeName` under `name`, or
// null.
void* xrttiFindTypeProperty(const char* typeName, const char* name);

// Mark an attribute of a type with a word, and ask whether it has such a mark. Attributes with the
// mark "cipPrintSkip" aren't printed.
void xrttiAddMetaAttr(const xrtti& type, const char* attribute, const char* word);
bool xrttiHasMetaAttr(const xrtti& type, const char* attribute, const char* word);

// ---- The type of a value

namespace xrttiDetail {
template <class T>
struct Getter {
  static const xrtti& get() { return T::rtti(); }
};
template <class T>
struct Getter<xrchandle<T>> : Getter<T> {};
template <>
struct Getter<xint> {
  static const xrtti& get();
};
template <>
struct Getter<xlong> {
  static const xrtti& get();
};
template <>
struct Getter<xbyte> {
  static const xrtti& get();
};
template <>
struct Getter<xshort> {
  static const xrtti& get();
};
template <>
struct Getter<xbool> {
  static const xrtti& get();
};
template <>
struct Getter<xreal> {
  static const xrtti& get();
};
}  // namespace xrttiDetail

// Returns the type descriptor for a C++ type: that of "int" for xint and so on, and T::rtti() for a
// class T and for handles to it.
template <class T>
const xrtti& xrttiOf() {
  return xrttiDetail::Getter<T>::get();
}
