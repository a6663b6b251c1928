/*
 * Converts models that are written as JSON and checks the symbols and surface finishes that come
 * out. A test either converts symbol 4 alone, where the texts stay characters, or a whole part,
 * where it looks results up by id: "B" and the number for a symbol, "S" for a finish. The recipe
 * selects the kinds of annotations, so it must be set before the conversion that it is for. Each
 * whole conversion clears the shared list of results, so a reference from find() must not be used
 * after the next one. Models are in millimetres unless they name a unit, results in metres.
 */
#include "converter/annotations/symbol.h"

#include "converter/annotations/test_annotations.h"
#include "converter/annotations/text_props.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

class Symbols : public AnnotationTest {
 protected:
  // Kinds that a test gets unless it sets its own recipe. onlyKinds() writes 0 for its other
  // kinds, so a later recipe also switches these off if it doesn't repeat them.
  static constexpr char kKinds[] =
      "convPlanarSymbol convScreenSymbol convPlanarSurfFin convFloatSurfFin convPlanarRefDim";

  Symbols() { recipe(onlyKinds(kKinds)); }

  // Returns a part with a triangular face, 11, and a plane of each sort that the tests need.
  // `keys` goes before the last brace, so it must be empty or start with a comma. The failure
  // tests pass "" to get the same part without annotations, as the baseline for counting calls of
  // the host.
  static std::string text(const std::string& keys) {
    return R"({"points": [[0, 0, 0], [10, 0, 0], [0, 20, 0]],
      "features": [{"id": 5, "type": 917}],
      "faces": [{"id": 11, "feature": 5, "corners": [0, 1, 2]}],
      "planes": {"BASE": {"id": 70}, "GLASS": {"id": 71, "type": "screen"},
                 "AIR": {"id": 72, "type": "floating"},
                 "HIGH": {"id": 73, "origin": [0, 0, 10], "force": true}})" +
           keys + "}";
  }
  static void part(const std::string& keys) { model("part.prt", text(", " + keys)); }
  // The symbol to look at must have the id 4 in `keys`. The comma is added here, as in part().
  static Annotation symbolAlone(const std::string& keys) {
    return convertAlone(text(", " + keys), dtarnFileConvertSymbol, ZEM_ITEM_SYMBOL_INSTANCE, 4);
  }
};

// A line and a text beside it, on a plane that stands upright.
TEST_F(Symbols, AreWhereTheHostShowsThem) {
  const struct {
    const char* name;
    const char* units;
    double metres;
    int heightType;  // of the definition: 0 keeps the size of its lines
    double scale;
  } cases[] = {
      {"fixed", "mm", 0.001, 0, 1},
      {"variable", "mm", 0.001, 1, 3},
      {"inches", "inch", 0.0254, 1, 3},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // The plane's x axis is the model's y and its y axis the model's z, so a mistake in the axes
    // shows up in the results. "at" is in coordinates of the model, not of the plane: the origin
    // of the plane isn't added to it.
    const Annotation symbol = convertAlone(std::string("{\"units\": \"") + c.units + R"(",
          "planes": {"SIDE": {"id": 70, "x": [0, 1, 0], "y": [0, 0, 1], "origin": [10, 0, 0]}},
          "definitions": {"STAR": {"id": 80, "height": 2, "heighttype": )" +
                                               std::to_string(c.heightType) + R"(,
            "entities": [{"id": 1, "line": [[0, 0], [4, 0]]}],
            "notes": [{"id": 3, "at": [5, 0], "height": 1, "lines": ["\\SIZE\\"]}]}},
          "symbols": [{"id": 4, "definition": "STAR", "plane": "SIDE", "at": [10, 5, 6],
                       "scale": )" + std::to_string(c.scale) +
                                               R"(, "texts": {"SIZE": "12"}}]})",
                                           dtarnFileConvertSymbol, ZEM_ITEM_SYMBOL_INSTANCE, 4);
    const auto point = [&](double x, double y, double z) {
      // Expected places are given in units of the model and compared in metres: 10 inches are 10 *
      // 0.0254 = 0.254.
      return IsAt(c.metres * x, c.metres * y, c.metres * z);
    };
    EXPECT_THAT(symbol.point, point(10, 5, 6));
    ASSERT_THAT(symbol.lines, SizeIs(1));
    EXPECT_THAT(symbol.lines[0].first, point(10, 5, 6));
    // The line is 4 long in the definition. With scale 3 it ends at y = 5 + 4 * 3 = 17, which is
    // 0.017 m in the model in millimetres and 0.4318 m in the one in inches.
    EXPECT_THAT(symbol.lines[0].second, point(10, 5 + 4 * c.scale, 6));
    ASSERT_THAT(symbol.drawnTexts, SizeIs(1));
    EXPECT_EQ(symbol.drawnTexts[0].text, "%1Fp12");
    // A character's cell is 20/13 as high as the note's text height, 1 here, and 0.64 times as
    // wide as high. The text's point lies 0.85 cells above the note's place. With scale 3 the cell
    // is 4.615 high, so the point is at y = 5 + 15 = 20 and z = 6 + 3.923 = 9.923.
    const double cell = c.scale * 20 / 13;
    EXPECT_THAT(symbol.drawnTexts[0].point, point(10, 5 + 5 * c.scale, 6 + 0.85 * cell));
    EXPECT_THAT(symbol.drawnTexts[0].along, point(0, 0.64 * cell, 0));
    EXPECT_THAT(symbol.drawnTexts[0].up, point(0, 0, cell));
  }
}

