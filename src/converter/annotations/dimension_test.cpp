/*
 * Checks what the converter makes of dimensions: their texts, lines, places, names and attributes.
 * A test describes a part or an assembly as JSON, and may make functions of the host fail by name.
 * Tests of texts and lines mostly convert dimension 7 alone, through `convertSeventh`, and look at
 * it before its text turns into strokes. Others convert a whole model and then find annotations by
 * their names. Recipes, models and failures have to be set before the conversion that they are
 * meant for.
 */
#include "converter/annotations/dimension.h"

#include "converter/annotations/test_annotations.h"
#include "converter/entry/monitor.h"
#include "converter/models/passes.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

class Dimensions : public AnnotationTest {
 protected:
  static constexpr char kKinds[] =
      "convPlanarDrvnDim convPlanarRefDim convFloatDrvnDim convFloatRefDim";

  Dimensions() { recipe(onlyKinds(kKinds)); }

  // A part with one triangle and these dimensions.
  static std::string textOfPart(const std::string& dimensions, const std::string& units = "mm") {
    // The list can hold several dimensions, joined by commas. LEN is 12.5 in the model but 12.346
    // in feature 5, so a text shows which of the two was read. Face 11 belongs to feature 5 and
    // serves dimensions that measure something.
    return R"({"points": [[0, 0, 0], [10, 0, 0], [0, 20, 0]],
      "features": [{"id": 5, "type": 913, "parameters": {"LEN": 12.346, "ON": false, "N": "5%"}},
                   {"id": 6, "type": 911, "suppressed": true}],
      "faces": [{"id": 11, "feature": 5, "corners": [0, 1, 2]}],
      "parameters": {"LEN": 12.5, "H": 1, "HÖHE": 99},
      "planes": {"BASE": {"id": 70}}, "dimensions": [)" +
           dimensions + R"(], "units": ")" + units + "\"}";
  }
  static void part(const std::string& dimensions, const std::string& units = "mm") {
    model("part.prt", textOfPart(dimensions, units));
  }

  // Converts only dimension 7, whose text isn't drawn as strokes yet. It must have the highest id.
  static Annotation convertSeventh(const std::string& dimensions, const std::string& units = "mm") {
    const ZemItemAction convertAll = [](const ZemModelitem*, int, void* data) {
      auto* job = static_cast<dtarnFile*>(data);
      // Has to be set before the conversion, since the form of numbers depends on it. Millimetres
      // have 0.001 and count as metric; inches have 0.0254, which isn't below the limit.
      job->model->metric = job->model->unitScale < 0.0254;
      return dtarnModelConvertDimension(job);
    };
    return convertAlone(textOfPart(dimensions, units), convertAll, ZEM_ITEM_DIMENSION, 7);
  }

  // Returns the text of a dimension without the codes in front.
  static std::string textOf(const Annotation& dimension) {
    // A missing text thus shows up as a wrong one in the comparison, and the index below stays
    // valid.
    if (dimension.drawnTexts.size() != 1) return "no text";
    std::string text = dimension.drawnTexts[0].text;
    // The codes end with the first closing brace. Without one, `find` returns npos, npos + 1 is 0,
    // and nothing is removed.
    text.erase(0, text.find('}') + 1);
    if (text.starts_with("%1j")) text.erase(0, 4);
    return text;
  }
};

