// Inside the library: where the meshes of a level of detail are stored. Either each face and curve
// has its own, or a body has them all, joined by appearance.
//
// A level is selected by its near distance. kLodEvery (mesh/dot/lod.h) selects all levels.
#pragma once

#include <cstdint>

struct dotLodSet;
struct dvfLodSettings;
struct dvfShape;

// Moves the meshes of one level of detail from all faces and curves into their bodies. Each level
// is shown from a certain distance of the viewer on; `distance` selects the level by this value.
void dvfShapeGatherLods(const dvfLodSettings& settings, dvfShape* shape, float distance);

// Copies the meshes of the level of detail that is shown from the distance `fromDistance` of the
// viewer on. The copy is shown from `newDistance` on, and the original only up to there. The
// locations are values of dvfLodLevel::locn: 0 if the meshes of a level are gathered in the bodies,
// else each face and curve keeps its own. If both are equal, each copy stays at its face or curve,
// else the copies are gathered in the bodies. Returns `newDistance`.
float dvfShapeCopyLodLevel(const dvfLodSettings& settings, dvfShape* shape, float fromDistance,
                           int32_t fromLocation, int32_t toLocation, float newDistance);

// These functions move or copy the meshes of a level of detail from one owner to another, such as
// from a face to its body. Each level is shown from a certain distance of the viewer on, by which
// it is selected here.
void dvfLodSetMoveLods(dvfShape* shape, float distance, dotLodSet* from, dotLodSet* to);
void dvfLodSetCopyLods(dvfShape* shape, float fromDistance, dotLodSet* from, float newDistance,
                       dotLodSet* to);
