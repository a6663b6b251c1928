// Tests cables and pipelines with complete conversions.
#include <numbers>

#include "converter/models/passes.h"
#include "converter/models/test_content.h"

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

// CableParameters=1 sets the bit that dtarnAttributeIsOn tests, without which convertCable adds no
// parameter groups. Cable=16 is the 0x10 that the test with thousands of cables sets by hand.
constexpr char kSingleCables[] =
    "adapter/convCables=1\nadapter/attrFlag/Cable=16\nadapter/attrFlag/CableParameters=1\n";

// Geometry is checked by its area, so the tests needn't know how the host splits a tube into
// triangles. A missing or doubled tube still shows, because the area then leaves the narrow range
// of isTube.
class Cables : public Content {
 protected:
  // Returns the area of a node's triangles in square millimetres. The triangles are listed in
  // micrometres.
  static double areaAt(const std::string& path, const std::string& colour = "") {
    double area = 0;
    for (const std::string& line : triangles) {
      // A line must begin with the path, a space and the colour. The space keeps "TRUNK" from
      // matching "TRUNK/W2". An empty path matches only triangles of the top node, and an empty
      // colour matches all colours.
      const std::string start = path + " " + colour;
      if (line.compare(0, start.size(), start) != 0) continue;
      double p[9];
      // The corners start at the first parenthesis of the line, so the path of a measured node
      // must not contain one.
      const char* corners = strchr(line.c_str(), '(');
      EXPECT_EQ(sscanf(corners, "(%lf %lf %lf) (%lf %lf %lf) (%lf %lf %lf)", p, p + 1, p + 2, p + 3,
                       p + 4, p + 5, p + 6, p + 7, p + 8),
                9);
      double a[3], b[3];
      for (int i = 0; i < 3; i++) {
        // Both edges start at the first corner. Dividing by 1000 turns micrometres into
        // millimetres.
        a[i] = (p[3 + i] - p[i]) / 1000;
        b[i] = (p[6 + i] - p[i]) / 1000;
      }
      // Half the length of the cross product is the triangle's area. Edges (30, 0, 0) and (0, 40,
      // 0) give (0, 0, 1200), hence 600.
      area += std::hypot(a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2],
                         a[0] * b[1] - a[1] * b[0]) /
              2;
    }
    return area;
  }
  // Matches the area of a tube. A tube made of triangles is up to 2 percent smaller than a round
  // one.
  static testing::Matcher<double> isTube(double radius, double length) {
    // This is the lateral surface without end caps. For radius 1.5 and length 70 it is about
    // 659.7, so areas between about 646.5 and 659.7 pass.
    const double round = 2 * std::numbers::pi * radius * length;
    return testing::AllOf(testing::Gt(0.98 * round), testing::Lt(round));
  }
};

// The harness has a cable in a bundle, a cable whose name makes two levels, and one that must be
// left out.
TEST_F(Cables, OfAHarnessHaveNodesWithTheirParameters) {
  // W1 runs 30 mm and then 40 mm, which gives the length 70 below. "Network" is in mixed case
  // because convertCable must skip that name whatever its case.
  model("loom.prt", R"({"units": "mm", "harness": true, "cables": [
    {"id": 10, "name": "TRUNK", "bundle": true},
    {"id": 20, "segment": 21, "name": "W1", "radius": 1.5, "points": [[0, 0, 0], [30, 0, 0], [30, 40, 0]],
     "parameters": {"GAUGE": 18, "PIN": {"DIRECTION": "FROM", "ENTRY": "A1"}}},
    {"id": 30, "in": 10, "name": "W2", "radius": 1, "points": [[0, 0, 0], [0, 0, 50]], "colour": [1, 0, 0]},
    {"id": 40, "name": "A/W3", "radius": 1, "points": [[0, 0, 0], [0, 0, 50]]},
    {"id": 50, "name": "Network", "radius": 1, "points": [[0, 0, 0], [0, 0, 50]]},
    {"id": 60, "name": "SHRINK", "cosmetic": true, "radius": 2, "points": [[0, 0, 0], [0, 0, 5]]},
    {"id": 70, "name": "OLD", "suppressed": true, "radius": 1, "points": [[0, 0, 0], [0, 0, 50]]},
    {"id": 80, "cosmetic": true, "suppressed": true, "radius": 2, "points": [[0, 0, 0], [0, 0, 5]]}]})");
  recipe(std::string(kSingleCables) + "adapter/edgeAngle=10\n");
  ASSERT_EQ(convert("loom.prt"), 0) << messages_;
  // The slash in "A/W3" makes two nodes, since CableNodes takes a cable's name as a path. The
  // skipped and suppressed cables must leave no node behind.
  EXPECT_THAT(nodes, ElementsAre("TRUNK TRUNK", "TRUNK/W2 W2", "W1 W1", "A A", "A/W3 W3"));
  // The list must match completely, so it also shows that the bundle TRUNK gets no group. The
  // direction of the pin becomes part of the parameter's name, ENTRY_FROM.
  EXPECT_THAT(groups, testing::UnorderedElementsAre(
                          "W1/Cable Parameters: GAUGE = 18", "W1/Cable Parameters: ENTRY_FROM = A1",
                          "W1/Cable Parameters: CABLELENGTH = 70.000000 (mm)",
                          "W2/Cable Parameters: CABLELENGTH = 50.000000 (mm)",
                          "W3/Cable Parameters: CABLELENGTH = 50.000000 (mm)"));
  // convertCable passes no fallback appearance, so a cable without a colour of its own has none in
  // the output.
  EXPECT_THAT(areaAt("W1", "none"), isTube(1.5, 70));
  EXPECT_THAT(areaAt("TRUNK/W2", "red"), isTube(1, 50));
  // The suppressed cosmetic one, id 80, has the same size. If isSeen let it through, the area
  // would double and leave the range.
  EXPECT_THAT(areaAt(""), isTube(2, 5)) << "the cosmetic one is the harness's own";
}

