// Complete conversions of small models.
#include "converter/models/test_convert.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

namespace {

// Runs whole conversions against a simulated host. A test writes its models as JSON with model(),
// may set options with recipe() or make a host function fail, and then calls convert(), which
// returns the number of failed jobs. The results are compared as text in nodes, triangles,
// colours, overrides and layers, together with messages_ and shapeCount(). Where a test converts
// in a loop, each round checks the results of its latest conversion.
class Convert : public ConvertTest {};

// The expected positions were calculated by hand. An assembly in centimetres contains a part in
// inches and a mirrored part; it is used twice, once rotated, in an assembly in millimetres.
TEST_F(Convert, PutsEveryTriangleInItsPlace) {
  model("wedge.prt", kWedge);
  // Each file has its own unit, and the expected numbers are thousandths of a millimetre. The
  // pin's edge of 1 inch therefore appears as 25400, and the wedge's edges of 10 and 20 mm as
  // 10000 and 20000.
  model("pin.prt", R"({"units": "inch", "points": [[0, 0, 0], [1, 0, 0], [0, 1, 0]],
    "features": [{"id": 5, "type": 917}], "faces": [{"id": 11, "feature": 5, "corners": [0, 1, 2]}]})");
  model("sub.asm", R"({"units": "cm", "components": [
    {"id": 7, "model": "pin.prt", "at": [1, 0, 0]},
    {"id": 8, "model": "wedge.prt", "at": [0, 2, 0], "axes": [[-1, 0, 0], [0, 1, 0], [0, 0, 1]]}]})");
  // The axes of component 41 turn x into y and y into -x, so a point (x, y) of sub.asm lands at
  // (100 - y, x). The pin's corner at (35.4, 0) mm becomes (100, 35.4), and the mirrored wedge's
  // corner at (-10, 20) becomes (80, -10).
  model("top.asm", R"({"units": "mm", "components": [
    {"id": 40, "model": "wedge.prt"},
    {"id": 41, "model": "sub.asm", "at": [100, 0, 0], "axes": [[0, 1, 0], [-1, 0, 0], [0, 0, 1]]},
    {"id": 42, "model": "sub.asm", "at": [0, 0, 50]}]})");

  // The triangles must be the same in both modes, but the number of shapes differs. Mode 1 stores
  // the wedge and the pin once each, which makes 2. Mode 0 stores a shape for each of the five
  // placed parts: 40, 41/7, 41/8, 42/7 and 42/8.
  const struct {
    const char* recipe;
    int shapes;
  } modes[] = {{"adapter/conversionMode=1\n", 2}, {"adapter/conversionMode=0\n", 5}};
  for (const auto& mode : modes) {
    SCOPED_TRACE(mode.recipe);
    recipe(mode.recipe);
    EXPECT_EQ(convert("top.asm"), 0) << messages_;
    EXPECT_THAT(triangles, UnorderedElementsAre(
                               "40 none (0 0 0) (10000 0 0) (0 20000 0)",
                               "41/7 none (100000 10000 0) (100000 35400 0) (74600 10000 0)",
                               "41/8 none (80000 0 0) (80000 -10000 0) (60000 0 0)",
                               "42/7 none (10000 0 50000) (35400 0 50000) (10000 25400 50000)",
                               "42/8 none (0 20000 50000) (-10000 20000 50000) (0 40000 50000)"));
    EXPECT_EQ(shapeCount(), mode.shapes);
  }
}

TEST_F(Convert, ConvertsAPartOnceAndNamesItsInstances) {
  model("wedge.prt", kWedge);
  model("top.asm", R"({"components": [{"id": 40, "model": "wedge.prt"},
                                      {"id": 41, "model": "wedge.prt", "at": [0, 0, 5]}]})");
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  // The number is the id of the component, so two instances of one part stay distinguishable
  // although both refer to wedge.prt.
  EXPECT_THAT(nodes, ElementsAre("40 WEDGE > wedge.prt", "41 WEDGE > wedge.prt"));
  // Nothing that the host handed out as a tessellation may still be held when the conversion is
  // over.
  EXPECT_EQ(host::findFunction("ZemSurfaceTessellationGet")->held, 0);
  EXPECT_EQ(shapeCount(), 1);
}

