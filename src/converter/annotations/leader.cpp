/*
 * Adds leaders, the lines from an annotation to what it refers to, together with their arrowheads.
 * The shape format of the file decides between two ways: newer files get leader records that hold
 * arrow, size and reference, while older ones get plain lines, with arrowheads drawn as triangles,
 * and a reference on the markup. Planar and floating leaders have their own entry points, and both
 * translate the host's arrow type first. The current appearance in the file's context is shared
 * state, so functions that change it for a projection line put it back.
 */
#include "converter/annotations/leader.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <iterator>
#include <vector>

#include "converter/annotations/reference.h"
#include "converter/annotations/setup.h"
#include "converter/entry/appearance.h"
#include "converter/entry/file.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/text.h"
#include "geometry/dmd/vec3.h"
#include "geometry/dmd/vector.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/text/leader_arrow.h"
#include "mesh/dot/vertex.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/output/output_selection.h"
#include "structure/dvf/shapes/coordinates.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/shapes/shape_add.h"

namespace {

constexpr int32_t kProjectionColour = 4;  // number in the host's colour map

// The code of the arrowhead in the output for each of the host's arrow types. Some of these codes
// are replaced later, according to the model's arrow style.
constexpr uint8_t kHeads[] = {1, 1, 13, 14, 0,  31, 32, 33, 28, 29,
                              5, 0, 0,  40, 17, 34, 37, 37, 11, 1};
constexpr int32_t kByItem = 19;  // a dot on faces, an arrow elsewhere
constexpr uint8_t kArrow = 1, kDot = 14, kDoubleArrow = 5;

// Of these codes, dtarnLeaderGetArrowType returns only 11, for host type 18.
bool isReversed(uint8_t arrow) { return arrow >= 9 && arrow <= 11; }  // as long as wide

// Draws the arrowhead at the start (`end` is 0) or at the end (1) of a leader. `vertices` are the
// points of the leader's line, in the units and axes of the file. The line is shortened, so that it
// ends where the arrowhead begins.
void strokeHead(dtarnFile* job, dotGroup* group, const double normal[3], int32_t end, uint8_t arrow,
                double size, std::vector<dotVertex*>* vertices) {
  const dtarnModel* model = job->model;
  const double scale = job->file->scale;
  // The vertices are already in the units of the file, so the size needs the file's scale, too.
  const double length = size * model->arrowLengthRatio * scale;
  const double width = isReversed(arrow) ? length : size * model->arrowWidthRatio * scale;
  double direction[3];
  // The conversion works in place. The copy keeps the caller's normal intact, which is needed
  // again for the head at the other end.
  vec3::copy(direction, normal);
  dvfFileConvertDirection(job->file, direction);
  // This temporary object only hands the direction of the plane, in the axes of the file, to the
  // function that draws the head.
  dotLod plane = {};
  std::copy_n(direction, 3, plane.centre);
  plane.hasCentre = true;

  // The last two points of the leader at this end give the direction of the arrowhead.
  const size_t first = end == 0 ? 0 : vertices->size() - 2;
  // With 4 vertices, end 0 takes the points 0 and 1, and end 1 takes 2 and 3. So points[end] is
  // the tip in both cases. The caller must pass at least two vertices.
  double points[2][3];
  for (size_t i = 0; i < 2; i++) std::copy_n((*vertices)[first + i]->coord->pos, 3, points[i]);
  dotOctree* octree = model->node->shape->octree;
  if (!dotLeaderStrokeArrow(&plane, octree, group, end, arrow, width, length, 2, points)) return;
  // The line now ends where the arrowhead begins. It gets a new vertex there, because other lines
  // may use the old one.
  dotVertex* vertex = dtarnFileAddMarkupVertexAsIs(job, points[end]);
  // If the new vertex can't be made, the line keeps its old end and runs on to the tip.
  if (vertex) (end == 0 ? vertices->front() : vertices->back()) = vertex;
}

void addLine(dtarnFile* job, dvfMarkup* markup, uint8_t startArrow, uint8_t endArrow,
             int32_t pointCount, const double (*points)[3], const double normal[3], double size) {
  std::vector<dotVertex*> vertices;
  for (int32_t i = 0; i < pointCount; i++) {
    dotVertex* vertex = dtarnFileAddMarkupVertex(job, points[i]);
    // One bad point drops the whole line. Nothing has been added to the group yet.
    if (!vertex) {
      dpgWarning(1, "LeaderLine Point %d invalid \n", static_cast<int>(vertices.size()));
      return;
    }
    // Neighbouring points may share a vertex. Dropping the repeats avoids segments without a
    // length, from which an arrowhead could take no direction.
    if (vertices.empty() || vertices.back() != vertex) vertices.push_back(vertex);
  }
  // All points coincide, so there is neither a line nor a direction for arrowheads.
  if (vertices.size() < 2) return;

  dotLod* lod = dvfMarkupGetLod(markup, DVF_MARKUP_LOD_LEADERS, true);
  dotGroup* group = dotLodGetGroup(lod, job->file->context.appearance, DOT_VERTEX_PLAIN);
  if (dtarnFileHasLeaderRecords(job)) {
    // The first leader sets the normal, and later leaders of this markup leave it alone.
    if (!lod->hasCentre) {
      std::copy_n(normal, 3, lod->centre);
      lod->hasCentre = true;
    }
    // The heads come before the line, since each of them may replace an end of `vertices`. On a
    // line with two points, the second head already sees the line shortened by the first.
    if (startArrow) strokeHead(job, group, normal, 0, startArrow, size, &vertices);
    if (endArrow) strokeHead(job, group, normal, 1, endArrow, size, &vertices);
  } else {
    const double(*last)[3] = points + pointCount - 1;
    // Older files get the same triangle for every kind of head, even for a dot. Only the double
    // arrow differs, by a second triangle.
    const auto count = [](uint8_t arrow) { return arrow == kDoubleArrow ? 2 : 1; };
    if (startArrow) {
      dtarnLeaderAddArrowhead(job, group, points[0], points[1], normal, count(startArrow));
    }
    // last[-1] is the point before the last. It exists, because two different vertices need at
    // least two points.
    if (endArrow) { dtarnLeaderAddArrowhead(job, group, *last, last[-1], normal, count(endArrow)); }
  }
  dotGroupAddPolyline(job->model->node->shape->octree, group, static_cast<int32_t>(vertices.size()),
                      vertices.data());
}

// Returns the coordinate axis from which the direction differs most, as a unit vector. If several
// are equal, returns the last of them.
dmdVector smallestAxis(const double direction[3]) {
  const double x = std::fabs(direction[0]), y = std::fabs(direction[1]),
               z = std::fabs(direction[2]);
  // Direction (0, 0, 1) fails this test, as 1 is greater than 0, and gives the y axis below.
  // Direction (1, 1, 1) passes it and gives z.
  if (z <= std::min(x, y)) return {0, 0, 1};
  return y <= x ? dmdVector(0, 1, 0) : dmdVector(1, 0, 0);
}

}  // namespace