// The inherited model is mirrored in x and moved by 7 in z, so the symbol goes from (5, 8, 0) to
// (-5, 8, 7). Its id gets the inheriting feature as a prefix, F20, which keeps it apart from a
// symbol 4 of the part itself.
TEST_F(Symbols, ComeWithInheritedModels) {
  model("part.prt", R"({"features": [{"id": 20, "type": 1238, "inherits": "inner.prt",
    "at": [0, 0, 7], "axes": [[-1, 0, 0], [0, 1, 0], [0, 0, 1]]}]})");
  model("inner.prt", R"({"planes": {"BASE": {"id": 70}}, "features": [{"id": 5, "type": 917}],
    "solids": [{"id": 10, "feature": 5, "box": [10, 20, 5]}],
    "definitions": {"RING": {"id": 80, "height": 2, "rim": 0,
                             "entities": [{"id": 1, "arc": [[0, 0], 2, 0, 90]}]}},
    "datums": [{"id": 60, "point": [5, 0, 0]}],
    "symbols": [{"id": 4, "definition": "RING", "plane": "BASE", "at": [5, 8, 0],
                 "leaders": [{"to": "datum 60", "point": [5, 0, 0]}]}]})");
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  const Annotation& symbol = find("F20_B4");
  EXPECT_THAT(symbol.point, IsAt(-0.005, 0.008, 0.007));
  // The lines of all levels of detail are counted together, so the test sets bounds instead of an
  // exact number.
  EXPECT_GT(symbol.lines.size(), 4 + 3);  // the arc and the leader's head
  EXPECT_LT(symbol.lines.size(), 40);
  ASSERT_THAT(symbol.leaders, SizeIs(1));
  // The leader starts at the datum point and stops at the rim, not at the symbol's place: the
  // arc's radius is 2, so y = 8 - 2 = 6. The rim counts as a full circle here, because the arc
  // from 0 to 90 degrees doesn't reach the side of the leader.
  EXPECT_THAT(symbol.leaders[0].points,
              ElementsAre(IsAt(-0.005, 0, 0.007), IsAt(-0.005, 0.006, 0.007)));
}

