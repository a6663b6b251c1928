/*
 * Converts small models written as JSON text and compares the tolerances and datum tags that come
 * out with expected texts, points, lines, ids and attributes. Some tests convert a single
 * annotation through toleranceAlone or tagAlone; the others store whole models, call convert and
 * then look at the results with ids and find. The recipe decides which kinds of annotations are
 * converted, so a test sets it before it converts. In models without units, lengths such as 12
 * come out as 0.012, that is, millimetres become metres.
 */
#include "converter/annotations/gtol.h"

#include "converter/annotations/datum_tag.h"
#include "converter/annotations/test_annotations.h"
#include "converter/annotations/text_props.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

class Tolerances : public AnnotationTest {
 protected:
  // Tests that need another setting must pass these kinds again, because a new recipe replaces the
  // one that the constructor has set.
  static constexpr char kKinds[] = "convPlanarGTol convFloatGTol convPlanarSDTag";

  Tolerances() { recipe(onlyKinds(kKinds)); }

  // Puts `keys` inside the outermost braces of the model. They must start with a comma unless they
  // are empty; part, toleranceAlone and tagAlone add it themselves, but a test that calls this
  // function directly has to write it. All these models share face 11, a triangle at z = 0 that
  // belongs to feature 5.
  static std::string text(const std::string& keys) {
    return R"({"points": [[0, 0, 0], [10, 0, 0], [0, 20, 0]],
      "features": [{"id": 5, "type": 917}],
      "faces": [{"id": 11, "feature": 5, "corners": [0, 1, 2]}],
      "planes": {"BASE": {"id": 70}, "AIR": {"id": 72, "type": "floating"},
                 "HIGH": {"id": 73, "origin": [0, 0, 10], "force": true}})" +
           keys + "}";
  }
  static void part(const std::string& keys) { model("part.prt", text(", " + keys)); }

  // Calls the converter's function for this one tolerance instead of converting the whole model,
  // so other annotations in `keys` don't get into the result.
  static Annotation toleranceAlone(const std::string& keys, int id = 3) {
    return convertAlone(text(", " + keys), dtarnFileVisitGtol, ZEM_ITEM_GTOL, id);
  }
  static Annotation tagAlone(const std::string& keys, int id) {
    return convertAlone(text(", " + keys), dtarnFileConvertSetDatumTag, ZEM_ITEM_SET_DATUM_TAG, id);
  }

  // In metres, on the x and y axes of the model. The boxes are only right for texts that run along
  // x and whose up direction is y.
  struct Box {
    double left, right, top, bottom;
  };
  // Returns the box of each text, by the text without its codes.
  static std::map<std::string, Box> boxesOf(const Annotation& tolerance) {
    std::map<std::string, Box> boxes;
    for (const auto& text : tolerance.drawnTexts) {
      const double along = text.along[0];
      // A mirrored text runs towards negative x, so its direction has a negative length. The size
      // is measured with the positive length, and copysign below then puts the end to the left of
      // the start.
      const dtarnTextSize size = dtarnTextMeasure(text.text, std::fabs(along), text.up[1]);
      const double start = text.point[0], end = start + std::copysign(size.width, along);
      // The key starts after the first closing brace, the one in "%LS{0.32}". Codes behind it stay
      // in the key, as in "%1jr2X". Without a brace, find returns npos, and npos + 1 is 0, so the
      // whole text is the key. The point of a text is at its top, so the height is subtracted to
      // get the bottom.
      boxes[text.text.substr(text.text.find('}') + 1)] = {
          std::min(start, end), std::max(start, end), text.point[1], text.point[1] - size.height};
    }
    return boxes;
  }
};

