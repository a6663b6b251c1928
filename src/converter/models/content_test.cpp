// Tests what complete conversions pass to the writers besides faces: parameters, layers, mass
// properties, features and datums.
#include "converter/models/connectors.h"
#include "converter/models/parameters.h"
#include "converter/models/test_content.h"

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;

namespace {

// ---- Parameters

TEST_F(Content, ParametersBecomeAttributes) {
  model("block.prt", std::string("{") + kBlock + R"(,
    "material": {"name": "STEEL", "density": 7.85e-6},
    "parameters": {"CODE": "P-17", "DRAWN": true, "OLD": null, "NOTE": {"note": 3}, "COUNT": 5,
                   "LENGTH": {"value": 40.0, "unit": "mm", "designated": true}}})");
  recipe("adapter/attrFlag/Parameter=1\n");
  ASSERT_EQ(convert("block.prt"), 0) << messages_;
  // ElementsAre fixes the order too: the model lists CODE, DRAWN, OLD, but the expected lines are
  // alphabetical. A note is written as its number, a null value as nothing after the equals sign,
  // and a designated parameter gets " *" behind its value. ZOK_COMMON_NAME appears although the
  // model doesn't define it.
  EXPECT_THAT(
      groups,
      ElementsAre("block.prt/TARN Parameters: CODE = P-17", "block.prt/TARN Parameters: COUNT = 5",
                  "block.prt/TARN Parameters: DRAWN = true",
                  "block.prt/TARN Parameters: LENGTH = 40.000000 *",
                  "block.prt/TARN Parameters: NOTE = 3", "block.prt/TARN Parameters: OLD = ",
                  "block.prt/TARN Parameters: ZOK_COMMON_NAME = block.prt"));

  // The block is 40 x 30 x 10 mm, so its volume is 12000 mm^3 and its mass 12000 * 7.85e-6 =
  // 0.0942 kg. The units are part of the attribute's name, separated from it by two spaces.
  recipe("adapter/attrFlag/Parameter=1\nadapter/attrFlag/MassPropertyParameters=1\n");
  ASSERT_EQ(convert("block.prt"), 0) << messages_;
  EXPECT_THAT(all(groups), HasSubstr("ZEM_MP_MASS  (kg) = 0.094200"));
  EXPECT_THAT(all(groups), HasSubstr("ZEM_MP_VOLUME  (mm^3) = 12000.000000"));
}

// The host knows what a product weighs, whether or not its components are in memory.
TEST_F(Content, AssembliesWeighTheSameInEveryMode) {
  // With the unit cm the block has 12000 cm^3 and weighs 12000 * 0.001 = 12. The instance LOG has
  // no solids, so it must add nothing to an assembly that contains it.
  model("block.prt", std::string("{") + kBlock + R"(, "units": "cm",
    "material": {"name": "OAK", "density": 0.001}, "instances": {"LOG": {"solids": []}}})");
  model("pair.asm", R"({"components": [
    {"id": 7, "model": "block.prt"}, {"id": 8, "model": "block.prt", "at": [50, 0, 0]},
    {"id": 9, "model": "block.prt", "instance": "LOG"}]})");
  // The assembly weighs 2 * 12 = 24, and 2 * 12000 cm^3 are 24000000 mm^3. The components 2 and 3
  // aren't loaded, and this test writes no model for either; they must neither change the sums nor
  // stop the conversion.
  model("top.asm", R"({"components": [{"id": 1, "model": "pair.asm"},
    {"id": 2, "model": "glue.prt", "loaded": false, "bulk": true},
    {"id": 3, "model": "spare.prt", "loaded": false, "unplaced": true}]})");
  for (const char* mode : {"1", "2"}) {
    SCOPED_TRACE(mode);
    recipe(
        "adapter/attrFlag/Parameter=1\nadapter/attrFlag/MassPropertyParameters=1\n"
        "adapter/conversionMode=" +
        std::string(mode) + "\n");
    ASSERT_EQ(convert("top.asm"), 0) << messages_;
    EXPECT_THAT(groups, Contains("top.asm/TARN Parameters: ZEM_MP_MASS  (kg) = 24.000000"));
    EXPECT_THAT(groups,
                Contains("top.asm/TARN Parameters: ZEM_MP_VOLUME  (mm^3) = 24000000.000000"));
  }
}

// Numbers are written with six decimals unless that would cost too many digits. 7.85e-9 would
// become 0.000000, so it is written with an exponent, whereas 1/3 stays 0.333333 although it is
// rounded. A number as tiny as 1e-17 counts as zero and doesn't get an exponent.
TEST(ParameterNumbers, KeepWhatSixDecimalsLose) {
  const struct {
    double number;
    const char* text;
  } cases[] = {{40, "40.000000"},       {-1234567.891, "-1234567.891000"},
               {0, "0.000000"},         {0.0942, "0.094200"},
               {1.0 / 3, "0.333333"},   {7.85e-9, "7.85e-09"},
               {-1.25e-5, "-1.25e-05"}, {1e-17, "0.000000"}};
  for (const auto& c : cases) EXPECT_EQ(dtarnNumberToString(c.number), c.text);
}

// The text has no sign: -12.345 with two decimals gives "12.35". A caller that needs the sign has
// to add it. The third argument is the number of decimals, so 0.0042 with three gives "0.004".
TEST(ParameterNumbers, FixedPoint) {
  std::string text;
  EXPECT_EQ(dtarnFixedPointFormat(&text, -12.345, 2), 0);
  EXPECT_EQ(text, "12.35");
  dtarnFixedPointFormat(&text, 0.0042, 3);
  EXPECT_EQ(text, "0.004");
}

// The model has no parameters of its own, and its common name can't be read.
TEST_F(Content, MassPropertiesNeedNoOtherParameters) {
  model("block.prt", std::string("{") + kBlock + "}");
  recipe("adapter/attrFlag/Parameter=1\nadapter/attrFlag/MassPropertyParameters=1\n");
  host::Function* init = host::findFunction("ZemParameterInit");
  init->answers = {ZEM_TK_GENERAL_ERROR};  // the first call fails
  // The counter may have advanced in earlier conversions. It starts again at 0 so that the one
  // prepared answer meets the first call of the next conversion.
  init->calls = 0;
  ASSERT_EQ(convert("block.prt"), 0) << messages_;
  // The function object outlives this conversion. Without this line the prepared failure would
  // stay in place for whatever calls ZemParameterInit later.
  init->answers = {};
  EXPECT_THAT(messages_, HasSubstr("Failed to init parameter [ZOK_COMMON_NAME]"));
  // The failure to read the common name must not cost the group its other entries. The area is 2 *
  // (40 * 30 + 40 * 10 + 30 * 10) = 3800 mm^2.
  EXPECT_THAT(groups, Contains("block.prt/TARN Parameters: ZEM_MP_AREA  (mm^2) = 3800.000000"));
}

