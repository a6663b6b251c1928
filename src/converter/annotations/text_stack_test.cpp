/*
 * Checks the stacking on single lines of text drawn at chosen heights in a structure node made for
 * the test. The height of one line is taken from the first move and then serves as the measure for
 * an annotation with another one attached.
 */
#include "converter/annotations/text_stack.h"

#include "converter/annotations/setup.h"
#include "converter/annotations/test_annotations.h"
#include "foundation/dpg/attributes.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/vertex.h"
#include "structure/dvf/shapes/shape_add.h"

namespace {

class TextStack : public AnnotationTest {
 protected:
  TextStack() {
    part_->model->node = dvfAssemblyCreate();
    dvfAssemblyCreateShape(part_->model->node);
  }
  // Members are destroyed after this body, so part_ can still be used here.
  ~TextStack() override { dvfAssemblyDelete(part_->model->node); }

  // A line of text whose characters are 1 high, at this height.
  dvfMarkup* markupAt(double y, const char* id) {
    const dvfShape* shape = part_->model->node->shape;
    dvfMarkup* markup = dvfMarkupCreatePlanar(part_->model->node->shape);
    const double point[3] = {0, y, 0};
    const float along[3] = {1, 0, 0}, up[3] = {0, 1, 0};
    dotGroup* group =
        dotLodGetGroup(dvfMarkupGetLod(markup, DVF_MARKUP_LOD_TEXT, true), nullptr, 0);
    // The point is stored as is, so heightOf() can be compared with the y given here.
    dotGroupAddText(shape->octree, group, dtarnFileAddMarkupVertexAsIs(part_.job, point), along, up,
                    "text");
    // The id is what a parent's list of children refers to.
    dpgAttrListSetId(&markup->attributes, id);
    dvfAssemblyAddAnnotation(part_.job->file, part_->model->node, markup);
    return markup;
  }
  static double heightOf(const dvfMarkup* markup) {
    return dvfMarkupGetLod(markup, DVF_MARKUP_LOD_TEXT, false)
        ->groups->texts->vertex->coord->pos[1];
  }

  const PartJob part_;
};

TEST_F(TextStack, LeavesNoGapBelowTheUpperTexts) {
  dvfMarkup *upper = markupAt(10, "A"), *lower = markupAt(2, "B"), *near = markupAt(9.5, "C");
  dtarnMarkupTextStackBelow(part_.job, upper, lower);
  const double line = 10 - heightOf(lower);
  // The exact height depends on the font, so the tolerance is wide.
  EXPECT_NEAR(line, 1, 0.5);
  dtarnMarkupTextStackBelow(part_.job, upper, near);
  // The gap of 0.5 is less than a line, so the text must stay exactly where it is.
  EXPECT_EQ(heightOf(near), 9.5);

  // With "C" attached, two lines have to fit below y = 10, although "C" itself stands only 0.5
  // lower. The text at 2 therefore stops at 10 - 2 * line.
  dpgAttrListAddAnnotationChild(&upper->attributes, "C");
  dvfMarkup* third = markupAt(2, "D");
  dtarnMarkupTextStackBelow(part_.job, upper, third);
  EXPECT_NEAR(10 - heightOf(third), 2 * line, 1e-5);
}

}  // namespace