TEST_F(Convert, TreatsSpecialComponentsAsWhatTheyAre) {
  model("wedge.prt", kWedge);
  model("top.asm", R"({"components": [{"id": 40, "model": "wedge.prt", "hidden": true},
                                      {"id": 41, "model": "wedge.prt", "suppressed": true},
                                      {"id": 42, "model": "wedge.prt", "substitute": true},
                                      {"id": 43, "model": "wedge.prt", "unplaced": true}]})");
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  EXPECT_THAT(messages_, Not(HasSubstr("incompatible")));
  // The hidden component keeps its shape and is marked. The unplaced one gets a node without a
  // shape, which is why it has no triangle below. The suppressed and the substitute component
  // leave no node at all.
  EXPECT_THAT(nodes, ElementsAre("40 WEDGE > wedge.prt, hidden", "43 WEDGE"));
  EXPECT_THAT(triangles, ElementsAre("40 none (0 0 0) (10000 0 0) (0 20000 0)"));
}

TEST_F(Convert, ChangesComponentsInEveryMode) {
  model("wedge.prt", kWedge);
  // Component 41 uses the same file as 40, but the assembly moves its third corner from y = 20 to
  // y = 50. If a mode shared the shape by file name alone, both would end at 20000 or both at
  // 50000.
  model("top.asm", R"({"components": [{"id": 40, "model": "wedge.prt"},
    {"id": 41, "model": "wedge.prt",
     "changes": {"points": [[0, 0, 0], [10, 0, 0], [0, 50, 0]]}}]})");
  for (const char* mode : {"0", "1", "2"}) {
    SCOPED_TRACE(mode);
    recipe("adapter/conversionMode=" + std::string(mode) + "\n");
    EXPECT_EQ(convert("top.asm"), 0) << messages_;
    EXPECT_THAT(triangles, ElementsAre("40 none (0 0 0) (10000 0 0) (0 20000 0)",
                                       "41 none (0 0 0) (10000 0 0) (0 50000 0)"));
  }
}

TEST_F(Convert, TakesColoursFromFacePartAndComponent) {
  // The part is blue and its face 12 has a red of its own, so face 11 shows the part's colour and
  // face 12 the face's.
  model("post.prt", R"({"colour": [0, 0, 1], "points": [[0, 0, 0], [1, 0, 0], [0, 1, 0], [0, 0, 1]],
    "features": [{"id": 5, "type": 917}],
    "faces": [{"id": 11, "feature": 5, "corners": [0, 1, 2]},
              {"id": 12, "feature": 5, "corners": [0, 2, 3], "colour": [1, 0, 0]}]})");
  model("top.asm", R"({"units": "m", "components": [
    {"id": 40, "model": "post.prt"}, {"id": 41, "model": "post.prt", "colour": [0, 1, 0]}]})");
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  // The green of component 41 is stored beside the shape, as an override for that component, and
  // not in the triangles. Component 40 has no colour of its own and needs no entry.
  EXPECT_THAT(overrides, ElementsAre("41 green"));
  int red = 0, blue = 0;
  for (const std::string& text : triangles) {
    red += text.find(" red ") != std::string::npos;
    blue += text.find(" blue ") != std::string::npos;
  }
  // Two occurrences with one red and one blue face each give 2 and 2. The green component also
  // counts here, because its triangles keep the colours of the part.
  EXPECT_EQ(red, 2);
  EXPECT_EQ(blue, 2);
}

// Older structure files store colours in the components, which all occurrences of an assembly
// share.
TEST_F(Convert, AnAssemblyIsRedOnlyWhereItIsPainted) {
  model("wedge.prt", kWedge);
  model("pair.asm", R"({"components": [{"id": 1, "model": "wedge.prt"},
                                       {"id": 2, "model": "wedge.prt", "colour": [0, 0, 1]}]})");
  recipe("adapter/outputKStel=950\n");
  // Both texts complete the same unfinished JSON, once with a colour in the component and once
  // with an override on its path. The second starts with a placement at the origin merely because
  // the text before it ends in a comma.
  for (const char* paint : {R"("colour": [1, 0, 0]}, {"id": 44, "model": "pair.asm"}]})",
                            R"("at": [0, 0, 0]}, {"id": 44, "model": "pair.asm"}],
                               "overrides": [{"on": "43", "colour": [1, 0, 0]}]})"}) {
    SCOPED_TRACE(paint);
    model("top.asm", std::string(R"({"components": [{"id": 43, "model": "pair.asm", )") + paint);
    EXPECT_EQ(convert("top.asm"), 0) << messages_;
    // The red belongs to 43 alone. Component 2 keeps its blue in both occurrences, and 44 has no
    // entry, so the red hasn't leaked through the shared pair.asm.
    EXPECT_THAT(colours, ElementsAre("43 red", "43/2 blue", "44/2 blue"));
  }
}