bool dtarnFileHasLeaderRecords(const dtarnFile* job) {
  return job->file->shapeFormat >= DVF_SHAPE_OL_V9;
}

uint8_t dtarnLeaderGetArrowType(const dtarnFile* job, int32_t hostType, int32_t itemType) {
  uint8_t head = kArrow;
  // The dot is returned before the styles are applied, so the model's arrow style doesn't change
  // it. Callers that pass -1 as item type get the arrow instead.
  if (hostType == kByItem && itemType == ZEM_ITEM_SURFACE) return kDot;
  // Types outside the table keep the normal arrow.
  if (hostType >= 0 && hostType < static_cast<int32_t>(std::size(kHeads))) head = kHeads[hostType];

  constexpr uint8_t styles[][3] = {// closed, open, filled
                                   {1, 2, 4},
                                   {5, 6, 8},
                                   {34, 35, 36},
                                   {37, 38, 39},
                                   {40, 41, 42}};
  for (const auto& style : styles) {
    // The first column finds the row, and the arrow style picks the column. Host type 10 has code
    // 5, which style 2 turns into 8. Code 32 is in no row and stays as it is. Clamping keeps odd
    // style numbers inside the row.
    if (style[0] == head) return style[std::clamp(job->model->arrowStyle, 0, 2)];
  }
  return head;
}

