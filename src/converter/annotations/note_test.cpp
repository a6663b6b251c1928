/*
 * Checks how the notes of a model become annotations in the converted output. A test describes
 * parts and assemblies as JSON, which model() or part() registers under a file name, chooses
 * settings with recipe(), runs convert() and reads the results through find() and ids(). Settings
 * and models stay in force until a later call replaces them, so loops register only what changes
 * between their cases. Models without units count in millimetres, while the output is expected in
 * metres, which is why a 20 in the JSON appears as 0.02 below. Host failures set with fail() last
 * until repair().
 */
#include "converter/annotations/note.h"

#include "converter/annotations/test_annotations.h"

using testing::DoubleNear;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::Pointwise;

namespace {

// Fixture for the tests of notes. It switches on the three kinds of notes from the start, so a
// test calls recipe() only if it needs other settings.
class Notes : public AnnotationTest {
 protected:
  // Settings for notes in planes, floating notes and notes on the screen. A kind that isn't listed
  // isn't converted: with convFloatNote alone, notes in an ordinary plane vanish
  // (AreLeftOutWithWhatTheyBelongTo).
  static constexpr char kKinds[] = "convPlanarNote convFloatNote convScreenNote";

  // A piece of JSON that ends with a comma, because part() puts the caller's keys right behind it.
  // The plane that a note names decides its kind: BASE gives an ordinary note, GLASS one on the
  // screen and AIR a floating one.
  static constexpr char kPlanes[] = R"("planes": {
      "BASE": {"id": 70}, "GLASS": {"id": 71, "type": "screen"}, "AIR": {"id": 72, "type": "floating"}}, )";

  // Each later recipe() replaces this one as a whole. Tests that add a setting therefore repeat
  // onlyKinds(kKinds) in front of it.
  Notes() { recipe(onlyKinds(kKinds)); }

  // A part with one triangle and what `keys` holds, on three planes unless it has its own.
  static void part(const std::string& keys, const std::string& name = "part.prt") {
    // The quotes are part of the search, so that the key "plane" of a note doesn't count. A test
    // with its own planes gets none of the default ones; otherwise the object would have the same
    // key twice.
    const bool hasPlanes = keys.find("\"planes\"") != std::string::npos;
    // Face 11 and feature 5 appear as "A11" and "F5" in the output. Feature 6 is suppressed, for
    // notes that must disappear with their owner. `keys` must not be empty, or a comma would
    // precede the closing brace.
    model(name, R"({"points": [[0, 0, 0], [10, 0, 0], [0, 20, 0]],
      "features": [{"id": 5, "type": 917}, {"id": 6, "type": 911, "suppressed": true}],
      "faces": [{"id": 11, "feature": 5, "corners": [0, 1, 2]}], )" +
                    std::string(hasPlanes ? "" : kPlanes) + keys + "}");
  }
};

// ---- Places

using Place = std::array<double, 3>;
using Axes = std::array<Place, 3>;

// Converts a point of a component to the coordinates of its assembly. `axes` are the directions of
// the component's axes there.
Place put(const Place& p, const Place& at, const Axes& axes) {
  // Starts at the component's origin and goes along each of its axes by the matching coordinate.
  // For example, {10, 12, 6} with the origin {100, 0, 5} and a mirrored x axis becomes {90, 12,
  // 11}. With an empty `at`, the function only turns, as directions need it.
  Place result = at;
  for (int axis = 0; axis < 3; axis++) {
    for (int i = 0; i < 3; i++) result[i] += p[axis] * axes[axis][i];
  }
  return result;
}