TEST_F(Symbols, DrawWhatTheirDefinitionHolds) {
  const std::string keys = R"("definitions": {"ALL": {"id": 80, "height": 2,
      "entities": [{"id": 1, "polygon": [[0, 0], [1, 0], [1, 1], [0, 1]]},
                   {"id": 2, "line": [[6, 0], [7, 0]]}, {"id": 3, "line": [[7, 0], [8, 0]]},
                   {"id": 4, "line": [[9, 0], [9, 1]]}, {"id": 5, "type": 1}, {"id": 6, "type": 1},
                   {"id": 7, "type": 6}],
      "notes": [{"id": 13, "lines": ["@[A@]", ["\\WHAT\\", "#", "\\OTHER\\"]]},
                {"id": 14, "at": [10, 0], "height": 2, "justify": "right", "lines": ["50%"]}],
      "groups": {"ONE": [3, 13], "TWO": [4, 14]}}},
    "symbols": [{"id": 4, "definition": "ALL", "plane": "BASE", "groups": ["ONE"],
                 "texts": {"WHAT": "\u0001$\u0002"}}])";
  const Annotation symbol = symbolAlone(keys);
  // The polygon with four corners is filled with two triangles.
  EXPECT_THAT(symbol.triangles, SizeIs(2));
  EXPECT_THAT(symbol.lines, SizeIs(2));       // without the line of the other group
  ASSERT_THAT(symbol.drawnTexts, SizeIs(1));  // without the note of the other group
  // The name WHAT is replaced by the symbol's text for it, whose $ between the control characters
  // 1 and 2 becomes %1SD. OTHER has no text in this symbol and leaves nothing behind. The brackets
  // @[ and @] become %[ and %].
  EXPECT_EQ(symbol.drawnTexts[0].text, "%1Fp%[A%]\n%1SD#");

  part(keys);
  ASSERT_EQ(convert("part.prt"), 0);
  EXPECT_THAT(messages_, HasSubstr("Dropping symbol points"));
  // The first and the last match are the same, so the word occurs once, although the definition
  // has two entities of type 1. The check above ensures that it occurs at all; without it, two
  // failed searches would be equal as well.
  EXPECT_EQ(messages_.find("Dropping"), messages_.rfind("Dropping"));
}

// Each line of the note is justified separately.
TEST_F(Symbols, EndTheirNotesWhereTheyAreJustified) {
  const Annotation symbol = symbolAlone(R"("definitions": {"ALL": {"id": 80, "height": 2,
      "notes": [{"id": 13, "height": 2, "justify": "right", "lines": ["one", "second"]}]}},
    "symbols": [{"id": 4, "definition": "ALL", "plane": "BASE"}])");
  ASSERT_THAT(symbol.drawnTexts, SizeIs(1));
  const auto& text = symbol.drawnTexts[0];
  // One %1jr at the start holds for both lines.
  EXPECT_EQ(text.text, "%1Fp%1jrone\nsecond");
  // The text's point is on its left, so adding the measured width must lead to the note's place, x
  // = 0. The width comes out in metres because `along` and `up` are.
  EXPECT_NEAR(text.point[0] + dtarnTextMeasure(text.text, text.along[0], text.up[1]).width, 0,
              kRounding);
}