// The expected texts are those of values rounded to the smallest unit shown before they are split.
// With eighths, 2.99 is 23.92 eighths, so 24, and reads 3; 1.375 is 11 eighths and reads 1-3/8. An
// angle of 30.999 degrees has 59.94 minutes, which round to 60 and carry over to 31 degrees and 0
// minutes. The double nearest to 1.005 lies just below the half, yet 1.01 is expected; an exact
// half such as -0.125 goes away from zero, to -0.13.
TEST_F(Dimensions, ShowTheirValuesAsEngineersReadThem) {
  const struct {
    const char* name;
    const char* keys;
    // Zeros at the end are dropped, and a zero deviation is a bare 0. Two deviations or limits
    // otherwise get equally many decimals: 0.1 beside 0.05 reads +0.10. The code %1C2 ends with
    // its 2, so in %1C212.10 the number is 12.10.
    const char* metric;
    // Here zeros at the end stay and the zero before the point goes: 0.25 reads .25, and -0.001
    // reads .00 without its sign.
    const char* inches;
  } cases[] = {
      {"zeros", R"("value": 12)", "12", "12.00"},
      {"below 1", R"("value": 0.25)", "0.25", ".25"},
      {"a half that no double holds", R"("value": 1.005)", "1.01", "1.01"},
      {"negative", R"("value": -0.125)", "-0.13", "-.13"},
      {"less than is shown", R"("value": -0.001)", "0", ".00"},
      {"eighths", R"("value": 1.375, "fraction": 8)", "1-3/8", "1-3/8"},
      {"less than one", R"("value": 0.75, "fraction": 8)", "3/4", "3/4"},
      {"up to a whole", R"("value": 2.99, "fraction": 8)", "3", "3"},
      {"down to a whole", R"("value": 2.01, "fraction": 8)", "2", "2"},
      {"negative eighths", R"("value": -1.375, "fraction": 8)", "-1-3/8", "-1-3/8"},
      {"fine fractions", R"("value": 0.0078125, "fraction": 128)", "1/128", "1/128"},
      {"degrees", R"("type": "angle", "value": 45, "decimals": 0)", "45%1SD", "45%1SD"},
      {"minutes", R"("type": "angle", "angleunits": "minutes", "decimals": 0, "value": 30.999)",
       "31%1SD0'", "31%1SD0'"},
      {"negative minutes",
       R"("type": "angle", "angleunits": "minutes", "decimals": 0, "value": -30.5)", "-30%1SD30'",
       "-30%1SD30'"},
      {"seconds", R"("type": "angle", "angleunits": "seconds", "decimals": 0, "value": 29.99999)",
       "30%1SD0'0\"", "30%1SD0'0\""},
      {"minutes with a tolerance",
       R"("type": "angle", "angleunits": "minutes", "decimals": 0, "value": 30.5,
          "tolerance": {"type": "plus-minus", "upper": 0.25})",
       "30%1SD30'%1SP0%1SD15'", "30%1SD30'%1SP0%1SD15'"},
      {"plus-minus", R"("value": 40, "tolerance": {"type": "plus-minus", "upper": 0.1})",
       "40%1SP0.1", "40.00%1SP.10"},
      {"small plus-minus",
       R"("value": 40, "tolerance": {"type": "small plus-minus", "upper": 0.1})",
       "40%+%1C2%1SP0.1%c%#", "40.00%+%1C2%1SP.10%c%#"},
      {"deviations",
       R"("value": 12, "tolerance": {"type": "deviations", "upper": 0.1, "lower": 0.05})",
       "12%+%1C2+0.10%--0.05%c%#", "12.00%+%1C2+.10%--.05%c%#"},
      {"both up",
       R"("value": 12, "tolerance": {"type": "deviations", "upper": 0.05, "lower": -0.02})",
       "12%+%1C2+0.05%-+0.02%c%#", "12.00%+%1C2+.05%-+.02%c%#"},
      {"one side", R"("value": 12, "tolerance": {"type": "deviations", "upper": 0, "lower": 0.02})",
       "12%+%1C20%--0.02%c%#", "12.00%+%1C2+.00%--.02%c%#"},
      {"limits", R"("value": 12, "tolerance": {"type": "limits", "upper": 0.1, "lower": 0.05})",
       "%+%1C212.10%-11.95%c%#", "%+%1C212.10%-11.95%c%#"},
      {"limits in eighths", R"("value": 12, "fraction": 8,
          "tolerance": {"type": "limits", "upper": 0.125, "lower": 0, "fraction": 16})",
       "%+%1C212-1/8%-12%c%#", "%+%1C212-1/8%-12%c%#"},
      {"a fit", R"("value": 20, "tolerance": {"fit": "H", "grade": 7})", "20 H7", "20.00 H7"},
      {"a fit with deviations", R"("value": 20,
          "tolerance": {"type": "deviations", "fit": "H", "grade": 7, "upper": 0.021, "decimals": 3})",
       "20 H7(%+%1C2+0.021%-0%c%#)", "20.000 H7(%+%1C2+.021%--.000%c%#)"},
  };
  for (const auto& c : cases) {
    for (const bool isMetric : {true, false}) {
      SCOPED_TRACE(std::string(c.name) + (isMetric ? "" : " in inches"));
      // The number isn't converted between the runs: 12 stands for 12 millimetres and then for 12
      // inches.
      const Annotation dimension = convertSeventh(
          R"({"id": 7, "plane": "BASE", )" + std::string(c.keys) + "}", isMetric ? "mm" : "inch");
      EXPECT_EQ(textOf(dimension), isMetric ? c.metric : c.inches);
    }
  }
}

