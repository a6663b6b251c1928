// The settings of a structure file, which come from its recipe, its job and the driver.
//
// The record can be copied. Another structure file of the same job takes over all settings with
//
//   static_cast<dvfFileSettings&>(*other) = *file;
//
// Afterwards both files share only the names in use, so neither overwrites files of the other.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "foundation/dpg/memory.h"
#include "geometry/dgl/settings.h"
#include "structure/dvf/levels/lod_settings.h"
#include "structure/dvf/names/range_list.h"

struct dvfAssembly;
struct dvfFile;
struct dvfNameCache;
class dvfOutputFiles;

// What the job writes, as set in the recipe. For example, "outputAnnotFloat" = 1 sets
// DVF_OUTPUT_ANNOT_FLOAT.
enum dvfOutputFlag : uint32_t {
  DVF_OUTPUT_SOURCE = 0x1,
  DVF_OUTPUT_AUTHOR_STATE = 0x2,
  DVF_OUTPUT_DRAWING = 0x4,
  DVF_OUTPUT_LINK = 0x8,
  DVF_OUTPUT_SINGLE_SHAPE = 0x10,
  DVF_OUTPUT_ANALYTICAL = 0x20,
  DVF_OUTPUT_TESSELLATION = 0x40,
  DVF_OUTPUT_TEXT_AS_LINES = 0x80,
  DVF_OUTPUT_KS_DATUM_LAYER = 0x100,
  DVF_OUTPUT_DATUM_PLANE_FACE = 0x200,
  DVF_OUTPUT_ASCII_ED = 0x400,
  DVF_OUTPUT_ASCII_OL = 0x800,
  DVF_OUTPUT_GZIP_CGM = 0x1000,
  DVF_OUTPUT_GZIP_DWG = 0x2000,
  DVF_OUTPUT_GZIP_HPGL = 0x4000,
  DVF_OUTPUT_SIDED_1 = 0x8000,
  DVF_OUTPUT_SIDED_2 = 0x10000,
  DVF_OUTPUT_SUB_COMPONENT = 0x20000,
  DVF_OUTPUT_MASS_PROPS = 0x40000,
  DVF_OUTPUT_SOLID = 0x80000,
  DVF_OUTPUT_WIREFRAME = 0x100000,
  DVF_OUTPUT_CURVE = 0x200000,
  DVF_OUTPUT_COSMETIC_GEOM = 0x400000,
  DVF_OUTPUT_DATUM_QUILT = 0x800000,
  DVF_OUTPUT_DATUM_PLANE = 0x1000000,
  DVF_OUTPUT_DATUM_CURVE = 0x2000000,
  DVF_OUTPUT_DATUM_POINT = 0x4000000,
  DVF_OUTPUT_DATUM_AXIS = 0x8000000,
  DVF_OUTPUT_DATUM_CSYS = 0x10000000,
  DVF_OUTPUT_ANNOT_PLANAR = 0x20000000,
  DVF_OUTPUT_ANNOT_FLOAT = 0x40000000,
  DVF_OUTPUT_ANNOT_SCREEN = 0x80000000,
};

enum dvfOptionFlag : uint32_t {
  DVF_OPTION_BORROWED_RECIPE = 0x1,  // the caller owns the recipe; also: shapes aren't optimised
  DVF_OPTION_DOUBLE_PRECISION = 0x100,
  DVF_OPTION_HOST_EDGES = 0x200,
  DVF_OPTION_PACKAGE = 0x400,    // output goes through a temporary folder in `packageDirectory`
  DVF_OPTION_NO_SHAPES = 0x800,  // dvfFileGenerateOutput doesn't write shapes

  // Flags that only matter for shapes that are read back from their files
  DVF_OPTION_KEEP_STRIPS = 0x1000,   // keeps strips beside their triangles
  DVF_OPTION_FACE_IDS = 0x8000,      // fills dvfAssemblyDetails::faceIds
  DVF_OPTION_NODE_LAYERS = 0x10000,  // hidden layers go to dvfAssemblyDetails::hiddenLayers
  DVF_OPTION_IGNORE_TEXTURES = 0x20000,
};

enum dvfStateFlag : uint32_t {
  DVF_STATE_KEEP_DATUMS = 0x1,  // keeps datums of shapes that are read, whatever the recipe wants
  DVF_STATE_SIZE_SET = 0x4,
  DVF_STATE_PACKAGE_EXPORT = 0x8,
};