// The same circle must get a similar number of lines in a part 10 long and in one 8000 long. If
// its precision followed the size of the model, the large part would show a coarse polygon.
TEST_F(Symbols, AreAsRoundInALargeModel) {
  for (const char* size : {"10", "8000"}) {
    SCOPED_TRACE(size);
    model("part.prt", R"({"planes": {"BASE": {"id": 70}}, "features": [{"id": 5, "type": 917}],
      "solids": [{"id": 10, "feature": 5, "box": [)" +
                          std::string(size) + R"(, 20, 5]}],
      "definitions": {"BALLOON": {"id": 80, "height": 2,
                                  "entities": [{"id": 1, "arc": [[0, 0], 5, 0, 360]}]}},
      "symbols": [{"id": 4, "definition": "BALLOON", "plane": "BASE"}]})");
    ASSERT_EQ(convert("part.prt"), 0) << messages_;
    EXPECT_GT(find("B4").lines.size(), 30);
    EXPECT_LT(find("B4").lines.size(), 130);
  }
}

TEST_F(Symbols, HaveLeaders) {
  // "rim" is the index of an entity, counted from 0: 1 is the arc with radius 2, not the line with
  // the id 1. BARE has no rim, so its leader runs up to the symbol's place.
  part(R"("definitions": {"RING": {"id": 80, "height": 2, "rim": 1,
      "entities": [{"id": 1, "line": [[0, 0], [1, 0]]}, {"id": 2, "arc": [[0, 0], 2, 0, 360]}]},
                              "BARE": {"id": 81, "height": 2}},
    "symbols": [
      {"id": 1, "definition": "RING", "plane": "BASE", "at": [0, 8, 0],
       "leaders": [{"to": "face 11", "point": [0, 0, 0], "arrow": 1}]},
      {"id": 2, "definition": "BARE", "plane": "HIGH", "at": [20, 5, 10],
       "elbow": {"length": 3, "direction": [-1, 0, 0]},
       "leaders": [{"to": "face 11", "point": [1, 2, 0], "arrow": 19}]},
      {"id": 3, "definition": "BARE", "plane": "BASE", "on": "face 11", "point": [1, 2, 0]}])");
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  ASSERT_THAT(find("B1").leaders, SizeIs(1));
  // From the face to the rim: y = 8 - 2 = 6.
  EXPECT_THAT(find("B1").leaders[0].points, ElementsAre(IsAt(0, 0, 0), IsAt(0, 0.006, 0)));
  EXPECT_EQ(find("B1").leaders[0].id, "A11");
  ASSERT_THAT(find("B2").leaders, SizeIs(1));
  // The point on the face is moved into the plane HIGH, from z = 0 to 10. Then comes the end of
  // the elbow, 3 from the symbol against x, at 20 - 3 = 17, and last the symbol itself.
  EXPECT_THAT(
      find("B2").leaders[0].points,
      ElementsAre(IsAt(0.001, 0.002, 0.01), IsAt(0.017, 0.005, 0.01), IsAt(0.02, 0.005, 0.01)));
  EXPECT_EQ(find("B2").leaders[0].arrow, 14);  // a dot on the face
  // A symbol that sits directly on a face has its place there and refers to the face, instead of
  // having a leader. The space before A11 ends an empty path: the face is in the same component.
  EXPECT_THAT(find("B3").point, IsAt(0.001, 0.002, 0));
  EXPECT_THAT(find("B3").references, ElementsAre(" A11"));
}

TEST_F(Symbols, StayOnTheScreen) {
  const Annotation symbol = symbolAlone(R"("definitions": {"STAR": {"id": 80, "height": 2,
      "entities": [{"id": 1, "line": [[0, 0], [4, 0]]}],
      "notes": [{"id": 3, "at": [5, 0], "height": 1, "lines": ["a"]}]}},
    "symbols": [{"id": 4, "definition": "STAR", "plane": "GLASS", "at": [500, 421.875, 0],
                 "scale": 10, "security": 1}])");
  EXPECT_EQ(symbol.drawType, DVF_MARKUP_SCREEN);
  EXPECT_TRUE(symbol.kind & DVF_MARKUP_SECURITY);
  // The place is a fraction of the screen: 500 / 1000 and 421.875 / 843.75 are both 0.5.
  EXPECT_THAT(symbol.point, IsAt(0.5, 0.5, 0));
  ASSERT_THAT(symbol.lines, SizeIs(1));
  // Unlike on a plane, the lines are relative to the symbol's point, so 0.5 isn't added: 4 * 10 /
  // 1000 = 0.04. The text below follows the same rule, with a height of 1 * 10 / 1000 = 0.01.
  EXPECT_THAT(symbol.lines[0].second, IsAt(0.04, 0, 0));
  ASSERT_THAT(symbol.drawnTexts, SizeIs(1));
  EXPECT_THAT(symbol.drawnTexts[0].point, IsAt(0.05, 0.85 * 0.01 * 20 / 13, 0));
}

// The recipe switches datum targets together with dimensions.
TEST_F(Symbols, MayBeDatumTargets) {
  part(R"("definitions": {"A": {"id": 80, "height": 2}}, "symbols": [
    {"id": 1, "definition": "A", "plane": "BASE"},
    {"id": 2, "definition": "A", "plane": "BASE", "target": true},
    {"id": 3, "definition": "A", "plane": "AIR", "target": true}, {"id": 4, "definition": "A"}])");
  // This switches convPlanarRefDim off, unlike the usual recipe of these tests. Symbols 2 and 3
  // are targets, and 4 has no plane, so only the first is left.
  recipe(onlyKinds("convPlanarSymbol"));
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  EXPECT_THAT(ids(), ElementsAre("B1"));
  EXPECT_EQ(find("B1").type, DVF_MARKUP_SYMBOL);
}