// A basic dimension gets its box around the value with its own prefix and suffix, while other
// words and lines stay outside: with the prefix R, the text 2X R40 TYP becomes 2X %[R40%] TYP. A
// box that the text already has isn't doubled. A reference is replaced only if it fills its whole
// piece: &LEN gives 12.5, but &LEN TYP stays as it is.
TEST_F(Dimensions, HaveTheTextsOfTheirDesigner) {
  const struct {
    const char* name;
    // Each string of "text" is a line, and each pair of braces in it a numbered piece. @D is where
    // the value goes, once in a line, so @D@D gives 40; @S gives the symbol, and @O hides the
    // value.
    const char* keys;
    const char* text;
  } cases[] = {
      {"a value among texts", R"("text": ["{0:2X }{1:@D}{2: TYP}", "{3:50%}"])", "2X 40 TYP\n50%%"},
      {"once in a line", R"("text": ["{0:@D@D}"])", "40"},
      {"its symbol", R"("text": ["{0:@S}"])", "d7"},
      {"nothing but a text", R"("text": ["{0:@O@DLENGTH}"])", "LENGTH"},
      {"a brace", R"("text": ["{0:{@D}}}"])", "{40}"},
      {"written tolerances", R"("text": ["{0:@D@+0.1@#@-0.2@#}"])", "40%+%1C20.1%-0.2%c%#"},
      {"an open script", R"("text": ["{0:@D@+2}", "{1:x}"])", "40%+%1C22%c%#\nx"},
      {"a diameter", R"("text": ["{0:\u0001n\u0002@D}"])", "%1Sn40"},
      {"basic", R"("basic": true, "text": ["{0:@D}"])", "%[40%]"},
      {"basic without a text", R"("basic": true)", "%[40%]"},
      {"basic with a prefix", R"("basic": true, "prefix": "2X", "text": ["{0:2X @D}"])",
       "%[2X 40%]"},
      {"basic with a suffix", R"("basic": true, "suffix": " A", "text": ["{0:@D A}"])", "%[40 A%]"},
      {"basic with a suffix of its own",
       R"("basic": true, "suffix": " A", "text": ["{0:@D}{1: A}{2: TYP}"])", "%[40 A%] TYP"},
      {"a prefix and a suffix beside the text",
       R"("prefix": "4X ", "suffix": " THRU", "text": ["{0:@D}"])", "4X 40 THRU"},
      {"a suffix like the value's code", R"("suffix": "D")", "40D"},
      {"a suffix without a text", R"("basic": true, "suffix": " A")", "%[40 A%]"},
      {"basic with a letter", R"("basic": true, "text": ["{0:R}{1:@D}"])", "R%[40%]"},
      {"basic between other lines",
       R"("basic": true, "prefix": "\u0001n\u0002", "text": ["{0:4 HOLES}", "{0:@D}", "{0:DEEP}"])",
       "4 HOLES\n%[%1Sn40%]\nDEEP"},
      {"basic between other texts",
       R"("basic": true, "prefix": "R", "text": ["{0:2X }{1:R@D}{2: TYP}"])", "2X %[R40%] TYP"},
      {"basic with a parenthesis", R"("basic": true, "prefix": "(")", "%[%c(40%]"},
      {"a prefix with braces", R"("prefix": "{a}")", "{a}40"},
      {"a box around two lines", R"("text": ["@[{0:@D}", "{1:DEEP}@]"])", "%[40\nDEEP%]"},
      {"a box that is there", R"("basic": true, "text": ["@[{0:@D}@]"])", "%[40%]"},
      {"inspection", R"("inspection": true)", "%(40%)"},
      {"another dimension", R"("text": ["{0:@D+}{1:&D6}"])", "40+5"},
      {"a parameter", R"("text": ["{0:&LEN}"])", "12.5"},
      {"of a feature", R"("text": ["{0:&LEN:FID_5[.2]}{1:&N:FID_5}{2:&ON:FID_5}"])",
       "12.355%%FALSE"},
      {"a parameter beyond ASCII", R"("text": ["{0:&HÖHE}"])", "99"},
      {"a reference to nothing", R"("text": ["{0:&NONE}"])", "&NONE"},
      {"a text that begins like a reference", R"("text": ["{0:@D}{1:&LEN TYP}"])", "40&LEN TYP"},
      {"the same before the value", R"("basic": true, "text": ["{0:&LEN @D}"])", "&LEN %[40%]"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // Dimension 6 is there for the reference &D6 and gives the 5 in 40+5. Its id is lower than 7,
    // as `convertSeventh` needs.
    const Annotation dimension =
        convertSeventh(R"({"id": 7, "plane": "BASE", "value": 40, )" + std::string(c.keys) +
                       R"(}, {"id": 6, "plane": "BASE", "value": 5})");
    EXPECT_EQ(textOf(dimension), c.text);
  }
  // The x stands outside the braces, so dimension 7 is left out with a message; dimension 8 is
  // still converted and the whole run succeeds.
  part(R"({"id": 7, "plane": "BASE", "text": ["x{0:@D}"]}, {"id": 8, "plane": "BASE"})");
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  EXPECT_THAT(ids(), ElementsAre("D8"));
  EXPECT_THAT(messages_, HasSubstr("Unexpected format string x"));
}

// The font for lines only has western letters.
TEST_F(Dimensions, NameLettersThatCantBeDrawn) {
  part(R"({"id": 7, "plane": "BASE", "value": 40, "prefix": "Ø 直径 "})");
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  // The message names the two letters that the font lacks, but not the Ø before them.
  EXPECT_THAT(messages_, HasSubstr("such as \"直径\": let the host draw them"));
}

// Those that float need no setting for planes.
TEST_F(Dimensions, MayFaceTheViewer) {
  recipe(onlyKinds("convFloatDrvnDim"));
  // Dimension 1 lies in a floating plane and dimension 2 has no plane, so both count as floating.
  // Dimension 3 lies in a fixed plane, whose kind isn't switched on.
  model("part.prt", R"({"planes": {"AIR": {"id": 72, "type": "floating"}, "BASE": {"id": 70}},
    "dimensions": [{"id": 1, "plane": "AIR"}, {"id": 2}, {"id": 3, "plane": "BASE"}]})");
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  EXPECT_THAT(ids(), testing::UnorderedElementsAre("D1", "D2"));
}

TEST_F(Dimensions, LieWhereTheHostShowsThem) {
  const struct {
    const char* name;
    const char* units;
    double metres;
    const char* settings;
    bool isYUp, hasView;
  } cases[] = {
      {"millimetres", "mm", 0.001, "", false, true},
      {"inches", "inch", 0.0254, "", false, true},
      {"y up", "mm", 0.001, "adapter/rot=2\n", true, true},
      {"a host without a view", "mm", 0.001, "", false, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    recipe(onlyKinds(kKinds) + c.settings);
    // The component's x is the assembly's y, its y runs against x.
    model("top.asm", R"({"units": ")" + std::string(c.units) +
                         R"(", "components": [{"id": 40, "model": "part.prt",
      "at": [100, 0, 5], "axes": [[0, 1, 0], [-1, 0, 0], [0, 0, 1]]}]})");
    part(R"({"id": 7, "plane": "BASE", "value": 40, "at": [20, -12, 0],
             "witness": [[0, 0, 0], [40, 0, 0]], "arrows": [[0, -12, 0], [40, -12, 0]]})",
         c.units);
    // The failure isn't taken back within the loop, so this case comes last.
    if (!c.hasView) fail("ZemViewNameToView", ZEM_TK_E_NOT_FOUND);
    ASSERT_EQ(convert("top.asm"), 0) << messages_;
    // Takes a point of the part, in model units, to its place in the result. With millimetres,
    // (20, -12) becomes (112, 20, 5) in the assembly and (0.112, 0.02, 0.005) in metres; with y
    // up, this turns into (0.112, 0.005, -0.02).
    const auto at = [&](double x, double y) {
      const double p[3] = {(100 - y) * c.metres, x * c.metres, 5 * c.metres};
      return c.isYUp ? IsAt(p[0], p[2], -p[1]) : IsAt(p[0], p[1], p[2]);
    };
    const Annotation& dimension = find("D7", "40");
    EXPECT_THAT(dimension.point, at(20, -12));
    // Witness lines begin beside the model and end below the dimension line.
    const auto hasEnd = [&](double x, double y) {
      for (const auto& [from, to] : dimension.lines) {
        if (testing::Value(from, at(x, y)) || testing::Value(to, at(x, y))) return true;
      }
      return false;
    };
    // The witness line runs from y = 0 down past -12. It begins 0.402 * 3.5 = 1.407 below the
    // model's point and ends 0.67 * 3.5 = 2.345 beyond the dimension line, at -14.345. Both
    // distances are in model units, so the same numbers hold for inches.
    EXPECT_TRUE(hasEnd(0, -0.402 * 3.5));
    EXPECT_TRUE(hasEnd(40, -12 - 0.67 * 3.5));
    EXPECT_TRUE(hasEnd(0, -12));
    EXPECT_TRUE(hasEnd(40, -12));
  }
}

