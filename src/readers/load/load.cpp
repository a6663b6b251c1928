#include "readers/load/load.h"

#include <cstring>
#include <string>
#include <string_view>

#include "foundation/dfu/file.h"
#include "foundation/dpg/error.h"
#include "foundation/drcp/recipe.h"
#include "platform/plat/ascii.h"
#include "platform/plat/file.h"
#include "readers/biz/reader.h"
#include "readers/content.h"
#include "readers/ksg/reader.h"
#include "readers/load/clean.h"
#include "readers/ol/package.h"
#include "readers/ol/reader.h"
#include "readers/ol4/reader.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/simplify.h"
#include "structure/dvf/driver_hooks.h"
#include "structure/dvf/file.h"
#include "structure/dvf/journal/journal.h"
#include "structure/dvf/names/output_place.h"
#include "structure/dvf/output/output.h"
#include "structure/dvf/readers.h"
#include "structure/dvf/shapes/shape_optimise.h"
#include "structure/dvf/shapes/shape_walk.h"
#include "writers/shared/output_file.h"

namespace {

// ---- The formats

using Edges = std::vector<dglMSCurve*>;

template <int kVersion>
bool readOl(dvfFile* file, dvfAssembly* node, const char* path, Edges* edges) {
  return dol6ReadShapeFile(file, node, path, kVersion, edges) == 0;
}

bool readBiz2(dvfFile* file, dvfAssembly* node, const char* path, Edges*) {
  return dbgfShapeRead(file, node, path) == 0;
}

bool readKsg(dvfFile* file, dvfAssembly* node, const char* path, Edges*) {
  return dksgShapeRead(file, node, path) == 0;
}

// Reads a shape from a package, a file with several shapes. The node refers to it by the package's
// name and an index that counts from 0, such as "frame.ol" and 2. Afterwards the node has a single
// name instead, "frame_i2.???", under which the shape can be written to a file of its own.
bool readFromPackage(dvfFile* file, dvfAssembly* node, const char* path, Edges* edges) {
  if (dol6PackageShapeRead(file, node, path, node->shapeIndex, edges) != 0) return false;
  if (!node->shapeFileName) return true;
  std::string name = node->shapeFileName;
  if (name.size() > 3 && plat::IsSameIgnoringCase(&name[name.size() - 3], ".ol")) {
    name.resize(name.size() - 3);
  }
  name += "_i" + std::to_string(node->shapeIndex) + ".???";
  dvfAssemblySetShapeFileName(node, name.c_str());
  node->shapeIndex = 0;
  return true;
}

// A function that reads a shape file of one format into the node. It returns false after reporting
// an error; the node has no shape then. `edges`, unless it is null, receives the shape's edges in
// the order of the file.
using Read = bool (*)(dvfFile* file, dvfAssembly* node, const char* path, Edges* edges);

constexpr struct {
  dvfShapeFileKind kind;
  Read read;
} kFormats[] = {
    {DVF_SHAPE_FILE_BIZ2, readBiz2},         {DVF_SHAPE_FILE_PACKAGE, readFromPackage},
    {DVF_SHAPE_FILE_OL_V4, dol5ShapeReadV4}, {DVF_SHAPE_FILE_OL_V5, dol5ShapeReadV5},
    {DVF_SHAPE_FILE_OL_V6, readOl<6>},       {DVF_SHAPE_FILE_OL_V7, readOl<7>},
    {DVF_SHAPE_FILE_OL_V8, readOl<8>},       {DVF_SHAPE_FILE_OL_V9, readOl<9>},
    {DVF_SHAPE_FILE_KSG, readKsg},
};

// The folders in which shape files may lie. `ending` replaces the "???" at the end of a name that
// doesn't say which format the file has.
constexpr struct {
  dvfOutputFolder folder;
  const char* ending;
} kPlaces[] = {{DVF_FOLDER_VIEWER, "ol"},
               {DVF_FOLDER_VIEWER, "ksg"},
               {DVF_FOLDER_GEOMETRY, "bgf"},
               {DVF_FOLDER_GEOMETRY, "vgf"}};

// ---- What a file is

// Returns the value of an attribute in an XML tag such as <file version="0100">, or an empty text
// when the tag doesn't have it.
std::string attributeOf(const std::string& element, const std::string& name) {
  const size_t start = element.find(" " + name + "=\"");
  if (start == std::string::npos) return "";
  const size_t value = start + name.size() + 3;
  return element.substr(value, element.find('"', value) - value);
}

dvfShapeFileKind kindOfVersion(std::string_view version) {
  return version.starts_with("01") ? DVF_SHAPE_FILE_KSG : DVF_SHAPE_FILE_FUTURE_KSG;
}

dvfShapeFileKind kindOfTextKsg(dfuFile* stream, std::string element, bool* text) {
  constexpr size_t kLongest = 1000;
  while (element.find('>') == std::string::npos && element.size() < kLongest) {
    const int next = dfuFileReadChar(stream);
    if (next < 0) break;
    element += static_cast<char>(next);
  }
  const std::string version = attributeOf(element, "version");
  if (attributeOf(element, "type") != "KSG" || version.empty()) return DVF_SHAPE_FILE_UNKNOWN;
  *text = true;
  return kindOfVersion(version);
}

dvfShapeFileKind kindOfOl(std::string_view magic) {
  constexpr dvfShapeFileKind kKinds[] = {DVF_SHAPE_FILE_OL_V6, DVF_SHAPE_FILE_OL_V7,
                                         DVF_SHAPE_FILE_OL_V8, DVF_SHAPE_FILE_OL_V9};
  const int version = dol6VersionOf(magic);
  return version ? kKinds[version - 6] : DVF_SHAPE_FILE_UNKNOWN;
}

}  // namespace