enum dvfUnitFlag : uint32_t {
  DVF_UNIT_FOLLOWS_MODEL = 0x1,  // the recipe sets no unit
  DVF_UNIT_SCALED = 0x2,         // `scale` isn't 1
};

enum dvfToleranceFlag : uint32_t {
  DVF_TOLERANCE_RELATIVE = 0x1,  // relative to the size of the model
  DVF_TOLERANCE_MIN = 0x2,
  DVF_TOLERANCE_MAX = 0x4,
  DVF_TOLERANCE_CHORD_HEIGHT = 0x10,
  DVF_TOLERANCE_EDGE_LENGTH = 0x100,
};

constexpr int32_t DVF_AXIS_Y_UP = 2;  // `axisMode`: (x, y, z) is written as (x, z, -y)

constexpr int32_t kNameKinds = 11;
constexpr int32_t kShapeWriters = 5;
constexpr int32_t kFinishSteps = 4;

// A function that writes the shape of a node in some format. Returns 0 on success, 1 if the shape
// must be kept in memory, -1 on failure.
using dvfShapeWriter = int (*)(dvfFile* file, dvfAssembly* node);
// A function that writes the structure file in some format. Returns 1 on success, 0 for a partial
// result, -1 on failure.
using dvfFinishStep = int (*)(dvfFile* file);

// A text that is allocated and freed by this class, or null. It can be used like a `const char*`.
class dvfText {
 public:
  dvfText() = default;
  dvfText(const dvfText& other) : text_(dpgStrdup(other.text_)) {}
  ~dvfText() { free(text_); }
  dvfText& operator=(const dvfText& other) { return *this = other.text_; }
  dvfText& operator=(const char* text) {
    dpgReplaceText(&text_, text);
    return *this;
  }
  const char* get() const { return text_; }
  operator const char*() const { return text_; }

 private:
  char* text_ = nullptr;
};

struct dvfFileSettings {
  dvfText outputLocation;    // location that the job gave
  dvfText packageDirectory;  // holds the temporary package folder
  int32_t workspaceState;

  // Names of output files and folders (naming.h)
  dvfText sourceOutputPath;
  dvfText outputDirectory;
  dvfText outputSubDirectory;
  dvfText outputName;  // without folder and extension
  dvfText alternateName;
  bool useSubDirectories;  // outputs go to "olfiles", "texture" and so on
  bool encodeFileNames;
  bool repositoryOutput;
  dvfText repositoryVersion;
  dvfText repositoryDescription;
  dvfText fileNameFix;  // pairs of characters (from, to)
  int32_t shapeCounter;
  int32_t textureCounter;
  int32_t kindCounters[kNameKinds];
  std::shared_ptr<dvfNameCache> nameCache;  // names in use and source files found
  std::shared_ptr<dvfOutputFiles> outputs;  // files of the whole job (journal/job.h)

  uint32_t outputFlags;  // DVF_OUTPUT_...
  uint32_t optionFlags;  // DVF_OPTION_...
  uint32_t stateFlags;   // DVF_STATE_...
  bool overrideOrder;    // dvfFileOrderSubstitutes runs before the output
  uint8_t layerRule;     // only set when a structure is read back

  // Whether the job has created the output folder and the folder for copies of the model files.
  // Only folders that it has created are removed if it fails.
  bool outputDirectoryMade;
  bool sourceOutputPathMade;

  dvfRangeList skipList;
  dvfText copyrightFile;  // file whose text goes into every shape file

  // Units, axes and tolerance (coordinates.h, tolerance.h). `scale` is the length of one unit of
  // the model in metres: recipeScale * modelUnit * extraScale.
  int32_t axisMode;
  uint32_t unitFlags;  // DVF_UNIT_...
  double recipeScale;
  double modelUnit;
  double extraScale;
  double scale;
  uint32_t toleranceFlags;  // DVF_TOLERANCE_...
  dglSettings limits;       // limits of the tessellation for the current shape

  dvfLodSettings lodSettings;  // all zero until dvfFileReadLodSettings
  std::vector<std::string> textureFormats;

  // Formats of the output files and the functions that write them (output_selection.h)
  const char* shapeExtension;  // static text, or owned by the driver
  int32_t outputLevel;         // DVF_LEVEL_...
  int32_t shapeFormat;         // DVF_SHAPE_...
  int32_t finishStepCount;
  dvfFinishStep finishSteps[kFinishSteps];
  int32_t shapeWriterCount;
  dvfShapeWriter shapeWriters[kShapeWriters];
  bool shapeFailed;  // a shape couldn't be written: the job has failed
};
