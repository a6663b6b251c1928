// Inside the library: where the meshes of a level of detail are stored. Either each face and curve
// has its own, or a body has them all, joined by appearance.
//
// A level is selected by its near distance. kLodEvery (mesh/dot/lod.h) selects all levels.
#pragma once

#include <cstdint>

struct dotLodSet;
struct dvfLodSettings;
struct dvfShape;

// Moves the level at `distance` from each face and curve into its body.
void dvfShapeGatherLods(const dvfLodSettings& settings, dvfShape* shape, float distance);

// Copies the level at `fromDistance` to `newDistance`, where the original then ends. The locations
// are values of dvfLodLevel::locn: if they are equal, each copy stays on its face or curve, else
// the copies are gathered in the bodies. Returns `newDistance`.
float dvfShapeCopyLodLevel(const dvfLodSettings& settings, dvfShape* shape, float fromDistance,
                           int32_t fromLocation, int32_t toLocation, float newDistance);

// These functions move or copy a level from one set of meshes to another.
void dvfLodSetMoveLods(dvfShape* shape, float distance, dotLodSet* from, dotLodSet* to);
void dvfLodSetCopyLods(dvfShape* shape, float fromDistance, dotLodSet* from, float newDistance,
                       dotLodSet* to);
