/*
 * Closes the gap between the texts of two annotations in a plane. It measures how far the nearest
 * lower line is from the first upper text, subtracts the height that the upper texts and their
 * attached annotations take up, and moves all lower texts up by the rest. Positions and sizes are
 * read from the meshes, so the texts must have been drawn before.
 */
#include "converter/annotations/text_stack.h"

#include <algorithm>
#include <vector>

#include "converter/annotations/setup.h"
#include "converter/entry/file.h"
#include "foundation/dpg/attributes.h"
#include "geometry/dmd/vector.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/primitive.h"
#include "mesh/dot/text/text_block.h"
#include "mesh/dot/vertex.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/shapes/shape_walk.h"

namespace {

// The result is empty for an annotation that isn't planar, which makes the caller do nothing.
// Texts without a vertex are skipped because placeOf() reads the vertex.
std::vector<dotText*> textsOf(const dvfMarkup* markup) {
  std::vector<dotText*> texts;
  const bool isPlanar = dvfMarkupDrawType(markup) == DVF_MARKUP_PLANAR;
  const dotLod* lod = isPlanar ? dvfMarkupGetLod(markup, DVF_MARKUP_LOD_TEXT, false) : nullptr;
  for (const dotGroup* group = lod ? lod->groups : nullptr; group; group = group->next) {
    for (dotText* text = group->texts; text; text = text->next) {
      if (text->vertex) texts.push_back(text);
    }
  }
  return texts;
}

dmdVector vectorOf(const float values[3]) { return {values[0], values[1], values[2]}; }
dmdVector placeOf(const dotText* text) { return vectorOf(text->vertex->coord->pos); }

double heightOf(const std::vector<dotText*>& texts) {
  double height = 0;
  for (const dotText* text : texts) {
    // The lengths of a text's two axes are the width and height of its characters.
    const auto width = static_cast<float>(length(vectorOf(text->axis1)));
    float size[2] = {};
    dotTextGetCharSize(text->text, width, static_cast<float>(length(vectorOf(text->axis2))), size);
    height += size[1];
  }
  return height;
}

// Returns the total height of the texts of an annotation and of the annotations that are attached
// to it.
double stackHeight(const dtarnFile* job, const dvfMarkup* markup) {
  double height = heightOf(textsOf(markup));
  // Children are listed by id and looked up in each container of the current node's shape. Their
  // own children aren't counted.
  const dpgAttrEntry* children = dpgAttrListGetAnnotationChild(&markup->attributes);
  for (int32_t i = 0; children && i < children->count; i++) {
    dvfForEachContainer(job->model->node->shape, [&](const dvfContainer* container) {
      const dvfMarkup* child = dvfContainerFindMarkup(container, children->values[i]);
      // An annotation that lists itself must not count twice.
      if (child && child != markup) height += heightOf(textsOf(child));
    });
  }
  return height;
}

}  // namespace

void dtarnMarkupTextStackBelow(const dtarnFile* job, const dvfMarkup* upper, dvfMarkup* lower) {
  const std::vector<dotText*> above = textsOf(upper), below = textsOf(lower);
  if (above.empty() || below.empty()) return;
  const dmdVector top = placeOf(above.front());
  double gap = HUGE_VAL;  // to the nearest line of text
  for (const dotText* text : below) {
    // The cross product with the unit direction of the line gives the distance at right angles to
    // it, so a sideways shift between the texts doesn't matter.
    gap = std::min(gap, length(cross(top - placeOf(text), unit(vectorOf(text->axis1)))));
  }
  const double excess = gap - stackHeight(job, upper);
  // Put this way, the test also stops at NaN.
  if (!(excess > 0)) return;
  for (dotText* text : below) {
    // One distance for all lines keeps the spacing between parallel ones. With a gap of 8 and a
    // height of 1, each moves by 7.
    const dmdVector place = placeOf(text) + excess * unit(vectorOf(text->axis2));
    const double point[3] = {place.x, place.y, place.z};
    dotVertex* moved = dtarnFileAddMarkupVertexAsIs(job, point);
    if (moved) dotTextReplaceCoord(text, text->vertex, moved);
  }
}
