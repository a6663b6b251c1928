#include "converter/annotations/dimension_drawing.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <string>
#include <utility>
#include <vector>

#include "converter/annotations/dimension_arc.h"
#include "converter/annotations/leader.h"
#include "converter/annotations/setup.h"
#include "converter/annotations/text_codes.h"
#include "converter/client/host.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "foundation/dpg/error.h"
#include "geometry/dmd/vector.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/vertex.h"
#include "structure/dvf/file.h"
#include "structure/dvf/markup/markup.h"

namespace {

// Lengths, relative to the height of the model's texts.
constexpr double kMargin = 0.45;          // around the text, both sides together
constexpr double kWitnessOverrun = 0.67;  // beyond the dimension line
constexpr double kWitnessGap = 0.402;     // between model and witness line
constexpr double kStub = 1.6;             // length of the line at an arrow that stands outside
constexpr double kOriginRadius = 0.2;     // of the circle where an ordinate dimension begins

constexpr double kLevel = 0.9986;  // cosine above which a line counts as parallel to the text

// A part of a line or an arc, as distances or angles from its beginning.
struct Range {
  double start, end;
  bool isEmpty() const { return !(start < end); }
};

class Drawing {
 public:
  Drawing(dtarnFile* job, dvfMarkup* markup, const dtarnDimension& dimension,
          const dtarnAnnotationSetup& setup, const ZemPlaneFrame& frame)
      : job_(job),
        markup_(markup),
        dimension_(dimension),
        location_(dimension.location),
        setup_(setup),
        frame_(frame),
        unit_(job->model->textHeight),
        x_(frame.xAxis),
        y_(frame.yAxis) {}

  void measure(const dtarnAnnotationRecord& record) {
    const dtarnTextProps& props = setup_.text;
    const std::string& text = dimension_.text.text;
    if (!text.starts_with(kCodeBoxOpen)) margin_ = kMargin * unit_;
    const dtarnTextSize size =
        dtarnTextMeasure(dtarnTextPropsFormatCodes(props, text), props.width, props.height);
    // Finds the middle of the line with the value, because the dimension line meets the text there.
    // If two tolerances stand one above the other, this line is twice as high.
    const size_t upper = text.find(kCodeUpper);
    const bool isStack =
        upper != std::string::npos && text.find(kCodeLower, upper) != std::string::npos;
    rise_ = (dimension_.text.valueLine + (isStack ? 1 : 0.5)) * props.height;
    width_ = size.width + margin_;
    height_ = size.height + margin_;
    if (!record.gtolText.empty()) {
      height_ +=
          dtarnTextMeasure(record.gtolText, record.gtolTextWidth, record.gtolTextHeight).height;
    }
  }

  // Draws the dimension line with its arrows, and the witness lines, which lead from its ends to
  // the model. `id` is the dimension's id for messages. `degrees` only matters for an ordinate
  // dimension, which shows the distance from a common baseline: its text is turned by this angle.
  void drawLines(int32_t id, double degrees) {
    if (location_.hasWitnessLines) {
      const dmdVector direction = drawWitnessLine(0, id);
      if (!location_.isOrdinate) {
        drawWitnessLine(1, id);
      } else if (squaredLength(direction) > 0) {
        turnText(direction, degrees);
        if (location_.hasArrows) drawOrigin();
      }
      drawDepths();
    }
    if (location_.hasArrows) drawDimensionLine();
  }

  // Draws the text of the dimension. Returns false when the position of the text isn't valid.
  bool drawText() {
    const dtarnTextProps& props = setup_.text;
    dtarnMarkupSetPoint(markup_, location_.text);

    dtarnTextProps coded = props;
    if (!coded.horizontal) coded.horizontal = justification_;
    const std::string text = dtarnTextPropsFormatCodes(coded, dimension_.text.text);
    const double left = justification_ == 'c' ? -width_ / 2 : justification_ == 'r' ? -width_ : 0;
    double corner[3], along[3], up[3];
    (location_.text + (left + margin_ / 2) * x_ + rise_ * y_).store(corner);
    (props.width * x_).store(along);
    (props.height * y_).store(up);
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_DETAIL, "Creating Dim: (%g %g %g) [%s]\n",
               corner[0], corner[1], corner[2], text.c_str());
    return dtarnMarkupDrawText(job_, markup_, text, corner, along, up) != nullptr;
  }