dvfShapeFileKind dvfFileIdentifyShapeFile(dfuFile* stream, bool* text) {
  constexpr size_t kSize = 10;
  std::string magic;
  for (int next; magic.size() < kSize && (next = dfuFileReadChar(stream)) >= 0;) {
    magic += static_cast<char>(next);
  }
  magic.resize(kSize);
  *text = false;
  if (magic.starts_with("KS-KSG")) return kindOfVersion(std::string_view(magic).substr(6));
  if (magic.starts_with("<KS_FILE ")) return kindOfTextKsg(stream, magic, text);
  if (const dvfShapeFileKind kind = kindOfOl(magic)) {
    const char form = magic[8];
    *text = form == 'A';
    return form == 'A' || form == 'B' ? kind : DVF_SHAPE_FILE_UNKNOWN;
  }
  if (magic.starts_with("KVR-PL01")) return DVF_SHAPE_FILE_PACKAGE;
  if (magic.starts_with("KVR-BIZ2")) return DVF_SHAPE_FILE_BIZ2;
  // This is a .gbf file, for which there is no reader. It begins like the oldest .ol files, so it
  // is excluded first.
  if (magic == std::string_view("\xFE\0\3\0\0\0\1\0\6\0", kSize)) return DVF_SHAPE_FILE_UNKNOWN;
  const auto first = static_cast<uint8_t>(magic[0]);
  if (first < 0xFE) return DVF_SHAPE_FILE_UNKNOWN;
  return magic[1] == 'Z' ? DVF_SHAPE_FILE_OL_V5 : DVF_SHAPE_FILE_OL_V4;
}

// ---- Reading

namespace {

// Finds out the format of a file, and returns the function that reads this format, or null after
// reporting an error.
Read findReader(const dvfFile* file, const char* path) {
  dfuFile* stream = openShapeFile(file, path);
  if (!stream) {
    dpgError(11155, 1, "Failed to open ol file [%s]\n", path);
    return nullptr;
  }
  const char* slash = strrchr(path, '/');
  dvfDriver.stageReport(DVF_STAGE_SHORT,
                        (std::string("Loading ") + (slash ? slash + 1 : path)).c_str());
  bool text = false;
  const dvfShapeFileKind kind = dvfFileIdentifyShapeFile(stream, &text);
  dfuFileClose(stream);
  if (kind == DVF_SHAPE_FILE_FUTURE_KSG) {
    dpgError(1, 1, "Future version of OL file format not supported\n");
    return nullptr;
  }
  if (kind == DVF_SHAPE_FILE_KSG && text) {
    dpgError(1, 1, "Support of ASCII KSG not yet implemented\n");
    return nullptr;
  }
  for (const auto& format : kFormats) {
    if (format.kind == kind) return format.read;
  }
  dpgError(11157, 1, "Failed to identify type of file for [%s]\n", path);
  return nullptr;
}

bool readShape(dvfFile* file, dvfAssembly* node, const char* path, Edges* edges) {
  const Read read = findReader(file, path);
  if (!read || !read(file, node, path, edges)) return false;
  dvfAssemblyRestoreOrder(node);
  dvfDriver.progressComplete();
  return true;
}

bool readWithoutDatums(dvfFile* file, dvfAssembly* node, const char* path) {
  if (!readShape(file, node, path, nullptr)) return false;
  if (!(file->stateFlags & DVF_STATE_KEEP_DATUMS)) dvfAssemblyRemoveDatumFaces(file, node);
  return true;
}

// Returns the full name of the node's shape file. The possible folders and endings are tried in
// turn, and the first existing file is taken.
std::string pathOf(const dvfFile* file, const dvfAssembly* node) {
  for (const auto& [folder, ending] : kPlaces) {
    std::string path = writers::shapePath(file, node, folder, ending);
    if (plat::Exists(dvfFileWrittenOutput(file, path).c_str())) return path;
  }
  return writers::shapePath(file, node, kPlaces[0].folder, kPlaces[0].ending);
}

class OutputFlags {
 public:
  OutputFlags(dvfFile* file, uint32_t more) : file_(file), flags_(file->outputFlags) {
    file->outputFlags |= more;
  }
  ~OutputFlags() { file_->outputFlags = flags_; }
  OutputFlags(const OutputFlags&) = delete;