TEST_F(Content, ComponentsHaveParametersOfTheirOwn) {
  model("block.prt", std::string("{") + kBlock + "}");
  model("pair.asm", R"({"components": [
    {"id": 7, "model": "block.prt", "parameters": {"SPARE": 2}}, {"id": 8, "model": "block.prt"}]})");
  recipe("adapter/attrFlag/Parameter=1\n");
  ASSERT_EQ(convert("pair.asm"), 0) << messages_;
  // Both components have nodes named BLOCK, so the text alone can't tell them apart. The count
  // does: if component 8 also received the parameter of component 7, it would be 2.
  EXPECT_EQ(std::count(groups.begin(), groups.end(), "BLOCK/TARN Component Parameters: SPARE = 2"),
            1);
}

TEST_F(Content, AParameterChoosesTheCopyrightNotice) {
  folder.write("ours.txt", "Ours");
  // Values and files belong together by the number at the end of their keys. The value "us" has
  // number 1 and so selects ours.txt. The file for "them" doesn't exist, which must not matter as
  // long as no model has that value.
  const std::string settings =
      "adapter/copyrightParamName=OWNER\nadapter/copyrightParamValue0=them\n"
      "adapter/copyrightParamFile0=nowhere.txt\nadapter/copyrightParamValue1=us\n"
      "adapter/copyrightParamFile1=" +
      folder.path + "ours.txt\n";
  const auto part = [](const char* owner) {
    return std::string("{") + kBlock + R"(, "parameters": {"OWNER": ")" + owner + R"("}})";
  };
  recipe(settings);
  model("block.prt", part("us"));
  ASSERT_EQ(convert("block.prt"), 0) << messages_;
  // "rror" matches both "Error" and "error", so the check doesn't depend on how a message begins.
  EXPECT_THAT(messages_, Not(HasSubstr("rror")));
  // The converter has to read OWNER to choose the notice, but the recipe doesn't set the Parameter
  // flag. Reading a parameter for this purpose must not turn it into an attribute.
  EXPECT_THAT(groups, IsEmpty()) << "nobody asked for them";

  // The assembly itself has no copyright notice.
  model("pair.asm", R"({"components": [{"id": 7, "model": "block.prt"}]})");
  // The part has the parameter OWNER, but the assembly that is converted hasn't. The notice the
  // part requires is therefore reported by a message that names the part. The same must hold below
  // when outputLink is set.
  ASSERT_EQ(convert("pair.asm"), 0) << messages_;
  EXPECT_THAT(messages_, HasSubstr("\"BLOCK.PRT\" requires a copyright notice"));
  recipe(settings + "adapter/outputLink=1\n");
  ASSERT_EQ(convert("pair.asm"), 0) << messages_;
  EXPECT_THAT(messages_, HasSubstr("\"BLOCK.PRT\" requires a copyright notice"));
}

TEST_F(Content, WeldsTellTheirData) {
  const std::string text = std::string("{") + kBlock + R"(,
    "rods": [{"id": 30, "name": "E70", "parameters": {"ALLOY": "A5"}}],
    "welds": [{"id": 31, "type": "groove", "groove": "V", "rod": 30, "sequence": 4, "length": 40},
              {"id": 32, "type": "spot"}]})";
  model("block.prt", text);
  recipe("adapter/attrFlag/Weld_Info=1\n");
  ASSERT_EQ(convert("block.prt"), 0) << messages_;
  // The parameters of a rod go into a group with the rod's name, E70, and their keys contain the
  // id of the rod, 30, not that of the weld that uses it.
  EXPECT_EQ(groups[0], "block.prt/E70: Weld_30_ALLOY = A5");
  const std::string group = "block.prt/Weld Parameters: Weld_";
  // These keys are compared exactly as the converter writes them, including "Gemo Type"; changing
  // the spelling in one place breaks the match. Weld 31 finds the name of its rod through the id
  // 30. Weld 32 has no rod and gets N/A.
  for (const char* line : {"31_Seq_ID = 4", "31_Type = Groove", "31_Gemo Type = V", "31_Rod = E70",
                           "31_Length = 40.0000", "32_Type = Spot", "32_Rod = N/A"}) {
    EXPECT_THAT(groups, Contains(group + line));
  }
  // With split groups, a weld has a group of its own, such as Weld_32. The keys keep the prefix
  // with the id, so an attribute has the same key in both settings.
  recipe("adapter/attrFlag/Weld_Info=1\nadapter/splitWeldAttrGroups=1\n");
  ASSERT_EQ(convert("block.prt"), 0) << messages_;
  EXPECT_THAT(groups, Contains("block.prt/Weld_32: Weld_32_Type = Spot"));
}

TEST_F(Content, SolidWeldsBelongToWhatIsWelded) {
  model("seam.prt", R"({"features": [{"id": 5, "type": 917}],
    "solids": [{"id": 100, "feature": 5, "box": [40, 2, 2]}]})");
  model("block.prt", std::string("{") + kBlock + R"(,
    "welds": [{"id": 31, "type": "fillet", "solid": "seam.prt"}, {"id": 32, "type": "fillet"}]})");
  ASSERT_EQ(convert("block.prt"), 0) << messages_;
  // A box has 6 faces of 2 triangles. The block gives 12 and the solid of weld 31 another 12. Weld
  // 32 names no solid and adds none.
  EXPECT_EQ(triangles.size(), 24u);

  // The weld of an inherited model lies where that model is, although each has another unit.
  model("frame.prt", R"({"units": "inch", "welds": [
    {"id": 31, "type": "fillet", "solid": "seam.prt"}]})");
  // The position is in the unit of rail.prt: 10 cm are 100 mm. The seam is 40 mm long, so it
  // reaches from x = 100 to 140 mm. The inches of frame.prt must not scale it.
  model("rail.prt", R"({"units": "cm", "features": [
    {"id": 20, "type": 1238, "inherits": "frame.prt", "at": [10, 0, 0]}]})");
  ASSERT_EQ(convert("rail.prt"), 0) << messages_;
  ASSERT_EQ(triangles.size(), 12u);
  for (const std::string& triangle : triangles) {
    // The coordinates in these texts are thousandths of a millimetre, hence 100000 and 140000. The
    // expression demands all three corners of a triangle, so a single corner with a wrong x fails
    // the test.
    EXPECT_THAT(triangle, testing::ContainsRegex(R"((\((100000|140000) [0-9]+ [0-9]+\) ?){3})"));
  }
  fail("ZemWeldGeomTypeGet", ZEM_TK_GENERAL_ERROR);
  ASSERT_EQ(convert("block.prt"), 0) << messages_;
  EXPECT_THAT(messages_, HasSubstr("ZemWeldGeomTypeGet failed (-1)"));
  // When the type of a weld can't be read, the conversion still succeeds, and the 12 triangles of
  // the block itself remain. Only the solid of the weld is lost.
  EXPECT_EQ(triangles.size(), 12u);
}

