// Reads shape files (.ol) of versions 6 to 9, binary and text. writers/ol/records describes their
// records.
#pragma once

#include <string_view>
#include <vector>

struct dglMSCurve;
struct dvfAssembly;
struct dvfFile;

// Returns the version of a shape file, 6 to 9. `magic` is the first eight bytes of the file.
// Returns 0 when the file has another format.
int dol6VersionOf(std::string_view magic);

// Reads a file into a new shape of `node`, which must not have one yet. The shape gets only what
// the recipe asks for. Returns 0, or -1 after reporting an error; the node has no shape then.
//
// `edges`, unless it is null, receives the shape's edges by their numbers in the file, with null
// for edges that nothing uses.
int dol6ReadShapeFile(dvfFile* file, dvfAssembly* node, const char* name, int version,
                      std::vector<dglMSCurve*>* edges = nullptr);