// If the structure file can't store such colours in the assembly, the coloured components aren't
// shared.
TEST_F(Convert, ColoursReachWhatLiesDeeper) {
  model("wedge.prt", kWedge);
  model("pair.asm", R"({"components": [{"id": 1, "model": "wedge.prt"},
                                       {"id": 2, "model": "wedge.prt"}]})");
  // One override names a component inside the first pair, the other a single face inside it. The
  // second pair, 44, uses the same files and has no overrides, so it shows whether a colour
  // spreads too far.
  model("top.asm",
        R"({"components": [{"id": 43, "model": "pair.asm"}, {"id": 44, "model": "pair.asm"}],
                       "overrides": [{"on": "43/1", "colour": [1, 0, 0]},
                                     {"on": "43/2 face 11", "colour": [0, 0, 1]}]})");
  // Each recipe restricts in its own way where a colour can be stored. The result may lie in
  // different places, but what is seen must be the same.
  const struct {
    const char* name;
    const char* recipe;
  } cases[] = {{"older files", "adapter/outputKStel=950\n"},
               {"a scene beside them", "adapter/outputMockup=700\n"},
               {"levels of attributes", "adapter/attrFlag/TARN_MODEL=16\n"},
               {"every occurrence", "adapter/outputKStel=950\nadapter/conversionMode=0\n"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    recipe(c.recipe);
    EXPECT_EQ(convert("top.asm"), 0) << messages_;
    // The component's node has the colour, or the assembly around it does.
    std::vector<std::string> stored(colours.begin(), colours.end());
    // Colours and overrides are checked as one list, because the cases differ in which of the two
    // holds the red.
    stored.insert(stored.end(), overrides.begin(), overrides.end());
    // Exactly one entry may exist. The blue of the face isn't among them, since it is found in the
    // triangles instead.
    EXPECT_THAT(stored, ElementsAre(testing::EndsWith("1 red")));
    EXPECT_THAT(triangles, testing::Contains(testing::ContainsRegex("43.*/2.* blue ")));
    // The spaces around the colour keep the pattern to the colour word of a triangle's text, which
    // stands between its path and its first point.
    EXPECT_THAT(triangles, testing::Each(testing::Not(testing::ContainsRegex("44.* (red|blue) "))));
  }
}

// The inner assembly is then converted for this occurrence, so it can store the colour of the outer
// one, but no colour of its own for the same component.
TEST_F(Convert, TheOutermostColourIsSeenWithLevelsOfAttributes) {
  model("wedge.prt", kWedge);
  model("pair.asm",
        R"({"components": [{"id": 1, "model": "wedge.prt", "colour": [0, 0, 1]},
                           {"id": 2, "model": "wedge.prt", "colour": [0, 0, 1]}]})");
  model("top.asm", R"({"components": [{"id": 43, "model": "pair.asm"}],
                       "overrides": [{"on": "43/1", "colour": [1, 0, 0]}]})");
  for (const char* mode : {"0", "1"}) {
    SCOPED_TRACE(mode);
    recipe("adapter/attrFlag/TARN_MODEL=16\nadapter/conversionMode=" + std::string(mode) + "\n");
    EXPECT_EQ(convert("top.asm"), 0) << messages_;
    // Component 1 is blue in pair.asm and red in top.asm, and the outer red wins. Component 2 has
    // no outer colour and stays blue. The entries read 1 and 2 rather than 43/1 and 43/2 because
    // they are stored in the inner assembly.
    EXPECT_THAT(overrides, testing::UnorderedElementsAre("1 red", "2 blue"));
    EXPECT_THAT(colours, testing::IsEmpty());
  }
}

