// Geometry and material files of scenes, see blocks.h. A geometry file contains the shape of one
// node, a material file the appearances of the whole product.
#pragma once

#include <string>

struct dappFile;
struct dvfAssembly;
struct dvfFile;

// Writes the meshes of a node to a geometry file, in binary form (.bgf) or, if the job's setting
// "outputAsciiOL" is on, as text (.vgf). Returns 0 on success. Returns -1 if the node has no shape,
// or after reporting an error.
int dbgfShapeWrite(dvfFile* file, dvfAssembly* node);

// Writes the materials and textures in `appearances` to a material file (.bmf or .vmf), which has
// the name of the structure file. Returns 0 on success. Returns -1 if `appearances` is null, or
// after reporting an error.
int dbgfMaterialWrite(dvfFile* file, const dappFile* appearances);

// Returns the text by which geometry files and scenes refer to an appearance, such as "frame:red".
std::string dbgfMaterialReference(const dvfFile* file, const char* appearance);
