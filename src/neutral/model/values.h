// Values of parameters and table cells.
#pragma once

#include "neutral/schema/models.h"
#include "neutral/schema/parameters.h"
#include "neutral/schema/values.h"

// Tolerances that the library writes into values.
inline constexpr double kRealEpsilon = 1e-9, kTextEpsilon = -1;

// False for the two special numbers that mean "no value".
inline bool ndIsSet(xreal number) {
  return number != xrealNil && number != xreserved<xreal>::uninit;
}

// The variants of a simple value, which are also the value types of parameter definitions.
enum ndValueType : xint {
  ND_BOOL = 1,
  ND_INTEGER,
  ND_REAL,
  ND_STRING,
  ND_TIME_STRING,
  ND_ICON,
  ND_LINK,
  ND_USER,
};

// Creates a value. `setter` is the function of ND_SimpleValue_J03 for the kind of content, as in
// makeValue<ND_Value_K01>(&ND_SimpleValue_J03::setReal, 2.5, kRealEpsilon).
template <class Value, class Content>
xrchandle<typename Value::Data> makeValue(void (ND_SimpleValue_J03::*setter)(Content),
                                          std::type_identity_t<Content> content, double epsilon) {
  const auto simple = xnew<ND_SimpleValue_J03_i>();
  (simple.get()->*setter)(content);
  const auto value = xnew<typename Value::Data>();
  value->setValue(simple);
  value->setDoubleEpsilon(epsilon);
  return value;
}

// `unit` may be null.
xrchandle<ND_Value_K01> makeRealValueK01(double value, double epsilon,
                                         const xrchandle<ND_UnitDef_K01>& unit);

// Converts a value. The simple value is shared, and there is no unit.
xrchandle<ND_Value_K01> convertValueJ03ToK01(const xrchandle<ND_Value_J03>& value);

// Returns the simple value of `value` when it has this type, else null.
xrchandle<ND_SimpleValue_J03> ndSimpleValue(const xrchandle<ND_Value_J03>& value, ndValueType type);

// Returns the type of a value or a simple value, or a number below ND_BOOL for an empty one.
template <class Value>
xint ndKindOf(const xrchandle<Value>& value) {
  if (!xisobject(value.get())) return 0;
  if constexpr (requires { value->getdiscr(); }) {
    return value->getdiscr();
  } else {
    return ndKindOf(value->getValue());
  }
}
// Whether `value` can replace `old`: both must have the same type, unless one of them is empty.
template <class Value, class Old>
bool ndFits(const xrchandle<Value>& value, const xrchandle<Old>& old) {
  const xint kind = ndKindOf(value), oldKind = ndKindOf(old);
  return kind == oldKind || kind < ND_BOOL || oldKind < ND_BOOL;
}

// Turns an integer id into the key of a dictionary.
xstring intToXString(int id);

// ---- Texts as values of a dictionary, by the same keys

xrchandle<ND_ValueDict_J03> makeValueDictJ03(const xrchandle<xstringdictionary>& texts);
xrchandle<ND_ValueDict_K01> makeValueDictK01(const xrchandle<xstringdictionary>& texts);
// Values that aren't texts are left out. Returns null when none is left.
xrchandle<xstringdictionary> makeStringDictJ03(const xrchandle<ND_ValueDict_J03>& values);
xrchandle<xstringdictionary> makeStringDictK01(const xrchandle<ND_ValueDict_K01>& values);

// ---- Settings of the library, for the whole process. Both setters return the old value

// Sets the number of entries for which a new dictionary of K01 values has room. It influences their
// order.
int setValueDictDefaultSize(int size);
xrchandle<ND_ValueDict_K01> makeEmptyValueDictK01(int expected = 0);

// A flag for clients; the library doesn't read it.
bool getModelLibraryFlag();
bool setModelLibraryFlag(int flag);
