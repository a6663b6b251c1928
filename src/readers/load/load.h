// Shapes out of files that were written before, of any format that there is a reader for. The first
// bytes of a file tell its format, whatever it is called.
//
// A new format is a line in the table at the top of load.cpp.
#pragma once

#include <cstdint>
#include <vector>

struct dfuFile;
struct dglFace;
struct dglMSCurve;
struct dvfAssembly;
struct dvfFile;

enum dvfLoadOption : uint32_t {
  DVF_LOAD_WRITE = 0x8,          // into the node's file again, unless that has been written
  DVF_LOAD_REDIVIDE = 0x10,      // new triangles for exact faces; "rmSmallFeat" fills small holes
  DVF_LOAD_VISIBLE = 0x20,       // without what lies on a hidden layer
  DVF_LOAD_ALL_HIDDEN = 0x40,    // ... on hidden layers only
  DVF_LOAD_NOT_INSTANCE = 0x400  // with DVF_LOAD_WRITE: not for dvfAssemblyIsInstanceType
  // and DVF_REPLACE_BY_... (structure/dvf/assembly/simplify.h)
};

// The file that the node names, into the node, which must have no shape. 1 when done. 0 without a
// file name, and after a report when reading fails: the node has no shape then.
int dvfAssemblyLoadShape(dvfFile* file, dvfAssembly* node, uint32_t options);

// The same for a file with a full name, as it is.
int dvfAssemblyReadShapeFile(dvfFile* file, dvfAssembly* node, const char* path);

// And tells what the shape has in the order of the file: faces, and edges with null for those that
// nothing uses. They stay the shape's. Both lists may be null.
int dvfAssemblyReadShapeFileCollect(dvfFile* file, dvfAssembly* node, const char* path,
                                    std::vector<dglFace*>* faces, std::vector<dglMSCurve*>* edges);

enum dvfShapeFileKind : int32_t {
  DVF_SHAPE_FILE_UNKNOWN = 0,
  DVF_SHAPE_FILE_BIZ2 = 2,
  DVF_SHAPE_FILE_PACKAGE = 3,
  DVF_SHAPE_FILE_OL_V4 = 4,
  DVF_SHAPE_FILE_OL_V5 = 5,
  DVF_SHAPE_FILE_OL_V6 = 6,
  DVF_SHAPE_FILE_OL_V7 = 7,
  DVF_SHAPE_FILE_OL_V8 = 10,
  DVF_SHAPE_FILE_OL_V9 = 11,
  DVF_SHAPE_FILE_KSG = 12,
  DVF_SHAPE_FILE_FUTURE_KSG = 14,
};

// By the first bytes of `stream`, which stands at its start. `text` tells the form of .ol and .ksg
// files.
dvfShapeFileKind dvfFileIdentifyShapeFile(dfuFile* stream, bool* text);

// For the structure model (structure/dvf/readers.h).
void dvfReadersInit();