 private:
  const dtarnDimensionEnd& end(int i) const { return location_.ends[i]; }

  void addLine(const std::vector<dmdVector>& line, uint8_t startHead = 0, uint8_t endHead = 0) {
    std::vector<double> points(3 * line.size());
    for (size_t i = 0; i < line.size(); i++) line[i].store(&points[3 * i]);
    dtarnFileMarkupAddLeader(job_, markup_, startHead, endHead, static_cast<int32_t>(line.size()),
                             reinterpret_cast<const double(*)[3]>(points.data()), frame_.normal,
                             setup_.text.height);
  }

  // Returns the code of the arrowhead at end `i` (0 or 1) of the dimension line. An ordinary arrow
  // becomes a double one if there is no witness line, the line that leads from this end to the
  // model.
  uint8_t headOf(int i) const {
    constexpr int32_t kArrow = 1, kDoubleArrow = 10;
    const int32_t type = end(i).hostArrow;
    return dtarnLeaderGetArrowType(job_, type == kArrow && end(i).isErased ? kDoubleArrow : type,
                                   -1);
  }

  // Draws the arrowhead at end `i` (0 or 1) without a line, because the text leaves no room for
  // one. `towards` is the other end of the dimension line.
  void addHead(int i, const dmdVector& towards) {
    double tip[3], next[3];
    end(i).arrow.store(tip);
    towards.store(next);
    dotLod* lod = dvfMarkupGetLod(markup_, DVF_MARKUP_LOD_TEXT, true);
    dotGroup* group = dotLodGetGroup(lod, job_->file->context.appearance, DOT_VERTEX_PLAIN);
    dtarnLeaderAddArrowhead(job_, group, tip, next, frame_.normal, end(i).isErased ? 2 : 1);
  }

  // ---- Witness lines

  // Draws the witness line that leads from the model to end `i` (0 or 1) of the dimension line.
  // Returns the direction of its last piece, or a zero vector when there is no witness line. `id`
  // is the dimension's id for messages.
  dmdVector drawWitnessLine(int i, int32_t id) {
    const dtarnDimensionEnd& from = end(i);
    const dmdVector none = {0, 0, 0};
    if (!from.hasWitnessLine()) return none;
    const dmdVector target = location_.isOrdinate ? location_.text : from.arrow;
    const auto& path = from.path;
    const bool isCut = !path.empty() && path.front().type == ZEM_WITNESS_CLIP;
    const bool hasEnd = !path.empty() && path.back().type == ZEM_WITNESS_END;
    const dmdVector first = path.empty() ? target : path.front().point;
    dmdVector at = isCut ? first : from.witness + kWitnessGap * unit_ * unit(first - from.witness);

    for (size_t k = isCut; k + hasEnd < path.size(); k++) {
      const auto& [point, type] = path[k];
      if (type == ZEM_WITNESS_JOG || type == ZEM_WITNESS_BREAK_START) addLine({at, point});
      if (type <= ZEM_WITNESS_BREAK_END) at = point;
    }
    const dmdVector direction =
        unit((hasEnd ? path.back().point : target) - (path.empty() ? from.witness : at));
    if (!(squaredLength(direction) > 0)) {
      dpgWarning(3, "Leader line not converted for dimension %d\n", id);
      return none;
    }
    const double overrun = (location_.isOrdinate ? -kWitnessOverrun : kWitnessOverrun) * unit_;
    addLine({at, hasEnd ? path.back().point : target + overrun * direction});
    return direction;
  }

  // Draws lines from the annotation plane to measured points that lie outside it.
  void drawDepths() {
    for (const dtarnDimensionEnd& from : location_.ends) {
      if (!from.depth || from.path.empty()) continue;
      addPlainLine(from.path.front().point, *from.depth);
    }
  }

  void addPlainLine(const dmdVector& from, const dmdVector& to) {
    double line[2][3];
    from.store(line[0]);
    to.store(line[1]);
    dtarnFileMarkupAddPlainLeader(job_, markup_, 2, line, frame_.normal);
  }

  // ---- Ordinate dimensions