// The connector belongs to a sub-assembly.
TEST_F(Content, ConnectorsHaveCableParameters) {
  model("block.prt", std::string("{") + kBlock + "}");
  model("plug.asm", R"({"components": [{"id": 7, "model": "block.prt", "connector": {
    "GAUGE": 18, "PIN": [{"DIRECTION": "FROM", "ENTRY": "A1"}, {"ENTRY": "B1"}, {"ENTRY": "B2"}]}}]})");
  model("top.asm", R"({"components": [{"id": 40, "model": "plug.asm"}]})");
  recipe("adapter/attrFlag/CableParameters=1\n");
  ASSERT_EQ(convert("top.asm"), 0) << messages_;
  // The table PIN is left out because this recipe doesn't give the cables nodes of their own; the
  // single value GAUGE remains. The group belongs to the node of the component BLOCK, one level
  // below the converted assembly's own component.
  EXPECT_THAT(groups, ElementsAre("BLOCK/Cable Parameters: GAUGE = 18"));
}

// Tables describe the ends of single cables. A table names its end or is numbered among those of
// the same name.
TEST_F(Content, TablesOfConnectorsNameTheEndOfTheCable) {
  const PartJob part;
  // This test calls the function directly, without a recipe, so the flag has to be set by hand. It
  // must be in place before the call, because tables are added only when the job gives each cable
  // its own node.
  part->file->attributeFlags[part->attributes[DTARN_ATTR_CABLE]] = 0x10;
  // Copies the text together with its terminating zero, which is why the length is increased by 1.
  // Nothing checks the size of the target, so the text must fit into the fixed array of the
  // structure.
  const auto text = [](const char16_t* from, char16_t* to) {
    std::copy_n(from, std::char_traits<char16_t>::length(from) + 1, to);
  };
  // Builds one table parameter named PIN from pairs of a name and a text. The rows live in an
  // array from ZemArrayAlloc, which the caller has to free.
  const auto table = [&](std::vector<std::pair<const char16_t*, const char16_t*>> entries) {
    ZemConnectorParameter parameter = {};
    text(u"PIN", parameter.name);
    parameter.kind = 1;
    ZemArrayAlloc(static_cast<int>(entries.size()), 1, &parameter.table);
    for (size_t i = 0; i < entries.size(); i++) {
      text(entries[i].first, parameter.table[i].name);
      parameter.table[i].value.type = ZEM_PARAM_STRING;
      text(entries[i].second, parameter.table[i].value.line);
    }
    // The structure holds a pointer to the rows, not the rows themselves. A copy of it shares
    // them, so they must be freed once, as the end of the test does.
    return parameter;
  };
  // All three tables are named PIN. The first has a DIRECTION, which becomes the ending FROM and
  // isn't written as an attribute itself. The other two have none and are numbered. The first
  // isn't counted: B1 gets PIN-1 although it is in the second table.
  ZemConnectorParameter parameters[] = {table({{u"DIRECTION", u"FROM"}, {u"ENTRY", u"A1"}}),
                                        table({{u"ENTRY", u"B1"}}), table({{u"ENTRY", u"B2"}})};
  dvfAttributeGroup* group = dvfAttributeGroupCreate();
  dtarnConvertConnectorParam(part.job, group, parameters, 3);
  std::vector<std::string> values;
  for (int32_t i = 0; i < group->attributes.count; i++) {
    const dpgAttrEntry* entry = group->attributes.entries[i];
    // The text is copied into a std::string, so the values can still be compared after the group
    // has been deleted.
    values.push_back(std::string(entry->key->name) + " = " + entry->values[0]);
  }
  EXPECT_THAT(values, ElementsAre("ENTRY_FROM = A1", "ENTRY_PIN-1 = B1", "ENTRY_PIN-2 = B2"));
  dvfAttributeGroupDelete(group);
  for (ZemConnectorParameter& parameter : parameters) ZemArrayFree(&parameter.table);
}

// ---- Mass

