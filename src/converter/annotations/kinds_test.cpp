// Converts an example part with one annotation of each kind, alone and in assemblies.
#include <filesystem>
#include <fstream>
#include <set>

#include "converter/annotations/test_annotations.h"
#include "geometry/dgl/face.h"

using testing::UnorderedElementsAre;

namespace {

class AnnotationKinds : public AnnotationTest {
 protected:
  // The three settings switch on planar, floating and screen annotations, so that the tests see
  // each way of placing them.
  static constexpr char kSettings[] =
      "adapter/outputAnnotPlanar=1\nadapter/outputAnnotFloat=1\nadapter/outputAnnotScreen=1\n";

  AnnotationKinds() : writers_(dvfWriters) {
    recipe(kSettings);
    // Without the option, copy_file would throw if the file were already there, for example from
    // an earlier test.
    std::filesystem::copy_file(EXAMPLES "/cover.prt", folder.path + "models/cover.prt",
                               std::filesystem::copy_options::overwrite_existing);
    // Jobs for older viewers are written by the olV9 writer here. What a job leaves out still
    // follows from its shape format and not from the writer, so the tests can look for missing
    // leader records.
    for (auto* writer : {&dvfWriters.olV6, &dvfWriters.olV7, &dvfWriters.olV7a, &dvfWriters.olV7b,
                         &dvfWriters.olV8}) {
      *writer = dvfWriters.olV9;
    }
    for (auto* writer : {&dvfWriters.edV1, &dvfWriters.edV1a, &dvfWriters.edV2, &dvfWriters.edV2a,
                         &dvfWriters.edV3, &dvfWriters.edV3a}) {
      *writer = dvfWriters.edV3d;
    }
  }
  // The table of writers is global, so it must be restored, or later tests would use the replaced
  // ones. This also removes the wrapper that one of the tests installs.
  ~AnnotationKinds() override { dvfWriters = writers_; }