  // Turns the text of an ordinate dimension, which shows the distance from a common baseline. The
  // text then continues the witness line, the line from the measured point, which runs in
  // `direction`. It can be read from below or from the right. After that, turns it by the angle
  // `degrees`.
  void turnText(const dmdVector& direction, double degrees) {
    constexpr double kUpright = 1e-9;
    const double along = dot(direction, x_), up = dot(direction, y_);
    const bool isBackwards = along < -kUpright || (along <= kUpright && up < 0);
    if (isBackwards) justification_ = 'r';
    const double sense = isBackwards ? -1 : 1;
    y_ = sense * (along * y_ - up * x_);
    x_ = sense * direction;
    if (degrees == 0) return;
    double axes[2][3];
    x_.store(axes[0]);
    y_.store(axes[1]);
    dtarnTextTurnAxes(degrees, axes[0], axes[1]);
    x_ = dmdVector(axes[0]);
    y_ = dmdVector(axes[1]);
  }

  void drawOrigin() {
    const dtarnDimensionArc circle = {end(0).arrow, kOriginRadius * unit_, x_, y_, 0};
    addLine(circle.divide(0, 2 * std::numbers::pi));
    addLine({end(0).arrow, end(1).arrow}, 0, headOf(1));
  }

  // ---- Dimension lines

  bool hasArrowsOutside() const {
    return location_.arrowState == ZEM_ARROWS_OUTSIDE ||
           location_.arrowState == ZEM_ARROWS_OUTSIDE_JOINED;
  }

  void drawDimensionLine() {
    const bool isPoint = !(length(end(1).arrow - end(0).arrow) > 0);
    if (location_.arrowState == ZEM_ARROWS_ONE_LEADER || isPoint ||
        (!location_.hasWitnessLines && dimension_.type == ZEM_DIM_RADIUS)) {
      return drawLeader();
    }
    if (location_.isOrdinate) return;
    if (dimension_.type == ZEM_DIM_ANGLE && location_.hasWitnessLines) {
      const auto arc = dtarnDimensionFindArc(location_, dimension_.value.number);
      if (arc) return drawArc(*arc);
    }
    drawStraight();
  }

  void projectArrow(int i) {
    const dmdVector before = end(i).arrow;
    location_.ends[i].arrow = projected(before);
    addPlainLine(before, end(i).arrow);
  }

  dmdVector projected(const dmdVector& place) const {
    double point[3];
    place.store(point);
    dtarnProjectToPlane(point, frame_.origin, frame_.normal);
    return dmdVector(point);
  }

  void drawLeader() {
    if (setup_.forcesToPlane) {
      projectArrow(0);
      location_.text = projected(location_.text);
    }
    const uint8_t head = dtarnLeaderGetArrowType(job_, end(0).hostArrow, -1);
    if (addElbow(end(0).arrow, head)) return;
    if (dot(location_.text - end(0).arrow, x_) < 0) justification_ = 'r';
    addLine({end(0).arrow, location_.text}, head);
  }

  // If the text has an elbow (a short line beside it), draws a line from `from` to the elbow and
  // along it, and moves the text to the end of the elbow. The line begins with the arrowhead
  // `head`, a code of the output. Returns false and draws nothing when the text has no elbow.
  bool addElbow(const dmdVector& from, uint8_t head) {
    if (!location_.elbow) return false;
    const dmdVector bend = location_.text;
    location_.text = bend + *location_.elbow * x_;
    if (*location_.elbow < 0) justification_ = 'r';
    addLine({from, bend, location_.text}, head);
    return true;
  }

  void drawStraight() {
    if (dimension_.type == ZEM_DIM_DIAMETER && !location_.hasWitnessLines && setup_.forcesToPlane) {
      projectArrow(0);
      projectArrow(1);
      location_.text = projected(location_.text);
    }
    const dmdVector line = end(1).arrow - end(0).arrow;
    const double at = dot(location_.text - end(0).arrow, line);
    if (at < 0) return drawWithTextBeside(0);
    if (at > squaredLength(line)) return drawWithTextBeside(1);
    drawWithTextBetween();
  }

  // Draws a short line that lies outside the dimension, at its end `i` (0 or 1), with an arrow that
  // points at this end. If `goesOn` is true, the line continues to the other end.
  void addStub(int i, bool goesOn = false) {
    if (end(i).isErased) return;
    const dmdVector& tip = end(i).arrow;
    const dmdVector& other = end(1 - i).arrow;
    std::vector<dmdVector> line = {tip, tip + kStub * unit_ * unit(tip - other)};
    if (goesOn) line.push_back(other);
    addLine(line, headOf(i));
  }