TEST_F(Content, PartsKnowWhatTheyWeigh) {
  const std::string part = std::string("{") + kBlock + R"(,
    "material": {"name": "STEEL", "density": 7.85e-6}})";
  model("block.prt", part);
  recipe("adapter/outputMassProps=1\n");
  ASSERT_EQ(convert("block.prt"), 0) << messages_;
  const dvfMassProperties mass = masses.at("block.prt");
  // The field is a set of bits that tell which values can be used. The last check of this test
  // finds the bit DVF_MASS_INERTIA missing after the host has failed.
  EXPECT_EQ(mass.valid, 0x3F);
  // The results are in metres and kilograms, whereas the model is in millimetres: 3800 mm^2 are
  // 0.0038 m^2, 12000 mm^3 are 1.2e-5 m^3, and 7.85e-6 kg/mm^3 are 7850 kg/m^3. The centre is half
  // the box, so 40 mm give 0.02 m.
  EXPECT_NEAR(mass.area, 0.0038, 1e-12);
  EXPECT_NEAR(mass.volume, 1.2e-5, 1e-15);
  EXPECT_NEAR(mass.mass, 0.0942, 1e-12);
  EXPECT_NEAR(mass.density, 7850, 1e-6);
  EXPECT_NEAR(mass.centre[0], 0.02, 1e-12);
  EXPECT_NEAR(mass.centre[2], 0.005, 1e-12);
  // The inertia of a box about its corner: a third of the mass times the sum of the other sides'
  // squares.
  EXPECT_NEAR(mass.inertia[0], 0.0942 / 3 * (0.03 * 0.03 + 0.01 * 0.01), 1e-12);
  // The elements off the diagonal have a negative sign. For a box with a corner at the origin, the
  // mean of x * y is a quarter of the product of the sides, here 0.04 * 0.03 / 4.
  EXPECT_NEAR(mass.inertia[1], -0.0942 / 4 * 0.04 * 0.03, 1e-12);

  // The result is scaled by 2 and rotated so that z becomes y.
  recipe("adapter/outputMassProps=1\nadapter/scale=2\nadapter/rot=2\n");
  ASSERT_EQ(convert("block.prt"), 0) << messages_;
  const dvfMassProperties turned = masses.at("block.prt");
  // The sides 40, 30 and 10 mm are doubled. The old z, 10 mm, becomes y = 0.02 m, and the old y,
  // 30 mm, points along negative z. The depth keeps this minus sign because it decides the sign of
  // the products with z and of the centre.
  const double width = 0.08, height = 0.02, depth = -0.06;  // x, y and z
  const double expected[3][3] = {
      {(height * height + depth * depth) / 3, -width * height / 4, -width * depth / 4},
      {-width * height / 4, (width * width + depth * depth) / 3, -height * depth / 4},
      {-width * depth / 4, -height * depth / 4, (width * width + height * height) / 3}};
  for (int i = 0; i < 9; i++) {
    // The mass is still 0.0942 although the box has doubled in size. Scaling therefore changes the
    // inertia by the square of the factor, 4, and not by its fifth power.
    EXPECT_NEAR(turned.inertia[i], 0.0942 * expected[i / 3][i % 3], 1e-12) << i;
  }
  EXPECT_NEAR(turned.centre[2], depth / 2, 1e-12);
  EXPECT_NEAR(turned.area, 4 * 0.0038, 1e-12);
  EXPECT_NEAR(turned.volume, 8 * 1.2e-5, 1e-15);
  // Eight times the volume with the same mass means an eighth of the density, 7850 / 8 = 981.25.
  // Checking the product ensures that density and volume are scaled consistently.
  EXPECT_NEAR(turned.density * turned.volume, 0.0942, 1e-12);
  // Goes back to the original size and position, so that the values measured below can be compared
  // with those of the first conversion.
  recipe("adapter/outputMassProps=1\n");

  // If the host fails, volume and area come from the triangles, and the density from the material.
  fail("ZemSolidMassPropertyGet_int", -1);
  ASSERT_EQ(convert("block.prt"), 0) << messages_;
  const dvfMassProperties measured = masses.at("block.prt");
  EXPECT_NEAR(measured.density, 7850, 1e-6);
  EXPECT_NEAR(measured.volume, 1.2e-5, 1e-11);
  // The inertia has no substitute when the host fails. Its bit must be clear so that a reader
  // doesn't take the content of the field for a result.
  EXPECT_FALSE(measured.valid & DVF_MASS_INERTIA);
}

TEST_F(Content, SkeletonsHaveShapesAtTheTopOrWhenAskedFor) {
  model("bone.prt", R"({"skeleton": true, "solids": [{"id": 10, "box": [40, 30, 10]}]})");
  model("frame.asm", R"({"components": [{"id": 7, "model": "bone.prt"}]})");
  const struct {
    const char* model;
    const char* recipe;
    size_t shapes;
  } cases[] = {
      {"frame.asm", "", 0}, {"frame.asm", "adapter/convSkeleton=1\n", 1}, {"bone.prt", "", 1}};
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(c.model) + " " + c.recipe);
    recipe(c.recipe);
    ASSERT_EQ(convert(c.model), 0) << messages_;
    // The map has at most one entry for a model, so the count is 0 or 1. It serves as the sign
    // that a shape of the skeleton was made. In the assembly that takes convSkeleton=1, but not
    // when the skeleton itself is converted.
    EXPECT_EQ(masses.count("bone.prt"), c.shapes);
  }
}

// The variant has neither the solid nor the quilt of the suppressed feature.
TEST_F(Content, SuppressedFeaturesHaveNoGeometry) {
  // The text stops inside the second feature. The generic model closes it as it is, while the
  // variant first adds "suppressed", so both have the same features apart from this one property.
  const std::string features = R"("features": [{"id": 5, "type": 917}, {"id": 6, "type": 917)";
  model("part.prt", "{" + features + R"(}],
    "solids": [{"id": 10, "feature": 5, "box": [1, 1, 1]}, {"id": 30, "feature": 6, "box": [9, 9, 9]}],
    "quilts": [{"id": 60, "feature": 6, "solids": [{"id": 61, "box": [3, 3, 3]}]}],
    "instances": {"BARE": {)" +
                        features + R"(, "suppressed": true}]}}})");
  model("top.asm", R"({"components": [{"id": 1, "model": "part.prt"},
                                      {"id": 2, "model": "part.prt", "instance": "BARE"}]})");
  recipe("adapter/outputDatumQuilt=1\n");
  ASSERT_EQ(convert("top.asm"), 0) << messages_;
  // The lines begin with the id of the component. The space in "1 " belongs to the prefix, because
  // "1" alone would also match an id such as 10.
  const auto countIn = [](const std::string& component) {
    return std::count_if(triangles.begin(), triangles.end(),
                         [&](const std::string& line) { return line.starts_with(component); });
  };
  // Component 1 shows the solids 10 and 30 and the box in the quilt, 3 * 12 = 36 triangles. In
  // component 2, feature 6 is suppressed, which takes away solid 30 and the quilt and leaves 12.
  EXPECT_EQ(countIn("1 "), 36);
  EXPECT_EQ(countIn("2 "), 12);
}

// ---- Layers

