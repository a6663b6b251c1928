// Loads shapes from existing files of any format for which there is a reader. The first bytes of a
// file determine its format, whatever its name is.
//
// For a new format, add a line to the table at the top of load.cpp.
#pragma once

#include <cstdint>
#include <vector>

struct dfuFile;
struct dglFace;
struct dglMSCurve;
struct dvfAssembly;
struct dvfFile;

enum dvfLoadOption : uint32_t {
  DVF_LOAD_WRITE = 0x8,          // write to the node's file again, unless that was done
  DVF_LOAD_REDIVIDE = 0x10,      // make new triangles for exact faces; "rmSmallFeat" fills holes
  DVF_LOAD_VISIBLE = 0x20,       // leave out what is on a hidden layer
  DVF_LOAD_ALL_HIDDEN = 0x40,    // with DVF_LOAD_VISIBLE: only if all of its layers are hidden
  DVF_LOAD_NOT_INSTANCE = 0x400  // with DVF_LOAD_WRITE: not for dvfAssemblyIsInstanceType
  // Also DVF_REPLACE_BY_... (structure/dvf/assembly/simplify.h).
};

// Loads the shape file that the node names into the node, which must not have a shape yet. Returns
// 1 on success. Returns 0 when the node names no file or, after a reported error, when reading
// fails; the node has no shape then.
int dvfAssemblyLoadShape(dvfFile* file, dvfAssembly* node, uint32_t options);

// Reads the shape file with this full name into the node, without changing the shape. Returns 1 on
// success and 0 after it has reported an error.
int dvfAssemblyReadShapeFile(dvfFile* file, dvfAssembly* node, const char* path);

// Reads a shape file like dvfAssemblyReadShapeFile, and lists the shape's faces and edges in the
// order of the file, with null for edges that nothing uses. They still belong to the shape. Both
// lists may be null.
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

// Identifies a file by its first bytes; `stream` has to be at its start. `text` says whether an .ol
// or .ksg file is a text file.
dvfShapeFileKind dvfFileIdentifyShapeFile(dfuFile* stream, bool* text);

// Makes the readers available to the structure model (structure/dvf/readers.h).
void dvfReadersInit();