 private:
  // The initializer list copies the table before the constructor's body changes it.
  const dvfWriterTable writers_;
};

// One note shows a tolerance, which the host may draw itself.
TEST_F(AnnotationKinds, NeedNoDrawingOfTheHost) {
  ASSERT_EQ(convert("cover.prt"), 0) << messages_;
  EXPECT_THAT(messages_, testing::Not(testing::HasSubstr("Warning")));
  // This is a copy, since it is compared with the result of a second conversion below.
  const Annotation note = find("N1");
  ASSERT_EQ(note.texts.size(), 1);
  EXPECT_THAT(note.texts[0].text, testing::HasSubstr("hole: %{%[%1Sj%|"));

  // With this failure the host's drawing isn't available. The message shows that it was asked for,
  // and the equal text shows that the first result didn't come from it either.
  fail("ZemAnnotationGraphiceEntitiesArrayCollect", ZEM_TK_GENERAL_ERROR);
  ASSERT_EQ(convert("cover.prt"), 0) << messages_;
  EXPECT_THAT(messages_, testing::HasSubstr("failed to draw annotation N1 of cover.prt"));
  EXPECT_EQ(find("N1").texts[0].text, note.texts[0].text);
}

// The part is turned, mirrored and in other units. Everything that belongs to an annotation must
// move with it.
TEST_F(AnnotationKinds, MoveWithTheirPart) {
  ASSERT_EQ(convert("cover.prt"), 0) << messages_;
  // The next conversion replaces `annotations`, so the results for the part alone must be copied.
  const std::vector<Annotation> alone = annotations;
  EXPECT_THAT(ids(),
              UnorderedElementsAre("G1", "G2", "G3", "T1", "T2", "S1", "B1", "N1", "N2", "D1"));
  // The component sits 2 inches along y, and its axes are permuted: its x points along y, its y
  // along z, and its z along x. The part inside is mirrored in x and placed in centimetres.
  model("top.asm", R"({"units": "inch", "components": [{"id": 40, "model": "sub.asm",
    "at": [0, 2, 0], "axes": [[0, 1, 0], [0, 0, 1], [1, 0, 0]]}]})");
  model("sub.asm", R"({"units": "cm", "components": [{"id": 7, "model": "cover.prt",
    "at": [10, 0, 0.5], "axes": [[-1, 0, 0], [0, 1, 0], [0, 0, 1]]}]})");
  ASSERT_EQ(convert("top.asm"), 0) << messages_;
  ASSERT_EQ(annotations.size(), alone.size());
  // Places are in metres. The point (0.02, 0.03, 0) of the part becomes (0.08, 0.03, 0.005) in
  // sub.asm. In top.asm its z comes first, then its x plus 0.0508, then its y, which gives (0.005,
  // 0.1308, 0.03).
  const auto moved = [](const Place& p) {
    const Place inSub = {0.1 - p[0], p[1], 0.005 + p[2]};
    return IsAt(inSub[2], 2 * 0.0254 + inSub[0], inSub[1]);
  };
  for (const Annotation& before : alone) {
    SCOPED_TRACE(before.id);
    // "40/7" is the path of component ids from top.asm through sub.asm down to the part.
    const Annotation& after = find(before.id, "40/7");
    // These checks of the sizes must stop the test on failure, because the loops below use the
    // indexes of `before` for both.
    ASSERT_EQ(after.lines.size(), before.lines.size());
    ASSERT_EQ(after.triangles.size(), before.triangles.size());
    ASSERT_EQ(after.texts.size(), before.texts.size());
    ASSERT_EQ(after.leaders.size(), before.leaders.size());
    EXPECT_EQ(after.references, before.references);
    // Its point refers to the screen and not to the model, so moving the part must not change it.
    if (before.drawType == DVF_MARKUP_SCREEN) {  // stays where it is
      EXPECT_EQ(after.texts[0].point, before.texts[0].point);
      continue;
    }
    for (size_t i = 0; i < before.lines.size(); i++) {
      EXPECT_THAT(after.lines[i].first, moved(before.lines[i].first));
      EXPECT_THAT(after.lines[i].second, moved(before.lines[i].second));
    }
    for (size_t i = 0; i < before.triangles.size(); i++) {
      for (int k = 0; k < 3; k++) {
        EXPECT_THAT(after.triangles[i][k], moved(before.triangles[i][k]));
      }
    }
    for (size_t i = 0; i < before.texts.size(); i++) {
      EXPECT_EQ(after.texts[i].text, before.texts[i].text);
      EXPECT_THAT(after.texts[i].point, moved(before.texts[i].point));
    }
    for (size_t i = 0; i < before.leaders.size(); i++) {
      for (size_t k = 0; k < before.leaders[i].points.size(); k++) {
        EXPECT_THAT(after.leaders[i].points[k], moved(before.leaders[i].points[k]));
      }
    }
  }
}

TEST_F(AnnotationKinds, ReferToFacesThatTheirRecipeWrites) {
  // The lambda below must become a plain function pointer and so can't capture anything. It
  // reaches the set and the original writer only because both are static.
  static std::set<std::string> faces;
  static dvfShapeWriter writeShape;
  // The wrapper collects the ids of the faces and then calls the original writer, so the output
  // stays the same.
  writeShape = std::exchange(dvfWriters.olV9, [](dvfFile* file, dvfAssembly* node) {
    dvfForEachContainer(node->shape, [](const dvfContainer* container) {
      for (const dglFace* face = container->faces; face; face = face->next) {
        // A face without an id can't be referred to, so it is skipped.
        if (const char* id = dpgAttrListGetId(&face->attributes)) faces.insert(id);
      }
    });
    return writeShape(file, node);
  });
  std::ifstream file(EXAMPLES "/../installation/recipe/annotations.rcp");
  const std::string text(std::istreambuf_iterator<char>(file), {});
  // The recipe starts at the first setting of the adapter; all text before it is cut off.
  recipe(text.substr(text.find("adapter/")));
  ASSERT_EQ(convert("cover.prt"), 0) << messages_;
  std::set<std::string> references;
  for (const Annotation& annotation : annotations) {
    for (const auto& leader : annotation.leaders) references.insert(leader.id);
    // The first character of each entry isn't part of the face's id.
    for (const std::string& ids : annotation.references) references.insert(ids.substr(1));
  }
  // Without this minimum, the check below would also pass if there were no references at all.
  EXPECT_GE(references.size(), 3);
  EXPECT_THAT(faces, testing::IsSupersetOf(references));
}