TEST_F(Content, HiddenLayersHideWhatIsOnThem) {
  const struct {
    const char* name;
    const char* items;  // on the hidden layer
    // These tell what must still be in the result: the faces of the solid, datum plane 60, datum
    // axis 61 and datum point 62, in this order.
    bool faces, plane, axis, hole;
  } cases[] = {
      {"the solid", R"("solid")", false, true, true, true},
      {"a datum", R"("datum 60")", true, false, true, true},
      {"an axis, which layers know as a curve", R"("datum 61")", true, true, false, true},
      {"the feature of a datum", R"("feature 60")", true, false, true, true},
      {"a group", R"("feature 8")", true, true, true, false},
      {"what a shrinkwrap copies", R"("feature 7")", true, false, true, true},
      {"nothing that is there", "", true, true, true, true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // Some rows reach a datum only indirectly. Group 8 contains feature 9, which owns point 62, so
    // hiding the group hides the point. Feature 7 copies datum 60, so hiding feature 7 hides the
    // plane.
    model("part.prt", R"({"solids": [{"id": 10, "feature": 5, "box": [40, 30, 10]}],
      "features": [{"id": 5, "type": 917}, {"id": 7, "type": 930, "copies": ["datum 60"]},
        {"id": 8, "type": 1104}, {"id": 9, "type": 911, "group": 8}],
      "datums": [{"id": 60, "plane": [40, 30]}, {"id": 61, "axis": [[0, 0, 0], [0, 0, 10]]},
        {"id": 62, "feature": 9, "point": [1, 2, 3]}],
      "layers": [{"id": 70, "name": "TOOLS", "status": "hidden", "items": [)" +
                          std::string(c.items) + "]}]}");
    // With convInvisibleLayer=0, things on hidden layers are left out. All three kinds of datums
    // must be requested as well, or they would be missing for a reason that has nothing to do with
    // layers.
    recipe(
        "adapter/convInvisibleLayer=0\nadapter/outputDatumPlane=1\nadapter/outputDatumAxis=1\n"
        "adapter/outputDatumPoint=1\n");
    ASSERT_EQ(convert("part.prt"), 0) << messages_;
    // The box alone has 12 triangles. If the solid is hidden, the datum plane still contributes
    // some, but fewer than 12, so comparing with zero wouldn't work here.
    EXPECT_EQ(triangles.size() >= 12, c.faces) << "the datum plane has triangles, too";
    EXPECT_EQ(all(things).find("A60") != std::string::npos, c.plane);
    EXPECT_EQ(all(things).find("X61") != std::string::npos, c.axis);
    EXPECT_EQ(all(things).find("O62") != std::string::npos, c.hole);
  }
}

TEST_F(Content, ThingsNameTheirLayers) {
  model("part.prt", std::string("{") + kBlock + R"(,
    "layers": [{"id": 70, "name": "TOOLS", "status": "hidden", "items": ["solid"]},
               {"id": 71, "name": "EMPTY", "status": "hidden"},
               {"id": 72, "name": ".BLACK_HOLE", "items": ["solid"]}]})");
  recipe("adapter/attrFlag/Layer=4\n");
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  ASSERT_EQ(layers.size(), 6u);
  EXPECT_THAT(layers[0], HasSubstr(": Hidden Items TOOLS"));

  // A layer that can't be read doesn't affect the others.
  host::Function* name = host::findFunction("ZemModelitemNameGet");
  // The first name the converter asks for is that of layer 70, so this layer gets the failure. The
  // message has to identify it by its id, and the conversion still returns 0.
  name->answers = {ZEM_TK_GENERAL_ERROR};
  name->calls = 0;
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  name->answers = {};
  EXPECT_THAT(messages_, HasSubstr("Layer 70 of PART.PRT has no name"));
  EXPECT_THAT(layers[0], HasSubstr(": Hidden Items"));
}

// The warning doesn't depend on whether the files list the layers.
TEST_F(Content, FormatsThatShowHiddenLayersSaySoOnceInAJob) {
  // Both parts have a thing on a hidden layer. An assembly of them would produce the warning twice
  // if it were given per model and not per job.
  for (const char* name : {"a.prt", "b.prt"}) {
    model(name, std::string("{") + kBlock + R"(,
      "layers": [{"id": 70, "name": "TOOLS", "status": "hidden", "items": ["solid"]}]})");
  }
  model("shown.prt", std::string("{") + kBlock + R"(,
    "layers": [{"id": 70, "name": "TOOLS", "items": ["solid"]}]})");
  model("pair.asm",
        R"({"components": [{"id": 7, "model": "a.prt"}, {"id": 8, "model": "b.prt"}]})");
  // Here the layer hides a component, not a solid. The cases below expect the warning for
  // outputQAVConnect but not for outputMockup.
  model("away.asm", R"({"components": [{"id": 7, "model": "shown.prt"}],
    "layers": [{"id": 70, "name": "TOOLS", "status": "hidden", "items": ["7"]}]})");
  model("datums.prt", R"({"datums": [{"id": 60, "plane": [9, 9]}, {"id": 61, "point": [1, 2, 3]}],
    "layers": [{"id": 70, "name": "HELP", "status": "hidden", "items": ["datum 60", "datum 61"]}]})");
  // The warning needs a format that shows hidden things and something hidden that is converted.
  // With outputKStel=2000 there is none, with 500 there is. With convInvisibleLayer=0 the hidden
  // things are left out, so there is nothing to warn of. In shown.prt the layer isn't hidden.
  const struct {
    const char *model, *settings;
    bool isTold;
  } cases[] = {
      {"pair.asm", "", false},
      {"pair.asm", "adapter/outputKStel=2000\n", false},
      {"pair.asm", "adapter/outputKStel=500\n", true},
      {"pair.asm", "adapter/outputKStel=2000\nadapter/outputAsciiOL=1\n", true},
      {"pair.asm", "adapter/outputMockup=700\n", true},
      {"pair.asm", "adapter/outputMockup=700\nadapter/conversionMode=2\n", true},
      {"pair.asm", "adapter/outputQAVConnect=1\n", true},
      {"pair.asm", "adapter/outputDrawing=1\nadapter/generateDrawingFromShape=1\n", true},
      {"pair.asm", "adapter/outputMockup=700\nadapter/convInvisibleLayer=0\n", false},
      {"a.prt", "adapter/outputMockup=700\n", true},
      {"shown.prt", "adapter/outputMockup=700\n", false},
      {"away.asm", "adapter/outputMockup=700\n", false},
      {"away.asm", "adapter/outputQAVConnect=1\nadapter/attrFlag/Layer=5\n", true},
      {"away.asm", "adapter/outputQAVConnect=1\nadapter/convInvisibleLayer=0\n", false},
      {"datums.prt", "adapter/outputMockup=700\nadapter/outputDatumPlane=1\n", true},
      {"datums.prt", "adapter/outputMockup=700\nadapter/outputDatumPoint=1\n", false},
  };
  for (const auto& c : cases) {
    for (const char* layers : {"", "adapter/attrFlag/Layer=5\n"}) {
      SCOPED_TRACE(std::string(c.model) + " " + c.settings + layers);
      recipe(std::string(c.settings) + layers);
      ASSERT_EQ(convert(c.model), 0) << messages_;
      const size_t first = messages_.find("on hidden layers are visible");
      EXPECT_EQ(first != std::string::npos, c.isTold) << messages_;
      // Searching from 20 characters further on skips the words "hidden layers" of the first
      // message, which start 3 characters after the match. If no warning is expected, the second
      // position is simply the first, npos, and the next check passes.
      const size_t second = c.isTold ? messages_.find("hidden layers", first + 20) : first;
      EXPECT_EQ(second, std::string::npos) << messages_;
    }
  }
}