// TRUNK contains BRANCH. The bundles A and B contain each other, so neither is the outer one.
TEST_F(Cables, LieInTheirBundles) {
  // W1 is listed before the bundles around it, so nodeOf has to create TRUNK and BRANCH on the way
  // to W1, the outermost first.
  model("loom.prt", R"({"units": "mm", "harness": true, "cables": [
    {"id": 20, "in": 12, "name": "W1", "radius": 1, "points": [[0, 0, 0], [0, 0, 50]]},
    {"id": 10, "name": "TRUNK", "bundle": true}, {"id": 12, "in": 10, "name": "BRANCH", "bundle": true},
    {"id": 14, "in": 15, "name": "A", "bundle": true}, {"id": 15, "in": 14, "name": "B", "bundle": true}]})");
  recipe(kSingleCables);
  ASSERT_EQ(convert("loom.prt"), 0) << messages_;
  // From A, nodeOf climbs to B and meets A again, whose entry still holds the harness's node. It
  // therefore creates B there and A below B. Without the check for known ids, the climb would
  // never end.
  EXPECT_THAT(nodes, ElementsAre("TRUNK TRUNK", "TRUNK/BRANCH BRANCH", "TRUNK/BRANCH/W1 W1", "B B",
                                 "B/A A"));
}

TEST_F(Cables, OfOneNameAreSeparate) {
  model("loom.prt", R"({"units": "mm", "harness": true, "cables": [
    {"id": 20, "name": "GND", "radius": 1, "points": [[0, 0, 0], [90, 0, 0]], "parameters": {"GAUGE": 18}},
    {"id": 30, "name": "GND", "radius": 2, "points": [[0, 9, 0], [40, 9, 0]]}]})");
  recipe(kSingleCables);
  ASSERT_EQ(convert("loom.prt"), 0) << messages_;
  // Both nodes have the same path, so only the number of entries shows that the second cable got a
  // namesake.
  EXPECT_THAT(nodes, ElementsAre("GND GND", "GND GND"));
  // Each cable keeps its own length. GAUGE appears once because only the first cable has it; a
  // shared node would mix the two groups.
  EXPECT_THAT(groups,
              testing::UnorderedElementsAre("GND/Cable Parameters: GAUGE = 18",
                                            "GND/Cable Parameters: CABLELENGTH = 90.000000 (mm)",
                                            "GND/Cable Parameters: CABLELENGTH = 40.000000 (mm)"));
}

