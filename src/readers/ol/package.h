// Reads packages: files that contain several binary shape files.
#pragma once

#include <cstdint>
#include <vector>

struct dglMSCurve;
struct dvfAssembly;
struct dvfFile;

// Reads the shape with this index, which counts from 0, in the package into a new shape of `node`,
// which must not have one yet. `edges`, unless it is null, receives the shape's edges by their
// numbers in the file, with null for edges that nothing uses. Returns 0, or -1 after reporting an
// error; the node has no shape then.
int dol6PackageShapeRead(dvfFile* file, dvfAssembly* node, const char* name, int32_t index,
                         std::vector<dglMSCurve*>* edges = nullptr);