TEST_F(Dimensions, OfInheritedModelsMoveWithThem) {
  model("inner.prt", textOfPart(R"({"id": 7, "feature": 5, "plane": "BASE", "value": 40,
    "at": [20, -12, 0], "witness": [[0, 0, 0], [40, 0, 0]],
    "arrows": [[0, -12, 0], [40, -12, 0]]})"));
  model("part.prt", R"({"features": [{"id": 20, "type": 1238, "inherits": "inner.prt",
    "offset": 1000, "at": [0, 0, 7], "axes": [[0, 1, 0], [-1, 0, 0], [0, 0, 1]]}]})");
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  const Annotation& dimension = find("F20_D7");
  // The axes of feature 20 take (20, -12, 0) to (12, 20, 0), and its place adds 7 along z.
  EXPECT_THAT(dimension.point, IsAt(0.012, 0.02, 0.007));
  // The dimension belongs to feature 5 of the inner part, but the reference has to name the
  // inheriting feature 20.
  EXPECT_THAT(dimension.attributes.at("!ksRId"), ElementsAre("F20_F20"));
  EXPECT_GT(dimension.lines.size(), 4);
}

TEST_F(Dimensions, LeaveRoomForTheirTexts) {
  // Places of a text that lines could cross: between the arrows, beside them, along a vertical
  // dimension line, and at radii, diameters, angles and ordinates.
  const char* cases[] = {
      R"("at": [20, -12, 0], "witness": [[0, 0, 0], [40, 0, 0]],
         "arrows": [[0, -12, 0], [40, -12, 0]])",
      R"("at": [-12, 20, 0], "witness": [[0, 0, 0], [0, 40, 0]],
         "arrows": [[-12, 0, 0], [-12, 40, 0]])",
      R"("at": [60, -12, 0], "witness": [[0, 0, 0], [40, 0, 0]],
         "arrows": [[0, -12, 0], [40, -12, 0]])",
      R"("at": [20, -12, 0], "witness": [[0, 0, 0], [40, 0, 0]], "arrowstate": 8,
         "arrows": [[0, -12, 0], [40, -12, 0]])",
      R"("at": [-20, -12, 0], "witness": [[0, 0, 0], [40, 0, 0]], "arrowstate": 11,
         "arrows": [[0, -12, 0], [40, -12, 0]])",
      R"("at": [40, 60, 0], "witness": [[0, 0, 0], [0, 30, 0]],
         "arrows": [[40, 0, 0], [40, 30, 0]])",
      R"("type": "radius", "at": [30, 20, 0], "arrows": [[5, 5, 0], [5, 5, 0]])",
      R"("type": "radius", "at": [-30, 20, 0], "arrows": [[5, 5, 0], [5, 5, 0]])",
      R"("type": "diameter", "at": [0, 0, 0], "arrows": [[-20, -20, 0], [20, 20, 0]])",
      R"("type": "angle", "at": [28.284, 28.284, 0], "witness": [[10, 0, 0], [0, 10, 0]],
         "arrows": [[40, 0, 0], [0, 40, 0]])",
      R"("type": "angle", "at": [-28.284, 28.284, 0], "witness": [[10, 0, 0], [0, 10, 0]],
         "arrows": [[40, 0, 0], [0, 40, 0]])",
      R"("ordinate": {"standard": 1}, "at": [30, 20, 0], "witness": [[0, 20, 0], [0, 20, 0]])",
      R"("ordinate": {"standard": 1}, "at": [-30, 20, 0], "witness": [[0, 20, 0], [0, 20, 0]])",
      R"("ordinate": {"standard": 1}, "at": [0, -30, 0], "witness": [[0, 0, 0], [0, 0, 0]])",
  };
  for (const char* keys : cases) {
    SCOPED_TRACE(keys);
    const Annotation dimension =
        convertSeventh(R"({"id": 7, "plane": "BASE", "value": 90, )" + std::string(keys) + "}");
    ASSERT_EQ(dimension.drawnTexts.size(), 1);
    const auto& text = dimension.drawnTexts[0];
    // The letters fill most of two cells below the text's corner.
    const auto lengthOf = [](const Place& v) { return std::hypot(v[0], v[1], v[2]); };
    const double width = 1.2 * lengthOf(text.along), height = 0.8 * lengthOf(text.up);
    const auto isInside = [&](const Place& p) {
      // Distances from the text's corner along its two directions: each product is divided by the
      // length of the direction. `up` is negative for points below the corner.
      double along = 0, up = 0;
      for (int i = 0; i < 3; i++) {
        along += (p[i] - text.point[i]) * text.along[i] / lengthOf(text.along);
        up += (p[i] - text.point[i]) * text.up[i] / lengthOf(text.up);
      }
      return along > 0 && along < width && up < -0.1 * height && up > -height;
    };
    // Without any lines the loop below would prove nothing.
    EXPECT_GE(dimension.lines.size(), 1);
    for (const auto& [from, to] : dimension.lines) {
      // Samples lie a hundredth of a line apart, 0.4 mm on a line of 40 mm, which has to stay
      // small against the letters.
      for (double share = 0; share <= 1; share += 0.01) {
        Place p;
        for (int i = 0; i < 3; i++) p[i] = from[i] + share * (to[i] - from[i]);
        EXPECT_FALSE(isInside(p)) << testing::PrintToString(p);
      }
    }
  }
}