void dtarnLeaderArrowSizeSet(const dtarnFile* job, dvfMarkupLeader* leader, double size) {
  if (isReversed(leader->startArrow) || isReversed(leader->endArrow)) {
    constexpr double kEquilateral = 0.866, kWidth = 0.6;
    // The leader has one size for both ends, so a single head of this kind sets it for both. Size
    // 10 gives a width of 6 and a length of about 5.2, the height of an equilateral triangle with
    // side 6.
    dvfMarkupLeaderSetArrowSize(leader, size * kWidth * kEquilateral, size * kWidth);
  } else {
    dvfMarkupLeaderSetArrowSize(leader, size * job->model->arrowLengthRatio,
                                size * job->model->arrowWidthRatio);
  }
}

dvfMarkupLeader* dtarnMarkupAddLeaderRecord(dtarnFile* job, dvfMarkup* markup, uint8_t startArrow,
                                            int32_t pointCount, const double (*points)[3],
                                            const dtarnReferenceIds& reference,
                                            const double* projectedFrom, double size) {
  // This is a reference to the pointer in the context, so an assignment changes the appearance for
  // all that is added later.
  dappAppearance*& appearance = job->file->context.appearance;
  dvfMarkupLeader* leader =
      dvfMarkupAddLeader(markup, startArrow, 0, appearance, pointCount, points);
  if (appearance) leader->flags |= DVF_LEADER_APPEARANCE;
  dvfMarkupLeaderSetReference(leader, dpgNullIfEmpty(reference.path), dpgNullIfEmpty(reference.id));
  markup->kind |= DVF_MARKUP_LEADER_RECORDS;
  if (projectedFrom) {
    leader->flags |= DVF_LEADER_PROJECTED;
    vec3::copy(leader->attachPoint, projectedFrom);
    // dtarnColorToAppearance leaves its result in the context. It is taken from there for the
    // projection line, and then the previous appearance is put back.
    dappAppearance* before = appearance;
    dtarnColorToAppearance(job, nullptr, kProjectionColour);
    leader->secondAppearance = appearance;
    appearance = before;
  }
  dtarnLeaderArrowSizeSet(job, leader, size);
  return leader;
}

void dtarnMarkupAddPlanarLeader(dtarnFile* job, dvfMarkup* markup, dtarnLeader leader,
                                const ZemPlaneFrame& frame, bool projects, double size) {
  // `line` runs from the original attachment point to its foot on the plane. The first point must
  // be copied before the projection overwrites it. `leader` is passed by value, so the caller's
  // points don't change.
  double line[2][3];
  vec3::copy(line[0], leader.points[0]);
  if (projects) dtarnProjectToPlane(leader.points[0], frame.origin, frame.normal);
  vec3::copy(line[1], leader.points[0]);
  const int32_t count = leader.hasElbow ? 3 : 2;
  if (dtarnFileHasLeaderRecords(job)) {
    dtarnReferenceIds reference;
    if (leader.selection) reference = dtarnSelectionGetReferenceIds(job, leader.selection);
    // The record keeps the original point as its attachment point, so the projection needs no line
    // of its own here.
    dtarnMarkupAddLeaderRecord(job, markup,
                               dtarnLeaderGetArrowType(job, leader.hostArrow, reference.itemType),
                               count, leader.points, reference, projects ? line[0] : nullptr, size);
    return;
  }
  // Without records, the projection becomes a separate line without arrowheads, and the reference
  // goes to the markup.
  if (projects) dtarnFileMarkupAddPlainLeader(job, markup, 2, line, frame.normal);
  if (leader.selection) dtarnFileMarkupAddReference(job, markup, leader.selection, true, false);
  dtarnFileMarkupAddLeader(job, markup, dtarnLeaderGetArrowType(job, leader.hostArrow, -1), 0,
                           count, leader.points, frame.normal, size);
}

void dtarnMarkupAddFloatingLeader(dtarnFile* job, dvfMarkup* markup, ZemSelection selection,
                                  int32_t hostArrow, const double (*points)[3], bool usesSection) {
  const uint8_t arrow = dtarnLeaderGetArrowType(job, hostArrow, -1);
  // This leader gets no appearance. Its reference is set below, either on the leader or, for older
  // files, on the markup.
  dvfMarkupLeader* leader = dvfMarkupAddLeader(markup, arrow, 0, nullptr, 2, points);
  if (!dtarnFileHasLeaderRecords(job)) {
    dtarnFileMarkupAddReference(job, markup, selection, true, usesSection);
    return;
  }
  const dtarnReferenceIds reference = dtarnSelectionGetReferenceIds(job, selection);
  dvfMarkupLeaderSetReference(leader, dpgNullIfEmpty(reference.path), dpgNullIfEmpty(reference.id));
}

