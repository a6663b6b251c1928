// Inside the library: where the levels of detail of a shape stand. On each face and curve, or
// gathered in their bodies, where one mesh holds everything of one appearance.
//
// Levels are chosen by their near distance; kLodEvery (mesh/dot/lod.h) takes all.
#pragma once

#include <cstdint>

struct dotLodSet;
struct dvfLodSettings;
struct dvfShape;

// Moves the level of every element into its body.
void dvfShapeGatherLods(const dvfLodSettings& settings, dvfShape* shape, float distance);

// Makes a level at `newDistance`, where the copied one ends from now on. The locations are those of
// dvfLodLevel: equal ones leave each mesh where it is, different ones gather the copies. Returns
// `newDistance`.
float dvfShapeCopyLodLevel(const dvfLodSettings& settings, dvfShape* shape, float fromDistance,
                           int32_t fromLocation, int32_t toLocation, float newDistance);

// The steps for one set of meshes.
void dvfLodSetMoveLods(dvfShape* shape, float distance, dotLodSet* from, dotLodSet* to);
void dvfLodSetCopyLods(dvfShape* shape, float fromDistance, dotLodSet* from, float newDistance,
                       dotLodSet* to);