TEST_F(Symbols, AreConvertedWhenTheHostFailsWithAnother) {
  // Uses a rim, groups, a text, an elbow and a leader together, so that the conversion calls many
  // functions of the host. The string closes the symbol's brace but leaves out the opening one and
  // the id, because two symbols share it.
  const std::string symbol = R"("definition": "STAR", "plane": "HIGH", "at": [5, 5, 0], "scale": 2,
      "groups": ["ONE"], "texts": {"SIZE": "12"}, "elbow": {"length": 1, "direction": [1, 0, 0]},
      "leaders": [{"to": "face 11", "arrow": 1}]})";
  // Each function fails at its first call in a conversion, which spares the second symbol. B2 must
  // therefore stay as it was, even if the first one is lost.
  failEachFunction(text(""),
                   text(R"(, "definitions": {"STAR": {"id": 80, "height": 2, "rim": 0,
      "heighttype": 1, "entities": [{"id": 1, "arc": [[0, 0], 1, 0, 360]},
                                    {"id": 2, "line": [[0, 0], [4, 0]]}],
      "notes": [{"id": 3, "at": [5, 0], "height": 1, "lines": ["\\SIZE\\"]}],
      "groups": {"ONE": [2], "TWO": [1]}}}, "symbols": [{"id": 1, )" +
                        symbol + ", {\"id\": 2, " + symbol + "]"),
                   "B2");
}

// ---- Surface finishes

TEST_F(Symbols, OfFinishesTellTheirKind) {
  // The directory decides, not the file's name, and it must match as a whole: a search for
  // "machined" would also find it in "unmachined/machined.sym".
  const struct {
    const char* path;
    uint32_t type;
  } cases[] = {
      {"", DVF_MARKUP_SURFACE_FINISH},
      {"machined/standard1.sym", DVF_MARKUP_MACHINED_FINISH},
      {"unmachined/machined.sym", DVF_MARKUP_UNMACHINED_FINISH},
      {"Machined.sym", DVF_MARKUP_SURFACE_FINISH},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.path);
    recipe(onlyKinds(kKinds) + "adapter/convPMISemantic=1\n");
    part(std::string(R"("definitions": {"TICK": {"id": 80, "height": 2, "path": ")") + c.path +
         R"(", "entities": [{"id": 1, "line": [[0, 0], [4, 0]]}]}},
      "finishes": [{"id": 6, "value": 3.2, "on": ["face 11"],
                    "symbol": {"definition": "TICK", "plane": "BASE", "at": [8, 8, 0]}}])");
    ASSERT_EQ(convert("part.prt"), 0) << messages_;
    const Annotation& finish = find("S6");
    EXPECT_EQ(finish.type, c.type);
    EXPECT_EQ(finish.drawType, DVF_MARKUP_PLANAR);
    ASSERT_THAT(finish.lines, SizeIs(1));
    EXPECT_THAT(finish.lines[0].second, IsAt(0.012, 0.008, 0));
    EXPECT_THAT(finish.references, ElementsAre(" A11"));
    EXPECT_EQ(finish.properties.at("value"), "3.200000");
  }
  // A finish whose symbol can't be read is left out with a warning, rather than written without
  // its drawing. The conversion as a whole still succeeds.
  fail("ZemDtlsymdefDataGet", ZEM_TK_GENERAL_ERROR);
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  EXPECT_THAT(ids(), IsEmpty());
  EXPECT_THAT(messages_, testing::HasSubstr("Surface finish 6 is missing"));
}