// Other jobs write the files of both, and by default all members of a family get the same name.
TEST_F(Content, MembersBeyondTheDepthLimitMayShareAFile) {
  model("rod.prt", std::string("{") + kBlock + R"(, "instances": {"ROD_L": {}, "ROD_M": {}}})");
  // Two components use ROD_M. The warning is about a pair of members and must not be repeated for
  // the second component of the same member.
  model("top.asm", R"({"components": [{"id": 7, "model": "rod.prt", "instance": "ROD_L"},
    {"id": 8, "model": "rod.prt", "instance": "ROD_M"},
    {"id": 9, "model": "rod.prt", "instance": "ROD_M"}]})");
  const std::string warning = "rod_l.prt and rod_m.prt refer to the same file, \"rod\"";
  for (const auto& [settings, isTold] : {std::pair{"", true},
                                         {"adapter/edNameAddPartName=1\n", false},
                                         {"adapter/outputLink=1\n", false}}) {
    SCOPED_TRACE(settings);
    recipe(settings);
    // The qualified call selects the convert of ConvertTest, which takes a second argument. The
    // limit of 1 leaves the rods to other jobs, and yet this job must notice that both members
    // lead to the file "rod".
    ASSERT_EQ(ConvertTest::convert("top.asm", 1), 0) << messages_;
    EXPECT_EQ(messages_.find(warning) != std::string::npos, isTold) << messages_;
    // The first and last match are the same if the warning appears once. If it is absent, both are
    // npos, so the check also holds for the settings that avoid the clash.
    EXPECT_EQ(messages_.find(warning), messages_.rfind(warning)) << "once is enough";
  }
}

// The layer lists a datum inside component 7 whose id is also that of a datum of the assembly.
TEST_F(Content, LayersHideComponents) {
  model("block.prt", std::string("{") + kBlock + "}");
  model("pair.asm",
        R"({"components": [{"id": 7, "model": "block.prt"}, {"id": 8, "model": "block.prt"}],
    "datums": [{"id": 60, "point": [1, 2, 3]}],
    "layers": [{"id": 70, "name": "AWAY", "status": "hidden", "items": ["8", "7 datum 60"]}]})");
  recipe("adapter/attrFlag/Layer=4\nadapter/outputDatumPoint=1\n");
  ASSERT_EQ(convert("pair.asm"), 0) << messages_;
  // By default a component on a hidden layer keeps its node, which is marked as hidden. With
  // convInvisibleLayer=0, further down, the node is missing altogether.
  EXPECT_THAT(nodes, ElementsAre("7 BLOCK > block.prt", "8 BLOCK > block.prt, hidden"));
  // The item "7 datum 60" means the datum inside component 7. If the converter compared only the
  // id, it would also hide datum 60 of the assembly, which has to stay visible in both
  // conversions.
  EXPECT_THAT(things, Contains(StartsWith("O60")));

  recipe("adapter/convInvisibleLayer=0\nadapter/outputDatumPoint=1\n");
  ASSERT_EQ(convert("pair.asm"), 0) << messages_;
  EXPECT_THAT(nodes, ElementsAre("7 BLOCK > block.prt"));
  EXPECT_THAT(things, Contains(StartsWith("O60")));
}

// The component is hidden only in the occurrence that the layer names.
TEST_F(Content, DeepComponentsMayLieOnHiddenLayers) {
  model("block.prt", std::string("{") + kBlock + "}");
  model("pair.asm",
        R"({"components": [{"id": 7, "model": "block.prt"}, {"id": 8, "model": "block.prt"}]})");
  // The item is a path: component 7 inside component 40. Component 41 uses the same assembly, so
  // 41/7 is the same part in the same place of the same model and must still stay visible.
  model("top.asm", R"({"components": [{"id": 40, "model": "pair.asm"},
    {"id": 41, "model": "pair.asm"}, {"id": 47, "model": "block.prt"}],
    "layers": [{"id": 70, "name": "AWAY", "status": "hidden", "items": ["40/7"]}]})");
  for (const char* setting : {"", "adapter/conversionMode=2\n", "adapter/outputLink=1\n"}) {
    SCOPED_TRACE(setting);
    recipe("adapter/attrFlag/Layer=4\n" + std::string(setting));
    ASSERT_EQ(convert("top.asm"), 0) << messages_;
    std::vector<std::string> hidden;
    std::copy_if(nodes.begin(), nodes.end(), std::back_inserter(hidden),
                 [](const std::string& node) { return node.ends_with(", hidden"); });
    EXPECT_THAT(hidden, ElementsAre(StartsWith("40/7 BLOCK > ")));
    // The block occurs five times, as 40/7, 40/8, 41/7, 41/8 and 47, but has one shape. Being
    // hidden is a matter of the node, so it must not lead to a second shape.
    EXPECT_EQ(shapeCount(), 1);
  }
}

// ---- Features and datums

TEST_F(Content, FeaturesMakeATree) {
  model("part.prt", R"({"solids": [{"id": 10, "feature": 5, "box": [40, 30, 10]}],
    "features": [{"id": 5, "type": 917, "name": "BODY"}, {"id": 8, "type": 1104, "name": "BOLTING"},
      {"id": 9, "type": 911, "group": 8}, {"id": 11, "type": 911, "pattern": 9},
      {"id": 12, "type": 911, "invisible": true}, {"id": 13, "type": 911, "suppressed": true}],
    "datums": [{"id": 60, "name": "TOP", "plane": [40, 30], "at": [0, 0, 10]},
      {"id": 61, "name": "A_1", "axis": [[20, 15, 0], [20, 15, 10]]},
      {"id": 62, "point": [0, 0, 10]}]})");
  recipe(kNotes);
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  // The indentation shows the parents: feature 9 lies in group 8, and 11 is below 9, whose pattern
  // it belongs to. The invisible feature 12 and the suppressed feature 13 are missing. Datums are
  // listed as features after the others.
  EXPECT_THAT(features,
              ElementsAre("F5 BODY", "F8 BOLTING", "  F9", "    F11", "F60 TOP", "F61 A_1", "F62"));
}