TEST_F(Convert, ComponentsKeepTheirLayers) {
  model("wedge.prt", kWedge);
  // The layer is defined in the assembly and lists the component by its id, so it must end up on
  // the component's node and not on the part.
  model("top.asm", R"({"components": [{"id": 40, "model": "wedge.prt"}],
                       "layers": [{"id": 70, "name": "TOOLS", "items": ["40"]}]})");
  for (const char* mode : {"1", "0"}) {
    SCOPED_TRACE(mode);
    recipe("adapter/attrFlag/Layer=1\nadapter/conversionMode=" + std::string(mode) + "\n");
    EXPECT_EQ(convert("top.asm"), 0) << messages_;
    EXPECT_THAT(layers, ElementsAre("40 TOOLS"));
  }
}

TEST_F(Convert, SortsByModelsWithoutTheirFolders) {
  model("wedge.prt", kWedge);
  model("top.asm", R"({"components": [{"id": 40, "model": "wedge.prt"}]})");
  recipe("adapter/attrFlag/TARN_MODEL=16\n");
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  EXPECT_THAT(nodes, testing::Contains(HasSubstr("wedge.prt")));
  // The test models lie in a folder called models, so a node with that word in its text would have
  // taken over the path along with the file name.
  EXPECT_THAT(nodes, testing::Each(testing::Not(HasSubstr("models"))));
}

// Linked files name each other's components, so a new id in one of them would leave the others
// behind.
TEST_F(Convert, ComponentsOfLinkedFilesKeepTheirIds) {
  model("wedge.prt", kWedge);
  // The text breaks off just before the value of the id, so each use adds a number and the rest of
  // the component. Both components thus carry the same parameter NO with the value A7.
  const std::string component = R"({"parameters": {"NO": "A7"}, "id": )";
  model("pair.asm", R"({"components": [)" + component + R"(8, "model": "wedge.prt"}]})");
  model("top.asm", R"({"components": [)" + component + R"(41, "model": "pair.asm"}]})");
  const std::string settings = "adapter/compIdParam=NO\nadapter/attrFlag/Parameter=1\n";
  recipe(settings);
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  // Without links the parameter replaces the id, so both nodes begin with A7 and neither with 41
  // or 8.
  EXPECT_THAT(nodes, testing::Each(testing::StartsWith("A7")));
  recipe(settings + "adapter/outputLink=1\n");
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  // With links the ids from the assemblies come back. The space after each number makes the match
  // exact, so that 80 wouldn't pass for 8.
  EXPECT_THAT(nodes,
              testing::UnorderedElementsAre(testing::StartsWith("41 "), testing::StartsWith("8 ")));
  const size_t warning = messages_.find("compIdParam has no effect");
  EXPECT_NE(warning, std::string::npos);
  // The second search starts one character after the first hit. Two assemblies are converted here,
  // but the warning is about the recipe and may appear once.
  EXPECT_EQ(messages_.find("compIdParam has no effect", warning + 1), std::string::npos);
}

TEST_F(Convert, WarnsOfAttributesThatAreAskedForInVain) {
  model("wedge.prt", kWedge);
  model("top.asm", R"({"components": [{"id": 40, "model": "wedge.prt"}]})");
  // Three settings are wrong in different ways: Parameters isn't the name Parameter, the 9 is made
  // up of 1 and 8 of which the 8 means nothing here, and no component has a parameter CODE. The
  // layer setting differs from Layer in its capital only and is accepted without a warning.
  recipe(
      "adapter/attrFlag/Parameters=1\nadapter/attrFlag/TARN_MODEL=9\n"
      "adapter/attrFlag/layer=5\nadapter/compIdParam=CODE\n");
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  for (const char* warning :
       {"There is no attribute Parameters", "The 8 in attrFlag/TARN_MODEL=9 has no effect",
        "no component has the attribute CODE"}) {
    EXPECT_THAT(messages_, HasSubstr(warning));
  }
  EXPECT_THAT(messages_, testing::Not(HasSubstr("attrFlag/layer")));
}

TEST_F(Convert, WarnsIfStatesDontReachSortedComponents) {
  model("wedge.prt", kWedge);
  // The state APART moves component 40, so it needs to reach that component in the output.
  model("top.asm", R"({"components": [{"id": 40, "model": "wedge.prt"}],
                       "explodes": [{"id": 1, "name": "APART", "moves": {"40": [0, 0, 9]}}]})");
  const std::string warning = "Warning: The states of TOP.ASM can't hide, move or colour";
  recipe("adapter/outputAuthorState=1\nadapter/attrFlag/TARN_MODEL=1\n");
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  EXPECT_THAT(messages_, testing::Not(HasSubstr(warning)));
  // The value 16 is the one that sorts components by their models, and the value 1 above isn't.
  // The same state therefore causes the warning in this round but not in the first.
  recipe("adapter/outputAuthorState=1\nadapter/attrFlag/TARN_MODEL=16\n");
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  EXPECT_THAT(messages_, HasSubstr(warning));
}