// Each case gives the rows of a frame and the text expected for them. An empty or missing datum
// keeps its cell, so the datums behind it don't move up: "0.1", "", "B" becomes 0.1, an empty cell
// and B. An unknown characteristic only loses the cell with its symbol.
TEST_F(Tolerances, HaveFrames) {
  const struct {
    const char* name;
    const char* keys;
    const char* text;
  } cases[] = {
      {"datums", R"("rows": [["0.1", "A", "B", "C"]])", "%[%1Sj%|0.1%|A%|B%|C%]"},
      {"symbols", R"("rows": [["\u0001`\u00020.1"]])", "%[%1Sj%|%1S`0.1%]"},
      {"an empty datum", R"("rows": [["0.1", "", "B"]])", "%[%1Sj%|0.1%|%|B%]"},
      {"a missing datum", R"("rows": [["0.1", null, "B"]])", "%[%1Sj%|0.1%|%|B%]"},
      {"room for a datum", R"("rows": [["0.1", "A", null]])", "%[%1Sj%|0.1%|A%|%]"},
      {"only the third one", R"("rows": [["0.1", "", null, "C"]])", "%[%1Sj%|0.1%|%|%|C%]"},
      {"two rows", R"("rows": [["0.5", "A"], ["0.1"]])",
       "%[%2C.5 %n%c%1Sj%2C.5%n %c%]%{%[0.5%|A%]%n%[0.1%]%}"},
      {"three rows", R"("rows": [["3"], ["2"], ["1"]])",
       "%[%3C1.0 %n%c%1Sj%3C1.0%n %c%]%{%[3%]%n%[2%]%n%[1%]%}"},
      {"an unknown characteristic", R"("type": 99, "rows": [["0.1", "A"]])", "%[0.1%|A%]"},
      {"unknown in two rows", R"("type": 99, "rows": [["2"], ["1"]])", "%{%[2%]%n%[1%]%}"},
      {"indicators", R"("rows": [["2"], ["1"]], "indicators": [
          {"kind": "collection plane", "symbol": "//", "datum": "A"},
          {"kind": "orientation plane", "datum": "B"}, {"kind": "direction feature"}]})",
       "%[%2C.5 %n%c%1Sj%2C.5%n %c%]%{%[2%] %1Se%[(//%|A%] %<|%|B%>| "
       "%1S\x02"
       "2190%[<%|%]%n%[1%]%}"},
      {"boxed texts", R"("rows": [["1"]], "boundary": true, "top": {"text": "ALL", "boxed": true},
                         "bottom": {"text": "5%", "boxed": true})",
       "%[ALL%]\n%[%1Sj%|1%]\nBOUNDARY\n%[5%%%]"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    std::string keys = c.keys;
    // The keys of the case with indicators already end with the brace that closes the tolerance.
    // It is removed because the brace is added again below; two of them would break the JSON.
    if (keys.ends_with("]}")) keys.pop_back();
    // Cases that don't choose a characteristic get a position, whose symbol is the "%1Sj" in the
    // expected texts.
    if (keys.find("\"type\"") == std::string::npos) keys += R"(, "type": "position")";
    const Annotation tolerance = toleranceAlone(
        R"("tolerances": [{"id": 3, "plane": "BASE", "at": [12, -20, 0], )" + keys + "}]");
    ASSERT_THAT(tolerance.drawnTexts, SizeIs(1));
    // The codes before the frame are the same for each case, so the table leaves them out.
    EXPECT_EQ(tolerance.drawnTexts[0].text, "%f%1Fp%LS{0.32}" + std::string(c.text));
    EXPECT_THAT(tolerance.drawnTexts[0].point, IsAt(0.012, -0.02, 0));
  }
}