TEST_F(Dimensions, HaveWitnessLinesWithJogsAndBreaks) {
  const Annotation dimension = convertSeventh(R"({"id": 7, "plane": "BASE", "value": 40,
    "at": [20, 50, 0], "witness": [[0, 0, 0], [40, 0, 0]], "arrows": [[0, 50, 0], [40, 50, 0]],
    "paths": [[["clip", [0, 2, 0]], ["jog", [0, 10, 0]], ["break", [5, 20, 0]],
               ["go on", [5, 30, 0]], ["end", [5, 45, 0]]],
              [["jog", [40, 10, 0]]]]})");
  // Wants a line that runs from `a` to `b` in this direction, away from the model. The arguments
  // are in millimetres.
  const auto has = [&](const Place& a, const Place& b) {
    return std::any_of(dimension.lines.begin(), dimension.lines.end(), [&](const auto& line) {
      return testing::Value(line.first, IsAt(a[0] / 1000, a[1] / 1000, 0)) &&
             testing::Value(line.second, IsAt(b[0] / 1000, b[1] / 1000, 0));
    });
  };
  // The clip at y = 2 replaces the usual beginning beside the model, and the end at 45 the usual
  // one beyond the dimension line. Nothing is drawn between the break and the point where the line
  // goes on.
  EXPECT_TRUE(has({0, 2}, {0, 10}));
  EXPECT_TRUE(has({0, 10}, {5, 20}));
  EXPECT_FALSE(has({5, 20}, {5, 30}));
  EXPECT_TRUE(has({5, 30}, {5, 45}));
  // This path only has a jog, so both usual distances apply: the line begins at 1.407 and ends at
  // 50 + 2.345 = 52.345.
  EXPECT_TRUE(has({40, 0.402 * 3.5}, {40, 10}));
  EXPECT_TRUE(has({40, 10}, {40, 50 + 0.67 * 3.5}));
}