// An id that isn't a text is reported and left out.
TEST_F(Content, FeaturesKeepTheIdsOfBoardDesigns) {
  model("part.prt", R"({"solids": [{"id": 10, "feature": 5, "box": [40, 30, 10]}],
    "features": [{"id": 5, "type": 917, "parameters": {"ECAD_MCAD_CREATION_ID_STRING": "B-7",
                                                       "ECAD_MCAD_CREATION_ID_TOOL": 3}}]})");
  recipe(kNotes);
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  EXPECT_THAT(features, ElementsAre("F5 ECAD_MCAD_CREATION_ID_STRING=B-7"));
  EXPECT_THAT(messages_, HasSubstr("failed for ECAD_MCAD_CREATION_ID_TOOL"));
}

// The host has no ids for face 12, and face 13 doesn't belong to a bend.
TEST_F(Content, BendsOfBoardsKeepTheirIds) {
  model("board.prt", R"({"board": true, "points": [[0, 0, 0], [9, 0, 0], [0, 9, 0], [0, 0, 9]],
    "features": [{"id": 5, "type": 917}, {"id": 6, "type": 911}],
    "faces": [
      {"id": 11, "feature": 5, "corners": [0, 1, 2], "board": {"type": 2, "id": "B-7", "tool": "T"}},
      {"id": 12, "feature": 6, "corners": [0, 1, 3], "board": {"type": 3}},
      {"id": 13, "feature": 6, "corners": [0, 2, 3], "board": {"type": 1, "id": "B-8"}}]})");
  // The ids are expected with and without the settings in kNotes, so features have to be passed on
  // for a board even when the recipe doesn't ask for them.
  for (const char* annotations : {kNotes, ""}) {
    SCOPED_TRACE(annotations);
    recipe(annotations + std::string("adapter/outputAnalytical=1\n"));
    ASSERT_EQ(convert("board.prt"), 0) << messages_;
    EXPECT_THAT(features, ElementsAre("F5 ECAD_MCAD_CREATION_ID_STRING=B-7"
                                      " ECAD_MCAD_CREATION_ID_TOOL=T",
                                      "F6"));
    // A face without ids is an ordinary case. It must not be reported as a failure, although the
    // host has nothing to return for it.
    EXPECT_THAT(messages_, Not(HasSubstr("for face")));
  }
}

TEST_F(Content, DatumsAreWhereTheHostHasThem) {
  // The datums 60 to 63 have no colour of their own and turn out red, the curve 81 green, so the
  // session's colours reach them. Curve 64 is green because of its own colour.
  host::session.colors[23] = {1, 0, 0};
  host::session.colors[21] = {0, 1, 0};
  model("part.prt", R"({"solids": [{"id": 10, "feature": 5, "box": [40, 30, 10]}],
    "features": [{"id": 5, "type": 917}, {"id": 6, "type": 933, "curves": [81]}],
    "curves": [{"id": 81, "line": [[0, 0, 0], [10, 0, 0]]}],
    "datums": [{"id": 60, "name": "TOP", "plane": [40, 30], "at": [0, 0, 10]},
      {"id": 61, "name": "A_1", "axis": [[20, 15, 0], [20, 15, 10]]},
      {"id": 62, "point": [0, 0, 10]}, {"id": 63, "name": "CS0", "csys": true, "at": [1, 2, 3]},
      {"id": 64, "line": [[0, 0, 0], [0, 10, 0]], "colour": [0, 1, 0]},
      {"id": 65, "inactive": true, "point": [0, 0, 10]}]})");
  recipe(
      "adapter/outputSolid=0\nadapter/outputDatumPlane=1\nadapter/outputDatumAxis=1\n"
      "adapter/outputDatumPoint=1\nadapter/outputDatumCsys=1\nadapter/outputDatumCurve=1\n"
      "adapter/outputCosmeticGeom=1\n");
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  // The check is about content, not about the order in which datums are converted, so the lines
  // are sorted first. The inactive datum 65 is missing. The datums with names have a label beside
  // them; point 62 has no name and no label.
  std::sort(things.begin(), things.end());
  EXPECT_THAT(things, ElementsAre("A60 red", "AL60 (0 30 10) %fTOP", "C64 green", "C81 green",
                                  "O62 (0 0 10) red", "X61 (20 15 0) (0 0 10) red",
                                  "XL61 (20 15 0) %fA_1", "Y63 (1 2 3) red", "YL63 (1 2 3) %fCS0"));
  // The session is shared with other tests, which would otherwise get these colours too.
  host::session.colors.clear();
}

TEST_F(Content, DatumsThatSomeFilesLackAreToldOnceInAJob) {
  model("part.prt", R"({"datums": [{"id": 60, "plane": [40, 30]}, {"id": 61, "point": [1, 2, 3]},
                                   {"id": 62, "axis": [[0, 0, 0], [0, 0, 30]]}]})");
  const struct {
    const char* settings;
    bool isTold;
  } cases[] = {
      {"adapter/outputDatumPoint=1\n", false},
      {"adapter/outputDatumPoint=1\nadapter/outputKStel=1000\n", false},
      {"adapter/outputDatumPoint=1\nadapter/outputKStel=600\n", true},
      {"adapter/outputDatumAxis=1\nadapter/outputDatumPoint=1\nadapter/outputQAVConnect=1\n", true},
      {"adapter/outputDatumPlane=1\nadapter/outputKStel=600\n", false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.settings);
    recipe(c.settings);
    ASSERT_EQ(convert("part.prt"), 0) << messages_;
    const size_t first = messages_.find("can't store datum points");
    EXPECT_EQ(first != std::string::npos, c.isTold) << messages_;
    // If the first and last match are equal, the message appears at most once, also when axes are
    // requested along with points. Without outputDatumPoint there is no message, even for a format
    // that lacks points.
    EXPECT_EQ(first, messages_.rfind("can't store datum points"));
  }
}