// Cable segments have the colour of their cable.
TEST_F(Cables, OfAPartAreItsOwnGeometry) {
  // The closing brace is left off so that the second half of the test can append layers to the
  // same part.
  const std::string text = R"({"units": "mm", "colour": [0, 0, 1], "cables": [
    {"id": 20, "segment": 21, "radius": 1, "points": [[0, 0, 0], [30, 0, 0]], "colour": [1, 0, 0]},
    {"id": 30, "segment": 31, "radius": 1, "points": [[0, 9, 0], [50, 9, 0]], "suppressed": true},
    {"id": 60, "cosmetic": true, "radius": 2, "points": [[0, 0, 0], [5, 0, 0]]}])";
  model("loom.prt", text + "}");
  recipe("adapter/convCables=1\nadapter/edgeAngle=10\n");
  ASSERT_EQ(convert("loom.prt"), 0) << messages_;
  // Without a harness the segments go into the part's own node, so no further nodes appear.
  EXPECT_THAT(nodes, IsEmpty());
  EXPECT_THAT(areaAt("", "red"), isTube(1, 30));
  // The cosmetic one belongs to no cable, so appearanceOf falls back to the part's blue.
  EXPECT_THAT(areaAt("", "blue"), isTube(2, 5));

  model("loom.prt",
        text + R"(, "layers": [{"id": 1, "name": "L", "status": "hidden", "items": ["solid"]}]})");
  // The layer that holds the solid geometry is hidden and the recipe leaves out hidden layers, so
  // convertSegment stops before it adds surfaces.
  recipe("adapter/convCables=1\nadapter/convInvisibleLayer=0\n");
  ASSERT_EQ(convert("loom.prt"), 0) << messages_;
  EXPECT_THAT(triangles, IsEmpty());
}

TEST_F(Cables, AndPipelinesAreHiddenWithTheSolidGeometry) {
  const std::string layers =
      R"("layers": [{"id": 1, "name": "L", "status": "hidden", "items": ["solid"]}])";
  model("loom.prt", R"({"harness": true, "cables": [
    {"id": 20, "name": "W1", "radius": 1, "points": [[0, 0, 0], [30, 0, 0]]},
    {"id": 60, "cosmetic": true, "radius": 2, "points": [[0, 0, 0], [5, 0, 0]]}], )" +
                        layers + "}");
  model("plant.asm",
        R"({"pipelines": [{"id": 1, "radius": 5, "points": [[0, 0, 0], [9, 0, 0]]}], )" + layers +
            "}");
  for (const char* name : {"loom.prt", "plant.asm"}) {
    // Each model is converted with both settings. The run that wants hidden layers proves that the
    // model has geometry at all; otherwise an empty result would mean nothing.
    for (const bool isWanted : {false, true}) {
      SCOPED_TRACE(name);
      recipe(std::string(kSingleCables) +
             "adapter/convPipelines=1\nadapter/convInvisibleLayer=" + (isWanted ? "1\n" : "0\n"));
      ASSERT_EQ(convert(name), 0) << messages_;
      EXPECT_EQ(triangles.empty(), !isWanted);
    }
  }
}

// The harness of an instance is called like the instance.
TEST_F(Cables, OfFamilyInstancesAreFound) {
  // In an instance, isHarnessOf compares the harness's name plus "<" with the start of the model's
  // name. "LOOM_L<" fits "loom_l<loom>" as case is ignored. If no harness matched, W1 would be
  // missing.
  model("loom.prt", R"({"units": "mm", "harness": true, "instances": {"LOOM_L": {"cables": [
    {"id": 20, "name": "W1", "radius": 1, "points": [[0, 0, 0], [90, 0, 0]]}]}}})");
  model("top.asm", R"({"components": [{"id": 40, "model": "loom.prt", "instance": "LOOM_L"}]})");
  recipe(kSingleCables);
  ASSERT_EQ(convert("top.asm"), 0) << messages_;
  EXPECT_THAT(nodes, Contains("40/W1 W1"));
}

// If a host function fails, the message names the problem and the rest is converted.
TEST_F(Cables, SurviveAFailingHost) {
  // The box has 6 faces of 2 triangles, 12 in all, and the cable adds 22. A count of 12 therefore
  // means that the cable is lost, and 34 that everything is there.
  model("loom.prt", R"({"units": "mm", "harness": true, "features": [{"id": 5, "type": 917}],
    "solids": [{"id": 10, "feature": 5, "box": [4, 4, 4]}], "cables": [
    {"id": 20, "name": "W1", "radius": 1, "points": [[0, 0, 0], [90, 0, 0]]}]})");
  recipe(kSingleCables);
  // Failures that concern the harness, the triangles or the colours cost the cable its surfaces.
  // Those that concern parameters, length, texture places or parents don't. Without texture places
  // the mesh is read a second time, and without parents the cable goes directly below the harness.
  const struct {
    const char* function;
    const char* message;
    size_t triangleCount;
  } cases[] = {
      {"ZemAssemblyHarnessesCollect", "Failed to collect harness", 12},
      {"ZemCableSurfacesTessellationsGet", "ZemCableSurfacesTessellationsGet, error [-1]", 12},
      {"ZemCableSurfacesColorsGet", "Failed to get colors of cable 20, error [-1]", 12},
      {"ZemCableParametersCollect", "Failed to collect Cable parameters for cable [W1]", 34},
      {"ZemCableLengthGet", "", 34},
      {"ZemTessellationParamsGet", "", 34},
      {"ZemFeatureParentsGet", "", 34}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.function);
    fail(c.function, ZEM_TK_GENERAL_ERROR);
    // A failed harness doesn't fail the conversion, because dtarnModelConvertCables ignores the
    // result of dtarnFileConvertHarnessCables.
    EXPECT_EQ(convert("loom.prt"), 0);
    // Ends the failure before the next case, so that each case tests one function alone.
    repair();
    EXPECT_THAT(messages_, HasSubstr(c.message));
    EXPECT_EQ(triangles.size(), c.triangleCount);
  }
}