TEST_F(Dimensions, HaveTheMiddleOfTheValueAtTheirPoint) {
  // The text hangs from its upper corner, so the corner lies above the point by the distance to
  // the middle of the value. A single line needs half a line; a line above the value adds two
  // halves, 1 + 2 = 3; limits and deviations are two rows, whose middle is two halves below the
  // top.
  const struct {
    const char* keys;
    double halfLines;  // above the point
  } cases[] = {
      {R"("value": 4)", 1},
      {R"("text": ["{0:ABOVE}", "{0:@D}"])", 3},
      {R"("tolerance": {"type": "limits", "upper": 1})", 2},
      {R"("tolerance": {"type": "deviations", "upper": 1, "lower": 1})", 2},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.keys);
    const Annotation dimension = convertSeventh(
        R"({"id": 7, "plane": "BASE", "at": [20, -12, 0], )" + std::string(c.keys) + "}");
    ASSERT_EQ(dimension.drawnTexts.size(), 1);
    const double line = dimension.drawnTexts[0].up[1];
    EXPECT_NEAR(dimension.drawnTexts[0].point[1], -0.012 + c.halfLines * line / 2, kRounding);
  }
}

TEST_F(Dimensions, KeepNamesIdsReferencesAndMeaning) {
  recipe(onlyKinds(kKinds) +
         "adapter/convPMISemantic=1\nadapter/convFeatDimLayers=1\n"
         "adapter/attrFlag/Layer=4\n");
  // The id 7 occurs twice, the second time for a reference dimension, and the names D7 and R7 keep
  // them apart. Dimension 10 is inactive and gives no annotation.
  part(R"({"id": 7, "symbol": "WIDTH", "feature": 5, "plane": "BASE", "value": 40.1, "nominal": 40,
           "measures": ["face 11"], "basic": true,
           "element": {"id": 90, "feature": 5, "unique": 12, "designated": "critical"}},
          {"id": 8, "feature": 5, "plane": "BASE", "type": "angle"},
          {"id": 7, "reference": true, "plane": "BASE"},
          {"id": 9, "value": 3, "witness": [[0, 0, 0], [3, 0, 0]], "at": [1, 5, 0],
           "arrows": [[0, 5, 0], [3, 5, 0]]},
          {"id": 10, "plane": "BASE", "inactive": true})");
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  EXPECT_THAT(ids(), testing::UnorderedElementsAre("D7", "D8", "D9", "R7"));
  const Annotation& width = find("D7");
  EXPECT_THAT(width.references, testing::Contains(" A11"));
  // The number comes from the element's key "unique", not from its id 90.
  EXPECT_THAT(width.attributes.at("!ksAEId"), ElementsAre("D12"));
  EXPECT_THAT(width.attributes.at("!ksDesignated"), ElementsAre("2"));
  EXPECT_THAT(width.attributes.at("Layer"), testing::Contains("ksFeature_Dims_ROUND_5"));
  EXPECT_EQ(width.properties.at("value"), "40.100000");
  EXPECT_EQ(width.properties.at("nominalValue"), "40.000000");
  EXPECT_EQ(width.properties.at("notationType"), "1");
  EXPECT_EQ(find("D8").properties.at("type"), "3");
  // Dimension 8 measures nothing, so it refers to its feature instead of a face.
  EXPECT_THAT(find("D8").attributes.at("!ksRId"), ElementsAre("F5"));
  EXPECT_THAT(find("D8").attributes.at("!ksFId"), ElementsAre("F5"));
  EXPECT_EQ(find("D9").drawType, DVF_MARKUP_FLOATING);
  EXPECT_EQ(find("D9").text, "%f3");
  EXPECT_EQ(find("D9").leaders.size(), 3);
}