// The note has a leader. Its part is mirrored in an assembly, which is turned in another one.
TEST_F(Notes, AreWhereTheHostShowsThem) {
  // These axes must equal those of part.prt in sub.asm and of sub.asm in top.asm below, because
  // the expected places are computed from them. The first set is left-handed; the second one is a
  // pure rotation, which moves x to y, y to z and z to x.
  const Axes mirrored = {{{-1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
  const Axes turned = {{{0, 1, 0}, {0, 0, 1}, {1, 0, 0}}};
  const struct {
    const char* name;
    const char* units;
    double metres;
    const char* settings;
    bool isYUp;
  } cases[] = {
      {"millimetres", "mm", 0.001, "", false},
      {"inches", "inch", 0.0254, "", false},
      {"y up", "mm", 0.001, "adapter/rot=2\n", true},
      {"each occurrence anew", "mm", 0.001, "adapter/conversionMode=0\n", false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    recipe(onlyKinds(kKinds) + c.settings);
    // All three models get the same units, so that the single factor `metres` suffices for the
    // origins of the components and for the points in the part.
    const std::string units = std::string("\"units\": \"") + c.units + "\", ";
    model("top.asm", "{" + units + R"("components": [{"id": 40, "model": "sub.asm",
      "at": [0, 50, 0], "axes": [[0, 1, 0], [0, 0, 1], [1, 0, 0]]}]})");
    model("sub.asm", "{" + units + R"("components": [{"id": 7, "model": "part.prt",
      "at": [100, 0, 5], "axes": [[-1, 0, 0], [0, 1, 0], [0, 0, 1]]}]})");
    // The plane is perpendicular to the part's x axis at x = 10, so the note and the foot of its
    // leader both have 10 there. Its text runs along y, and its letters point up along z.
    // Confusing the plane's axes with the part's would show.
    part(units + R"(
      "planes": {"SIDE": {"id": 70, "x": [0, 1, 0], "y": [0, 0, 1], "origin": [10, 0, 0]}},
      "notes": [{"id": 1, "plane": "SIDE", "at": [10, 12, 6], "lines": ["seen from x"],
                 "leaders": [{"to": "face 11", "point": [10, 0, 0], "arrow": 1}]}])");
    ASSERT_EQ(convert("top.asm"), 0) << messages_;

    // If the y axis of the output points up, a point (x, y, z) is written as (x, z, -y). Only the
    // axes change, so the same function serves for points and, with a scale of 1, for directions.
    const auto inFile = [&](const Place& p, double scale) {
      return c.isYUp ? IsAt(scale * p[0], scale * p[2], -scale * p[1])
                     : IsAt(scale * p[0], scale * p[1], scale * p[2]);
    };
    // The order matters: first from the part to sub.asm, then from there to top.asm. The note's
    // point {10, 12, 6} becomes {90, 12, 11} and then {11, 140, 12}, which is multiplied by the
    // size of the unit at the end.
    const auto point = [&](const Place& p) {
      return inFile(put(put(p, {100, 0, 5}, mirrored), {0, 50, 0}, turned), c.metres);
    };
    // Directions have neither an origin nor a unit, hence the empty `at` and the scale of 1.
    const auto direction = [&](const Place& p) {
      return inFile(put(put(p, {}, mirrored), {}, turned), 1);
    };
    const Annotation& note = find("N1", "40/7");
    ASSERT_EQ(note.texts.size(), 1);
    ASSERT_EQ(note.leaders.size(), 1);
    const auto& text = note.texts[0];
    // The letters are 3.5 units high, in inches as well as in millimetres. The note's point is at
    // half the height of the first line, so the upper edge, where the text is anchored, is at z =
    // 6 + 1.75 = 7.75.
    EXPECT_THAT(text.point, point({10, 12, 6 + 3.5 / 2}));  // the leader ends at its middle
    EXPECT_THAT(text.along, direction({0, 1, 0}));
    EXPECT_THAT(text.up, direction({0, 0, 1}));
    // The height in the record is greater than that of the letters by the factor 20/13: 3.5
    // becomes about 5.385 units, or 0.005385 m if the unit is a millimetre.
    EXPECT_NEAR(text.height, 3.5 * 20 / 13 * c.metres, kRounding);
    EXPECT_THAT(note.point, point({10, 12, 6}));
    EXPECT_THAT(note.leaders[0].points, ElementsAre(point({10, 0, 0}), point({10, 12, 6})));
    EXPECT_EQ(note.leaders[0].id, "A11");

    // The head of the leader is three times as long as it is wide.
    const double half = 0.0999 * 3.5 * 20 / 13, length = 6 * half;
    // The leader runs within the plane x = 10 from its foot {10, 0, 0} to {10, 12, 6}. Divided by
    // its length of about 13.42, its direction is about {0, 0.894, 0.447}.
    const Place foot = {10, 0, 0}, toText = {0, 12 / std::hypot(12, 6), 6 / std::hypot(12, 6)};
    // Goes from the foot along the leader by the length of the head, then sideways by half its
    // width. The sideways direction is the leader's, turned by 90 degrees in the plane: (y, z)
    // becomes (-z, y). `side` is 1 or -1 and selects the corner.
    const auto corner = [&](double side) {
      return point({10, foot[1] + length * toText[1] - side * half * toText[2],
                    foot[2] + length * toText[2] + side * half * toText[1]});
    };
    std::vector<Place> ends;
    for (const auto& [from, to] : note.lines) ends.insert(ends.end(), {from, to});
    // Six ends make three lines, the outline of a triangle. The loop accepts the three corners in
    // any order, since the order and the direction of the lines don't matter.
    EXPECT_EQ(ends.size(), 6);
    for (const Place& end : ends) {
      EXPECT_THAT(end, testing::AnyOf(point(foot), corner(1), corner(-1)));
    }
  }
}

// The leader's point is given in the coordinates of the component that has the face.
TEST_F(Notes, OfAnAssemblyPointIntoItsComponents) {
  const struct {
    const char* name;
    const char* settings;
    const char* isLoaded;
  } cases[] = {
      {"everything is loaded", "", "true"},
      {"the sub-assembly isn't loaded", "", "false"},
      {"one model is loaded at a time", "adapter/conversionMode=2\n", "true"},
  };
  // The part is in inches but the assemblies are in millimetres, so a leader that used the units
  // of the wrong model would end elsewhere.
  part(R"("units": "inch")");
  model("sub.asm", R"({"components": [{"id": 7, "model": "part.prt", "at": [0, 0, 5]}]})");
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    recipe(onlyKinds(kKinds) + c.settings);
    // Written anew in each pass, because only the flag "loaded" of the sub-assembly and the
    // settings differ. The expected result is the same for all cases.
    model("top.asm", R"({
      "components": [{"id": 40, "model": "sub.asm", "at": [100, 0, 0],
                      "axes": [[0, 1, 0], [-1, 0, 0], [0, 0, 1]], "loaded": )" +
                         std::string(c.isLoaded) + R"(}],
      "planes": {"BASE": {"id": 70}},
      "notes": [{"id": 1, "plane": "BASE", "at": [0, 0, 0], "lines": ["here"],
                 "leaders": [{"to": "40/7 face 11", "point": [10, 1, 2]}]}]})");
    ASSERT_EQ(convert("top.asm"), 0) << messages_;
    const Annotation& note = find("N1");
    ASSERT_EQ(note.leaders.size(), 1);
    // The point {10, 1, 2} in inches is {0.254, 0.0254, 0.0508} in metres. The sub-assembly adds
    // 0.005 to z. The top assembly then turns x to y and y to -x and adds 0.1 to x, which gives
    // {0.0746, 0.254, 0.0558}. The leader starts there and ends at the note.
    EXPECT_THAT(note.leaders[0].points,
                ElementsAre(IsAt(0.1 - 0.0254, 0.254, 0.005 + 0.0508), IsAt(0, 0, 0)));
    // The path lists the components from the top assembly down to the part. The id alone wouldn't
    // do, since it is only that of a face within the part.
    EXPECT_EQ(note.leaders[0].path, "/40/7");
    EXPECT_EQ(note.leaders[0].id, "A11");
  }
}

