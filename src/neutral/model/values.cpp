/*
 * Builds values from a content and a tolerance, extracts contents by type, and turns dictionaries
 * of texts into dictionaries of values and back. The two templates at the top do the dictionary
 * work for both the J03 and the K01 form, and the functions below choose the types. The two atomic
 * settings belong to the whole process; the size is read whenever an empty K01 dictionary is made,
 * so a change affects later dictionaries and not existing ones.
 */
#include "neutral/model/values.h"

#include "neutral/model/elements.h"
#include "neutral/model/make_from.h"

namespace {

std::atomic<int> valueDictSize = 0;
std::atomic<bool> libraryFlag = false;

template <class Value, class Dictionary>
void putTexts(const xrchandle<xstringdictionary>& texts, Dictionary& values) {
  for (const auto& [key, text] : ndEntries(texts)) {
    values.put(key, makeValue<Value>(&ND_SimpleValue_J03::setString, text, kTextEpsilon));
  }
}

template <class Dictionary>
xrchandle<xstringdictionary> textsOf(const xrchandle<Dictionary>& values) {
  const auto texts = xnew<xstringdictionary>();
  for (const auto& [key, value] : ndEntries(values)) {
    const auto text = ndSimpleValue(value, ND_STRING);
    // The null test skips values of other types, while an empty text is still put in.
    if (!text.isNull()) texts->put(key, text->getString());
  }
  return texts->count() > 0 ? texts : nullptr;
}

}  // namespace

xrchandle<ND_Value_K01> makeRealValueK01(double value, double epsilon,
                                         const xrchandle<ND_UnitDef_K01>& unit) {
  const auto result = makeValue<ND_Value_K01>(&ND_SimpleValue_J03::setReal, value, epsilon);
  result->setunit(unit);
  return result;
}

xrchandle<ND_Value_K01> convertValueJ03ToK01(const xrchandle<ND_Value_J03>& value) {
  return ndMakeFrom<ND_Value_K01>(value);
}

xrchandle<ND_SimpleValue_J03> ndSimpleValue(const xrchandle<ND_Value_J03>& value,
                                            ndValueType type) {
  const auto simple = xisobject(value.get()) ? value->getValue() : nullptr;
  return xisobject(simple.get()) && simple->getdiscr() == type ? simple : nullptr;
}

// ---- Dictionaries

xstring intToXString(int id) { return xstring::Printf("%d", id); }

xrchandle<ND_ValueDict_J03> makeValueDictJ03(const xrchandle<xstringdictionary>& texts) {
  const auto values = xnew<ND_ValueDict_J03>();
  putTexts<ND_Value_J03>(texts, *values);
  return values;
}

xrchandle<ND_ValueDict_K01> makeValueDictK01(const xrchandle<xstringdictionary>& texts) {
  // Starting from this function applies the default size, which the J03 form doesn't use.
  const auto values = makeEmptyValueDictK01();
  putTexts<ND_Value_K01>(texts, *values);
  return values;
}

xrchandle<xstringdictionary> makeStringDictJ03(const xrchandle<ND_ValueDict_J03>& values) {
  return textsOf(values);
}
xrchandle<xstringdictionary> makeStringDictK01(const xrchandle<ND_ValueDict_K01>& values) {
  return textsOf(values);
}

// ---- Settings

int setValueDictDefaultSize(int size) { return valueDictSize.exchange(size); }

xrchandle<ND_ValueDict_K01> makeEmptyValueDictK01(int expected) {
  // The larger number wins: with a setting of 100, an expected 10 gives 100 and an expected 500
  // gives 500.
  return xnew<ND_ValueDict_K01>(std::max(expected, valueDictSize.load()));
}

bool getModelLibraryFlag() { return libraryFlag; }
bool setModelLibraryFlag(int flag) { return libraryFlag.exchange(flag != 0); }
