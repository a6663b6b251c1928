// The record of a host model while it is converted.
//
// The record of the job's own model lives as long as the job context (entry/file.h). For each
// component, a record is created while the component is converted. It is then the current model,
// `job->model`.
//
// Only data that several source files need is stored in fields. Data that a single pass
// (passes.inc) needs is defined in its source file and attached with record() (record_owner.h).
#pragma once

#include <cstdint>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "converter/entry/record_owner.h"
#include "converter/models/annotation_record.h"
#include "converter/models/edges.h"
#include "converter/models/looks.h"
#include "host/interface/zem.h"

struct dtarnInheritance;
struct dvfAssembly;
struct dvfFeature;

// How the components of an assembly are converted.
enum dtarnConversionMode : int32_t {
  DTARN_MODE_FULL = 0,       // converts every occurrence anew
  DTARN_MODE_COMPONENT = 1,  // converts a model once and places it as often as it is used
  DTARN_MODE_MINIMUM = 2,    // like COMPONENT, but only one model is in memory at a time
  DTARN_MODE_INLINE = 3,     // like FULL; set inside a substitute or a harness
};

// What an assembly contains that needs a special conversion, such as a harness (a bundle of
// cables). The flags are stored in `dtarnModel::featureFlags`.
enum dtarnFeatureFlag : uint32_t {
  DTARN_FEATURE_ASSEMBLY = 0x1,
  DTARN_FEATURE_HARNESS = 0x2,
  DTARN_FEATURE_PROCESS = 0x4,
  DTARN_FEATURE_STEP_NOTES = 0x8,  // process steps have notes; they are converted with the steps
  // A component comes from another CAD system and is converted together with its assembly, not as a
  // part of its own.
  DTARN_FEATURE_FOREIGN = 0x10,
  DTARN_FEATURE_PROCESS_LIBRARY = 0x20,  // shared model that is used in a process assembly
  DTARN_FEATURE_UNKNOWN = 0xFFFFFFFF,    // the features haven't been examined yet
};

enum dtarnLayerFlag : uint8_t {
  DTARN_LAYER_SHOWN = 0x1,
  // The structure file has a list of hidden layers. This layer has been added to the list or
  // removed from it while the model was converted. dtarnModelForgetLayers undoes that.
  DTARN_LAYER_SKIP_CHANGED = 0x2,
};

struct dtarnLayer {
  const char* name;  // shared text (dpgStringShare)
  uint8_t flags;     // DTARN_LAYER_...
};

enum : int { DTARN_ITEM_ID_SIZE = 256 };

// A model of the host and what is known of it during its conversion. An empty text means that the
// value is missing.
struct dtarnModel : dtarnRecordOwner {
  // The model in the host. Null while the host hasn't loaded it.
  ZemMdl model = nullptr;
  // Type of the model's file. It is guessed from the extension until the host tells.
  int32_t fileType = 0;
  int32_t modelType = 0;     // ZEM_MDL_ASSEMBLY or _PART; 0 until known
  ZemAsmcomppath path = {};  // from the top model to this one

  // Names. For a variant from a family table, `modelName` is "bolt_m6<bolt>", `instanceFileName` is
  // "bolt_m6.prt" and `fileName` is the file of the generic model with the table.
  std::string fileName;  // with extension, and with a version number if the host supplies one
  std::string instanceFileName;
  std::string directory;
  std::string modelName;    // lower case, without extension
  std::string displayName;  // "NAME.EXT"

  // Ids of the components that lead to the model in the job's simplified representation, which
  // contains only some components of the assembly.
  int32_t repPath[25] = {};
  int32_t repPathCount = 0;
  std::string repPathName;  // `repPath` as text, such as ":TarnECP:12_7"

  // What kind of component this model is used as.
  bool fabUnit = false;  // a fabrication unit: a component of a process assembly that has no model
  bool bulkItem = false;
  bool unplaced = false;
  bool harness = false;
  // An assembly has modified the model of the component, for example with a cut.
  bool hasAsmFeature = false;
  bool flexible = false;
  bool fileMissing = false;  // the component isn't loaded and its file wasn't found
  bool hiddenByLayer = false;
  bool modelHidden = false;

  uint32_t featureFlags = 0;  // DTARN_FEATURE_...
  int32_t mode = DTARN_MODE_FULL;

  // Units in which the host measures the model.
  double unitScale = 0.0254;  // length of the model's unit in metres
  double massScale = 1.0;     // mass of the model's unit in kilograms
  uint8_t lengthUnitCode = 0;
  uint8_t massUnitCode = 0;
  bool metric = false;

  // How annotations of the model look, from its detail options in the host.
  int32_t arrowStyle = 0;  // 0 closed, 1 open, 2 filled
  double arrowLengthRatio = 0.6;
  double arrowWidthRatio = 0.1998;
  double dotDiameterRatio = 0.1998;
  double textHeight = 1.0;

  // The node of the structure file into which this model is converted.
  dvfAssembly* node = nullptr;
  dtarnLooks looks;
  std::vector<dtarnLayer> layers;
  // The layers on which each item lies, as indices in `layers` in ascending order. dtarnLayersOf
  // looks them up.
  std::unordered_map<uint64_t, std::vector<uint32_t>> layersOfItems;
  // Paths of components below this assembly that are hidden by a layer of this assembly or of one
  // above it.
  std::vector<std::vector<int32_t>> hiddenBelow;

  // Data about the part that is being converted. `itemIdBuffer` holds the id of an item as text. If
  // features have inserted the model into the converted one (inheritance features), the text begins
  // with their ids. The item's own id starts at `itemIdPos`.
  double outline[6] = {0, 0, 0, 1, 1, 1};  // min x y z, max x y z
  bool lacksOutline = false;               // the host has none, since the model has no solids
  double placement[16] = {};               // transform of all geometry, used if `placed` is true
  bool placed = false;
  bool ecadBoard = false;
  char itemIdBuffer[DTARN_ITEM_ID_SIZE] = {};
  int32_t itemIdPos = 0;
  int32_t runningFeatureId = -1;
  ZemMdl runningFeatureOwner = nullptr;
  const char* featureIdString = nullptr;  // id of the running feature; shared text (dpgStringShare)
  std::string featureName;
  bool featureNameRead = false;  // `featureName` has been read for the running feature
  int32_t currentFeatureType = 0;
  const ZemModelitem* quiltItem = nullptr;
  const ZemModelitem* quiltFeature = nullptr;
  std::string datumLabel;
  ZemView defaultView = nullptr;
  dvfFeature* inheritanceFeature = nullptr;
  dtarnInheritance* variant = nullptr;
  int32_t noteFlag = 0;
  std::unordered_set<int32_t> datumCurves;  // ids of the datum curves that have been converted
  dtarnAnnotationRecords annotationRecords;
  dtarnEdges edges;

  dtarnModel() = default;
  dtarnModel(const dtarnModel&) = delete;
  dtarnModel& operator=(const dtarnModel&) = delete;
};

// Frees the model's record with all that it owns. The model in the host remains. Does nothing for a
// null pointer.
void dtarnModelFree(dtarnModel* model);

// dtarnModelIsAssembly and dtarnModelIsPart return whether the model is an assembly or a part. They
// use the type of the loaded model or, if it isn't loaded, that of its file.
bool dtarnModelIsAssembly(const dtarnModel* model);
bool dtarnModelIsPart(const dtarnModel* model);

// Returns whether files of this type come from another CAD system.
bool dtarnFileTypeIsForeign(int32_t fileType);

// Returns whether files of this type are assemblies, of the host or of another CAD system.
bool dtarnFileTypeIsAssembly(int32_t fileType);