// In this mode, the models of the components aren't loaded yet when the assembly is converted.
TEST_F(Notes, PointIntoComponentsThatArentLoaded) {
  recipe(onlyKinds(kKinds) + "adapter/conversionMode=2\n");
  const struct {
    const char* units;
    double unit;  // in metres
  } cases[] = {{"mm", 0.001}, {"inch", 0.0254}};
  // Two units are needed to show that the part's own unit is used: with millimetres alone, taking
  // the assembly's unit instead would go unnoticed.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.units);
    part("\"units\": \"" + std::string(c.units) + "\"");
    model("top.asm", R"({
      "components": [{"id": 7, "model": "part.prt", "at": [100, 0, 0],
                      "axes": [[0, 1, 0], [-1, 0, 0], [0, 0, 1]]}],
      "planes": {"BASE": {"id": 70}},
      "notes": [{"id": 1, "plane": "BASE", "at": [0, 0, 0], "lines": ["here"],
                 "leaders": [{"to": "7 face 11", "point": [10, 1, 2]}]}]})");
    ASSERT_EQ(convert("top.asm"), 0) << messages_;
    const Annotation& note = find("N1");
    ASSERT_EQ(note.leaders.size(), 1);
    // The component's axes are turned by 90 degrees about z, so the point's x of 10 units counts
    // along y, and its y of 1 unit is subtracted from x: 0.1 - 0.001 = 0.099 in millimetres, 0.1 -
    // 0.0254 = 0.0746 in inches.
    EXPECT_THAT(note.leaders[0].points,
                ElementsAre(IsAt(0.1 - c.unit, 10 * c.unit, 2 * c.unit), IsAt(0, 0, 0)));
  }
}

// The anchors are numbered column by column: 1 to 3 for left, 4 to 6 for centre and 7 to 9 for
// right, each from top to bottom. So centre and bottom give 3 + 3 = 6. An empty style means left
// and top. Angle and height have no influence, and the point stays that of the note, whatever the
// anchor is.
TEST_F(Notes, AreAnchoredWhereTheyAreJustified) {
  const struct {
    const char* style;
    uint32_t anchor;
  } cases[] = {
      {"{}", 1},
      {R"({"justify": "left", "vertical": "centre"})", 2},
      {R"({"justify": "left", "vertical": "bottom"})", 3},
      {R"({"justify": "centre"})", 4},
      {R"({"justify": "centre", "vertical": "centre", "angle": 90})", 5},
      {R"({"justify": "centre", "vertical": "bottom"})", 6},
      {R"({"justify": "right", "vertical": "top"})", 7},
      {R"({"justify": "right", "vertical": "centre"})", 8},
      {R"({"justify": "right", "vertical": "bottom", "height": 10})", 9},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.style);
    part(std::string(R"("textstyles": {"OWN": )") + c.style + R"(},
      "notes": [{"id": 1, "plane": "BASE", "style": "OWN", "at": [3, 4, 0],
                 "lines": ["two lines", "of one text"]}])");
    ASSERT_EQ(convert("part.prt"), 0) << messages_;
    const Annotation& note = find("N1");
    ASSERT_EQ(note.texts.size(), 1);
    EXPECT_EQ(note.texts[0].anchor, c.anchor);
    EXPECT_THAT(note.texts[0].point, IsAt(0.003, 0.004, 0));
  }
}

// The letters of a mirrored note run backwards, in the place of ordinary ones.
TEST_F(Notes, MayBeMirrored) {
  // The text runs towards -x, so left and right change places in the anchor. A left-justified note
  // must still extend from its point to the right; as its letters run the other way, the point is
  // at their end, which is anchor 7. Centred notes keep anchor 4.
  const struct {
    const char* justification;
    double left, right;
    uint32_t anchor;
  } cases[] = {{"left", 0, 0.0195, 7}, {"centre", -0.00975, 0.00975, 4}, {"right", -0.0195, 0, 1}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.justification);
    part(R"("textstyles": {"BACK": {"mirror": true, "justify": ")" + std::string(c.justification) +
         R"("}}, "notes": [{"id": 1, "plane": "BASE", "style": "BACK", "lines": ["ABCDEFGH"]}])");
    recipe(onlyKinds(kKinds));
    ASSERT_EQ(convert("part.prt"), 0) << messages_;
    ASSERT_EQ(find("N1").texts.size(), 1);
    EXPECT_EQ(find("N1").texts[0].anchor, c.anchor);
    EXPECT_THAT(find("N1").texts[0].point, IsAt(0, 0, 0));
    EXPECT_THAT(find("N1").texts[0].along, IsAt(-1, 0, 0));

    // Without a record of the text, the letters arrive as lines, and their ends show which place
    // the mirrored note really takes.
    recipe(onlyKinds(kKinds) + "adapter/PlanarNoteAsText=0\n");
    ASSERT_EQ(convert("part.prt"), 0) << messages_;
    // Start values beyond any expected place, in reverse order, so that the first line replaces
    // both. If there were no lines, they would stay and the checks would fail.
    double left = 1, right = -1;
    for (const auto& [from, to] : find("N1").lines) {
      left = std::min({left, from[0], to[0]});
      right = std::max({right, from[0], to[0]});
    }
    // The tolerance of 1.5 mm is small against the 9.75 mm between the places of the three
    // justifications, so a note on the wrong side can't pass.
    EXPECT_NEAR(left, c.left, 0.0015);
    EXPECT_NEAR(right, c.right, 0.0015);
  }
}

