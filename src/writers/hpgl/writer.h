// Drawings of shapes: HP-GL/2 files (.plt) that show the meshes from one side, on which axis the
// shape is thinnest, with a pen for each colour.
#pragma once

struct dvfAssembly;
struct dvfFile;

// Draws the node's shape and notes the drawing on the node. 0, or -1 when it failed: then it was
// reported, unless the node has no shape.
int dvfHpglShapeWrite(dvfFile* file, dvfAssembly* node);