  // Draws a dimension line whose text stands beyond one of its ends. `near` is the index of that
  // end, 0 or 1.
  void drawWithTextBeside(int near) {
    const bool isOutside = hasArrowsOutside();
    if (isOutside) {
      addStub(1 - near, location_.arrowState == ZEM_ARROWS_OUTSIDE_JOINED);
    } else {
      addLine({end(0).arrow, end(1).arrow}, headOf(0), headOf(1));
    }
    if (!end(near).isErased) connectText(end(near).arrow, isOutside ? headOf(near) : 0);
  }

  void connectText(const dmdVector& from, uint8_t head) {
    if (addElbow(from, head)) return;
    const char given = setup_.text.horizontal;
    const dmdVector direction = unit(location_.text - from);
    const double along = dot(direction, x_);
    dmdVector to = location_.text;
    if (!given && std::fabs(along) >= kLevel) {
      justification_ = along < 0 ? 'r' : 'l';
    } else if (!given || given == 'c') {
      justification_ = 'c';
      to = from + std::max(0.0, coveredBy(from, direction).start) * direction;
    }
    addLine({from, to}, head);
  }

  void drawWithTextBetween() {
    justification_ = 'c';
    if (hasArrowsOutside()) {
      addStub(0);
      addStub(1);
      return;
    }
    const dmdVector &first = end(0).arrow, &second = end(1).arrow;
    const double size = length(second - first);
    const dmdVector direction = unit(second - first);
    const Range covered = coveredBy(first, direction);
    if (covered.isEmpty()) return addLine({first, second}, headOf(0), headOf(1));
    if (covered.start > 0) {
      addLine({first, first + covered.start * direction}, headOf(0));
    } else {
      addHead(0, second);
    }
    if (covered.end < size) {
      addLine({first + covered.end * direction, second}, 0, headOf(1));
    } else {
      addHead(1, first);
    }
  }

  // ---- What the text covers, when it is centred at its point

  Range blockAlong() const { return {-width_ / 2, width_ / 2}; }
  Range blockUp() const {
    const double top = rise_ + margin_ / 2;
    return {top - height_, top};
  }

  // Returns the part of a line that the text covers, as distances from `from`. The line begins at
  // `from` and runs in `direction`, a unit vector.
  Range coveredBy(const dmdVector& from, const dmdVector& direction) const {
    constexpr double kFar = std::numeric_limits<double>::max();
    Range covered = {-kFar, kFar};
    const auto cut = [&covered](double at, double speed, const Range& block) {
      if (speed == 0) {
        if (at <= block.start || at >= block.end) covered = {0, 0};
        return;
      }
      const double a = (block.start - at) / speed, b = (block.end - at) / speed;
      covered.start = std::max(covered.start, std::min(a, b));
      covered.end = std::min(covered.end, std::max(a, b));
    };
    const dmdVector offset = from - location_.text;
    cut(dot(offset, x_), dot(direction, x_), blockAlong());
    cut(dot(offset, y_), dot(direction, y_), blockUp());
    return covered;
  }

  bool covers(const dmdVector& point) const {
    const double along = dot(point - location_.text, x_), up = dot(point - location_.text, y_);
    return std::fabs(along) < width_ / 2 && up > blockUp().start && up < blockUp().end;
  }

  // Returns the part of an arc that the text covers, as a range of angles. `textAngle` is the angle
  // at which the middle of the text stands.
  Range coveredBy(const dtarnDimensionArc& arc, double textAngle) const {
    constexpr double kFineness = 0.05;  // of the text height: an invisible step
    constexpr double kLeast = 1e-4;     // smallest step, in radians
    const double step = std::max(kFineness * unit_ / arc.radius, kLeast);
    Range covered = {textAngle, textAngle};
    while (covers(arc.pointAt(covered.start)) && textAngle - covered.start < std::numbers::pi) {
      covered.start -= step;
    }
    while (covers(arc.pointAt(covered.end)) && covered.end - textAngle < std::numbers::pi) {
      covered.end += step;
    }
    return covered;
  }

  // ---- Arcs