TEST_F(Notes, FloatOrStayOnTheScreen) {
  // The first note floats because of its plane, the second has no plane at all, the third stands
  // on a pin above the foot of its leader, and the last one keeps its place on the screen.
  part(R"("notes": [
    {"id": 1, "plane": "AIR", "at": [5, 6, 7], "lines": ["in a plane"]},
    {"id": 2, "name": "FREE", "at": [5, 6, 7], "lines": ["in none"],
     "leaders": [{"to": "face 11", "point": [1, 0, 0], "arrow": 1}]},
    {"id": 3, "name": "UPRIGHT", "lines": ["on a pin", "of two lines"],
     "normal": {"length": 5, "direction": [0, 0, 1]},
     "leaders": [{"to": "face 11", "point": [1, 2, 0], "arrow": 1}]},
    {"id": 4, "plane": "GLASS", "at": [250, 421.875, 0], "lines": ["on the screen"],
     "security": 1}])");
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  EXPECT_THAT(ids(), ElementsAre("N1", "N2", "N3", "N4"));
  // `kind` holds the anchor together with flags such as DVF_MARKUP_SECURITY, so its bits must be
  // cut out and shifted down before they can be compared.
  const auto anchorOf = [](const Annotation& note) {
    return (note.kind & DVF_MARKUP_ANCHOR) >> DVF_MARKUP_ANCHOR_SHIFT;
  };
  EXPECT_EQ(find("N1").drawType, DVF_MARKUP_FLOATING);
  EXPECT_EQ(find("N1").text, "%f%1Fp%LS{0.32}in a plane");
  EXPECT_THAT(find("N1").point, IsAt(0.005, 0.006, 0.007));
  EXPECT_EQ(anchorOf(find("N1")), 2);
  EXPECT_EQ(find("N2").name, "FREE");
  EXPECT_EQ(find("N2").text, "%f%1Fpin none");
  EXPECT_THAT(find("N2").leaders[0].points,
              ElementsAre(IsAt(0.001, 0, 0), IsAt(0.005, 0.006, 0.007)));
  // This note has no place of its own. It is at the leader's point {1, 2, 0} plus 5 along the
  // normal {0, 0, 1}, which is {1, 2, 5} in millimetres.
  EXPECT_THAT(find("N3").point, IsAt(0.001, 0.002, 0.005));
  EXPECT_EQ(anchorOf(find("N3")), 11);
  const Annotation& onScreen = find("N4");
  EXPECT_EQ(onScreen.drawType, DVF_MARKUP_SCREEN);
  // Places on the screen are fractions, not metres. The x of 250 becomes 0.25, but the y of
  // 421.875 becomes 0.5, so y isn't simply divided by 1000 as x is.
  EXPECT_THAT(onScreen.point, IsAt(0.25, 0.5, 0));
  EXPECT_THAT(onScreen.texts[0].point, IsAt(0.25, 0.5, 0));
  EXPECT_TRUE(onScreen.kind & DVF_MARKUP_SECURITY);
}

TEST_F(Notes, HaveLeadersWithElbowsAndProjections) {
  // The plane is at z = 10 and the face at z = 0. With "force", the leaders are moved into the
  // plane, so their feet are expected at z = 0.01.
  part(R"("planes": {"HIGH": {"id": 70, "origin": [0, 0, 10], "force": true}},
    "notes": [
      {"id": 1, "plane": "HIGH", "at": [20, 5, 10], "lines": ["on the right"],
       "elbow": {"length": 3, "direction": [-1, 0, 0]},
       "leaders": [{"to": "face 11", "point": [1, 2, 0], "arrow": 19}]},
      {"id": 2, "plane": "HIGH", "at": [-20, 5, 10], "lines": ["on the left"],
       "elbow": {"length": 3, "direction": [1, 0, 0]},
       "leaders": [{"to": "face 11", "point": [1, 2, 0], "arrow": 4},
                   {"to": "feature 5", "point": [0, 0, 0], "arrow": 1}]}])");
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  const Annotation& right = find("N1");
  ASSERT_EQ(right.leaders.size(), 1);
  // The foot {1, 2, 0} is projected to {1, 2, 10}. The elbow is 3 to the left of the note's point:
  // 20 - 3 = 17. The leader thus has three points, from the foot over the elbow to the text.
  EXPECT_THAT(
      right.leaders[0].points,
      ElementsAre(IsAt(0.001, 0.002, 0.01), IsAt(0.017, 0.005, 0.01), IsAt(0.02, 0.005, 0.01)));
  EXPECT_EQ(right.leaders[0].arrow, 14);  // a dot on the face
  EXPECT_EQ(right.texts[0].anchor, 1);
  EXPECT_THAT(right.texts[0].point, IsAt(0.02, 0.00675, 0.01));

  const Annotation& left = find("N2");
  ASSERT_EQ(left.leaders.size(), 2);
  EXPECT_EQ(left.leaders[0].arrow, 0);
  EXPECT_EQ(left.leaders[1].id, "F5");
  // Here the elbow leaves the note to the right. The text is anchored at its right end, so it
  // extends away from the leader instead of across it.
  EXPECT_EQ(left.texts[0].anchor, 7);
  EXPECT_THAT(left.texts[0].point, IsAt(-0.02, 0.00675, 0.01));
}

// Old viewers don't know records of leaders and texts, so both are drawn as lines.
struct OldNotes : Notes {
  // Replaces the recipe, so settings that a test made before are lost. Returns the number of
  // failures like convert(), and the caller checks it.
  int convertForOldViewers(const char* model) {
    recipe(onlyKinds(kKinds) + "adapter/outputKStel=1100\n");
    // Exchanges the writers for the duration of one conversion. The same swaps afterwards restore
    // them, so nothing in between may leave the function early: an assertion here would hand the
    // exchanged writers on to later conversions.
    std::swap(dvfWriters.olV8, dvfWriters.olV9);
    std::swap(dvfWriters.edV3a, dvfWriters.edV3d);
    const int failures = convert(model);
    std::swap(dvfWriters.olV8, dvfWriters.olV9);
    std::swap(dvfWriters.edV3a, dvfWriters.edV3d);
    return failures;
  }
};