// The tolerance is in an inherited model, in a component of an assembly with another axis
// convention.
TEST_F(Tolerances, AreWhereTheHostShowsThem) {
  // The component mirrors x and moves the part by 50 in y.
  model("top.asm", R"({"units": "inch", "components": [{"id": 40, "model": "part.prt",
    "at": [0, 50, 0], "axes": [[-1, 0, 0], [0, 1, 0], [0, 0, 1]]}]})");
  // The feature that inherits the model moves it by 7 in z and adds 1000 to its ids, so face 11 is
  // expected as 1011.
  model("part.prt", R"({"units": "inch", "features": [{"id": 20, "type": 1238,
    "inherits": "inner.prt", "offset": 1000, "at": [0, 0, 7]}]})");
  model("inner.prt", R"({"units": "inch", "points": [[0, 0, 0], [10, 0, 0], [0, 20, 0]],
    "features": [{"id": 5, "type": 917}],
    "faces": [{"id": 11, "feature": 5, "corners": [0, 1, 2]}],
    "planes": {"SIDE": {"id": 70, "x": [0, 1, 0], "y": [0, 0, 1], "origin": [10, 0, 0],
                        "force": true}},
    "tags": [{"id": 2, "label": "A", "datum": "face 11", "plane": "SIDE", "at": [10, 1, 0],
              "offset": [0, 0, 6]}],
    "tolerances": [{"id": 3, "type": "flatness", "rows": [["0.1"]], "plane": "SIDE",
      "at": [10, 12, 6], "elbow": {"length": 2, "direction": [0, -1, 0]}, "references": ["face 11"],
      "leaders": [{"to": "face 11", "point": [8, 0, 0], "arrow": 1}]}]})");
  // In both modes, faces of an inherited model are found by their ids in the model around it.
  for (const char* mode : {"2", "1"}) {
    // The recipe is set again for each mode. The checks after the loop look at the result of the
    // last one, mode 1.
    SCOPED_TRACE(mode);
    recipe(onlyKinds(kKinds) + "adapter/rot=2\nadapter/conversionMode=" + mode + "\n");
    ASSERT_EQ(convert("top.asm"), 0) << messages_;
    EXPECT_THAT(find("F20_G3", "40").references, ElementsAre(" A1011"));
  }
  // Turns a point of the inner model into the expected output. The feature adds 7 to z, the
  // component makes x negative and adds 50 to y, and the axis convention turns (x, y, z) into (x,
  // z, -y). So (10, 12, 2.5) becomes (-10, 9.5, -62) inches, which is (-0.254, 0.2413, -1.5748)
  // metres.
  const auto point = [](double x, double y, double z) {
    return IsAt(0.0254 * -x, 0.0254 * (z + 7), 0.0254 * -(50 + y));
  };
  const Annotation& tolerance = find("F20_G3", "40");
  ASSERT_THAT(tolerance.leaders, SizeIs(1));  // to half the height of the frame
  // The leader is given to end at x = 8, but it must lie in the annotation's plane, at x = 10. It
  // goes on to the elbow, 2 before the frame in y, and meets the frame at z = 2.5, the middle
  // between its top at 6 and its bottom at -1.
  EXPECT_THAT(tolerance.leaders[0].points,
              ElementsAre(point(10, 0, 0), point(10, 10, 2.5), point(10, 12, 2.5)));
  EXPECT_EQ(tolerance.leaders[0].id, "A1011");
  double low = 100, high = -100, left = 100;  // of the frame
  for (const auto& [from, to] : tolerance.lines) {
    // The frame starts at y = 12, which is 62 inches along this axis after the move by 50. Lines
    // that start before 61.9 are skipped, or the arrow near y = 0 would spoil the limits of the
    // frame.
    if (-from[2] < 0.0254 * 61.9) continue;  // the arrow
    EXPECT_NEAR(from[0], -0.254, kRounding);
    // Subtracting 7 undoes the move of the inherited model, so the limits can be compared with the
    // numbers in the JSON.
    low = std::min(low, from[1] / 0.0254 - 7);
    high = std::max(high, from[1] / 0.0254 - 7);
    left = std::min(left, -from[2] / 0.0254 - 50);
  }
  EXPECT_NEAR(high, 6, 0.01);
  EXPECT_NEAR(low, -1, 0.5);
  EXPECT_NEAR(left, 12, 0.01);
  ASSERT_THAT(find("F20_T2", "40").triangles, SizeIs(1));
  EXPECT_THAT(find("F20_T2", "40").triangles[0], Contains(point(10, 1, 0)));
}

TEST_F(Tolerances, HaveTextsAroundThem) {
  for (const bool isFlipped : {false, true}) {  // its leaders come from the right
    SCOPED_TRACE(isFlipped);
    // The direction of the elbow tells on which side the leaders arrive. The texts must keep their
    // sides in both cases: "2X" on the left and "CZ" on the right.
    const std::string elbow = isFlipped ? "[50, 0, 0]" : "[-1, 0, 0]";
    const Annotation tolerance = toleranceAlone(
        R"("tolerances": [{"id": 3, "type": "position", "plane": "BASE", "at": [10, 0, 0],
          "rows": [["0.1", "A"]], "left": "2X", "right": "CZ", "top": "OVER", "bottom": "BELOW",
          "elbow": {"length": 1, "direction": )" +
        elbow + R"(}, "leaders": [{"to": "face 11", "point": [0, 0, 0]}]}])");
    const std::map<std::string, Box> boxes = boxesOf(tolerance);
    ASSERT_THAT(boxes, SizeIs(5));
    const Box &frame = boxes.at("%[%1Sj%|0.1%|A%]"), &left = boxes.at("%1jr2X"),
              &right = boxes.at("CZ"), &top = boxes.at("%1jrOVER"), &below = boxes.at("%1jrBELOW");
    EXPECT_LT(left.right, frame.left);
    EXPECT_LT(frame.right, right.left);
    // The text above may reach up to 2 mm into the frame, and the frame up to 2 mm into the text
    // below.
    EXPECT_LT(frame.top, top.bottom + 0.002);
    EXPECT_LT(below.top, frame.bottom + 0.002);
  }
}

