// Reads shape files (.ol) of the two oldest versions. writers/ol4/tokens.h explains their keywords.
//
// Version 4 is a single stream of records. Version 5, which isn't written any more, has a directory
// of compressed streams:
//   1 1      0xFF or, big-endian, 0xFE; 'Z'
//   4        length of a text, then the text: "5.0"
//   1 8      '`', unused
//   4 4 4    number of entries, words of an entry, offset of the 51st and the following entries
//            each entry: two unused words; start and end of exact geometry, then of triangles
// Both streams of an entry may refer to the same face by its number.
#pragma once

#include <vector>

struct dglMSCurve;
struct dvfAssembly;
struct dvfFile;

// Read a file as the shape of `node`. Exact geometry of version 5 is read only when the recipe
// wants it. They return false after reporting an error; the node has no shape then. A node that
// already has a shape is refused. `edges`, unless it is null, receives the shape's curves in the
// order of the file.
bool dol5ShapeReadV4(dvfFile* file, dvfAssembly* node, const char* path,
                     std::vector<dglMSCurve*>* edges);
bool dol5ShapeReadV5(dvfFile* file, dvfAssembly* node, const char* path,
                     std::vector<dglMSCurve*>* edges);
