/*
 * Prints a mesh as indented text in braces through dpgPrint. Control runs down from dglLodDump to
 * dglGroupDump for each group in the chain, and from there to the helpers for texts, triangles,
 * lines and points. Each level passes its own indent plus 2 to the next.
 */
#include "foundation/dpg/message.h"
#include "geometry/dgl/dump.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/primitive.h"
#include "mesh/dot/triangle.h"
#include "mesh/dot/vertex.h"

// While this pointer is null, dglColourDump prints nothing and the rest of the dump goes on.
const float* (*dglAppearanceColour)(const dappAppearance* appearance);

void dglColourDump(const dappAppearance* appearance, const char* name, int32_t indent) {
  const float* colour =
      appearance && dglAppearanceColour ? dglAppearanceColour(appearance) : nullptr;
  if (!colour) return;
  dpgPrint("%*c%s: %g, %g, %g\n", indent, ' ', name, colour[0], colour[1], colour[2]);
}

namespace {

// Prints one line: `indent` spaces, then `name`, which the caller has padded with spaces, then the
// coordinates of all vertices.
void dumpVertices(const char* name, int count, dotVertex* const* vertices, int32_t indent) {
  // The width in %*c pads one space character on the left, so even an indent of 0 prints a space.
  dpgPrint("%*c%s:", indent, ' ', name);
  // Only the last vertex brings the newline, so `count` must be at least 1 to end the line.
  for (int i = 0; i < count; i++) {
    const float* p = vertices[i]->coord->pos;
    dpgPrint(" { %0.7g, %0.7g, %0.7g }%s", p[0], p[1], p[2], i == count - 1 ? "\n" : "");
  }
}

void dumpText(const dotText* text, int32_t indent) {
  const auto dumpVector = [indent](const char* name, const float v[3]) {
    dpgPrint("%*c%s: %0.7g, %0.7g, %0.7g\n", indent + 2, ' ', name, v[0], v[1], v[2]);
  };
  dpgPrint("%*ctext {\n", indent, ' ');
  dumpVector("point  ", text->vertex->coord->pos);
  dumpVector("axisX  ", text->axis1);
  dumpVector("axisY  ", text->axis2);
  dpgPrint("%*ctext   : \"%s\"\n%*c}\n", indent + 2, ' ', text->text, indent, ' ');
}

}  // namespace

void dglGroupDump(const dotGroup* group, int32_t indent) {
  dpgPrint("%*cmesh {\n", indent, ' ');
  dglColourDump(group->appearance, "color    ", indent + 2);
  for (const dotText* text = group->texts; text; text = text->next) {
    if (text->text) dumpText(text, indent + 2);
  }
  for (const dotTriangle* triangle = group->triangles; triangle; triangle = triangle->next) {
    dumpVertices("triangle ", 3, triangle->corners, indent + 2);
  }
  for (const dotLine* line = group->lines; line; line = line->next) {
    dumpVertices("line     ", 2, line->ends, indent + 2);
  }
  for (const dotPoint* point = group->points; point; point = point->next) {
    // A point has a single vertex, so the address of that field serves as an array of one.
    dumpVertices("point    ", 1, &point->vertex, indent + 2);
  }
  dpgPrint("%*c}\n", indent, ' ');
}

void dglLodDump(const dotLod* lod, const char* name, int32_t indent) {
  dpgPrint("%*c%s {\n", indent, ' ', name);
  for (const dotGroup* group = lod->groups; group; group = group->next) {
    dglGroupDump(group, indent + 2);
  }
  dpgPrint("%*c}\n", indent, ' ');
}