TEST_F(Symbols, OfFinishesMayBeMissing) {
  // Finishes without a symbol, or whose symbol has no plane or a floating one, face the viewer and
  // show their value as text. Finish 4 has neither a surface nor a symbol, so nothing is written
  // for it.
  part(R"("definitions": {"TICK": {"id": 80, "height": 2}}, "finishes": [
    {"id": 1, "value": 3.2, "on": ["face 11"]}, {"id": 2, "value": 50, "on": ["face 11"]},
    {"id": 3, "on": ["face 11"]}, {"id": 4, "value": 1},
    {"id": 5, "value": 8e-7, "on": ["face 11"], "symbol": {"definition": "TICK", "at": [8, 9, 0]}},
    {"id": 6, "value": 1, "symbol": {"definition": "TICK", "plane": "AIR"}}])");
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  EXPECT_THAT(ids(), ElementsAre("S1", "S2", "S3", "S5", "S6"));
  EXPECT_EQ(find("S1").text, "3.2");
  // Without a symbol, the place comes from the face: halfway along its extents of 10 and 20, which
  // isn't the centroid of the triangle.
  EXPECT_THAT(find("S1").point, IsAt(0.005, 0.01, 0));
  EXPECT_EQ(find("S2").text, "50");
  EXPECT_EQ(find("S3").text, "");
  EXPECT_EQ(find("S5").text, "8e-07");
  EXPECT_THAT(find("S5").point, IsAt(0.008, 0.009, 0));
  // Finish 6 is kept for its symbol, but neither a surface nor the symbol gives it a place.
  EXPECT_FALSE(find("S6").kind & DVF_MARKUP_HAS_POINT);

  recipe(onlyKinds("convPlanarSurfFin"));
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  EXPECT_THAT(ids(), IsEmpty());
}

TEST_F(Symbols, OfFinishesAreHiddenWithTheirLayers) {
  recipe(onlyKinds(kKinds) + "adapter/attrFlag/Layer=4\n");
  // Finish 2 floats and 3 is on a plane, so hidden layers are checked for both sorts. Finish 4 is
  // inactive and is left out whatever the layers are.
  part(R"("definitions": {"TICK": {"id": 80, "height": 2}}, "finishes": [
    {"id": 1, "value": 1, "on": ["face 11"]}, {"id": 2, "value": 2, "on": ["face 11"]},
    {"id": 3, "value": 3, "on": ["face 11"], "symbol": {"definition": "TICK", "plane": "BASE"}},
    {"id": 4, "value": 4, "on": ["face 11"], "inactive": true}],
    "layers": [{"id": 90, "name": "OFF", "status": "hidden", "items": ["finish 2", "finish 3"]}])");
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  EXPECT_THAT(ids(), ElementsAre("S1", "S2", "S3"));
  EXPECT_THAT(find("S2").attributes.at("Layer"), testing::Contains("OFF"));
  // Only this setting drops what is on hidden layers; under the recipe above, S2 and S3 were
  // written and S2 named its layer.
  recipe(onlyKinds(kKinds) + "adapter/convInvisibleLayer=0\n");
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  EXPECT_THAT(ids(), ElementsAre("S1"));
}

// A finish that the recipe leaves out on its plane doesn't face the viewer instead.
TEST_F(Symbols, OfFinishesFloatOnlyWithoutAPlane) {
  part(R"("definitions": {"TICK": {"id": 80, "height": 2}}, "finishes": [
    {"id": 1, "value": 3.2, "on": ["face 11"], "symbol": {"definition": "TICK", "plane": "BASE"}},
    {"id": 2, "value": 3.2, "on": ["face 11"], "symbol": {"definition": "TICK", "plane": "GLASS"}},
    {"id": 3, "value": 3.2, "on": ["face 11"]}])");
  recipe(onlyKinds("convFloatSurfFin"));
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  EXPECT_THAT(ids(), ElementsAre("S3"));
}

TEST_F(Symbols, OfFinishesAreConvertedWhenTheHostFailsWithAnother) {
  const std::string finish = R"("value": 3.2, "on": ["face 11"],
    "symbol": {"definition": "TICK", "plane": "BASE", "at": [8, 8, 0]}})";
  // Both finishes share one definition and one face, so S2 also shows that a failure while the
  // first is converted doesn't spoil what the second needs.
  failEachFunction(text(""),
                   text(R"(, "definitions": {"TICK": {"id": 80, "height": 2,
      "entities": [{"id": 1, "line": [[0, 0], [4, 0]]}]}}, "finishes": [{"id": 1, )" +
                        finish + ", {\"id\": 2, " + finish + "]"),
                   "S2");
}

}  // namespace