// The first wedge is written without ids of its faces, so the assembly can't name the painted face.
// The second wedge has the colours itself.
TEST_F(Convert, APaintedFaceShowsOnAPaintedComponent) {
  model("wedge.prt", kWedge);
  model("sub.asm", R"({"components": [{"id": 8, "model": "wedge.prt", "colour": [0, 0, 1]}],
                       "overrides": [{"on": "8 face 11", "colour": [1, 0, 0]}]})");
  // Component 40 comes first, so the wedge has already been converted without colours when the
  // painted one in sub.asm is reached.
  model("top.asm", R"({"components": [{"id": 40, "model": "wedge.prt"},
                                      {"id": 41, "model": "sub.asm"}]})");
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  // Face 11 can't be named in the shared shape, so no override may be written. Instead 41/8 gets
  // triangles that are red themselves, and the red of the face wins over the blue of its
  // component.
  EXPECT_THAT(overrides, testing::IsEmpty());
  EXPECT_THAT(triangles,
              ElementsAre(testing::StartsWith("40 none "), testing::StartsWith("41/8 red ")));
}

// Older files and scenes can't store the colour of a face with its assembly. There the colour of a
// component covers those of its faces.
TEST_F(Convert, OlderFilesShowAPaintedFaceOnAPaintedComponent) {
  // The wedge has two faces here, so that one can show the override and the other the colour of
  // the component.
  model("wedge.prt", R"({"points": [[0, 0, 0], [10, 0, 0], [0, 20, 0]],
    "faces": [{"id": 11, "corners": [0, 1, 2]}, {"id": 12, "corners": [0, 2, 1]}]})");
  model("sub.asm", R"({"components": [{"id": 8, "model": "wedge.prt", "colour": [0, 0, 1]},
                                      {"id": 9, "model": "wedge.prt", "colour": [0, 0, 1]}],
                       "overrides": [{"on": "8 face 11", "colour": [1, 0, 0]}]})");
  for (const char* format : {"outputKStel=950", "outputMockup=700"}) {
    SCOPED_TRACE(format);
    recipe("adapter/" + std::string(format) + "\n");
    EXPECT_EQ(convert("sub.asm"), 0) << messages_;
    // A blue stored on component 8 would cover its red face. The node must stay without a colour,
    // and the triangles carry both: red for face 11 and blue for face 12.
    EXPECT_THAT(colours, testing::Not(testing::Contains(testing::StartsWith("8"))));
    EXPECT_THAT(triangles, testing::Contains(testing::ContainsRegex("8.* red ")));
    EXPECT_THAT(triangles, testing::Contains(testing::ContainsRegex("8.* blue ")));
  }
}

// Here the host loads the components one by one, by their names.
TEST_F(Convert, ComponentsMayDifferInCapitalsOnly) {
  model("lug.prt", kWedge);
  // This part is 50 long where lug.prt is 20, so a mix-up shows in the third corner. Its instance
  // BARE changes nothing and must therefore be 50 long too.
  model("Lug.prt", R"({"points": [[0, 0, 0], [10, 0, 0], [0, 50, 0]],
    "faces": [{"id": 11, "corners": [0, 1, 2]}], "instances": {"BARE": {}}})");
  model("top.asm",
        R"({"components": [{"id": 40, "model": "Lug.prt"}, {"id": 41, "model": "lug.prt"},
                                      {"id": 42, "model": "Lug.prt", "instance": "BARE"}]})");
  recipe("adapter/conversionMode=2\n");
  EXPECT_EQ(convert("top.asm"), 0) << messages_;
  EXPECT_THAT(triangles, ElementsAre("40 none (0 0 0) (10000 0 0) (0 50000 0)",
                                     "41 none (0 0 0) (10000 0 0) (0 20000 0)",
                                     "42 none (0 0 0) (10000 0 0) (0 50000 0)"));
  // These two files are deleted by the test itself, at its end. A failed EXPECT doesn't leave the
  // test, so this is reached even if a check above didn't hold.
  std::filesystem::remove(folder.path + "models/Lug.prt");
  std::filesystem::remove(folder.path + "models/lug.prt");
}