// The files have no paths, and another face of the assembly has the id of the component's.
TEST_F(OldNotes, ReferToNothingInComponents) {
  // Both models have a solid 10, so the numbers of their faces overlap. Without a path, "A12"
  // would mean the assembly's own face 12 instead of the component's. Only the second leader,
  // which points to a face of the assembly itself, may therefore leave a reference.
  model("block.prt", R"({"solids": [{"id": 10, "box": [6, 4, 3]}]})");
  model("top.asm", R"({"features": [{"id": 5, "type": 917}],
    "solids": [{"id": 10, "feature": 5, "at": [0, 0, 9], "box": [1, 1, 1]}],
    "components": [{"id": 40, "model": "block.prt"}], "planes": {"WALL": {"id": 80}},
    "notes": [{"id": 1, "plane": "WALL", "at": [9, 9, 0], "lines": ["paint"],
               "leaders": [{"to": "40 face 12", "point": [3, 0, 1], "arrow": 1},
                           {"to": "face 11", "point": [0, 0, 9], "arrow": 1}]}]})");
  ASSERT_EQ(convertForOldViewers("top.asm"), 0) << messages_;
  EXPECT_THAT(find("N1").attributes.at("!ksRId"), ElementsAre("A11"));
}

TEST_F(OldNotes, AreLines) {
  part(R"("planes": {"HIGH": {"id": 70, "origin": [0, 0, 10], "force": true}},
    "notes": [{"id": 1, "plane": "HIGH", "at": [20, 5, 10], "lines": ["HI", "H"],
               "leaders": [{"to": "face 11", "point": [1, 2, 0], "arrow": 1}]}])");
  ASSERT_EQ(convertForOldViewers("part.prt"), 0) << messages_;
  const Annotation& note = find("N1");
  EXPECT_THAT(note.texts, IsEmpty());
  EXPECT_THAT(note.leaders, IsEmpty());
  // There is no record of the leader that could name the face, so an attribute of the note does
  // it.
  EXPECT_THAT(note.attributes.at("!ksRId"), ElementsAre("A11"));
  // Looks for a line between two points, in either direction, because the order of its ends has no
  // meaning.
  const auto has = [&](const Place& a, const Place& b) {
    return std::any_of(note.lines.begin(), note.lines.end(), [&](const auto& line) {
      const auto is = [](const Place& p, const Place& q) {
        return std::hypot(p[0] - q[0], p[1] - q[1], p[2] - q[2]) < kRounding;
      };
      return (is(line.first, a) && is(line.second, b)) || (is(line.first, b) && is(line.second, a));
    });
  };
  // The leader is moved to z = 10, and this line connects its foot there with the real point on
  // the face.
  EXPECT_TRUE(has({0.001, 0.002, 0}, {0.001, 0.002, 0.01}));    // the projection
  EXPECT_TRUE(has({0.001, 0.002, 0.01}, {0.02, 0.005, 0.01}));  // the leader

  // The letters: to the right of the leader, from half a height above it to the second line.
  double low = 1, high = -1, left = 1;
  // Separates the letters, which begin at x = 0.02, from the leader. A line is skipped as soon as
  // one end is further left, since the leader itself ends at 0.02.
  for (const auto& [from, to] : note.lines) {
    if (from[0] < 0.0199 || to[0] < 0.0199) continue;
    for (const Place& p : {from, to}) {
      low = std::min(low, p[1]);
      high = std::max(high, p[1]);
      left = std::min(left, p[0]);
      EXPECT_NEAR(p[2], 0.01, kRounding);
    }
  }
  EXPECT_NEAR(left, 0.02, 0.0007);
  // The note's point is at y = 5, the middle of the first line, so its letters reach up to 5 +
  // 1.75 = 6.75 mm.
  EXPECT_NEAR(high, 0.00675, 0.0002);
  // The first line ends at 5 - 1.75 = 3.25 mm. The second is 5.25 mm lower, one and a half times
  // the height of the letters, so it ends at -2 mm.
  EXPECT_NEAR(low, 0.005 - 0.00175 - 0.00525, 0.0005);
}