// That includes texts that are turned or that continue a line, and models in other units.
TEST_F(AnnotationKinds, AreMirroredWithInheritedModels) {
  // With this setting at 0, the note is written as lines. The test compares only lines, so it
  // needs them for each annotation.
  recipe(kSettings + std::string("adapter/PlanarNoteAsText=0\n"));
  // The outer part stays in millimetres. Feature 20 mirrors x and moves the inner model by 7 mm
  // along z.
  model("part.prt", R"({"units": "mm", "features": [{"id": 20, "type": 1238,
    "inherits": "inner.prt", "offset": 1000, "at": [0, 0, 7],
    "axes": [[-1, 0, 0], [0, 1, 0], [0, 0, 1]]}]})");
  // Only the units of the inner model change. The expected places keep the same formula, as both
  // sides are in metres.
  for (const std::string units : {"mm", "inch"}) {
    model("inner.prt", R"({"units": ")" + units +
                           R"(", "planes": {"BASE": {"id": 70}},
      "textstyles": {"TURNED": {"angle": 30}},
      "notes": [{"id": 1, "plane": "BASE", "style": "TURNED", "at": [3, 4, 0], "lines": ["TEXT"]}],
      "tolerances": [{"id": 1, "type": "position", "rows": [["0.1", "A"]], "plane": "BASE",
                      "style": "TURNED", "at": [10, 0, 0], "left": "2X"}],
      "dimensions": [{"id": 1, "plane": "BASE", "value": 20, "ordinate": {"standard": 1},
                      "at": [30, 20, 0], "witness": [[0, 20, 0], [0, 20, 0]]}]})");
    ASSERT_EQ(convert("inner.prt"), 0) << messages_;
    const std::vector<Annotation> alone = annotations;
    ASSERT_EQ(alone.size(), 3);
    ASSERT_EQ(convert("part.prt"), 0) << messages_;
    for (const Annotation& before : alone) {
      SCOPED_TRACE(before.id + " in " + units);
      const Annotation& after = find("F20_" + before.id);
      // This rejects annotations with hardly any lines, for which the comparison would prove
      // little.
      ASSERT_GT(before.lines.size(), 4);
      ASSERT_EQ(after.lines.size(), before.lines.size());
      for (size_t i = 0; i < before.lines.size(); i++) {
        const Place &from = before.lines[i].first, &to = before.lines[i].second;
        // A point at (3, 4, 0) mm is (0.003, 0.004, 0) alone and must appear at (-0.003, 0.004,
        // 0.007) in the outer part.
        EXPECT_THAT(after.lines[i].first, IsAt(-from[0], from[1], 0.007));
        EXPECT_THAT(after.lines[i].second, IsAt(-to[0], to[1], 0.007));
      }
    }
  }
}

TEST_F(AnnotationKinds, AreAllThereForOlderViewers) {
  for (const char* viewer : {"1100", "800", "600"}) {
    SCOPED_TRACE(viewer);
    recipe(kSettings + std::string("adapter/outputKStel=") + viewer + "\n");
    ASSERT_EQ(convert("cover.prt"), 0) << messages_;
    // These are the same ids as without the viewer setting: no annotation may vanish because a
    // viewer lacks the newer records.
    EXPECT_THAT(ids(),
                UnorderedElementsAre("G1", "G2", "G3", "T1", "T2", "S1", "B1", "N1", "N2", "D1"));
    for (const Annotation& annotation : annotations) {
      SCOPED_TRACE(annotation.id);
      EXPECT_GT(annotation.lines.size(), 3);  // old viewers know no records of texts and leaders
      EXPECT_TRUE(annotation.texts.empty());
      EXPECT_TRUE(annotation.leaders.empty());
    }
  }
}

}  // namespace
