// Geometry and material files of scenes (blocks.h): the shape of one node, and the appearances of
// the whole product.
#pragma once

#include <string>

struct dappFile;
struct dvfAssembly;
struct dvfFile;

// The node's meshes, binary (.bgf) or with "outputAsciiOL" as text (.vgf). 0 when the file was
// written, -1 when not: then it was reported, unless the node has no shape.
int dbgfShapeWrite(dvfFile* file, dvfAssembly* node);

// The materials and textures of a table (.bmf or .vmf) under the name of the structure file. The
// same results; -1 without a table.
int dbgfMaterialWrite(dvfFile* file, const dappFile* appearances);

// "frame:red", as geometry files and scenes refer to an appearance.
std::string dbgfMaterialReference(const dvfFile* file, const char* appearance);
