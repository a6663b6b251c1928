// Reads shape files (.ol) of the two oldest versions. Their keywords are told in writers/ol4/tokens.h.
//
// Version 4 is one stream of them. Version 5, which isn't written any more, has a directory of
// compressed streams:
//   1 1      0xFF or, big-endian, 0xFE; 'Z'
//   4        length of a text, then the text: "5.0"
//   1 8      '`', unused
//   4 4 4    number of entries, their size in words, where those from the 51st on are
//            the entries: two unused words, where exact geometry starts and ends, where triangles do
// Both streams of an entry may name the same face.
#pragma once

#include <vector>

struct dglMSCurve;
struct dvfAssembly;
struct dvfFile;

// The file becomes the node's shape; exact geometry of version 5 only when the recipe wants it.
// False after a report: then the node has no shape. A node that has one is refused. `edges` gets the
// curves in the order of the file; they stay the shape's. It may be null.
bool dol5ShapeReadV4(dvfFile* file, dvfAssembly* node, const char* path,
                     std::vector<dglMSCurve*>* edges);
bool dol5ShapeReadV5(dvfFile* file, dvfAssembly* node, const char* path,
                     std::vector<dglMSCurve*>* edges);