// The stand-in host can't convert all cables of a part at once, so this part must not need it.
TEST_F(Cables, PartsWithoutAnyAreNotTakenAsOnePiece) {
  model("wedge.prt", kWedge);
  // With useCableTess=0 the part takes the path of convertWhole. That first searches for a cable
  // with dtarnFindCable and returns if there is none, so the single triangle is the wedge's own.
  recipe("adapter/convCables=1\nadapter/useCableTess=0\n");
  EXPECT_EQ(convert("wedge.prt"), 0) << messages_;
  EXPECT_EQ(triangles.size(), 1);
}

TEST_F(Cables, ThousandsOfThemAreFreedWithTheirModel) {
  std::string text = R"({"units": "mm", "harness": true, "cables": [)";
  for (int i = 1; i <= 3000; i++) {
    text += (i > 1 ? "," : "") + std::string(R"({"id": )") + std::to_string(i) + R"(, "name": "W)" +
            std::to_string(i) + R"(", "radius": 1, "points": [[0, 0, 0], [90, 0, 0]]})";
  }
  const PartJob part(text + "]}");
  part->convCables = 1;
  // This test calls dtarnFileConvertPart directly, without a recipe, so it sets the options for
  // cables itself.
  part->file->attributeFlags[part->attributes[DTARN_ATTR_CABLE]] = 0x10;
  // isHarnessOf compares this name with that of the harness. If they differed, no cable would be
  // converted.
  part->model->modelName = "part";
  EXPECT_EQ(dtarnFileConvertPart(part.job), 0);
  int count = 0;
  for (const dvfAssembly* node = part->model->node->firstChild; node; node = node->nextSibling) {
    // Children that hold a shape aren't counted, which leaves the nodes of the cables.
    count += !node->shape;
  }
  EXPECT_EQ(count, 3000);
  EXPECT_EQ(shapeCount(), 3000);
}

// The first pipeline has a name, a colour and connections at both ends; the second has none of
// these. In "to", the entry named UNDEFINED and the type 99 are the special cases.
constexpr char kPipes[] = R"({"units": "mm", "pipelines": [
  {"id": 1, "name": "COLD", "radius": 5, "points": [[0, 0, 0], [100, 0, 0]], "colour": [0, 0, 1],
   "from": {"PUMP": "fitting"}, "to": {"P1": "point", "UNDEFINED": "csys", "Z": 99}},
  {"id": 2, "radius": 5, "points": [[0, 50, 0], [100, 50, 0]]}]})";

// Listings can't store the colours of components, so the triangles have them.
TEST_F(Cables, AndPipelinesAndFacetsArePaintedWithTheirComponent) {
  model("loom.prt", R"({"harness": true, "cables": [
    {"id": 20, "name": "W1", "radius": 1, "points": [[0, 0, 0], [30, 0, 0]], "colour": [1, 0, 0]}]})");
  model("scan.prt", R"({"facets": [{"id": 90, "points": [[0, 0, 0], [9, 0, 0], [0, 9, 0]],
                                    "triangles": [[0, 1, 2]]}]})");
  model("plant.asm", kPipes);
  model("rack.asm",
        R"({"components": [{"id": 1, "model": "loom.prt"}, {"id": 2, "model": "scan.prt"},
                                       {"id": 3, "model": "plant.asm"}]})");
  // The overrides are set two levels above the geometry. The cable is red and one pipeline blue,
  // so green shows that the component's paint wins.
  model("top.asm", R"({"components": [{"id": 43, "model": "rack.asm"}], "overrides": [
    {"on": "43/1", "colour": [0, 1, 0]}, {"on": "43/2", "colour": [0, 1, 0]},
    {"on": "43/3", "colour": [0, 1, 0]}]})");
  recipe(std::string(kSingleCables) +
         "adapter/convPipelines=1\nadapter/outputDatumQuilt=1\nadapter/outputQAVConnect=1\n");
  ASSERT_EQ(convert("top.asm"), 0) << messages_;
  // The check that all triangles are green would also pass with an empty list or a missing
  // component, so each component must first be found.
  for (const char* component : {"43/1", "43/2", "43/3"}) {
    EXPECT_THAT(triangles, Contains(testing::StartsWith(component)));
  }
  EXPECT_THAT(triangles, testing::Each(HasSubstr(" green ")));
}

