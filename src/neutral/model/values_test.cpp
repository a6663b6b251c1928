// Units, values and parameters.
#include <gtest/gtest.h>

#include <random>

#include "neutral/model/parameters.h"
#include "neutral/model/system_param_text.h"
#include "neutral/model/units.h"
#include "neutral/model/values.h"
#include "neutral/schema/records.h"
#include "toolkit/core/abort.h"

namespace {

using Unit = xrchandle<ND_UnitDef_K01>;

// The exponents come in the order length, time, mass, so quantity(1, -2, 1) is a force, and not
// quantity(1, 1, -2).
xrchandle<ND_QuantType_K01> quantity(int length, int time, int mass, int temperature = 0,
                                     int angle = 0) {
  return xnew<ND_QuantType_K01_i>(length, time, mass, temperature, 0, 0, angle, 1, "");
}

// The scale and the offset lead to SI as value * scale + offset. The unit gets no quantity, so
// tests that need one must obtain the unit from createSystemUnitDef or createSIUnitDef.
Unit unit(const char* name, double scale, double offset = 0, const char* expression = nullptr) {
  return xnew<ND_UnitDef_K01_i>(nullptr, 0, scale, offset, name, expression);
}

// A system of its own, of which `length`, `mass` and `temperature` vary.
xrchandle<ND_UnitSystemDef_L03> unitSystem(const Unit& length, const Unit& mass,
                                           const Unit& temperature) {
  const auto system = xnew<ND_UnitSystemDef_L03_i>();
  system->assignDefinition(xnew<ND_UnitSystemDefCustom_L03_i>(
      length, unit("sec", 1), mass, temperature, unit("A", 1), unit("cd", 1), unit("rad", 1)));
  return system;
}

// This is a function and not a shared object, so each call gives a new system and no test can
// disturb the units of another.
const auto millimetres = [] {
  return unitSystem(unit("mm", 0.001), unit("kg", 1), unit("C", 1, 273.15));
};
// The Fahrenheit offset is already in kelvins: 212 * 5/9 + 459.67 * 5/9 is 373.15, from which the
// other system subtracts 273.15 to get 100.
const auto inches = [] {
  return unitSystem(unit("in", 0.0254), unit("lbm", 0.45359237),
                    unit("F", 5.0 / 9, 459.67 * 5 / 9));
};

TEST(Units, OfSIAreNamedByTheirExponents) {
  const struct {
    xrchandle<ND_QuantType_K01> quantity;
    const char* name;
  } cases[] = {
      {quantity(1, 0, 0), "m"},
      {quantity(1, -2, 0), "msec^-2"},
      {quantity(2, -2, 1), "m^2kgsec^-2"},
      {quantity(0, -1, 0, 0, 1), "sec^-1rad"},
      {quantity(0, 0, 0), nullptr},
      {nullptr, nullptr},
  };
  // SI names join the factors without a separator and put mass before time, although quantity()
  // takes time first. A quantity whose exponents are all zero has a null name, just like a missing
  // quantity.
  for (const auto& c : cases) EXPECT_EQ(makeSIUnitName(c.quantity), xstring(c.name));
  const Unit speed = createSIUnitDef(1, -1, 0, 0, 0, 0, 0);
  EXPECT_EQ(speed->getExpression(), "msec^-1");
  EXPECT_EQ(speed->getType()->getTime(), -1);
}

TEST(Units, OfASystemAreNamedByItsUnits) {
  const struct {
    xrchandle<ND_QuantType_K01> quantity;
    const char* name;
    double scale;
  } cases[] = {
      {quantity(1, -1, 0), "mm/sec", 1e-3},
      {quantity(1, -2, 0), "mm/sec^2", 1e-3},
      {quantity(2, 0, 0), "mm^2", 1e-6},
      {quantity(1, -2, 1), "mm kg/sec^2", 1e-3},
      {quantity(-1, -2, 1), "kg / (mm sec^2)", 1e3},
      {quantity(0, -1, 0), "1/sec", 1},
      {quantity(0, 0, 0), "1", 1},
      {quantity(0, 0, 0, 2), "C^2", 1},
      {quantity(xintNil, 0, 1), "kg", 1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // The expected scale is the product of the scales raised to their exponents: mm^2 gives 0.001
    // * 0.001 = 1e-6, and mm^-1 gives 1000. The last case shows that xintNil counts as an exponent
    // of zero.
    const Unit made = createSystemUnitDef(c.quantity, millimetres());
    EXPECT_EQ(made->getName(), c.name);
    EXPECT_DOUBLE_EQ(made->getScale(), c.scale);
    // The offset survives only for a plain temperature. C^2 is among these cases and has none,
    // while the check after the loop expects 273.15 for C.
    EXPECT_EQ(made->getOffset(), 0);
  }
  EXPECT_EQ(createSystemUnitDef(quantity(0, 0, 0, 1), millimetres())->getOffset(), 273.15);
  const auto picometres = unitSystem(unit("pm", 1e-12), unit("kg", 1), unit("C", 1));
  // The comparison is relative, so a scale that was rounded to zero on the way would fail here.
  EXPECT_DOUBLE_EQ(createSystemUnitDef(quantity(2, 0, 0), picometres)->getScale(), 1e-24);
  // A unit with an empty name is shown by its expression, in parentheses so that the exponent
  // applies to the whole of it.
  const auto unnamed = unitSystem(unit("", 1, 0, "m"), nullptr, nullptr);
  EXPECT_EQ(createSystemUnitDef(quantity(2, 0, 0), unnamed)->getName(), "(m)^2");
  // The system has a length but no mass unit. One missing unit that the quantity needs makes the
  // whole result null.
  EXPECT_TRUE(createSystemUnitDef(quantity(2, 0, 1), unnamed).isNull());
}

// The numbers are those of GNU units.
TEST(Units, ConvertValuesBetweenSystems) {
  const struct {
    const char* name;
    xrchandle<ND_QuantType_K01> quantity;
    double inInches, inMillimetres;
  } cases[] = {
      {"length", quantity(1, 0, 0), 1, 25.4},
      {"volume", quantity(3, 0, 0), 1, 16387.064},
      {"density", quantity(-3, 0, 1), 1, 2.7679904710203126e-05},
      {"force", quantity(1, -2, 1), 1, 11.521246198},
      {"temperature", quantity(0, 0, 0, 1), 212, 100},
      {"cold", quantity(0, 0, 0, 1), -40, -40},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // The expected numbers follow from the scales: a cubic inch is 25.4^3 = 16387.064 mm^3, and
    // the force is 0.45359237 * 25.4 = 11.521246198.
    const auto value = makeRealValueK01(c.inInches, 0.5, createSystemUnitDef(c.quantity, inches()));
    xrchandle<ND_Value_K01> result;
    ASSERT_TRUE(convertValueToUnitSystem(value, millimetres(), result));
    EXPECT_NEAR(result->getValue()->getReal(), c.inMillimetres, 1e-10);
    // The tolerance is carried over as it is, even where the number itself is multiplied by 25.4.
    EXPECT_EQ(result->getDoubleEpsilon(), 0.5);
    // The same handle is input and output here, so the conversion has to finish reading its value
    // before it assigns the result.
    ASSERT_TRUE(convertValueToUnitSystem(result, inches(), result));
    EXPECT_NEAR(result->getValue()->getReal(), c.inInches, 1e-10);
  }
}

TEST(Units, RefuseWhatCantBeConverted) {
  const auto value = makeRealValueK01(2, 0, unit("in", 0.0254));
  const auto text = makeValue<ND_Value_K01>(&ND_SimpleValue_J03::setString, "2", 0);
  xrchandle<ND_Value_K01> result;
  EXPECT_FALSE(convertValueToSI(nullptr, result));
  EXPECT_FALSE(convertValueToSI(text, result));
  EXPECT_FALSE(convertValueToSI(value, result));  // of no quantity
  EXPECT_FALSE(convertValueToUnit(value, unit("mm", 0.001), result));
  EXPECT_FALSE(convertValueToUnit(text, unit("mm", 0.001), result));
  // A unit with scale 0 must be refused, because converting from SI divides by the scale.
  EXPECT_FALSE(convertValueToUnit(makeRealValueK01(2, 0, nullptr), unit("?", 0), result));
  const Unit kilogram = createSIUnitDef(0, 0, 1, 0, 0, 0, 0);
  const Unit metre = createSIUnitDef(1, 0, 0, 0, 0, 0, 0);
  const Unit millimetre = createSystemUnitDef(quantity(1, 0, 0), millimetres());
  // Both units are complete here, but a mass can't become a length.
  EXPECT_FALSE(convertValueToUnit(makeRealValueK01(5, 0, kilogram), millimetre, result));
  EXPECT_FALSE(convertValueToSI(makeRealValueK01(xrealNil, 0, millimetre), result));
  // None of the refused conversions above may have touched the result.
  EXPECT_TRUE(result.isNull());
  EXPECT_TRUE(convertValueToUnit(makeRealValueK01(5, 0, metre), millimetre, result));
  EXPECT_TRUE(sameQuantType(nullptr, nullptr));
  EXPECT_FALSE(sameQuantType(nullptr, quantity(1, 0, 0)));
  // A number without a unit is taken as SI, so 2 becomes 2 / 0.001 = 2000.
  ASSERT_TRUE(convertValueToUnit(makeRealValueK01(2, 0, nullptr), unit("mm", 0.001), result));
  EXPECT_EQ(result->getValue()->getReal(), 2000);
}

// Whoever fills a unit gives what he knows.
TEST(Units, MayHaveNoOffset) {
  const auto length = xnew<ND_UnitDef_K01_i>();
  length->setType(quantity(1, 0, 0));
  length->setSystem(0);
  xrchandle<ND_Value_K01> result;
  EXPECT_FALSE(convertValueToSI(makeRealValueK01(5, 0, length), result));  // no scale either
  // Without a scale the length factor falls back to 1, whereas the conversion above refuses the
  // same unit.
  EXPECT_EQ(getLengthToSIFactor(unitSystem(length, nullptr, nullptr)), 1);
  length->setScale(0.001);
  // With the scale set, the missing offset counts as zero: 5 * 0.001 = 0.005. If the marker for
  // "no value" entered the sum, the result would be useless.
  ASSERT_TRUE(convertValueToSI(makeRealValueK01(5, 0, length), result));
  EXPECT_EQ(result->getValue()->getReal(), 0.005);
  ASSERT_TRUE(convertValueToUnit(result, length, result));
  EXPECT_EQ(result->getValue()->getReal(), 5);

  const auto kelvin = xnew<ND_UnitDef_K01_i>();
  kelvin->setScale(1);
  kelvin->setName("K");
  const auto system = unitSystem(length, nullptr, kelvin);
  Unit unit;
  EXPECT_EQ(convertFromSI(300, quantity(0, 0, 0, 1), system, unit), 300);
  // The unit that is handed out has a real zero as its offset, although the unit of the system has
  // none.
  EXPECT_EQ(unit->getOffset(), 0);
}

TEST(Units, LengthsOfSystems) {
  const auto code = [](int code) {
    const auto system = xnew<ND_UnitSystemDef_L03_i>();
    system->assignCode(code);
    return system;
  };
  EXPECT_EQ(getLengthToSIFactor(nullptr), 1);
  EXPECT_EQ(getLengthToSIFactor(code(0)), 1);
  EXPECT_EQ(getLengthToSIFactor(code(1)), 0.0254);
  EXPECT_EQ(getLengthToSIFactor(millimetres()), 0.001);
  // The system with code 1 has a length factor but no definition to look up, unlike code 0, whose
  // units can be read.
  EXPECT_TRUE(getUnitSystemDefinition(code(1)).isNull());
  EXPECT_EQ(getUnitSystemDefinition(code(0))->getUnit_Angle()->getName(), "rad");

  // The hook is a plain function pointer, so its lambda can't capture anything. A static string
  // can be used in it without a capture.
  static std::string reported;
  btk_set_abort_hook([](const char* message, const char*, int, const char*) {
    reported += message;
    return 0;
  });
  // The hook returns 0 and the call goes on, so an unknown code and a system without a type still
  // give the factor 1. Each reports one message, and the two are joined without a separator below.
  EXPECT_EQ(getLengthToSIFactor(code(7)), 1);
  EXPECT_EQ(getLengthToSIFactor(xnew<ND_UnitSystemDef_L03_i>()), 1);
  btk_set_abort_hook(nullptr);
  EXPECT_EQ(reported, "Unknow Standard Unit SystemUnknown System Type");
}

// ---- Parameters

TEST(Parameters, AreAddedToASet) {
  // The set starts without a list of parameters, so the first addParameter has to create it.
  const auto set = xnew<ND_ParamSet_J03_i>(nullptr);
  for (const char* name : {"A", "B"}) addParameter(*set, makeStringParameterJ03(name, name));
  EXPECT_EQ(set->getParameters()->getarraysize(), 2);
  EXPECT_EQ(getParameterString(xrchandle<ND_ParamSet_J03>(set), "B"), "B");
}

TEST(Parameters, PassToTheOtherVersionAndBack) {
  const auto old = makeStringParameterJ03("NAME", "value");
  const auto parameters = xnew<ND_ParamArray>();
  parameters->append(old);
  // The null entry checks that gaps are dropped: of the two entries, one is left after the way
  // there and back.
  parameters->append(nullptr);
  const auto newer = toParamSetK01(xnew<ND_ParamSet_J03_i>(parameters));
  EXPECT_EQ(getParameterString(newer, "NAME"), "value");
  // Names are compared with their letter case, so "name" doesn't find "NAME".
  EXPECT_TRUE(getParameterString(newer, "name").IsNull());
  const auto definition = newer->getParameters()->get(0)->getDefinition();
  EXPECT_EQ(definition->getAccessTbl(), old->getDefinition()->getAccessTbl());
  EXPECT_EQ(definition->getIsChanged(), 0);

  const auto back = convertParamSetK01ToJ03(newer)->getParameters();
  ASSERT_EQ(back->getarraysize(), 1);
  // Going back to J03 keeps the very same value object. The definition gets an owner of its own,
  // as the next checks show.
  EXPECT_EQ(back->get(0)->getValue(), newer->getParameters()->get(0)->getValue().get());
  EXPECT_NE(back->get(0)->getDefinition()->getDefinitOwner(), definition->getDefinitOwner());
  EXPECT_EQ(back->get(0)->getDefinition()->getDefinitOwner()->getName(), 1);
  // A null set becomes a K01 set without a list, and that set becomes null again on the way back.
  EXPECT_TRUE(toParamSetK01(nullptr)->getParameters().isNull());
  EXPECT_TRUE(convertParamSetK01ToJ03(toParamSetK01(nullptr)).isNull());
}

TEST(Parameters, AccessIsKeptForFiveLevels) {
  const auto table = xnew<ND_ParameAccessTbl>();
  table->put("4", 2);
  table->put("5", 2);
  int value = 7;
  EXPECT_TRUE(getAccessValue(4, table, &value));
  EXPECT_EQ(value, 2);
  // The table does have an entry for level 5, but levels stop at 4. The refusal also resets the
  // output from 2 to 0.
  EXPECT_FALSE(getAccessValue(5, table, &value));
  EXPECT_EQ(value, 0);
  EXPECT_FALSE(getAccessValue(4, nullptr, nullptr));
}

TEST(Parameters, OfTheSystemAreWrittenAsTexts) {
  const auto list = xnew<ND_ParamArray>();
  const auto add = [&](const char* name, const auto& value) {
    // The text parameter serves only as a source of a definition with the right name; the value
    // beside it may have another type.
    const auto parameter = makeStringParameterJ03(name, "");
    list->append(xnew<ND_Parameter_J03_i>(value, parameter->getDefinition()));
  };
  add("A<&", makeValue<ND_Value_J03>(&ND_SimpleValue_J03::setString, "&lt; >", 0));
  add(kModified, makeValue<ND_Value_J03>(&ND_SimpleValue_J03::setBool, 1, 0));
  add("I", makeValue<ND_Value_J03>(&ND_SimpleValue_J03::setInteger, 5, 0));
  const auto texts =
      writeSystemParameters(xnew<ND_SystemParameters_J03_i>(xnew<ND_ParamSet_J03_i>(list)));
  ASSERT_EQ(texts->getarraysize(), 3);
  // The ampersand is escaped as well. Otherwise the value "&lt; >" would come back as "< >".
  EXPECT_EQ(texts->get(0), "<N>A&lt;&amp;</N><V>&amp;lt; &gt;</V>");
  // An integer isn't written, so only the name remains, and such a text gives no parameter when it
  // is read.
  EXPECT_EQ(texts->get(2), "<N>I</N>");

  for (const char* broken : {"", "<N", "<N></N><V>1</V>", "<N>a<V>1</V>", "<V>1</V>"}) {
    texts->append(broken);
  }
  const auto read = readSystemParameters(texts)->getParameters()->getParameters();
  // Of the eight texts, the first two give parameters. The integer without a value and the five
  // broken ones are skipped.
  ASSERT_EQ(read->getarraysize(), 2);
  EXPECT_EQ(read->get(0)->getDefinition()->getTarnName(), "A<&");
  EXPECT_EQ(read->get(0)->getValue()->getValue()->getString(), "&lt; >");
  EXPECT_EQ(read->get(1)->getDefinition()->getValueType(), ND_BOOL);
  EXPECT_EQ(read->get(1)->getValue()->getValue()->getBool(), 1);
  EXPECT_TRUE(readSystemParameters(xnew<xstringsequence>()).isNull());

  const std::string both = std::string(texts->get(0).c_str()) + texts->get(1).c_str();
  std::string_view input = both;
  xrchandle<ND_Parameter_J03> parameter;
  for (const char* name : {"A<&", kModified}) {
    // Each call takes one parameter off the front of the input, so the two joined texts are read
    // in turn and the third call finds nothing.
    ASSERT_TRUE(readParameter(input, parameter));
    EXPECT_EQ(parameter->getDefinition()->getTarnName(), name);
  }
  EXPECT_FALSE(readParameter(input, parameter));
}

TEST(Values, AreTextsInADictionary) {
  const auto texts = xnew<xstringdictionary>();
  texts->put("a", "1");
  texts->put("b", "");
  const auto values = makeValueDictK01(texts);
  // The number is there to be left out: three values go in and two texts come back.
  values->put("c", makeRealValueK01(3, 0, nullptr));
  const auto back = makeStringDictK01(values);
  EXPECT_EQ(back->count(), 2);
  xstring text;
  // The empty text must return as an empty text, not as a null one.
  EXPECT_TRUE(back->get("b", &text) && !text.IsNull());
  EXPECT_TRUE(makeStringDictJ03(makeValueDictJ03(nullptr)).isNull());
}

}  // namespace