TEST_F(Tolerances, HaveRoomForTextsOfSeveralLines) {
  for (const char* justification : {"left", "centre", "right"}) {
    SCOPED_TRACE(justification);
    // The doubled backslash in the texts passed to this function leaves "\n" in the JSON, which
    // stands for a line break there. A real line break inside a JSON string would be invalid.
    const auto sideText = [&](const char* text) {
      return "{\"text\": \"" + std::string(text) + R"(", "justify": ")" + justification + "\"}";
    };
    const std::map<std::string, Box> boxes = boxesOf(toleranceAlone(
        R"("tolerances": [{"id": 3, "type": "position", "plane": "BASE", "at": [10, 0, 0],
          "rows": [["0.1", "A"]], "left": "2X\nLEFT", "right": "CZ\nRIGHT", "top": )" +
        sideText("ON\\nTHE TOP") + R"(, "bottom": )" + sideText("AT\\nTHE BOTTOM") + "}]"));
    ASSERT_THAT(boxes, SizeIs(5));
    // Looks for a text by its end, because the codes before the words and between the lines are
    // still in the keys. If there is none, the test fails with the searched end in its message,
    // and the empty box lets the function return.
    const auto find = [&](const std::string& end) {
      for (const auto& [text, box] : boxes) {
        if (text.ends_with(end)) return box;
      }
      ADD_FAILURE() << end;
      return Box();
    };
    const Box frame = find("A%]"), left = find("LEFT"), right = find("RIGHT"), top = find("TOP"),
              below = find("BOTTOM");
    constexpr double kNear = 0.002;
    EXPECT_LT(left.right, frame.left);
    EXPECT_LT(frame.right, right.left);
    // Equal sums of top and bottom mean equal middles, so both side texts are centred on the
    // frame's height. A difference of 2 mm between the sums is 1 mm between the middles.
    EXPECT_NEAR(left.top + left.bottom, frame.top + frame.bottom, kNear);
    EXPECT_NEAR(right.top + right.bottom, frame.top + frame.bottom, kNear);
    EXPECT_NEAR(top.bottom, frame.top, kNear);
    EXPECT_NEAR(below.top, frame.bottom, kNear);
    // The texts above and below start at the frame's left edge whatever their justification is;
    // that only arranges the lines within a text.
    EXPECT_NEAR(top.left, frame.left, kNear);
    EXPECT_NEAR(below.left, frame.left, kNear);
  }
}

TEST_F(Tolerances, StayAtTheirPlaceWhenMirrored) {
  const std::map<std::string, Box> boxes = boxesOf(toleranceAlone(
      R"("textstyles": {"BACK": {"mirror": true}}, "tolerances": [{"id": 3, "type": "position",
        "plane": "BASE", "style": "BACK", "at": [10, 0, 0], "rows": [["0.1", "A"]],
        "left": "2X"}])"));
  ASSERT_THAT(boxes, SizeIs(2));
  const Box frame = boxes.at("%[%1Sj%|0.1%|A%]"), text = boxes.at("%1jr2X");
  // The frame still covers the place that starts at x = 10 mm, although its text now runs from
  // right to left. The text for the left side stands to the right of the frame, as if all were
  // seen from behind.
  EXPECT_NEAR(frame.left, 0.01, kRounding);
  EXPECT_LT(frame.right, text.left);
}

TEST_F(Tolerances, MayMeanAllFaces) {
  const std::string keys = R"("tolerances": [
    {"id": 1, "type": "position", "rows": [["0.1"]], "plane": "BASE", "at": [20, 3.5, 0],
     "leaders": [{"to": "face 11", "point": [0, 0, 0]}], "around": true},
    {"id": 2, "type": "position", "rows": [["0.1"]], "plane": "BASE", "at": [20, 3.5, 0],
     "leaders": [{"to": "face 11", "point": [0, 0, 0]}], "over": true}])";
  // Maps the id of a tolerance to the radii of its circles, in hundredths of the unit computed
  // below. "around" gives one circle, and "over" gives a second one that is half as large again.
  for (const auto& [id, factors] : std::map<int, std::set<int>>{{1, {100}}, {2, {100, 150}}}) {
    std::set<int> radii;  // in hundredths
    for (const auto& [from, to] : toleranceAlone(keys, id).lines) {
      const double radius = std::hypot(from[0] - 0.02, from[1]);
      // The circles are centred where the leader meets the frame, at (20, 0): half the frame's
      // height below its corner at y = 3.5. The unit is 0.3 * 3.5 * 20 / 13 = 1.615 mm, so the
      // radii are about 1.6 and 2.4 mm. The limit of 3 mm keeps out the frame, whose corner is 3.5
      // mm away. Rounding makes all points of one circle give the same number.
      if (radius < 0.003) radii.insert(lround(100 * radius / (0.3 * 0.0035 * 20 / 13)));
    }
    EXPECT_EQ(radii, factors) << id;
  }
}

