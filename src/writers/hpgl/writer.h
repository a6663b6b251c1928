// Drawings of shapes: HP-GL/2 files (.plt) with a pen for each colour. They show the mesh along the
// axis in which the shape is thinnest.
#pragma once

struct dvfAssembly;
struct dvfFile;

// Draws the shape of a node to a file, and adds the file to the node's list of drawings. Returns 0
// on success. Returns -1 if the node has no shape, or after reporting an error.
int dvfHpglShapeWrite(dvfFile* file, dvfAssembly* node);
