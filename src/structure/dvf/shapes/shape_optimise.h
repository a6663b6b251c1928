// Inside the library: what happens to a shape between its last triangle and its writer.
//
// Exact faces and curves become triangles and lines, datums and annotations get their layers, the
// meshes are cleaned and get levels of detail (lod_generate.h), and what the recipe doesn't want in
// the file goes.
#pragma once

struct dglFace;
struct dotLodSet;
struct dvfAssembly;
struct dvfFile;
struct dvfShape;

// All of it, with the node's bounding box. A shape with nothing left is freed: test node->shape
// afterwards.
void dvfShapeOptimise(dvfFile* file, dvfAssembly* node);

// ---- Its steps

void dvfShapeTessellate(dvfFile* file, dvfAssembly* node);  // up to the bounding box
void dvfShapeTidy(dvfFile* file, dvfAssembly* node);        // after the levels of detail

// The node keeps the limits at work as those of its shape, unless it has some already or the host
// divided its exact faces.
void dvfShapeSettleLimits(dvfFile* file, dvfAssembly* node);

// Faces and curve arrays back in the order in which they were added. Once for a node.
void dvfAssemblyRestoreOrder(dvfAssembly* node);

// Gives an exact face of the node its triangles, or a datum its outline. False when that fails.
bool dvfFaceTessellateForOutput(dvfFile* file, dvfAssembly* node, dglFace* face);

void dvfShapeTagDatums(dvfFile* file, dvfShape* shape);  // strokes the leaders of annotations, too
void dvfShapeStrip(const dvfFile* file, dvfShape* shape);
void dvfFaceDropSurface(dglFace* face);  // and the loops

// Drops groups without content and levels without groups. A set with nothing left is deleted and
// `set` cleared. True when there is none (any more).
bool dvfLodSetPruneEmpty(dotLodSet** set);
