// Inside the library: prepares a complete shape for its writers.
//
// Exact faces and curves become triangles and lines. Datums and annotations get their layers. The
// meshes are cleaned and get levels of detail (lod_generate.h). Finally everything is removed that
// the recipe doesn't want in the file.
#pragma once

struct dglFace;
struct dotLodSet;
struct dvfAssembly;
struct dvfFile;
struct dvfShape;

// Does all this and computes the node's bounding box. If nothing is left of the shape, it is freed,
// so test node->shape afterwards.
void dvfShapeOptimise(dvfFile* file, dvfAssembly* node);

// ---- Steps of dvfShapeOptimise

void dvfShapeTessellate(dvfFile* file, dvfAssembly* node);  // all before the levels of detail
void dvfShapeTidy(dvfFile* file, dvfAssembly* node);        // all after the levels of detail

// Stores the current limits of the tessellation with the node, unless it has some already or the
// host has made the triangles of its exact faces.
void dvfShapeSettleLimits(dvfFile* file, dvfAssembly* node);

// Puts faces and curve arrays back into the order in which they were added. A second call for the
// same shape does nothing.
void dvfAssemblyRestoreOrder(dvfAssembly* node);

// Gives an exact face its triangles, or a datum its outline. Returns false if that fails.
bool dvfFaceTessellateForOutput(dvfFile* file, dvfAssembly* node, dglFace* face);

// Puts datums and annotations on their layers, and makes the meshes of leaders.
void dvfShapeTagDatums(dvfFile* file, dvfShape* shape);
void dvfShapeStrip(const dvfFile* file, dvfShape* shape);
void dvfFaceDropSurface(dglFace* face);  // removes the loops too

// Deletes groups without content and levels without groups. If nothing is left, deletes the set and
// sets `*set` to null. Returns true if there is no set afterwards.
bool dvfLodSetPruneEmpty(dotLodSet** set);