TEST_F(Convert, TwoFamiliesMayHaveMembersOfOneName) {
  // Builds a part with one instance, LONG, that differs in the y of the third corner. The
  // arguments must end in a comma and a space, because a closing z of 0 follows: "20, " becomes
  // the point [0, 20, 0].
  const auto family = [](const std::string& length, const std::string& longer) {
    const std::string face = R"(, "faces": [{"id": 11, "corners": [0, 1, 2]}])";
    return R"({"points": [[0, 0, 0], [10, 0, 0], [0, )" + length + "0]]" + face +
           R"(, "instances": {"LONG": {"points": [[0, 0, 0], [10, 0, 0], [0, )" + longer + "0]]}}}";
  };
  model("bolt.prt", family("20, ", "30, "));
  model("nut.prt", family("40, ", "50, "));
  // Both instances are called LONG, so the name alone can't tell them apart. The lengths can: 30
  // for the bolt's, 50 for the nut's, and 40 for the nut itself.
  model("top.asm", R"({"components": [{"id": 40, "model": "bolt.prt", "instance": "LONG"},
                                      {"id": 41, "model": "nut.prt", "instance": "LONG"},
                                      {"id": 42, "model": "nut.prt"}]})");
  for (const char* mode : {"0", "1", "2"}) {
    SCOPED_TRACE(mode);
    recipe("adapter/conversionMode=" + std::string(mode) + "\n");
    EXPECT_EQ(convert("top.asm"), 0) << messages_;
    EXPECT_THAT(triangles, ElementsAre("40 none (0 0 0) (10000 0 0) (0 30000 0)",
                                       "41 none (0 0 0) (10000 0 0) (0 50000 0)",
                                       "42 none (0 0 0) (10000 0 0) (0 40000 0)"));
  }
}

TEST_F(Convert, NamesWhatFailsAndGoesOnWithTheNextJob) {
  model("wedge.prt", kWedge);
  model("top.asm", R"({"components": [{"id": 40, "model": "wedge.prt", "at": [0, 0, 5]}]})");
  // Each row names a host function, the status with which it fails, the expected number of failed
  // jobs and a part of the message. Some functions appear twice, because running out of memory
  // must be told apart from a general error.
  const struct {
    const char* function;
    int status;
    int failures;
    const char* message;
  } cases[] = {
      {"ZemMdlnameRetrieve", -4, 1, "Failure to retrieve TOP.ASM name top (err = -4)"},
      {"ZemUnitInit", -1, 1, "call to ZemUnitInit failed"},
      {"ZemSolidSurfaceVisit", -1, 1, "ZemSolidSurfaceVisit returned a general error"},
      {"ZemSolidSurfaceVisit", ZEM_TK_OUT_OF_MEMORY, 1, "wedge.prt are missing (err = -10)"},
      {"ZemSurfaceTessellationGet", -1, 1, "tessellated form for face 11"},
      {"ZemTessellationNormalsGet", -1, 1, "tessellated form for face 11"},
      {"ZemSolidFeatVisit", -1, 1, "ZemSolidFeatVisit returned a general error"},
      {"ZemSolidFeatVisit", ZEM_TK_OUT_OF_MEMORY, 1, "The components of TOP.ASM are missing"},
      {"ZemAsmcomppathTrfGet", -1, 1, "transformation info for component id[40] err[-1]"},
      {"ZemFeatureTypeGet", -1, 1, "ZemFeatureTypeGet failed"},
      // If one of these functions fails, the conversion uses a default.
      {"ZemSolidOutlineGet", -1, 0, "ZemSolidOutlineGet failed"},
      {"ZemFeatureStatusGet", -1, 0, "ZemFeatureStatusGet failed"},
      {"ZemMdlnameInit", -1, 0, "The host failed to find wedge by its name (-1)"},
      {"ZemViewNameToView", -1, 0, "Failed to get the DEFAULT View"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.function);
    fail(c.function, c.status);
    EXPECT_EQ(convert("top.asm"), c.failures) << messages_;
    EXPECT_THAT(messages_, HasSubstr(c.message));
    // After the repair the same assembly must convert completely. This shows that a failed job
    // leaves nothing behind that would spoil the next one.
    repair();
    EXPECT_EQ(convert("top.asm"), 0) << messages_;
    EXPECT_THAT(triangles, ElementsAre("40 none (0 0 5000) (10000 0 5000) (0 20000 5000)"));
  }
}