TEST_F(Cables, PipelinesTellWhatTheyConnect) {
  model("plant.asm", kPipes);
  recipe("adapter/convPipelines=1\nadapter/attrFlag/Pipeline=16\nadapter/attrIcon/Pipeline=7\n");
  ASSERT_EQ(convert("plant.asm"), 0) << messages_;
  // A pipeline without a name gets one from the model's name and a number. The number isn't the
  // pipeline's id, which is 2 here.
  EXPECT_THAT(nodes,
              ElementsAre("Pipeline_COLD Pipeline_COLD", "Pipeline_plant_1 Pipeline_plant_1"));
  const std::string group = "Pipeline_COLD/Pipeline Parameters: ";
  // A single connection has no number, several are numbered. The one named UNDEFINED is left out
  // but keeps its place, so TO-3 follows TO-1. The unknown type 99 is written as UNDEFINED.
  EXPECT_THAT(groups, ElementsAre(group + "FROM = PUMP", group + "FROM_TYPE = PIPE_FITTING",
                                  group + "TO-1 = P1", group + "TO-1_TYPE = POINT",
                                  group + "TO-3 = Z", group + "TO-3_TYPE = UNDEFINED"));
  EXPECT_THAT(areaAt("Pipeline_COLD", "blue"), isTube(5, 100));

  recipe("adapter/convPipelines=1\n");
  ASSERT_EQ(convert("plant.asm"), 0) << messages_;
  EXPECT_THAT(groups, IsEmpty()) << "those of several pipelines would replace each other";
  // The message must name the setting that gives each pipeline a node and thus a place for its
  // group.
  EXPECT_THAT(messages_, HasSubstr("attrFlag/Pipeline=16"));

  fail("ZemPipelineConnectionsGet", ZEM_TK_GENERAL_ERROR);
  ASSERT_EQ(convert("plant.asm"), 0) << messages_;
  EXPECT_THAT(nodes, IsEmpty());
  // Both pipelines now lie in the top node, so their lengths add up: 100 + 100 = 200.
  EXPECT_THAT(areaAt(""), isTube(5, 200));

  // Without the list of pipelines or their triangles nothing can be shown, yet the conversion
  // still succeeds and reports the problem.
  for (const char* function : {"ZemAssemblyPipelinesCollect", "ZemPipelineTessellationGet"}) {
    fail(function, ZEM_TK_GENERAL_ERROR);
    EXPECT_EQ(convert("plant.asm"), 0) << messages_;
    repair();
    EXPECT_THAT(triangles, IsEmpty());
    EXPECT_THAT(messages_, testing::AnyOf(HasSubstr("Pipeline [1] [err=-1]"),
                                          HasSubstr("pipes from [plant], [-1]")));
  }
}

TEST_F(Cables, PipelinesKeepTheirNames) {
  model("plant.asm", R"({"units": "mm", "pipelines": [
    {"id": 1, "name": "1/2\" STEAM", "radius": 5, "points": [[0, 0, 0], [100, 0, 0]], "from": {"A": "fitting"}},
    {"id": 2, "name": "COLD", "radius": 5, "points": [[0, 9, 0], [100, 9, 0]], "from": {"B": "fitting"}},
    {"id": 3, "name": "COLD", "radius": 5, "points": [[0, 0, 9], [100, 0, 9]], "from": {"C": "fitting"}}]})");
  recipe("adapter/convPipelines=1\nadapter/attrFlag/Pipeline=16\n");
  ASSERT_EQ(convert("plant.asm"), 0) << messages_;
  const std::string steam = "Pipeline_1/2\" STEAM", cold = "Pipeline_COLD";
  // Unlike in a cable's name, the slash here must not make two levels. The two pipelines named
  // COLD stay separate.
  EXPECT_THAT(nodes, ElementsAre(steam + " " + steam, cold + " " + cold, cold + " " + cold));
  // Only part of the groups is listed, since each connection also has a line for its type.
  EXPECT_THAT(groups, testing::IsSupersetOf({steam + "/Pipeline Parameters: FROM = A",
                                             cold + "/Pipeline Parameters: FROM = B",
                                             cold + "/Pipeline Parameters: FROM = C"}));
}

}  // namespace
