// Values of parameters and table cells.
#pragma once

#include "neutral/schema/models.h"
#include "neutral/schema/parameters.h"
#include "neutral/schema/values.h"

// The tolerances for comparing that new values get: that of real numbers, and -1 (none) for texts.
inline constexpr double kRealEpsilon = 1e-9, kTextEpsilon = -1;

// Returns true for a real number, and false for the two special numbers that mean "no value".
inline bool ndIsSet(xreal number) {
  return number != xrealNil && number != xreserved<xreal>::uninit;
}

// The types of data that a value can contain, such as a number, a text or a link. The definition of
// a parameter uses the same numbers for the type of the parameter's value.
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

// Creates a value with the given content and tolerance. `setter` is the function of
// ND_SimpleValue_J03 that stores content of this type, as in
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

// Creates a value with a real number and the tolerance `epsilon`. `unit` may be null.
xrchandle<ND_Value_K01> makeRealValueK01(double value, double epsilon,
                                         const xrchandle<ND_UnitDef_K01>& unit);

// Converts the value of a parameter from its J03 form, which models of the versions J03 and L01
// have, to the K01 form of later models. The result refers to the same content (a number, a text
// ...) and has no unit.
xrchandle<ND_Value_K01> convertValueJ03ToK01(const xrchandle<ND_Value_J03>& value);

// Returns the content of `value` when it has the type `type`, else null.
xrchandle<ND_SimpleValue_J03> ndSimpleValue(const xrchandle<ND_Value_J03>& value, ndValueType type);

// Returns the type of a value (an ndValueType), or a number below ND_BOOL when the value is empty.
template <class Value>
xint ndKindOf(const xrchandle<Value>& value) {
  if (!xisobject(value.get())) return 0;
  if constexpr (requires { value->getdiscr(); }) {
    return value->getdiscr();
  } else {
    return ndKindOf(value->getValue());
  }
}
// Returns true when `value` can replace `old`: both must have the same type, unless one of them is
// empty.
template <class Value, class Old>
bool ndFits(const xrchandle<Value>& value, const xrchandle<Old>& old) {
  const xint kind = ndKindOf(value), oldKind = ndKindOf(old);
  return kind == oldKind || kind < ND_BOOL || oldKind < ND_BOOL;
}

// Returns the text under which an object with this id is stored in a dictionary.
xstring intToXString(int id);

// ---- Texts as values of a dictionary, by the same keys

xrchandle<ND_ValueDict_J03> makeValueDictJ03(const xrchandle<xstringdictionary>& texts);
xrchandle<ND_ValueDict_K01> makeValueDictK01(const xrchandle<xstringdictionary>& texts);
// Return the texts among the values, with the same keys. Other values are left out. They return
// null when no text is left.
xrchandle<xstringdictionary> makeStringDictJ03(const xrchandle<ND_ValueDict_J03>& values);
xrchandle<xstringdictionary> makeStringDictK01(const xrchandle<ND_ValueDict_K01>& values);

// ---- Settings of the library, for the whole process. Both setters return the old value

// Sets for how many entries a new dictionary with values of version K01 has room. This influences
// the order of the entries. Returns the old setting.
int setValueDictDefaultSize(int size);
xrchandle<ND_ValueDict_K01> makeEmptyValueDictK01(int expected = 0);

// Return or set a flag that this library only keeps for its clients. It has no effect on the
// library.
bool getModelLibraryFlag();
bool setModelLibraryFlag(int flag);
