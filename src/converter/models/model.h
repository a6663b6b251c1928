// One host model at one level of the conversion.
//
// The job's own model has a record that lives as long as the job context (entry/file.h). The
// assembly walk makes one for each component and hangs it in the context while that component is
// converted, so "the current model" is always `job->model`.
//
// Its fields are what several files read. What a pass (passes.inc) keeps for itself is a record in
// its own file (record_owner.h).
#pragma once

#include <cstdint>
#include <string>
#include <unordered_set>
#include <vector>

#include "converter/entry/appearance.h"
#include "converter/entry/record_owner.h"
#include "converter/models/annotation_record.h"
#include "converter/models/edges.h"
#include "host/interface/zem.h"

struct dpgHash;
struct dtarnInheritance;
struct dvfAssembly;
struct dvfFeature;

// What the walk does with a model's components.
enum dtarnConversionMode : int32_t {
  DTARN_MODE_FULL = 0,       // converts every occurrence anew
  DTARN_MODE_COMPONENT = 1,  // converts a model once and places it as often as it is used
  DTARN_MODE_MINIMUM = 2,    // the same, with one model in memory at a time
  DTARN_MODE_INLINE = 3,     // inside a substitute or a harness
};

// What the features of the top assembly tell, `dtarnModel::featureFlags`.
enum dtarnFeatureFlag : uint32_t {
  DTARN_FEATURE_ASSEMBLY = 0x1,
  DTARN_FEATURE_HARNESS = 0x2,
  DTARN_FEATURE_PROCESS = 0x4,
  DTARN_FEATURE_STEP_NOTES = 0x8,        // process steps have notes, which they convert themselves
  DTARN_FEATURE_FOREIGN = 0x10,          // a component of a foreign file type, to be a branch
  DTARN_FEATURE_PROCESS_LIBRARY = 0x20,  // a library converted from a process assembly
  DTARN_FEATURE_UNKNOWN = 0xFFFFFFFF,    // not tested yet
};

enum dtarnLayerFlag : uint8_t {
  DTARN_LAYER_SHOWN = 0x1,
  DTARN_LAYER_SKIP_CHANGED = 0x2,  // this model changed the structure file's hidden names for it
};

struct dtarnLayer {
  const char* name;  // shared
  uint8_t flags;     // DTARN_LAYER_...
  dpgHash* items;    // owned; keys from dtarnLayerKey
};

// The look that an assembly gives to a component or face below it.
struct dtarnLookBelow {
  std::vector<int32_t> path;  // to the component; empty: the model itself
  int32_t faceId;             // -1: the whole component
  dtarnItemAppearancePtr look;
};

enum : int { DTARN_ITEM_ID_SIZE = 256 };

// Texts that are empty are absent.
struct dtarnModel : dtarnRecordOwner {
  // The model. `model` is null while the host hasn't loaded it.
  ZemMdl model = nullptr;
  ZemMdl secondModel = nullptr;  // the job's model, kept through the conversion of its parts
  int32_t fileType = 0;          // of the model's file, from its extension until the host tells
  int32_t modelType = 0;         // ZEM_MDL_ASSEMBLY or _PART; 0 until known
  ZemAsmcomppath path = {};      // from the top model to this one
  int32_t counter = 0;

  // Names. Family instances: "bolt_m6<bolt>" is the model, "bolt_m6.prt" the instance file.
  std::string fileName;  // with extension, and version when the host names it
  std::string instanceFileName;
  std::string directory;
  std::string modelName;    // lower case, without extension
  std::string displayName;  // "NAME.EXT"

  // Path within the job's simplified representation.
  int32_t repPath[25] = {};
  int32_t repPathCount = 0;
  std::string repPathName;  // ":TarnECP:12_7"

  // Component classification.
  bool fabUnit = false;  // of a process assembly, without a model
  bool bulkItem = false;
  bool unplaced = false;
  bool harness = false;
  bool hasAsmFeature = false;  // the assembly changed the component's model
  bool flexible = false;
  bool fileMissing = false;  // of a component that isn't loaded
  bool hiddenByLayer = false;
  bool modelHidden = false;

  uint32_t featureFlags = 0;  // DTARN_FEATURE_...
  int32_t mode = DTARN_MODE_FULL;

  // Units.
  double unitScale = 0.0254;  // metres in the model's length unit
  double massScale = 1.0;     // kilograms in its mass unit
  uint8_t lengthUnitCode = 0;
  uint8_t massUnitCode = 0;
  bool metric = false;

  // Detail options of annotations.
  int32_t arrowStyle = 0;  // 0 closed, 1 open, 2 filled
  double arrowLengthRatio = 0.6;
  double arrowWidthRatio = 0.1998;
  double dotDiameterRatio = 0.1998;
  int32_t symbolFont = 0;  // 0 none, 1 ASME, 2 ISO
  double textHeight = 1.0;

  // The structure node that this model fills.
  dvfAssembly* node = nullptr;
  // The model's own look when the node doesn't carry it.
  dtarnItemAppearancePtr appearance;
  // The look that the assembly gives this component.
  dtarnItemAppearancePtr componentAppearance;
  std::vector<dtarnLayer> layers;
  // Paths of deeper components that assemblies above or this one have on hidden layers.
  std::vector<std::vector<int32_t>> hiddenBelow;
  // Looks that they give there and the output can't hold in the assembly, outer assemblies first.
  std::vector<dtarnLookBelow> looksBelow;

  // What part conversion is at. `itemIdPos` is where item ids are written in `itemIdBuffer`, behind
  // the ids of enclosing inheritance features.
  double outline[6] = {0, 0, 0, 1, 1, 1};  // min x y z, max x y z
  double placement[16] = {};               // applied to geometry while `placed`
  bool placed = false;
  bool ecadBoard = false;
  char itemIdBuffer[DTARN_ITEM_ID_SIZE] = {};
  int32_t itemIdPos = 0;
  int32_t runningFeatureId = -1;
  ZemMdl runningFeatureOwner = nullptr;
  const char* featureIdString = nullptr;  // shared
  std::string featureName;
  bool featureNameRead = false;  // of the running feature
  int32_t currentFeatureType = 0;
  const ZemModelitem* quiltItem = nullptr;
  const ZemModelitem* quiltFeature = nullptr;
  std::string datumLabel;
  ZemView defaultView = nullptr;
  dvfFeature* inheritanceFeature = nullptr;
  dtarnInheritance* variant = nullptr;
  int32_t noteFlag = 0;
  std::unordered_set<int32_t> datumCurves;  // ids of those that are converted
  dtarnAnnotationRecords annotationRecords;
  dtarnEdges edges;

  dtarnModel() = default;
  dtarnModel(const dtarnModel&) = delete;
  dtarnModel& operator=(const dtarnModel&) = delete;
  ~dtarnModel();
};

// Frees the record and its tables. Null is ignored.
void dtarnModelFree(dtarnModel* model);

// The type of the loaded model counts; the file's type only while that is unknown.
bool dtarnModelIsAssembly(const dtarnModel* model);
bool dtarnModelIsPart(const dtarnModel* model);

// Written by another CAD system.
bool dtarnFileTypeIsForeign(int32_t fileType);
