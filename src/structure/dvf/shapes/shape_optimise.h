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

// Prepares the node's shape for writing: makes triangles and lines from exact geometry, cleans the
// meshes, makes levels of detail, and removes what the recipe doesn't want. Also computes the
// node's bounding box. If nothing is left of the shape, it is freed and node->shape is null.
void dvfShapeOptimise(dvfFile* file, dvfAssembly* node);

// ---- Steps of dvfShapeOptimise

// Makes triangles and lines from the exact geometry of the node's shape, within the tessellation
// limits that `file` has at present. What has triangles or lines already keeps them.
void dvfShapeDivide(dvfFile* file, dvfAssembly* node);

void dvfShapeTessellate(dvfFile* file, dvfAssembly* node);  // all before the levels of detail
void dvfShapeTidy(dvfFile* file, dvfAssembly* node);        // all after the levels of detail

// Stores the current tessellation limits of `file` with the node, because those of the file can
// change before the shape gets its triangles. Does nothing if the node has limits already, or if
// the host program has made the triangles. If the product becomes a single shape, `file` first gets
// the limits that fit the size of the node's shape.
void dvfShapeSettleLimits(dvfFile* file, dvfAssembly* node);

// Puts the faces and curve arrays of the node's shape into the order in which they were added.
// Before that, the newest is first. A second call for the same shape does nothing.
void dvfAssemblyRestoreOrder(dvfAssembly* node);

// Makes the triangles of an exact face. A datum plane gets its outline, and triangles only if the
// recipe wants them. Returns true on success, false if that fails.
bool dvfFaceTessellateForOutput(dvfFile* file, dvfAssembly* node, dglFace* face);

// Assigns layers to datums and annotations, and makes the meshes of the annotations' leader lines
// and arrow heads.
void dvfShapeTagDatums(dvfFile* file, dvfShape* shape);
void dvfShapeStrip(const dvfFile* file, dvfShape* shape);
void dvfFaceDropSurface(dglFace* face);  // removes the loops too

// Deletes empty mesh groups, and levels of detail without groups. If nothing is left, deletes the
// whole set, sets `*set` to null and returns true. Returns true for null too, else false.
bool dvfLodSetPruneEmpty(dotLodSet** set);