// The host's lines and triangles replace the text, on request or when the note shows a dimension.
TEST_F(Notes, MayBeDrawnByTheHost) {
  // Two points are a line and three are a triangle, so this drawing covers both kinds of elements.
  const std::string space = R"("graphics": [{"points": [[20, 5, 0], [23, 5, 0]]},
                                            {"points": [[20, 5, 0], [23, 5, 0], [20, 9, 0]]}])";
  const std::string screen = R"("graphics": [{"points": [[250, 421.875, 0], [260, 444.375, 0]]}])";
  const std::string leader = R"("leaders": [{"to": "face 11", "arrow": 1}])";
  part(
      R"("dimensions": [{"id": 7}], "notes": [
    {"id": 1, "plane": "BASE", "at": [20, 5, 0], "lines": ["a"], )" +
      space + ", " + leader +
      R"(}, {"id": 2, "plane": "GLASS", "at": [250, 421.875, 0], "lines": ["b"], )" + screen +
      R"(}, {"id": 3, "plane": "BASE", "at": [20, 5, 0], "lines": [{"callout": "dimension 7"}], )" +
      space + R"(}, {"id": 4, "plane": "BASE", "lines": ["no drawing"]}])");
  // Lines alone prove nothing, because the head of a leader consists of lines, too. Only the
  // missing text shows that the host's drawing has replaced it.
  const auto isDrawn = [](const char* id) {
    const Annotation& note = find(id);
    return note.texts.empty() && !note.lines.empty();
  };
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  // Without the settings, only the third note is drawn, because its text is a callout to a
  // dimension.
  EXPECT_FALSE(isDrawn("N1"));
  EXPECT_FALSE(isDrawn("N2"));
  EXPECT_TRUE(isDrawn("N3"));

  recipe(onlyKinds(kKinds) + "adapter/useTarnPlanarNoteTess=1\nadapter/useTarnScreenNoteTess=1\n");
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  EXPECT_TRUE(isDrawn("N1"));
  // The drawing replaces the text only: the leader keeps its own record.
  EXPECT_EQ(find("N1").leaders.size(), 1);
  EXPECT_THAT(find("N1").point, IsAt(0.02, 0.005, 0));
  ASSERT_EQ(find("N3").triangles.size(), 1);
  EXPECT_THAT(find("N3").triangles[0],
              ElementsAre(IsAt(0.02, 0.005, 0), IsAt(0.023, 0.005, 0), IsAt(0.02, 0.009, 0)));
  ASSERT_EQ(find("N3").lines.size(), 1);
  EXPECT_THAT(find("N3").lines[0].second, IsAt(0.023, 0.005, 0));

  // Relative to the note's point, in thousandths of the screen's width.
  EXPECT_THAT(find("N2").point, IsAt(0.25, 0.5, 0));
  ASSERT_EQ(find("N2").lines.size(), 1);
  EXPECT_THAT(find("N2").lines[0].first, IsAt(0, 0, 0));
  // From {250, 421.875} to {260, 444.375} it is 10 to the right and 22.5 up, thus 0.01 and 0.0225.
  // Unlike the note's point, both directions are divided by 1000 here.
  EXPECT_THAT(find("N2").lines[0].second, IsAt(0.01, 0.0225, 0));
  // The setting asks for drawings, but the host has none for this note, so its text remains.
  EXPECT_EQ(find("N4").texts.size(), 1);
}

TEST_F(Notes, HaveTextsWhereNoDrawingFits) {
  recipe(onlyKinds(kKinds) + "adapter/useTarnPlanarNoteTess=1\n");
  part(R"("notes": [{"id": 1, "plane": "BASE", "at": [20, 5, 0], "lines": ["a"],
                     "graphics": [{"points": [[20, 5, 0], [23, 5, 0]]}]}])");
  // The first obstacle is a plane that the host doesn't deliver. The conversion must succeed
  // nevertheless and keep the text.
  fail("ZemAnnotationplanePlaneGet", ZEM_TK_GENERAL_ERROR);
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  EXPECT_THAT(find("N1").text, testing::EndsWith("a"));
  // Lifts the first failure, so that the next part tests the unreadable drawing alone.
  repair();
  fail("ZemGraphicentityEndpointsGet", ZEM_TK_GENERAL_ERROR);
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  EXPECT_EQ(find("N1").texts.size(), 1);
}

TEST_F(Notes, StandOnFaces) {
  model("block.prt",
        R"({"solids": [{"id": 10, "box": [40, 30, 10]}], "planes": {"BASE": {"id": 70}},
    "notes": [{"id": 1, "plane": "BASE", "lines": ["a"], "on": "face 11"}]})");
  ASSERT_EQ(convert("block.prt"), 0) << messages_;
  // The note has no "at". Its point is the middle of the block's upper face: 40 / 2, 30 / 2 and
  // the height of 10, in millimetres.
  EXPECT_THAT(find("N1").point, IsAt(0.02, 0.015, 0.01));
}