TEST_F(Convert, LeavesOutWhatTheRecipeLetsBeMissing) {
  model("wedge.prt", kWedge);
  model("cap.prt", kWedge);
  model("top.asm", R"({"components": [{"id": 40, "model": "cap.prt"},
                                      {"id": 41, "model": "wedge.prt"}]})");
  // The answers are given call by call. With {0, -1} the first call succeeds and the second fails.
  // The wedge still comes through in both cases, so calls after the end of the list succeed.
  const struct {
    const char* function;
    std::vector<int> answers;
    const char* message;
  } cases[] = {
      {"ZemSurfaceTessellationGet", {-1}, "tessellated form for face 11 of"},
      {"ZemSolidSurfaceVisit", {0, -1}, "Component CAP.PRT is missing"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.function);
    for (const bool mayBeMissing : {false, true}) {
      recipe(mayBeMissing ? "adapter/failErrorList=0\n" : "");
      host::Function* function = host::findFunction(c.function);
      // Earlier conversions have counted calls too, so the count goes back to 0 for the list to
      // begin with its first answer.
      function->calls = 0;
      function->answers = c.answers;
      EXPECT_EQ(convert("top.asm"), mayBeMissing ? 0 : 1) << messages_;
      function->answers = {};
      EXPECT_THAT(messages_, HasSubstr(c.message));
      // Both parts have one triangle. If the cap may be missing, the wedge's triangle remains and
      // the job succeeds. Otherwise the job fails and delivers nothing, not even the wedge.
      EXPECT_EQ(triangles.size(), mayBeMissing ? 1u : 0u);
    }
  }
}

TEST_F(Convert, AModelLargerThanMemoryFailsItsJobOnly) {
  model("wedge.prt", kWedge);
  model("top.asm", R"({"components": [{"id": 40, "model": "wedge.prt"}]})");
  // Each switch applies to one conversion: the test doesn't turn it off, yet the second convert()
  // must succeed. The first switch concerns the shape, the second the structure.
  for (bool* tooMuch : {&shapeNeedsTooMuch, &structureNeedsTooMuch}) {
    *tooMuch = true;
    EXPECT_EQ(convert("top.asm"), 1);
    EXPECT_THAT(messages_, HasSubstr("Not enough memory"));
    EXPECT_EQ(convert("top.asm"), 0) << messages_;
    EXPECT_EQ(triangles.size(), 1u);
  }
}

TEST_F(Convert, APartIsGreenOnlyInTheGreenAssembly) {
  model("wedge.prt", kWedge);
  model("green.asm", R"({"units": "m", "colour": [0, 1, 0],
                         "components": [{"id": 7, "model": "wedge.prt"}]})");
  model("plain.asm", R"({"units": "m", "components": [{"id": 8, "model": "wedge.prt"}]})");
  model("top.asm", R"({"units": "m", "components": [{"id": 40, "model": "green.asm"},
                                                    {"id": 41, "model": "plain.asm"},
                                                    {"id": 42, "model": "green.asm"}]})");
  const std::string place = " (0 0 0) (10000 0 0) (0 20000 0)";
  // The wedge has no colour, so green can come from green.asm alone. All three formats must show
  // the same triangles, whatever means they have to store the colour.
  for (const char* format : {"outputKStel=1250", "outputKStel=950", "outputMockup=700"}) {
    SCOPED_TRACE(format);
    recipe("adapter/" + std::string(format) + "\n");
    EXPECT_EQ(convert("top.asm"), 0) << messages_;
    EXPECT_THAT(triangles,
                ElementsAre("40/7 green" + place, "41/8 none" + place, "42/7 green" + place));
    // The two green occurrences share one shape and the plain one has its own. A single shape
    // would have made all green or none, and three would have stored the green one twice.
    EXPECT_EQ(shapeCount(), 2);
  }
}

TEST_F(Convert, NamesTheModelWhoseColoursAreUnknown) {
  model("wedge.prt", kWedge);
  // Unknown colours don't fail the job: the part is converted, and the message names the model and
  // the status.
  fail("ZemSurfaceSideAppearancepropsGet", -1);
  EXPECT_EQ(convert("wedge.prt"), 0) << messages_;
  EXPECT_THAT(messages_, HasSubstr("The host failed to tell the colours of WEDGE.PRT (-1)"));
}

