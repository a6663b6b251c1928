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
  // These options can be combined with one of the flags DVF_REPLACE_BY_...
  // (structure/dvf/assembly/simplify.h). The shape is then replaced by its box or by a point after
  // it was read.
};

// Loads the shape file whose name the node has. The node must not have a shape yet. Returns 1 on
// success. Returns 0 when the node has no such name, or after reporting that reading has failed;
// the node has no shape then.
int dvfAssemblyLoadShape(dvfFile* file, dvfAssembly* node, uint32_t options);

// Reads the shape file `path`, which is a full name, into the node. The whole shape is read and
// isn't simplified. Returns 1, or 0 after reporting an error.
int dvfAssemblyReadShapeFile(dvfFile* file, dvfAssembly* node, const char* path);

// Reads the shape file `path`, which is a full name, into the node, and lists the faces and edges
// of the shape in the order of the file. An edge that nothing uses is null in the list. The listed
// objects still belong to the shape. Pass null for a list that you don't need. Returns 1, or 0
// after reporting an error.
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

// Returns the format of a shape file, which is recognised by its first bytes. `stream` must be at
// the start of the file. `text` receives whether an .ol or .ksg file is a text file.
dvfShapeFileKind dvfFileIdentifyShapeFile(dfuFile* stream, bool* text);

// Fills the table of functions through which the structure model reads shape files
// (structure/dvf/readers.h).
void dvfReadersInit();