TEST_F(Tolerances, Float) {
  // Three ways to float: without a plane, on a plane of the type floating, and at a distance from
  // a face. The fourth tolerance has an ordinary plane but is only meant for drawings.
  part(R"("tolerances": [
    {"id": 1, "type": "position", "rows": [["0.1"]], "at": [1, 2, 3]},
    {"id": 2, "type": "position", "rows": [["0.2"]], "plane": "AIR", "at": [1, 2, 3],
     "leaders": [{"to": "face 11", "point": [1, 0, 0], "arrow": 1}]},
    {"id": 3, "type": "position", "rows": [["0.3"]], "at": [1, 2, 3], "offset": "face 11"},
    {"id": 4, "type": "position", "rows": [["0.4"]], "plane": "BASE", "drawingonly": true}])");
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  // G4 is left out because of its attribute, not because of its kind.
  EXPECT_THAT(ids(), ElementsAre("G1", "G2", "G3"));
  EXPECT_EQ(find("G1").text, "%f%[%1Sj%|0.1%]");
  EXPECT_THAT(find("G1").point, IsAt(0.001, 0.002, 0.003));
  EXPECT_THAT(find("G2").leaders[0].points[0], IsAt(0.001, 0, 0));
  EXPECT_EQ(find("G2").name, "gp2");
  EXPECT_THAT(find("G3").point, IsAt(0.001, 0.002, 0.003));

  // The item from which it keeps its distance may belong to a component that isn't in memory.
  model("top.asm", R"({"components": [{"id": 40, "model": "part.prt", "loaded": false}],
    "tolerances": [{"id": 5, "type": "position", "rows": [["0.5"]], "at": [1, 2, 3],
                    "offset": "40 face 11"}]})");
  // The missing component must not stop the conversion: findOffsetPoint adds the distance whether
  // or not it gets a point for the item.
  ASSERT_EQ(convert("top.asm"), 0) << messages_;
  EXPECT_THAT(find("G5").point, IsAt(0.001, 0.002, 0.003));

  // Without convFloatGTol nothing is left, which shows that G2 counts as floating too, although it
  // has a plane and a leader.
  recipe(onlyKinds("convPlanarGTol"));
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  EXPECT_THAT(ids(), IsEmpty());
}

TEST_F(Tolerances, FloatWithTheTextsAroundThem) {
  part(R"("tolerances": [{"id": 1, "type": "position", "rows": [["0.1"]], "left": "6X\nHOLES",
    "right": "CZ", "top": "OVER", "bottom": "BELOW"}])");
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  // A floating tolerance is one text, so the texts around it are joined to the frame instead of
  // being placed beside it. The left text has two lines and is grouped with "%{" and "%}", so that
  // its line break doesn't break the line with the frame.
  EXPECT_EQ(find("G1").text, "%fOVER\n%{6X%nHOLES%} %[%1Sj%|0.1%] CZ\nBELOW");
}

