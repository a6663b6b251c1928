/*
 * Turns the look of an annotation text into what the output stores: a string of codes, two axes,
 * an anchor number or a text in a mesh. The axes come from the plane's frame, are turned by the
 * text's angle and are then mirrored if needed. Drawing takes its corner and axes from the caller
 * instead, and treats annotations on the screen apart from those in the model.
 */
#include "converter/annotations/text_props.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <iterator>
#include <numbers>

#include "converter/annotations/setup.h"
#include "converter/annotations/text_codes.h"
#include "converter/entry/file.h"
#include "geometry/dmd/vector.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/text/text_block.h"
#include "mesh/dot/vertex.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/shapes/coordinates.h"
#include "structure/dvf/shapes/shape.h"

namespace {

// Returns the first four characters of a number, such as "0.32". The decimal sign is a point,
// whatever the language of the system.
std::string shortened(double number) {
  // Cuts the digits off instead of rounding: the default spacing gives 0.5 * 0.65 = 0.325, which
  // becomes "0.32". The same value stands in when a number is too long for the buffer.
  char text[32];
  const auto end = std::to_chars(text, std::end(text), number, std::chars_format::fixed, 6);
  return end.ec == std::errc() ? std::string(text, end.ptr).substr(0, 4) : "0.32";
}

}  // namespace

std::string dtarnTextPropsFormatCodes(const dtarnTextProps& props, const std::string& text) {
  constexpr float kSpacingOfCells = 0.65f;  // cells are higher than the host's texts
  std::string codes = kCodeStart;
  if (props.lineSpacing != 0) {
    codes += "%LS{" + shortened(props.lineSpacing * kSpacingOfCells) + "}";
  }
  // Left is left out like an unset justification; 'c' gives "%1jc".
  if (props.horizontal && props.horizontal != 'l') codes += std::string("%1j") + props.horizontal;
  return codes + props.styleCodes + text;
}

void dtarnTextPropsGetAxes(const dtarnTextProps& props, const ZemPlaneFrame& frame, double xAxis[3],
                           double yAxis[3]) {
  for (int i = 0; i < 3; i++) {
    xAxis[i] = frame.xAxis[i];
    yAxis[i] = frame.yAxis[i];
  }
  // The turn must come before the mirroring. On a flipped x axis, the same angle would turn the
  // text the other way.
  if (props.angle != 0) dtarnTextTurnAxes(props.angle, xAxis, yAxis);
  if (!props.isMirrored) return;
  for (int i = 0; i < 3; i++) xAxis[i] = -xAxis[i];
}

void dtarnTextTurnAxes(double degrees, double xAxis[3], double yAxis[3]) {
  const double angle = degrees * std::numbers::pi / 180;
  // Copies, because both results need the axes as they were before the turn. At 90 degrees, x
  // becomes the old y, and y becomes the old -x.
  const dmdVector x(xAxis), y(yAxis);
  (std::cos(angle) * x + std::sin(angle) * y).store(xAxis);
  (std::cos(angle) * y - std::sin(angle) * x).store(yAxis);
}

uint32_t dtarnTextPropsGetAnchor(const dtarnTextProps& props) {
  // Unset values count as left and top. For 'c' and 'b' the result is 1 + 3 * 1 + 2 = 6, the
  // bottom of the middle column.
  const uint32_t column = props.horizontal == 'c' ? 1 : props.horizontal == 'r' ? 2 : 0;
  const uint32_t row = props.vertical == 'c' ? 1 : props.vertical == 'b' ? 2 : 0;
  return 1 + 3 * column + row;
}

dotText* dtarnMarkupDrawText(dtarnFile* job, dvfMarkup* markup, const std::string& text,
                             const double corner[3], const double along[3], const double up[3]) {
  const bool isOnScreen = dvfMarkupDrawType(markup) == DVF_MARKUP_SCREEN;
  dotVertex* vertex = isOnScreen ? dtarnFileAddMarkupVertexAsIs(job, corner)
                                 : dtarnFileAddMarkupVertex(job, corner);
  // Leaves before the annotation's mesh is touched.
  if (!vertex) return nullptr;
  float axes[2][3];
  std::copy_n(along, 3, axes[0]);
  std::copy_n(up, 3, axes[1]);
  if (!isOnScreen) {
    for (float* axis : axes) dvfFileScaleVector(job->file, axis);
  }
  dotLod* lod = dvfMarkupGetLod(markup, DVF_MARKUP_LOD_TEXT, true);
  dotGroup* group = dotLodGetGroup(lod, job->file->context.appearance, DOT_VERTEX_PLAIN);
  // The current model must have a structure node with a shape, whose octree is used here.
  return dotGroupAddText(job->model->node->shape->octree, group, vertex, axes[0], axes[1],
                         text.c_str());
}

dtarnTextSize dtarnTextMeasure(const std::string& text, double width, double height) {
  float size[2] = {};
  dotTextGetCharSize(text.c_str(), static_cast<float>(width), static_cast<float>(height), size);
  return {size[0], size[1]};
}