// The components of an embedded assembly become a part of its shape, where ids aren't unique.
TEST_F(Notes, NameNoComponentsOfEmbeddedAssemblies) {
  recipe(onlyKinds(kKinds) + "adapter/conversionMode=0\n");
  part("\"notes\": []");
  // Deliberately unfinished JSON: each assembly appends the target of the leader and closes the
  // brackets, because the same part is "7" as seen from pair.asm but "52/7" from top.asm.
  const std::string note = R"("planes": {"WALL": {"id": 80}}, "notes": [{"id": 1, "plane": "WALL",
    "lines": ["weld"], "leaders": [{"point": [3, 0, 0], "arrow": 1, "to": )";
  model("pair.asm",
        R"({"components": [{"id": 7, "model": "part.prt"}], )" + note + R"("7 face 11"}]}]})");
  model("top.asm", R"({"components": [{"id": 52, "model": "pair.asm", "embedded": true}], )" +
                       note + R"("52/7 face 11"}]}]})");
  ASSERT_EQ(convert("top.asm"), 0) << messages_;
  // The path ends at the embedded assembly, and the face has no id, since 11 could occur several
  // times in the merged shape. Seen from the note inside pair.asm, even the component 7 is gone,
  // so its path is empty.
  EXPECT_EQ(find("N1").leaders[0].path, "/52");
  EXPECT_EQ(find("N1").leaders[0].id, "");
  EXPECT_EQ(find("N1", "52").leaders[0].path, "");
  EXPECT_EQ(find("N1", "52").leaders[0].id, "");
}

// ---- Texts

TEST_F(Notes, HaveTheTextsOfTheirRuns) {
  const struct {
    const char* name;
    const char* lines;
    const char* text;   // as a record, without the codes in front
    const char* drawn;  // for viewers that need lines
  } cases[] = {
      {"plain", R"(["50% off"])", "50%% off", "50%% off"},
      {"empty", R"([""])", "", ""},
      {"lines", R"(["a", ["b", "c"]])", "a\nbc", "a\nbc"},
      {"underlined", R"([["a", {"text": "b", "attributes": ["underlined"]}]])", "ab", "a%Ub%u"},
      {"upper and lower", R"([["1", {"text": "+2", "attributes": ["superscript"]},
                                   {"text": "-3", "attributes": ["subscript"]}, "4"]])",
       "1%+%1C2+2%--3%c%#4", "1%+%1C2+2%--3%c%#4"},
      {"lower alone", R"([[{"text": "i", "attributes": [3]}]])", "%-%1C2i%c%#", "%-%1C2i%c%#"},
      {"one box after another", R"([[{"text": "a", "attributes": ["boxed"]},
                                     {"text": "b", "attributes": ["boxed"]}]])",
       "%[a%]%[b%]", "%[a%]%[b%]"},
      {"one box for both", R"([[{"text": "a", "attributes": [16]},
                                {"text": "b", "attributes": ["boxed"]}, "c"]])",
       "%[ab%]c", "%[ab%]c"},
      {"a box that nobody closes", R"([[{"text": "a", "attributes": [16]}], "b"])", "%[a%]\nb",
       "%[a%]\nb"},
      {"the symbol font", R"(["\u0001#\u00020.1"])", "%1SP0.1", "%1SP0.1"},
      {"symbols of Unicode", R"(["\u230012"])", "\u230012", "%1Sn12"},
      {"letters beyond", R"(["\u00c4\u4e2d\ud83d\ude00"])", "\u00c4\u4e2d\U0001f600",
       "\u00c4\u4e2d\U0001f600"},
      {"a font", R"([[{"text": "a", "style": "BOLD"}, "b"]])", "%${arial::arial}%Ba%bb", "ab"},
      {"a note in a note", R"([["see ", {"callout": "note 2"}, "!"]])", "see x\ny!", "see x\ny!"},
      {"itself", R"([["see ", {"callout": "note 1"}, "!"]])", "see ***!", "see ***!"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    for (const bool isDrawn : {false, true}) {
      SCOPED_TRACE(isDrawn);
      part(std::string(R"("textstyles": {"BOLD": {"font": ["arial", "Bold"]}},
        "notes": [{"id": 1, "plane": "BASE", "lines": )") +
           c.lines + R"(}, {"id": 2, "plane": "BASE", "lines": ["x", "y"]}])");
      // With convPMISemantic, the text is also written as the property "value". It exists in both
      // modes, so the test can compare texts even when the letters are only lines.
      recipe(onlyKinds(kKinds) + "adapter/convPMISemantic=1\n" +
             (isDrawn ? "adapter/PlanarNoteAsText=0\n" : ""));
      ASSERT_EQ(convert("part.prt"), 0) << messages_;
      EXPECT_EQ(find("N1").properties.at("value"), isDrawn ? c.drawn : c.text);
      // Makes sure that the second pass really draws the note; otherwise both passes could take
      // the same path.
      EXPECT_EQ(find("N1").texts.size(), isDrawn ? 0 : 1);
    }
  }
}

TEST_F(Notes, ReturnToTheFontBeforeAnotherNote) {
  // The runs "a" and "c" have the same style, but the note between them switches to another font.
  // Before "c", the code for arial must be written again, although the style of this note's own
  // runs hasn't changed. The style OWN names no font, so "d" must not inherit arial either.
  part(R"("textstyles": {"ONE": {"font": ["arial", ""]}, "TWO": {"font": ["times", ""]}, "OWN": {}},
    "notes": [{"id": 1, "plane": "BASE", "lines": [[{"text": "a", "style": "ONE"},
                 {"callout": "note 2"}, {"text": "c", "style": "ONE"},
                 {"text": "d", "style": "OWN"}]]},
              {"id": 2, "plane": "BASE", "lines": [[{"text": "b", "style": "TWO"}]]}])");
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  EXPECT_THAT(
      find("N1").texts[0].text,
      testing::EndsWith("%${arial::arial}a%${times::times}b%${arial::arial}c%${font::font}d"));
}

TEST_F(Notes, MayBeEnormous) {
  // Far longer than ordinary notes. The whole text is compared, including the line after the long
  // one, so a cut at any place would show.
  std::string line(200000, 'W');
  part(R"("notes": [{"id": 1, "plane": "BASE", "lines": [")" + line + R"(", "end"]}])");
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  EXPECT_EQ(find("N1").texts[0].text, "%f%1Fp%LS{0.32}" + line + "\nend");
}

TEST_F(Notes, InsideOneAnotherEndSomewhere) {
  std::string notes;
  for (int i = 1; i <= 20; i++) {
    // Each note consists of its number and a callout to the next one. For the last, 20 % 20 + 1 =
    // 1 closes the circle, so the notes would contain one another without end.
    notes += (i > 1 ? ", " : "") + std::string("{\"id\": ") + std::to_string(i) +
             ", \"plane\": \"BASE\", \"lines\": [[\"" + std::to_string(i) +
             "\", {\"callout\": \"note " + std::to_string(i % 20 + 1) + "\"}]]}";
  }
  part("\"notes\": [" + notes + "]");
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  // After 15 nested notes, asterisks stand for the rest. The limit thus applies to the depth and
  // takes effect before note 1 comes round again. The brace in front ends the codes, which proves
  // that the text begins with note 1.
  EXPECT_THAT(find("N1").texts[0].text, HasSubstr("}123456789101112131415***"));
}

// ---- Which of them, and what they carry

TEST_F(Notes, AreLeftOutWithWhatTheyBelongTo) {
  // Only the first and the fourth note may remain. The fourth is inactive like the third, but it
  // belongs to a cross-section and is therefore kept. The others fall out because of a suppressed
  // owner, a lost reference, an incomplete element or a lack of text.
  part(R"("notes": [
    {"id": 1, "plane": "BASE", "lines": ["there"], "owner": "feature 5"},
    {"id": 2, "plane": "BASE", "lines": ["suppressed"], "owner": "feature 6"},
    {"id": 3, "plane": "BASE", "lines": ["inactive"], "inactive": true},
    {"id": 4, "plane": "BASE", "lines": ["in a section"], "inactive": true, "xsec": true},
    {"id": 5, "plane": "BASE", "lines": ["orphan"], "orphaned": true},
    {"id": 6, "plane": "BASE", "lines": ["incomplete"], 
     "element": {"id": 90, "feature": 5, "incomplete": true}},
    {"id": 7, "plane": "BASE", "lines": []}])");
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  EXPECT_THAT(ids(), ElementsAre("N1", "N4"));
  EXPECT_THAT(find("N1").attributes.at("!ksFId"), ElementsAre("F5"));

  // The same part again, but without the setting for notes in planes: now even the valid ones must
  // be missing.
  recipe(onlyKinds("convFloatNote"));
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  EXPECT_THAT(ids(), IsEmpty());
}

TEST_F(Notes, KeepNamesIdsAndReferences) {
  recipe(onlyKinds(kKinds) + "adapter/attrFlag/Layer=4\n");
  part(R"("planes": {"BASE": {"id": 70, "follows": "face 11"}},
    "notes": [{"id": 1, "name": "OWN", "plane": "BASE", "lines": ["a"], "url": "https://example.org",
      "element": {"id": 90, "name": "EDGES", "feature": 5, "unique": 12, "designated": "critical",
                  "references": ["feature 5", ["face 11"]]}}])");
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  const Annotation& note = find("N1");
  // The note and its annotation element both have a name, and the element's takes precedence.
  EXPECT_EQ(note.name, "EDGES");
  // Two of the references are listed by the element, the second of them within a set. The third
  // matches the face that the note's plane follows. Duplicates are kept.
  EXPECT_THAT(note.references, ElementsAre(" F5", " A11", " A11"));
  const std::map<std::string, std::string> expected = {{"!ksAEId", "N12"},
                                                       {"!ksFId", "F5"},
                                                       {"!ksDesignated", "2"},
                                                       {"!ksUrl", "https://example.org"}};
  for (const auto& [key, value] : expected) {
    SCOPED_TRACE(key);
    // Must come before at(), which throws an exception if the key is missing.
    ASSERT_TRUE(note.attributes.contains(key));
    EXPECT_THAT(note.attributes.at(key), ElementsAre(value));
  }
  EXPECT_THAT(note.attributes.at("Layer"), testing::Contains("ksAnnotation_EDGES"));
}

TEST_F(Notes, HaveTheParametersOfTheirElements) {
  recipe(onlyKinds(kKinds) + "adapter/attrFlag/AnnotationParameters=1\n");
  part(R"("notes": [{"id": 1, "plane": "BASE", "lines": ["a"], "element": {"id": 90, "feature": 5,
    "parameters": {"GAP": {"value": 2.5, "unit": "mm"}, "RATIO": 0.5, "COUNT": 3, "CHECKED": true,
                   "BY": "\u00c4nne", "NOTHING": null}}}])");
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  // Real numbers have six decimals, with the unit in parentheses if there is one. NOTHING has no
  // value and is absent here; as the whole map is compared, an entry for it would be an error.
  const std::map<std::string, std::string> expected = {{"GAP", "2.500000 (mm)"},
                                                       {"RATIO", "0.500000"},
                                                       {"COUNT", "3"},
                                                       {"CHECKED", "true"},
                                                       {"BY", "\u00c4nne"}};
  EXPECT_EQ(find("N1").properties, expected);

  host::Function* get = host::findFunction("ZemParameterValueGet");
  get->answers = {ZEM_TK_GENERAL_ERROR};  // for the first parameter
  // The conversion above has already called this function. The count starts again, so that the
  // failure meets the first parameter of the next conversion.
  get->calls = 0;
  EXPECT_EQ(convert("part.prt"), 0) << messages_;
  get->answers = {};
  EXPECT_THAT(messages_, HasSubstr("Failed to get value of parameter ["));
  // One unreadable value costs only that parameter and a message: the conversion counts as
  // successful, and four of the five properties remain.
  EXPECT_EQ(find("N1").properties.size(), expected.size() - 1);

  // If the host can't even list the parameters, nobody knows what is missing. Unlike a single lost
  // value, this counts as a failure of the conversion.
  fail("ZemParameterVisit", ZEM_TK_GENERAL_ERROR);
  EXPECT_EQ(convert("part.prt"), 1) << messages_;
  EXPECT_THAT(messages_, HasSubstr("Parameters of annotation element 90 are missing"));
}