  void addArc(const dtarnDimensionArc& arc, double from, double to, uint8_t startHead = 0,
              uint8_t endHead = 0) {
    if (!(from < to)) return;
    std::vector<dmdVector> line = arc.divide(from, to);
    // An arrowhead takes its direction from the piece of the line at its end. Points are removed
    // until this piece is as long as the head.
    const double headLength = setup_.text.height * job_->model->arrowLengthRatio;
    while (startHead && line.size() > 2 && length(line[1] - line[0]) < headLength) {
      line.erase(line.begin() + 1);
    }
    while (endHead && line.size() > 2 && length(line.back() - line[line.size() - 2]) < headLength) {
      line.erase(line.end() - 2);
    }
    addLine(line, startHead, endHead);
  }

  void drawArc(const dtarnDimensionArc& arc) {
    justification_ = 'c';
    const double at = arc.angleOf(location_.text), whole = 2 * std::numbers::pi;
    const Range covered = coveredBy(arc, at);
    if (location_.arrowState == ZEM_ARROWS_OUTSIDE) {
      constexpr double kStubOfArc = 1.5 * 0.65;  // relative to the height of the text's cells
      const double stub = kStubOfArc * setup_.text.height / arc.radius;
      if (!end(0).isErased) addArc(arc, -stub, 0, 0, headOf(0));
      if (!end(1).isErased) addArc(arc, arc.angle, arc.angle + stub, headOf(1), 0);
    } else if (at > arc.angle || covered.isEmpty()) {
      addArc(arc, 0, arc.angle, headOf(0), headOf(1));
    } else {
      drawArcAround(arc, covered);
    }
    if (at <= arc.angle) return;
    if (at - arc.angle <= whole - at) {
      addArc(arc, arc.angle, covered.start);
    } else {
      addArc(arc, covered.end - whole, 0);
    }
  }

  void drawArcAround(const dtarnDimensionArc& arc, const Range& covered) {
    if (covered.start > 0) {
      addArc(arc, 0, covered.start, headOf(0), 0);
    } else {
      addHead(0, end(1).arrow);
    }
    if (covered.end < arc.angle) {
      addArc(arc, covered.end, arc.angle, 0, headOf(1));
    } else {
      addHead(1, end(0).arrow);
    }
  }

  dtarnFile* const job_;
  dvfMarkup* const markup_;
  const dtarnDimension& dimension_;
  dtarnDimensionLocation location_;  // a copy, because projections and elbows move its points
  const dtarnAnnotationSetup& setup_;
  const ZemPlaneFrame& frame_;
  const double unit_;  // the model's text height

  dmdVector x_, y_;         // directions of the text, unit vectors
  char justification_ = 0;  // 'l', 'c', 'r'; 0: not decided
  double margin_ = 0;
  double width_ = 0, height_ = 0;  // of the text with its margin
  double rise_ = 0;                // from the text's point up to its upper edge
};

}  // namespace

bool dtarnDimensionDraw(dtarnFile* job, dvfMarkup* markup, const dtarnAnnotationRecord& record,
                        const dtarnDimension& dimension, const dtarnAnnotationSetup& setup,
                        const ZemAnnotationPlane& plane) {
  ZemPlaneFrame frame = {};
  if (int status = dtarnAnnotationPlaneGetFrame(job->model, plane, &frame)) {
    dpgWarning(1, "ZemAnnotationplanePlaneGet failed in dtarnFileConvertDimension (err %d)\n",
               status);
    return false;
  }
  const dmdVector x(frame.xAxis), y(frame.yAxis);
  if (!(squaredLength(cross(x, y)) > 0)) {
    dpgWarning(1,
               "Plane normals not correct in dtarnFileConvertDimension ( %g %g %g ) ( %g %g %g )\n",
               x.x, x.y, x.z, y.x, y.y, y.z);
    return false;
  }
  double degrees = 0;
  if (dimension.location.isOrdinate) {
    if (int status = ZemAnnotationplaneAngleGet(&plane, &degrees)) {
      dpgWarning(1, "ZemAnnotationplaneAngleGet failed in dtarnFileConvertDimension (err %d)\n",
                 status);
      degrees = 0;
    }
  }
  dtarnMarkupSetNormal(markup, frame.normal);
  Drawing drawing(job, markup, dimension, setup, frame);
  drawing.measure(record);
  drawing.drawLines(record.item.id, degrees);
  if (drawing.drawText()) return true;
  dpgError(56343, 1, "Invalid Point for dimension %d\n", record.item.id);
  return false;
}