TEST_F(Convert, AsksAgainForAModelThatWasntThere) {
  model("wedge.prt", kWedge);
  recipe("adapter/retryOnRetrieveError=2\n");
  // Two retries allow three attempts. {-4, -1, 0} succeeds at the third, {-4, -4, -4} uses up all
  // of them, and -15 isn't tried again, so the success waiting behind it is never reached.
  const struct {
    std::vector<int> answers;
    int failures;
  } cases[] = {{{-4, -1, 0}, 0}, {{-4, -4, -4}, 1}, {{-15, 0}, 1}};
  for (const auto& c : cases) {
    host::Function* retrieve = host::findFunction("ZemMdlnameRetrieve");
    retrieve->calls = 0;
    retrieve->answers = c.answers;
    EXPECT_EQ(convert("wedge.prt"), c.failures) << messages_;
    retrieve->answers = {};
  }
}

TEST_F(Convert, NamesAComponentWhoseFileIsMissing) {
  model("wedge.prt", kWedge);
  // No file lid.prt is written, and two components ask for it.
  model("top.asm", R"({"components": [{"id": 40, "model": "lid.prt", "loaded": false},
                                      {"id": 41, "model": "wedge.prt"},
                                      {"id": 42, "model": "lid.prt", "loaded": false}]})");
  EXPECT_EQ(convert("top.asm"), 1);
  EXPECT_THAT(messages_, HasSubstr("The file of component LID.PRT wasn't found: lid.prt"));
  // The first and the last hit are at the same position, so the second lid doesn't repeat the
  // error.
  EXPECT_EQ(messages_.find("Error:56401"), messages_.rfind("Error:56401")) << "said once only";
}

// The host's paths have at most 25 ids.
TEST_F(Convert, GoesOnWherePathsEnd) {
  constexpr int kLevels = 60;
  model("a60.prt", kWedge);
  // Builds a chain in which a0.asm contains a1.asm and so on, until a59.asm contains the part
  // a60.prt. The part's full path has 60 ids, far beyond the limit, but its triangle must still
  // arrive.
  for (int i = 0; i < kLevels; i++) {
    const std::string child = "a" + std::to_string(i + 1) + (i + 1 == kLevels ? ".prt" : ".asm");
    model("a" + std::to_string(i) + ".asm",
          "{\"components\": [{\"id\": 40, \"model\": \"" + child + "\"}]}");
  }
  EXPECT_EQ(convert("a0.asm"), 0) << messages_;
  EXPECT_EQ(triangles.size(), 1u);
  // What the assembly has changed is only there, so it can't be converted from its own file.
  model("a24.asm",
        R"({"components": [{"id": 40, "model": "a25.asm", "changes": {"units": "cm"}}]})");
  // From a0 to a25 the path has 25 ids, the most that are possible, so a component inside a25
  // would need 26. The plain chain could go on from the file of a25, but the changed units aren't
  // in that file.
  EXPECT_EQ(convert("a0.asm"), 1);
  EXPECT_THAT(messages_, HasSubstr("lies more than 25 levels deep"));
}

TEST_F(Convert, TakesWhatTheAssemblyHasCutFromUnloadedParts) {
  model("bar.prt", R"({"solids": [{"id": 10, "box": [100, 10, 10]}]})");
  // The part's file holds a bar 100 long, and the assembly has shortened it to 50. The type of the
  // assembly's feature, 911, is the one that the recipe lists in the second round.
  model("top.asm", R"({"features": [{"id": 9, "type": 911}], "components": [
      {"id": 40, "model": "bar.prt", "loaded": false, "flexible": false,
       "changes": {"solids": [{"id": 10, "box": [50, 10, 10]}]}}]})");
  for (const bool isListed : {false, true}) {
    recipe(isListed ? "adapter/assyFeatList=911\n" : "");
    EXPECT_EQ(convert("top.asm"), 0) << messages_;
    // A corner at x = 100 mm reads "(100000 " and exists in the uncut bar alone. It must be absent
    // if the feature type is listed, and present if it isn't.
    EXPECT_EQ(testing::PrintToString(triangles).find("(100000 ") == std::string::npos, isListed);
  }
}

}  // namespace
