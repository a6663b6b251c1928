// Reads the shape files of versions 6 to 9, binary and text. Their records: writers/ol/records.
#pragma once

#include <string_view>
#include <vector>

struct dglMSCurve;
struct dvfAssembly;
struct dvfFile;

// 6 to 9 by the first eight bytes of a file; 0 for those of any other one.
int dol6VersionOf(std::string_view magic);

// Fills a new shape of `node`, which must have none yet, with what the recipe asks for. 0, or -1
// after a report: the node is without a shape then.
//
// `edges`, when given, gets the edges by their numbers in the file, null for those that nothing
// uses. They belong to the shape.
int dol6ReadShapeFile(dvfFile* file, dvfAssembly* node, const char* name, int version,
                      std::vector<dglMSCurve*>* edges = nullptr);