 private:
  dvfFile* file_;
  uint32_t flags_;
};

constexpr uint32_t kReplace = DVF_REPLACE_BY_BOX | DVF_REPLACE_BY_POINT | DVF_REPLACE_BY_LABEL;

// Reads the shape of a node. `options` combines values of dvfLoadOption. If they need exact
// geometry, that is read as well, even if the recipe doesn't want it in the output. With
// `fillHoles`, so are the edges of the faces (the wireframe), along which holes are found. Returns
// false if the shape can't be read.
bool readFor(dvfFile* file, dvfAssembly* node, uint32_t options, bool fillHoles) {
  constexpr uint32_t kExact =
      uint32_t{DVF_LOAD_REDIVIDE} | DVF_REPLACE_BY_BOX | DVF_REPLACE_BY_POINT;
  uint32_t outputs = 0;
  if (options & kExact) outputs |= DVF_OUTPUT_ANALYTICAL;
  if (options & kExact && fillHoles) outputs |= DVF_OUTPUT_WIREFRAME;
  const OutputFlags changed(file, outputs);
  return readWithoutDatums(file, node, pathOf(file, node).c_str());
}

}  // namespace

int dvfAssemblyReadShapeFile(dvfFile* file, dvfAssembly* node, const char* path) {
  if (!readWithoutDatums(file, node, path)) return 0;
  dvfAssemblyIndexFaces(file, node);
  return 1;
}

int dvfAssemblyReadShapeFileCollect(dvfFile* file, dvfAssembly* node, const char* path,
                                    std::vector<dglFace*>* faces, std::vector<dglMSCurve*>* edges) {
  if (faces) faces->clear();
  if (edges) edges->clear();
  if (!readShape(file, node, path, edges)) return 0;
  dvfAssemblyIndexFaces(file, node);
  if (!faces) return 1;
  dvfForEachContainer(node->shape, [faces](const dvfContainer* container) {
    for (dglFace* face = container->faces; face; face = face->next) faces->push_back(face);
  });
  return 1;
}

int dvfAssemblyLoadShape(dvfFile* file, dvfAssembly* node, uint32_t options) {
  if (!node->shapeFileName || !dvfFileFinishShapes(file)) return 0;
  const dregNode* adapter = file->recipe->adapter;
  const bool fillHoles = drcpFileGetInteger(adapter, "rmSmallFeat", 0) != 0;
  if (!readFor(file, node, options, fillHoles)) return 0;

  if (options & DVF_LOAD_VISIBLE) {
    dvfAssemblyRemoveHiddenLayerItems(file, node, !(options & DVF_LOAD_ALL_HIDDEN));
  }
  if (options & kReplace) {
    dvfAssemblyReplaceByBox(file, node, options & kReplace);
  } else if (options & DVF_LOAD_REDIVIDE) {
    int32_t faces;
    if (fillHoles) {
      dvfAssemblyRemoveSmallFeatures(node, drcpFileGetDouble(adapter, "rmSmallFeatPerc", 0.05),
                                     &faces);
    }
    dvfAssemblyRetessellateFaces(file, node, 0, &faces);
  }
  dvfAssemblyIndexFaces(file, node);
  const bool isExcluded = options & DVF_LOAD_NOT_INSTANCE && dvfAssemblyIsInstanceType(node);
  if (options & DVF_LOAD_WRITE && !isExcluded) dvfFileOutputAssemblyShape(file, node);
  return 1;
}

void dvfReadersInit() { dvfReaders.loadShape = dvfAssemblyLoadShape; }