TEST_F(Dimensions, StayWithoutTheirToleranceWhenTheHostCantTellIt) {
  const std::string dimension = R"({"id": 7, "plane": "BASE", "value": 20,
    "tolerance": {"type": "plus-minus", "upper": 0.1, "fit": "H", "grade": 7}})";
  // Only the fit H7 is lost; the plus-minus remains.
  fail("ZemDimensionTollabelGet", ZEM_TK_GENERAL_ERROR);
  EXPECT_EQ(textOf(convertSeventh(dimension)), "20%1SP0.1");
  // The first failure is still set. This one takes away the whole tolerance.
  fail("ZemDimensionIsToleranceDisplayed", ZEM_TK_GENERAL_ERROR);
  EXPECT_EQ(textOf(convertSeventh(dimension)), "20");
}

TEST_F(Dimensions, KeepTheirOtherTextsWhenTheHostCantTellTheValue) {
  for (const char* query : {"ZemDimensionToleranceGet", "ZemDimensionIsFractional"}) {
    SCOPED_TRACE(query);
    fail(query, ZEM_TK_GENERAL_ERROR);
    // The value's piece becomes empty, while the words before and after it stay.
    EXPECT_EQ(textOf(convertSeventh(R"({"id": 7, "plane": "BASE", "value": 20,
      "text": ["{0:4X }{1:@D}{2:DRILLED}"], "tolerance": {"type": "plus-minus", "upper": 0.1}})")),
              "4X DRILLED");
    // Otherwise the second round would run with both failures.
    repair();
  }
}

