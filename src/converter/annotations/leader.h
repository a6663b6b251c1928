// Leaders of annotations. Points are in the coordinates of the model that is converted; a normal is
// that of the annotation plane.
//
// A leader has one of two forms. In shape files from version 9 on, and for all annotations that
// don't lie in a plane, it is a record that names the item at which it points: see
// dtarnMarkupAddLeaderRecord. Otherwise it is a line in the markup's mesh: see
// dtarnFileMarkupAddLeader.
#pragma once

#include <cstdint>

#include "host/interface/zem.h"

struct dotGroup;
struct dtarnFile;
struct dtarnReferenceIds;
struct dvfMarkup;
struct dvfMarkupLeader;

// Whether leaders of planar annotations are records in the job's shape files.
bool dtarnFileHasLeaderRecords(const dtarnFile* job);

// Returns the arrowhead (mesh/dot/text/leader_arrow.h) for an arrow type of the host. `itemType` is
// the type of the item at which the leader points (ZEM_ITEM_...), or -1.
uint8_t dtarnLeaderGetArrowType(const dtarnFile* job, int32_t hostType, int32_t itemType);

// Sets the size of the leader's arrowheads. `size` is the height of the text.
void dtarnLeaderArrowSizeSet(const dtarnFile* job, dvfMarkupLeader* leader, double size);

// A leader from an annotation in a plane to an item of the model.
struct dtarnLeader {
  double points[3][3];     // on the model, at the annotation, and where its elbow ends
  bool hasElbow;           // whether the third point is used
  ZemSelection selection;  // the item at which it points; may be null
  int32_t hostArrow;       // kNoHostArrow for none
};
constexpr int32_t kNoHostArrow = 4;

// Adds a leader to an annotation in a plane, as a record or as a line. With `projects` the leader
// ends at the projection of its first point into the plane, and a plain line leads from there to
// the model.
void dtarnMarkupAddPlanarLeader(dtarnFile* job, dvfMarkup* markup, dtarnLeader leader,
                                const ZemPlaneFrame& frame, bool projects, double size);

// Adds a leader to an annotation that faces the viewer. `points` are on the model and at the text.
void dtarnMarkupAddFloatingLeader(dtarnFile* job, dvfMarkup* markup, ZemSelection selection,
                                  int32_t hostArrow, const double (*points)[3], bool usesSection);

// Adds a leader as a record, in the current appearance. If its first point is the projection of a
// point on the model into the plane, `projectedFrom` is the point on the model, otherwise null.
dvfMarkupLeader* dtarnMarkupAddLeaderRecord(dtarnFile* job, dvfMarkup* markup, uint8_t startArrow,
                                            int32_t pointCount, const double (*points)[3],
                                            const dtarnReferenceIds& reference,
                                            const double* projectedFrom, double size);

// Adds a leader as a line with arrowheads at its ends (0 for none). Leaves out a line with an
// invalid point.
void dtarnFileMarkupAddLeader(dtarnFile* job, dvfMarkup* markup, uint8_t startArrow,
                              uint8_t endArrow, int32_t pointCount, const double (*points)[3],
                              const double normal[3], double size);

// Adds the plain line from a point on the model to its projection into the plane. It has a colour
// of its own.
void dtarnFileMarkupAddPlainLeader(dtarnFile* job, dvfMarkup* markup, int32_t pointCount,
                                   const double (*points)[3], const double normal[3]);

// Draws `count` (1 or 2) arrowheads, one behind the other, from `tip` towards `next`. When `group`
// is null, they are added to the node's own mesh.
void dtarnLeaderAddArrowhead(dtarnFile* job, dotGroup* group, const double tip[3],
                             const double next[3], const double normal[3], int32_t count);

// Moves `point` to the nearest point of the plane through `origin`.
void dtarnProjectToPlane(double point[3], const double origin[3], const double normal[3]);