void dtarnFileMarkupAddLeader(dtarnFile* job, dvfMarkup* markup, uint8_t startArrow,
                              uint8_t endArrow, int32_t pointCount, const double (*points)[3],
                              const double normal[3], double size) {
  // Only planar leaders are drawn into the mesh, which needs the normal and the size. For other
  // markups both are ignored.
  if (dvfMarkupDrawType(markup) == DVF_MARKUP_PLANAR) {
    addLine(job, markup, startArrow, endArrow, pointCount, points, normal, size);
  } else {
    dvfMarkupAddLeader(markup, startArrow, endArrow, job->file->context.appearance, pointCount,
                       points);
  }
}

void dtarnFileMarkupAddPlainLeader(dtarnFile* job, dvfMarkup* markup, int32_t pointCount,
                                   const double (*points)[3], const double normal[3]) {
  dappAppearance*& appearance = job->file->context.appearance;
  // The projection colour must apply to this line only, so the current appearance is saved and put
  // back.
  dappAppearance* before = appearance;
  dtarnColorToAppearance(job, nullptr, kProjectionColour);
  dtarnFileMarkupAddLeader(job, markup, 0, 0, pointCount, points, normal, 0);
  appearance = before;
}

void dtarnLeaderAddArrowhead(dtarnFile* job, dotGroup* group, const double tip[3],
                             const double next[3], const double normal[3], int32_t count) {
  // With a text height of 5, a head is 3 long and 1.1 wide in total.
  constexpr double kLength = 0.6, kHalfWidth = 0.11;  // relative to the text height of the model
  constexpr int32_t kOpen = 1;
  assert(count == 1 || count == 2);
  const double height = job->model->textHeight;
  const dmdVector up(normal);
  dmdVector along = dmdVector(next) - dmdVector(tip);
  dmdVector across = cross(up, along);
  // This happens when both points coincide or when the leader runs along the normal. The head then
  // gets some direction within the plane: for the normal (0, 0, 1) it points along x. The negated
  // comparison also catches values that aren't numbers.
  if (!(length(along) > 0) || !(length(across) > 0)) {
    along = cross(smallestAxis(normal), up);
    across = cross(up, along);
  }
  if (!(length(across) > 0)) return;  // the normal is zero
  along = kLength * height / length(along) * along;
  across = kHalfWidth * height / length(across) * across;

  if (!group) {
    // The mode must be set before the group is fetched, since it belongs to the context from which
    // the group is chosen.
    job->file->context.normalMode = DOT_VERTEX_PLAIN;
    group = dvfAssemblyGetCurrentMeshGroup(job->file, job->model->node);
  }
  dmdVector apex(tip);
  // A second head starts at the base of the first. With a text height of 5, the tips are 0 and 3
  // away from the end of the leader.
  for (int32_t i = 0; i < count; i++) {
    const dmdVector base = apex + along;
    const dmdVector corners[] = {apex, base - across, base + across};
    dotVertex* vertices[4];
    for (int k = 0; k < 3; k++) {
      double point[3];
      corners[k].store(point);
      vertices[k] = dtarnFileAddMarkupVertex(job, point);
      if (!vertices[k]) return;
    }
    vertices[3] = vertices[0];
    dotOctree* octree = job->model->node->shape->octree;
    // An open head consists of the two sides from the tip. All other styles, including the filled
    // one, get a closed outline that returns to the first vertex.
    if (job->model->arrowStyle == kOpen) {
      dotGroupAddLine(octree, group, vertices[0], vertices[1]);
      dotGroupAddLine(octree, group, vertices[0], vertices[2]);
    } else {
      dotGroupAddPolyline(octree, group, 4, vertices);
    }
    apex = base;
  }
}

void dtarnProjectToPlane(double point[3], const double origin[3], const double normal[3]) {
  const double square = vec3::dot(normal, normal);
  // A zero normal defines no plane, so the point stays where it is.
  if (!(square > 0)) return;
  const double distance = vec3::dot(normal, origin) - vec3::dot(normal, point);
  // Dividing by the square allows normals of any length. With origin (0, 0, 5), normal (0, 0, 2)
  // and point (1, 1, 0), the distance is 10 and the square 4, so z grows by 10 / 4 * 2 = 5 and
  // lands on the plane.
  for (int i = 0; i < 3; i++) point[i] += distance / square * normal[i];
}