// The host lists dimensions from the first to the last, but they are converted in reverse order.
TEST_F(Dimensions, AreConvertedWhenTheHostFailsWithAnother) {
  // The outer brace stays open: it is closed at once for the part without dimensions, and later
  // for the one with them.
  const std::string geometry = R"({"points": [[0, 0, 0], [10, 0, 0], [0, 20, 0]],
    "features": [{"id": 5, "type": 917}],
    "faces": [{"id": 11, "feature": 5, "corners": [0, 1, 2]}])";
  const std::string keys = R"("plane": "BASE", "value": 4, "at": [2, -5, 0], "type": "angle",
       "text": ["{0:@D}"], "measures": ["face 11"], "references": ["face 11"],
       "tolerance": {"type": "deviations", "upper": 0.1, "lower": 0.1},
       "witness": [[0, 0, 0], [4, 0, 0]], "arrows": [[0, -5, 0], [4, -5, 0]]})";
  // Dimensions 1 and 3 have more keys than dimension 2, and in the reverse order one of them is
  // converted before it and one after. A failure with either must not cost D2.
  failEachFunction(geometry + "}",
                   geometry + R"(,
    "planes": {"BASE": {"id": 70, "force": true, "follows": "face 11"}},
    "dimensions": [{"id": 1, )" +
                       keys + R"(,
      {"id": 2, "plane": "BASE", "value": 4, "at": [2, -5, 0], "measures": ["face 11"]},
      {"id": 3, )" + keys +
                       "]}",
                   "D2");
}

TEST_F(Dimensions, AreDescribedInTheLog) {
  dpgMonitorModule* module = dpgMonitorModuleGet(DPG_MONITOR_APPLICATION);
  // Only this flag is on during the conversion. The old flags are put back before the checks, so
  // later tests log as usual.
  const uint32_t before = std::exchange(module->flags, DTARN_MONITOR_DETAIL);
  testing::internal::CaptureStderr();
  convertSeventh(R"({"id": 7, "plane": "BASE", "value": 90, "ordinate": {"standard": 3},
                     "at": [30, 20, 0], "witness": [[0, 20, 0], [0, 20, 0]]})");
  const std::string log = testing::internal::GetCapturedStderr();
  module->flags = before;
  EXPECT_THAT(log, HasSubstr("Ord Standard  : ISO\n"));
  EXPECT_THAT(log, HasSubstr("View scale is "));
}

}  // namespace
