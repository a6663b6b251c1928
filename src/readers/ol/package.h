// Reads packages: files that contain several binary shape files.
#pragma once

#include <cstdint>
#include <vector>

struct dglMSCurve;
struct dvfAssembly;
struct dvfFile;

// Reads the shape at `index` into a new shape of `node`, which must not have one yet. Returns 0, or
// -1 after it has reported an error; the node has no shape then. reader.h explains `edges`.
int dol6PackageShapeRead(dvfFile* file, dvfAssembly* node, const char* name, int32_t index,
                         std::vector<dglMSCurve*>* edges = nullptr);