// Lets each host function that datums need fail in turn. Everything else must still be converted.
TEST_F(Content, AMissingDatumCostsNoOther) {
  model("part.prt", std::string("{") + kBlock + R"(,
    "datums": [{"id": 60, "name": "TOP", "plane": [40, 30]},
      {"id": 61, "name": "A_1", "axis": [[20, 15, 0], [20, 15, 10]]},
      {"id": 62, "point": [0, 0, 10]}, {"id": 63, "name": "CS0", "csys": true},
      {"id": 64, "line": [[0, 0, 0], [0, 10, 0]]}]})");
  recipe(
      "adapter/outputDatumPlane=1\nadapter/outputDatumAxis=1\nadapter/outputDatumPoint=1\n"
      "adapter/outputDatumCsys=1\nadapter/outputDatumCurve=1\n");
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  // The complete conversion gives the number to compare with: five datums and three labels. The
  // cases below state how much of it may be lost.
  const size_t whole = things.size();
  // The plane, the axis and the coordinate system have labels, so losing one costs 2. The point
  // and the curve have none and cost 1. The functions with 0 only supply details, and without them
  // the datum is converted all the same.
  const struct {
    const char* function;
    size_t missing;  // the datum and its label
  } cases[] = {{"ZemAxisInit", 2},
               {"ZemAxisDataGet", 2},
               {"ZemPointInit", 1},
               {"ZemPointCoordGet", 1},
               {"ZemCsysInit", 2},
               {"ZemCsysDataGet", 2},
               {"ZemCurveInit", 1},
               {"ZemSurfaceInit", 2},
               {"ZemFeatureStatusGet", 0},
               {"ZemFeatureGroupGet", 0},
               {"ZemGeomitemIsInactive", 0},
               {"ZemGeomitemIsGtolref", 0},
               {"ZemFeatureVisibilityGet", 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.function);
    fail(c.function, ZEM_TK_GENERAL_ERROR);
    EXPECT_EQ(convert("part.prt"), 0) << messages_;
    EXPECT_EQ(things.size(), whole - c.missing);
    const std::string message = c.missing ? std::string(c.function) + " failed" : "";
    EXPECT_THAT(messages_, HasSubstr(message));
    // Takes back the failure, so that the next round tests one function and not the sum of those
    // before it.
    repair();
  }
}

// A part inherits a part that inherits a part with datums, each of them moved. The ids of the
// datums contain those of both inheritance features.
TEST_F(Content, InheritedModelsBringTheirDatums) {
  model("block.prt", std::string("{") + kBlock + R"(,
    "datums": [{"id": 60, "name": "TOP", "plane": [40, 30], "at": [0, 0, 10]},
               {"id": 61, "name": "A_1", "axis": [[20, 15, 0], [20, 15, 10]]}]})");
  model("middle.prt", R"({"features": [
    {"id": 20, "type": 1238, "inherits": "block.prt", "offset": 1000, "at": [60, 0, 0]}]})");
  model("part.prt", R"({"features": [{"id": 5, "type": 917},
    {"id": 30, "type": 1238, "inherits": "middle.prt", "at": [0, 0, 50],
     "axes": [[0, 1, 0], [-1, 0, 0], [0, 0, 1]]}]})");
  // The point (20 15 0) of the axis is first moved by 60 to (80 15 0). Then part.prt turns x into
  // y and y into negative x, giving (-15 80 0), and lifts it by 50 to (-15 80 50). Applying the
  // two steps in the opposite order would give another place.
  recipe("adapter/outputDatumPlane=1\nadapter/outputDatumAxis=1\nadapter/outputAnalytical=1\n");
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  EXPECT_THAT(things, testing::IsSupersetOf({"F30_F20_X61 (-15 80 50) (0 0 10)",
                                             "F30_F20_XL61 (-15 80 50) %fA_1", "F30_F20_A60",
                                             "F30_F20_AL60 (-30 60 60) %fTOP", "A1010", "A1015"}));

  fail("ZemAsmcomppathTrfGet", ZEM_TK_GENERAL_ERROR);
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  EXPECT_THAT(messages_, HasSubstr("Failed to get nested Inheritance Feature transform"));
  // Without the transform the datum isn't dropped. It stays at the coordinates it has in
  // block.prt, and the message tells that they weren't moved.
  EXPECT_THAT(things, Contains("F30_F20_X61 (20 15 0) (0 0 10)"));

  fail("ZemVariantfeatMdlGet", ZEM_TK_OUT_OF_MEMORY);
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  EXPECT_THAT(messages_, HasSubstr("welds that feature 30 of PART.PRT inherits are missing"));
}

// ---- Quilts

TEST_F(Content, QuiltsAndFacetsAreConvertedTogether) {
  model("part.prt", std::string("{") + kBlock + R"(,
    "quilts": [{"id": 30, "feature": 5, "points": [[0, 0, 20], [40, 0, 20], [0, 30, 20]],
                "faces": [{"id": 31, "corners": [0, 1, 2]}]},
               {"id": 32, "zone": true, "points": [[0, 0, 30], [40, 0, 30], [0, 30, 30]],
                "faces": [{"id": 33, "corners": [0, 1, 2]}]}],
    "facets": [{"id": 50, "points": [[0, 0, 40], [40, 0, 40], [0, 30, 40]],
                "triangles": [[0, 1, 2]], "colour": [0, 0, 1]}]})");
  recipe("adapter/outputSolid=0\nadapter/outputDatumQuilt=1\n");
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  // The quilt at height 20 has no colour, and the facets at 40 are blue. Quilt 32 at height 30
  // belongs to a zone and is left out. The block is missing because of outputSolid=0.
  EXPECT_THAT(triangles,
              testing::UnorderedElementsAre(" none (0 0 20000) (40000 0 20000) (0 30000 20000)",
                                            " blue (0 0 40000) (40000 0 40000) (0 30000 40000)"));
  // Facets follow the setting for quilts: without outputDatumQuilt neither of them is converted.
  recipe("adapter/outputSolid=0\n");
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  EXPECT_THAT(triangles, IsEmpty());
}

TEST_F(Content, FacetsAreConvertedBehindASetWithout) {
  const auto set = [](const char* id) {
    return std::string(R"({"id": )") + id +
           R"(, "points": [[0, 0, 40], [40, 0, 40], [0, 30, 40]], "triangles": [[0, 1, 2]]})";
  };
  model("part.prt",
        std::string("{") + kBlock + R"(, "facets": [)" + set("50") + "," + set("51") + "]}");
  recipe("adapter/outputSolid=0\nadapter/outputDatumQuilt=1\n");
  host::Function* visit = host::findFunction("ZemFacetsetFacetVisit");
  // The first status means that the set has no facets, the second is a real failure. In both cases
  // set 51 must still deliver its triangle, but only the failure may be reported.
  for (const int status : {ZEM_TK_E_NOT_FOUND, ZEM_TK_OUT_OF_MEMORY}) {
    visit->answers = {status};  // for the first set
    visit->calls = 0;
    ASSERT_EQ(convert("part.prt"), 0) << messages_;
    EXPECT_EQ(triangles.size(), 1u);
    const bool isEmpty = status == ZEM_TK_E_NOT_FOUND;
    EXPECT_EQ(messages_.find("Facets of item 50 of ") == std::string::npos, isEmpty) << messages_;
  }
  visit->answers = {};
}

}  // namespace
