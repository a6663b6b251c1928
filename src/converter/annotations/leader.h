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

// Returns whether the job's shape files store the leaders of annotations in a plane as records,
// which name the item at which the leader points. Otherwise these leaders are stored as mere lines.
bool dtarnFileHasLeaderRecords(const dtarnFile* job);

// Returns the code in the output (mesh/dot/text/leader_arrow.h) for an arrow type of the host. The
// arrow is at the end of a leader, the line from an annotation to an item. `itemType` is the type
// of this item (ZEM_ITEM_...), or -1.
uint8_t dtarnLeaderGetArrowType(const dtarnFile* job, int32_t hostType, int32_t itemType);

// A leader is a line from an annotation to an item. Sets the length and width of its arrowheads.
// Both are proportional to `size`, the height of the annotation's text.
void dtarnLeaderArrowSizeSet(const dtarnFile* job, dvfMarkupLeader* leader, double size);

// A leader, the line from an annotation in a plane to an item of the model.
struct dtarnLeader {
  double points[3][3];     // on the model, at the annotation, and where its elbow ends
  bool hasElbow;           // whether the third point is used
  ZemSelection selection;  // the item at which it points; may be null
  int32_t hostArrow;       // kNoHostArrow for none
};
constexpr int32_t kNoHostArrow = 4;

// A leader is a line from an annotation to the item at which it points. Adds a leader to an
// annotation in a plane, as a record that names this item or as a mere line. With `projects`, the
// leader ends in the annotation plane instead of on the model, and a line without arrowheads leads
// from there to the model.
void dtarnMarkupAddPlanarLeader(dtarnFile* job, dvfMarkup* markup, dtarnLeader leader,
                                const ZemPlaneFrame& frame, bool projects, double size);

// A leader is a line from an annotation to the item at which it points. Adds a leader to an
// annotation that faces the viewer. `points` are the two ends of the line, on the model and at the
// text.
void dtarnMarkupAddFloatingLeader(dtarnFile* job, dvfMarkup* markup, ZemSelection selection,
                                  int32_t hostArrow, const double (*points)[3], bool usesSection);

// A leader is a line from an annotation to an item. Adds a leader to `markup` as a record, which
// also names the item, in the current colour. Returns the record. `startArrow` is the code of its
// arrowhead, 0 for none. If the leader ends in the annotation plane instead of on the model,
// `projectedFrom` is the point on the model. Otherwise it is null.
dvfMarkupLeader* dtarnMarkupAddLeaderRecord(dtarnFile* job, dvfMarkup* markup, uint8_t startArrow,
                                            int32_t pointCount, const double (*points)[3],
                                            const dtarnReferenceIds& reference,
                                            const double* projectedFrom, double size);

// A leader is a line from an annotation to the item at which it points. Adds a leader to the
// annotation as a mere line, without a record of that item. `startArrow` and `endArrow` are the
// arrowheads at its ends, 0 for none. If a point is invalid, the whole line is left out.
void dtarnFileMarkupAddLeader(dtarnFile* job, dvfMarkup* markup, uint8_t startArrow,
                              uint8_t endArrow, int32_t pointCount, const double (*points)[3],
                              const double normal[3], double size);

// Adds a line without arrowheads, in a colour of its own. It connects a point on the model with the
// point above it in the annotation plane.
void dtarnFileMarkupAddPlainLeader(dtarnFile* job, dvfMarkup* markup, int32_t pointCount,
                                   const double (*points)[3], const double normal[3]);

// Draws `count` (1 or 2) arrowheads, one behind the other, from `tip` towards `next`. They are
// added to the mesh `group` or, if that is null, to the mesh of the structure node itself.
void dtarnLeaderAddArrowhead(dtarnFile* job, dotGroup* group, const double tip[3],
                             const double next[3], const double normal[3], int32_t count);

// Moves `point` to the nearest point of the plane that contains `origin`.
void dtarnProjectToPlane(double point[3], const double origin[3], const double normal[3]);