// A viewer that selects a tolerance finds the annotation on which it hangs, and the other way
// round.
TEST_F(Tolerances, KnowWhatTheyHangOn) {
  // Dimensions are switched on as well, because dtarnGtolAssociate finds nothing to record unless
  // the carrier is in the output too.
  recipe(onlyKinds(std::string(kKinds) + " convPlanarDrvnDim") + "adapter/convPMISemantic=1\n");
  part(
      R"("tags": [{"id": 2, "label": "A", "datum": "face 11", "plane": "BASE", "offset": [0, 5, 0]}],
    "dimensions": [{"id": 7, "feature": 5, "plane": "BASE", "value": 10, "at": [5, -12, 0],
                    "witness": [[0, 0, 0], [10, 0, 0]], "arrows": [[0, -12, 0], [10, -12, 0]]}],
    "tolerances": [
      {"id": 1, "type": "parallelism", "rows": [["0.1"]], "on": "tag 2", "at": [1, 2, 0]},
      {"id": 2, "type": "position", "rows": [["0.2"]], "on": "tolerance 1", "at": [1, -5, 0]},
      {"id": 3, "type": "position", "rows": [["0.3"]], "on": "tolerance 4"},
      {"id": 4, "type": "position", "rows": [["0.4"]], "on": "tolerance 3"},
      {"id": 5, "type": "position", "rows": [["0.5"]], "on": "dimension 7", "at": [3, -16, 0]}])");
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  // G2 gets its plane through G1 from the tag. For G3 and G4 the search goes round in a circle
  // until kMaxDepth ends it with an error; they are left out, but the conversion still succeeds.
  EXPECT_THAT(ids(), ElementsAre("G1", "G2", "G5", "T2", "D7"));  // G3 and G4 hang on each other
  EXPECT_EQ(find("G1").properties.at("type"), "8");
  const auto attribute = [](const char* id, const char* name) {
    return find(id).attributes.at(name);
  };
  // Only the direct carrier lists a tolerance: G2 is a child of G1 and not of T2, although its
  // plane comes from there.
  EXPECT_THAT(attribute("T2", "!ksAnnotationChild"), ElementsAre("G1"));
  EXPECT_THAT(attribute("T2", "!ksAnnotationRelationship"), ElementsAre("Postional"));
  EXPECT_THAT(attribute("G1", "!ksAnnotationChild"), ElementsAre("G2"));
  EXPECT_THAT(attribute("D7", "!ksAnnotationChild"), ElementsAre("G5"));
}

// The annotation to which they belong isn't active, but the section shows it.
TEST_F(Tolerances, StayWhenTheyPointAtASectionsDimension) {
  constexpr char kDimension[] = R"("plane": "BASE", "value": 10, "at": [5, -12, 0],
    "witness": [[0, 0, 0], [10, 0, 0]], "arrows": [[0, -12, 0], [10, -12, 0]]})";
  // Ends in the middle of the leader, so that each tolerance can add the dimension at which it
  // points and close the brackets.
  constexpr char kTolerance[] = R"("type": "position", "rows": [["0.1"]], "plane": "BASE",
    "inactive": true, "at": [20, -5, 0], "leaders": [{"point": [10, -5, 0], "to": )";
  // The dimensions differ only in "xsec", and the tolerances only in the dimension at which they
  // point. Both tolerances are inactive, so G1 can only be kept because of the section. The
  // dimensions themselves aren't in the output, because the recipe doesn't ask for them.
  part(std::string(R"("dimensions": [{"id": 7, "xsec": true, )") + kDimension + R"(, {"id": 8, )" +
       kDimension + R"(], "tolerances": [{"id": 1, )" + kTolerance +
       R"("dimension 7"}]}, {"id": 2, )" + kTolerance + R"("dimension 8"}]}])");
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  EXPECT_THAT(ids(), ElementsAre("G1"));
}

// The label of a datum without a tag shows the tolerance.
TEST_F(Tolerances, BelongToDatums) {
  recipe(onlyKinds(kKinds) + "adapter/outputDatumPlane=1\n");
  part(R"("datums": [{"id": 60, "name": "TOP", "plane": [40, 30]}], "tolerances": [
      {"id": 1, "type": "flatness", "rows": [["0.1"]], "on": "datum 60"}])");
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  // The tolerance has no annotation of its own here; its frame is the first line of the datum's
  // label.
  EXPECT_THAT(ids(), ElementsAre("AL60"));
  EXPECT_EQ(find("AL60").text, "%f%[%1Sc%|0.1%]\nTOP");
}

TEST_F(Tolerances, AreShownInNotes) {
  recipe(onlyKinds("convPlanarNote convPlanarGTol") + "adapter/ForceNoteLumoTess=0\n");
  part(R"("tolerances": [{"id": 1, "type": "flatness", "rows": [["0.1"]], "plane": "BASE"}],
    "notes": [{"id": 1, "plane": "BASE", "lines": [["see ", {"callout": "tolerance 1"}]]}])");
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  // The frame stands within the line of the note, without the codes that start a text of its own.
  // It is grouped with "%{" and "%}".
  EXPECT_EQ(find("N1").texts[0].text, "%f%1Fp%LS{0.32}see %{%[%1Sc%|0.1%]%}");
}

