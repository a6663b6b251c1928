// Drawings of shapes: HP-GL/2 files (.plt) with a pen for each colour. They show the mesh along the
// axis in which the shape is thinnest.
#pragma once

struct dvfAssembly;
struct dvfFile;

// Draws the shape of a node and registers the drawing as a viewable of the node. Returns 0 on
// success. Returns -1 if the node has no shape, or after it has reported an error.
int dvfHpglShapeWrite(dvfFile* file, dvfAssembly* node);
