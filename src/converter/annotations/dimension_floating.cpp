// Draws dimensions without a plane, whose text always faces the user. Leaders show what is
// measured.
#include <initializer_list>
#include <vector>

#include "converter/annotations/dimension_arc.h"
#include "converter/annotations/dimension_drawing.h"
#include "converter/annotations/setup.h"
#include "structure/dvf/markup/markup.h"

namespace {

constexpr uint8_t kPlain = 0, kArrow = 1;

// Packs the points into one flat array, three doubles each, because the markup takes rows of
// `double[3]`.
void addLeader(dvfMarkup* markup, const std::vector<dmdVector>& line, uint8_t startArrow,
               uint8_t endArrow) {
  std::vector<double> points(3 * line.size());
  for (size_t i = 0; i < line.size(); i++) line[i].store(&points[3 * i]);
  dvfMarkupAddLeader(markup, startArrow, endArrow, nullptr, static_cast<int32_t>(line.size()),
                     reinterpret_cast<const double(*)[3]>(points.data()));
}

// Draws the arc with an arrow at both ends. If the text stands beyond the arc, a plain arc
// continues to it from the nearer arrow.
void addArc(dvfMarkup* markup, const dtarnDimensionArc& arc, const dmdVector& text) {
  addLeader(markup, arc.divide(0, arc.angle), kArrow, kArrow);
  const double at = arc.angleOf(text), before = 2 * std::numbers::pi - at;
  if (at <= arc.angle) return;
  // For an arc of 90 degrees with the text at 200, the gaps are 110 and 160, so the line runs from
  // 90 to 200. With the text at 300 they are 210 and 60, so it runs from -60 to 0.
  if (at - arc.angle <= before) {
    addLeader(markup, arc.divide(arc.angle, at), kPlain, kPlain);
  } else {
    addLeader(markup, arc.divide(-before, 0), kPlain, kPlain);
  }
}

// Draws the dimension line from one arrow to the other. If the text stands beyond one of them, adds
// a line without arrows from there to the text.
void addLine(dvfMarkup* markup, const dmdVector& first, const dmdVector& second,
             const dmdVector& text) {
  const dmdVector line = second - first;
  // The text's distance along the line, times the line's length. On a line of length 10, a text at
  // 13 gives 130, which exceeds 100, so it stands beyond the second arrow.
  const double at = dot(text - first, line);
  addLeader(markup, {first, second}, kArrow, kArrow);
  if (at < 0) addLeader(markup, {first, text}, kPlain, kPlain);
  if (at > squaredLength(line)) addLeader(markup, {text, second}, kPlain, kPlain);
}

}  // namespace

void dtarnDimensionDrawFloating(dvfMarkup* markup, const dtarnDimension& dimension) {
  const dtarnDimensionLocation& location = dimension.location;
  const auto& [first, second] = location.ends;
  dvfAnnotationSetName(markup, ("%f" + dimension.text.text).c_str());
  dtarnMarkupSetPoint(markup, location.text);

  if (location.hasWitnessLines) {
    addLeader(markup, {first.witness, location.isOrdinate ? location.text : first.arrow}, kPlain,
              kPlain);
    if (!location.isOrdinate) addLeader(markup, {second.witness, second.arrow}, kPlain, kPlain);
  }
  // An ordinate dimension gets no dimension line here, even if `hasArrows` is set; its one leader
  // already ends at the text.
  if (location.isOrdinate || !location.hasArrows) return;
  if (location.hasWitnessLines && dimension.type == ZEM_DIM_ANGLE) {
    const auto arc = dtarnDimensionFindArc(location, dimension.value.number);
    // If the points determine no arc, the angle is drawn like a straight dimension below.
    if (arc) return addArc(markup, *arc, location.text);
  }
  const bool isPoint = !(length(second.arrow - first.arrow) > 0);
  if (!location.hasWitnessLines && (dimension.type == ZEM_DIM_RADIUS || isPoint)) {
    addLeader(markup, {first.arrow, location.text}, kArrow, kPlain);
  } else {
    addLine(markup, first.arrow, second.arrow, location.text);
  }
}
