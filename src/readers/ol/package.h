// Packages: several binary shape files in one.
#pragma once

#include <cstdint>
#include <vector>

struct dglMSCurve;
struct dvfAssembly;
struct dvfFile;

// Fills a new shape of `node`, which must have none yet, with the shape at `index`. 0, or -1 after a
// report: the node is without a shape then. `edges`: reader.h.
int dol6PackageShapeRead(dvfFile* file, dvfAssembly* node, const char* name, int32_t index,
                         std::vector<dglMSCurve*>* edges = nullptr);
