// Leader lines of annotations. Points are in the coordinates of the model that is converted; a
// normal is that of the annotation's plane.
//
// There are two forms. Shape files from version 9 on, and all annotations that don't lie in a plane,
// have leaders as records, which know what they point at: dtarnMarkupAddLeaderRecord. Otherwise a
// leader is a line of the markup's mesh: dtarnFileMarkupAddLeader.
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

// The head (mesh/dot/text/leader_arrow.h) for an arrow type of the host. `itemType` is what the
// leader points at (ZEM_ITEM_...), or -1.
uint8_t dtarnLeaderGetArrowType(const dtarnFile* job, int32_t hostType, int32_t itemType);

// `size` is the height of the text.
void dtarnLeaderArrowSizeSet(const dtarnFile* job, dvfMarkupLeader* leader, double size);

// One from an annotation in a plane to something of the model.
struct dtarnLeader {
  double points[3][3];     // on the model, at the annotation, and where its elbow ends
  bool hasElbow;           // the third point counts
  ZemSelection selection;  // what it points at; may be null
  int32_t hostArrow;       // kNoHostArrow for none
};
constexpr int32_t kNoHostArrow = 4;

// Adds it in the form that the job's shape files have. With `projects` it ends in the plane, and a thin
// line leads from there to the model.
void dtarnMarkupAddPlanarLeader(dtarnFile* job, dvfMarkup* markup, dtarnLeader leader,
                                const ZemPlaneFrame& frame, bool projects, double size);

// One of an annotation that faces the viewer. It leads from the model to the text.
void dtarnMarkupAddFloatingLeader(dtarnFile* job, dvfMarkup* markup, ZemSelection selection,
                                  int32_t hostArrow, const double (*points)[3], bool usesSection);

// A record in the current appearance. `projectedFrom`: the point on the model when the first point is
// its projection into the plane, else null.
dvfMarkupLeader* dtarnMarkupAddLeaderRecord(dtarnFile* job, dvfMarkup* markup, uint8_t startArrow,
                                            int32_t pointCount, const double (*points)[3],
                                            const dtarnReferenceIds& reference,
                                            const double* projectedFrom, double size);

// A line with heads at its ends (0: none). One with an invalid point is left out.
void dtarnFileMarkupAddLeader(dtarnFile* job, dvfMarkup* markup, uint8_t startArrow,
                              uint8_t endArrow, int32_t pointCount, const double (*points)[3],
                              const double normal[3], double size);

// The line from a point of the model to its projection into the plane, in a colour of its own.
void dtarnFileMarkupAddPlainLeader(dtarnFile* job, dvfMarkup* markup, int32_t pointCount,
                                   const double (*points)[3], const double normal[3]);

// `count` (1 or 2) heads one behind the other, from `tip` towards `next`. Without a group they go to
// the node's own mesh.
void dtarnLeaderAddArrowhead(dtarnFile* job, dotGroup* group, const double tip[3],
                             const double next[3], const double normal[3], int32_t count);

// The point in the plane through `origin` that is nearest to `point`.
void dtarnProjectToPlane(double point[3], const double origin[3], const double normal[3]);