TEST_F(Tolerances, AreConvertedWhenTheHostFailsWithAnother) {
  // Uses texts on all sides, an indicator, an elbow, a leader and a reference, so that the
  // conversion needs many functions of the host. Both tolerances are the same except for their
  // ids; a failure with the first must not cost the second.
  const std::string tolerance = R"("type": "position", "plane": "HIGH", "at": [20, 5, 10],
    "rows": [["0.1", "A"]], "indicators": [{"kind": 1}], "around": true, "left": "2X", "right": "b",
    "top": "c", "bottom": {"text": "d", "boxed": true}, "references": ["face 11"],
    "elbow": {"length": 1, "direction": [1, 0, 0]}, "leaders": [{"to": "face 11"}]})";
  failEachFunction(
      text(""),
      text(R"(, "tolerances": [{"id": 1, )" + tolerance + ", {\"id\": 2, " + tolerance + "]"),
      "G2");
  // This tag has an elbow and an attached face for the same reason: more of the host's functions
  // take part.
  const std::string tag = R"("label": "A", "datum": ["face 11"], "plane": "HIGH", "at": [0, 8, 10],
    "attached": "face 11", "point": [0, 5, 0], "offset": [0, 6, 0],
    "elbow": {"length": 3, "direction": [1, 0, 0]}})";
  failEachFunction(text(""), text(R"(, "tags": [{"id": 1, )" + tag + ", {\"id\": 2, " + tag + "]"),
                   "T2");
}

// ---- Datum tags

TEST_F(Tolerances, NameDatumsWithTags) {
  const std::string keys = R"("tags": [
    {"id": 1, "label": "A", "datum": "face 11", "plane": "BASE", "at": [30, 0, 0],
     "offset": [0, -6, 0]},
    {"id": 2, "label": "B", "datum": ["face 11", "feature 5"], "plane": "HIGH", "at": [0, 8, 10],
     "attached": "face 11", "point": [0, 5, 0], "offset": [0, 6, 0],
     "elbow": {"length": 3, "direction": [1, 0, 0]}},
    {"id": 3, "label": "C", "datum": "face 11", "at": [0, 8, 0], "offset": [0, 6, 0]},
    {"id": 4, "label": "D", "datum": "face 11", "plane": "BASE", "offset": [0, 0, 0]}])";
  // The triangle has equal sides, so half its base is its height divided by the square root of 3,
  // about 0.577. Here the height is 3.109 mm and half the base 1.795 mm.
  const double height = 0.57735 * 3.5 * 20 / 13 / 1000, half = 0.577350269 * height;
  const Annotation tag = tagAlone(keys, 1);
  ASSERT_THAT(tag.triangles, SizeIs(1));
  // The tip is at the tag's point. The base lies above it, away from the frame, which is 6 mm
  // below.
  EXPECT_THAT(tag.triangles[0],
              testing::UnorderedElementsAre(IsAt(0.03, 0, 0), IsAt(0.03 - half, height, 0),
                                            IsAt(0.03 + half, height, 0)));
  EXPECT_THAT(tag.lines, SizeIs(4));
  ASSERT_THAT(tag.drawnTexts, SizeIs(1));
  EXPECT_EQ(tag.drawnTexts[0].text, "%f%1Fp%LS{0.32}%[A%]");
  EXPECT_NEAR(tag.drawnTexts[0].point[1], -0.006, kRounding);  // below its leader, in the middle
  const dtarnTextSize size =
      dtarnTextMeasure(tag.drawnTexts[0].text, tag.drawnTexts[0].along[0], tag.drawnTexts[0].up[1]);
  // The text starts half its width to the left of the leader, which centres it under x = 30 mm.
  EXPECT_NEAR(tag.drawnTexts[0].point[0], 0.03 - size.width / 2, kRounding);

  const Annotation second = tagAlone(keys, 2);
  ASSERT_THAT(second.triangles, SizeIs(1));
  EXPECT_THAT(second.triangles[0], Contains(IsAt(0, 0.008, 0.01)));
  // This triangle fills the distance between the attached point at y = 5 and the tag's point at y
  // = 8. Its height is 3 mm, so half its base is 3 / sqrt(3) = sqrt(3) mm. The plane HIGH lifts
  // the attached point from z = 0 to z = 10.
  EXPECT_THAT(second.triangles[0], Contains(IsAt(0.001 * std::sqrt(3), 0.005, 0.01)));
  EXPECT_THAT(second.point, IsAt(0, 0.005, 0.01));
  // One line more than for the first tag, for the elbow. The text starts at its end, at x = 3 mm.
  EXPECT_THAT(second.lines, SizeIs(5));
  EXPECT_NEAR(second.drawnTexts[0].point[0], 0.003, kRounding);
  // Face 11 is listed twice, because the tag is attached to it and it is also one of the datum's
  // items. Duplicates aren't merged.
  EXPECT_THAT(second.references, ElementsAre(" A11", " A11", " F5"));
  EXPECT_EQ(tagAlone(keys, 3).id, "");  // no plane
  // With an offset of zero there is no distance to bridge, so only the text is drawn.
  EXPECT_THAT(tagAlone(keys, 4).lines, IsEmpty());
  EXPECT_THAT(tagAlone(keys, 4).drawnTexts, SizeIs(1));
}

