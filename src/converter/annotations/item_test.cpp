/*
 * Checks ids, activity, deferral and arrowheads on small parts described in JSON. Some tests call
 * the functions directly on a part job, while the last one runs whole conversions and reads the
 * ids of what was written. The notes of one shared part cover the combinations of inactive, cross
 * section and annotation element.
 */
#include "converter/annotations/item.h"

#include "converter/annotations/leader.h"
#include "converter/annotations/note.h"
#include "converter/annotations/test_annotations.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

class AnnotationItem : public AnnotationTest {
 protected:
  // Notes 1 to 3 have no annotation element. Note 4 is called inactive but has a complete element,
  // and the element of note 5 lacks a reference.
  static constexpr char kPart[] = R"({"planes": {"BASE": {"id": 70}},
    "features": [{"id": 5, "type": 917}], "notes": [
    {"id": 1, "plane": "BASE", "lines": ["a"]},
    {"id": 2, "plane": "BASE", "lines": ["b"], "inactive": true},
    {"id": 3, "plane": "BASE", "lines": ["c"], "xsec": true},
    {"id": 4, "plane": "BASE", "lines": ["d"], "inactive": true, "element": {"id": 90, "feature": 5}},
    {"id": 5, "plane": "BASE", "lines": ["e"], 
     "element": {"id": 91, "feature": 5, "incomplete": true}}]})";

  AnnotationItem() { recipe(onlyKinds("convPlanarNote")); }
};

TEST_F(AnnotationItem, HasAnIdByItsType) {
  const PartJob part;
  const struct {
    int type;
    const char* id;
  } cases[] = {
      {ZEM_ITEM_DIMENSION, "D7"},       {ZEM_ITEM_REF_DIMENSION, "R7"}, {ZEM_ITEM_GTOL, "G7"},
      {ZEM_ITEM_SURFACE_FINISH, "S7"},  {ZEM_ITEM_SYMBOL, "7"},         {ZEM_ITEM_NOTE, "N7"},
      {ZEM_ITEM_SYMBOL_INSTANCE, "B7"}, {ZEM_ITEM_SET_DATUM_TAG, "T7"}};
  for (const auto& c : cases) {
    // The number is 7 in each case, so only the type can change the id. A symbol has no letter and
    // yields just "7".
    const ZemModelitem item = {c.type, 7, part->model->model};
    EXPECT_TRUE(dtarnItemIsAnnotation(&item));
    std::string id, owner;
    dtarnAnnotationGetIdString(&item, &id, &owner);
    EXPECT_EQ(id, c.id);
    EXPECT_EQ(owner, "part.prt");
  }
}

TEST_F(AnnotationItem, MayDependOnAState) {
  const PartJob part(kPart);
  std::vector<int> dependent;
  for (int id = 1; id <= 5; id++) {
    const ZemModelitem note = {ZEM_ITEM_NOTE, id, part->model->model};
    if (dtarnAnnotationIsStateDependent(&note, DVF_MARKUP_NOTE)) dependent.push_back(id);
  }
  // Note 2 is inactive, and note 3 uses a section without having an element. Note 5 lacks a
  // reference, which makes it inactive, too. The complete element of note 4 overrules its inactive
  // flag.
  EXPECT_THAT(dependent, ElementsAre(2, 3, 5));
}

// An annotation is deferred until the combined states are converted, which then convert it, too.
TEST_F(AnnotationItem, WaitsForItsState) {
  const PartJob part(kPart);
  dtarnDeferral& deferral = part->record<dtarnDeferral>();
  deferral.mode = 1;
  // The list must exist, because with a null list a deferred annotation would be dropped.
  ASSERT_EQ(ZemArrayAlloc(0, 1, &deferral.pending.data), 0);
  part->model->node = dvfAssemblyCreate();
  const auto count = [&] {
    int markups = 0;
    // The node has no shape before something has been converted into it, so this counts as zero
    // markups.
    if (!part->model->node->shape) return 0;
    dvfForEachContainer(part->model->node->shape, [&](const dvfContainer* container) {
      for (const dvfMarkup* m = container->annotations; m; m = m->next) markups++;
    });
    return markups;
  };
  const ZemModelitem note = {ZEM_ITEM_NOTE, 1, part->model->model};
  dtarnFileConvertModelNote(&note, 0, part.job);
  ASSERT_TRUE(deferral.pending.measure());
  EXPECT_EQ(deferral.pending.count, 1);
  EXPECT_EQ(count(), 0);

  // The same call as before now converts the note, because nothing is deferred during the replay.
  deferral.isReplaying = true;
  dtarnFileConvertModelNote(&deferral.pending.data[0], 0, part.job);
  EXPECT_EQ(count(), 1);
  dvfAssemblyDelete(part->model->node);
}

TEST_F(AnnotationItem, HasTheHeadsOfTheModelsArrowStyle) {
  const PartJob part;
  // Host type 19 depends on the item: type 5 gives the dot 14 in each style, while other items get
  // the normal arrow. Type 4 has no head. Type 99 lies outside the table and falls back to the
  // normal arrow.
  const struct {
    int host, item;
    int heads[3];  // closed, open, filled
  } cases[] = {{0, -1, {1, 2, 4}},     {4, -1, {0, 0, 0}},    {10, -1, {5, 6, 8}},
               {13, -1, {40, 41, 42}}, {19, 5, {14, 14, 14}}, {19, 6, {1, 2, 4}},
               {19, -1, {1, 2, 4}},    {99, -1, {1, 2, 4}}};
  for (const auto& c : cases) {
    for (int style = 0; style < 3; style++) {
      part->model->arrowStyle = style;
      EXPECT_EQ(dtarnLeaderGetArrowType(part.job, c.host, c.item), c.heads[style]) << c.host;
    }
  }
}

// The host only lays out annotations that a window shows.
TEST_F(AnnotationItem, NeedsAWindow) {
  model("part.prt", kPart);
  ASSERT_EQ(convert("part.prt"), 0) << messages_;
  // Notes 2 and 5 are missing because they are inactive. Note 3 uses a section, but it is active
  // and gets converted here.
  EXPECT_THAT(ids(), ElementsAre("N1", "N3", "N4"));
  fail("ZemMdlDisplay", ZEM_TK_GENERAL_ERROR);
  // Without a window the conversion still succeeds. It only goes without the planar annotations
  // and says so.
  EXPECT_EQ(convert("part.prt"), 0) << messages_;
  EXPECT_THAT(messages_, HasSubstr("disabling the conversion of: Planar Annotations"));
  EXPECT_THAT(ids(), IsEmpty());
}

}  // namespace