TEST_F(Notes, AreConvertedWhenTheHostFailsWithAnother) {
  // The closing brace is left out, so that the same geometry can stand alone or be continued with
  // notes.
  const std::string geometry = R"({"points": [[0, 0, 0], [10, 0, 0], [0, 20, 0]],
    "features": [{"id": 5, "type": 917}],
    "faces": [{"id": 11, "feature": 5, "corners": [0, 1, 2]}])";
  // The first model has no notes, the second has two. N1 uses a style, an element with references,
  // a box, an elbow and a leader, so that many functions of the host are involved. N2 is plain and
  // is the one that is expected to survive.
  failEachFunction(geometry + "}", geometry + R"(,
    "planes": {"BASE": {"id": 70, "force": true, "follows": "face 11"}},
    "textstyles": {"OWN": {"height": 5, "justify": "right", "font": ["arial", "Bold"]}},
    "notes": [
      {"id": 1, "plane": "BASE", "style": "OWN", "at": [3, 4, 0], "url": "x",
       "lines": [{"text": "a", "style": "OWN", "attributes": ["boxed"]}],
       "element": {"id": 90, "feature": 5, "unique": 12, "references": ["face 11", ["face 11"]]},
       "leaders": [{"to": "face 11", "arrow": 1}], "elbow": {"length": 1, "direction": [1, 0, 0]}},
      {"id": 2, "plane": "BASE", "at": [3, 4, 0], "lines": ["b"],
       "leaders": [{"to": "face 11", "arrow": 1}]}]})",
                   "N2");
}

}  // namespace