TEST_F(Tolerances, TagsShowTheirLabelsAsTheyAre) {
  // A percent sign starts a code in these texts, so one in a label is doubled: "5%" becomes "5%%",
  // followed by the "%]" that closes the frame.
  const std::pair<const char*, const char*> cases[] = {{"5%", "%[5%%%]"}, {"<A>", "%[%c<A>%]"}};
  for (const auto& [label, text] : cases) {
    const Annotation tag =
        tagAlone(R"("tags": [{"id": 1, "label": ")" + std::string(label) +
                     R"(", "datum": "face 11", "plane": "BASE", "offset": [0, 5, 0]}])",
                 1);
    ASSERT_THAT(tag.drawnTexts, SizeIs(1));
    // The brace ends the codes before the frame, so the comparison covers the whole frame but not
    // those codes.
    EXPECT_THAT(tag.drawnTexts[0].text, testing::EndsWith(std::string("}") + text));
  }
}

// In the least memory, the assembly's components aren't loaded.
TEST_F(Tolerances, TagsStandOnComponents) {
  model("block.prt", R"({"solids": [{"id": 10, "box": [40, 30, 10]}]})");
  model("top.asm", R"({"components": [{"id": 40, "model": "block.prt"}],
    "planes": {"AIR": {"id": 70, "type": "floating"}, "BASE": {"id": 71}}, "tags": [
      {"id": 1, "label": "A", "datum": "40 face 12", "plane": "BASE", "offset": [0, -8, 0]},
      {"id": 2, "label": "B", "datum": "40 face 12", "plane": "AIR", "offset": [0, -8, 0]}]})");
  for (const char* mode : {"1", "2"}) {
    SCOPED_TRACE(mode);
    recipe(onlyKinds(kKinds) + "adapter/conversionMode=" + mode + "\n");
    ASSERT_EQ(convert("top.asm"), 0) << messages_;
    // T2 differs from T1 in its floating plane, on which a tag can't be converted. It is reported
    // as missing, but the conversion still returns 0.
    EXPECT_THAT(ids(), ElementsAre("T1"));
    EXPECT_THAT(messages_, testing::HasSubstr("Annotation T2 of top.asm is missing"));
  }
}

TEST_F(Tolerances, TagsAreHiddenWithTheirDatums) {
  recipe(onlyKinds(kKinds) + "adapter/convInvisibleLayer=0\n");
  for (const char* datum : {R"("plane": [40, 30])", R"("axis": [[0, 0, 0], [0, 0, 5]])"}) {
    for (const char* attached : {"", R"(, "attached": "datum 60")"}) {
      // The tag must vanish whether the layer hides the datum itself or the feature with the same
      // id. Hiding face 11, to which the tag has no relation, is the counterexample: without it,
      // the test would also pass if tags were never converted.
      for (const char* hidden : {"datum 60", "feature 60", "face 11"}) {
        SCOPED_TRACE(std::string(datum) + attached + " " + hidden);
        part(std::string(R"("datums": [{"id": 60, )") + datum + R"(}],
          "layers": [{"id": 80, "name": "AWAY", "status": "hidden", "items": [")" +
             hidden + R"("]}],
          "tags": [{"id": 1, "label": "A", "datum": "datum 60", "plane": "BASE",
                    "offset": [0, -6, 0])" +
             attached + "}]");
        EXPECT_EQ(convert("part.prt"), 0) << messages_;
        // `hidden` is a plain C string, so one side has to be a std::string; otherwise the
        // addresses would be compared instead of the texts.
        const bool isShown = hidden == std::string("face 11");
        EXPECT_THAT(annotations, SizeIs(isShown ? 1 : 0));
      }
    }
  }
}

}  // namespace
