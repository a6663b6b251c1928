/*
 * Tests which dash patterns a custom style accepts, and how a list merges equal styles and leaves
 * a duplicate with its caller.
 */
#include "geometry/dgl/edge_style.h"

#include <gtest/gtest.h>

#include "foundation/dpg/error.h"

TEST(dglEdgeLineStyle, CustomStylesNeedAPatternOfUpToSixEntries) {
  const float pattern[7] = {1, 2, 3, 4, 5, 6, 7};
  dglEdgeLineStyle* style = dglEdgeLineStyleCreate(dglEDGELINESTYLE_CUSTOM, pattern, 6);
  ASSERT_NE(style, nullptr);
  EXPECT_EQ(style->pattern[5], 6);
  dglEdgeLineStyleDelete(style);
  EXPECT_EQ(dglEdgeLineStyleCreate(dglEDGELINESTYLE_CUSTOM, pattern, 7), nullptr);
  EXPECT_EQ(dglEdgeLineStyleCreate(dglEDGELINESTYLE_CUSTOM, nullptr, 2), nullptr);
  EXPECT_EQ(dpgErrorGetLastCode(), 9067);
}

TEST(dglEdgeLineStyle, AListKeepsEachStyleOnce) {
  dglEdgeLineStyleList* list = dglEdgeLineStyleListCreate();
  const float dashes[2] = {1, 2}, dots[2] = {1, 1};
  const auto custom = [](const float* p) { return dglEdgeLineStyleCreate(1, p, 2); };
  dglEdgeLineStyle* first = dglEdgeLineStyleListAdd(list, custom(dashes));
  dglEdgeLineStyle* other = dglEdgeLineStyleListAdd(list, custom(dots));
  EXPECT_NE(other, first);  // same length, other entries

  dglEdgeLineStyle* again = custom(dashes);
  // An equal style is in the list already, so `again` stays unlinked and can be changed and added
  // a second time below.
  EXPECT_EQ(dglEdgeLineStyleListAdd(list, again), first);
  dglEdgeLineStyleSetThickness(again, 2);
  EXPECT_EQ(dglEdgeLineStyleListAdd(list, again), again);
  EXPECT_EQ(again->flags, DGL_STYLE_THICKNESS);

  // Deletes a style that is still linked: the tail must move back from `again` to `other`, or the
  // list would end in freed memory.
  dglEdgeLineStyleDelete(again);
  EXPECT_EQ(list->tail, other);
  EXPECT_EQ(dglEdgeLineStyleListFind(list, 1), first);
  EXPECT_EQ(dglEdgeLineStyleListFind(list, 2), nullptr);
  dglEdgeLineStyleListDelete(list);
}
