// The job context: everything that the conversion of one job shares.
//
// Made and freed by the job loop (dtarnFileCreate, dtarnFileFree). Its switches come from the job's
// recipe; the process-wide state below outlives the job.
#pragma once

#include <cstdint>
#include <string>
#include <unordered_set>
#include <vector>

#include "converter/entry/record_owner.h"
#include "converter/models/model.h"
#include "host/interface/zem.h"

struct dappAppearance;
struct dvfFile;

// Author-state content that the recipe asks for.
enum dtarnStateFlag : uint32_t {
  DTARN_STATE_ALL = 0x1,
  DTARN_STATE_SIMPREPS = 0x2,
  DTARN_STATE_EXPLODES = 0x4,
  DTARN_STATE_VIEWS = 0x8,
  DTARN_STATE_PROCESS = 0x10,
  DTARN_STATE_SECTIONS = 0x20,
  DTARN_STATE_SUBSTITUTES = 0x40,
};

// Annotation classes that are converted.
enum dtarnAnnotationFlag : uint32_t {
  DTARN_PLANAR_GTOL = 0x1,
  DTARN_PLANAR_NOTE = 0x2,
  DTARN_PLANAR_SURFACE_FINISH = 0x4,
  DTARN_PLANAR_REF_DIMENSION = 0x8,
  DTARN_PLANAR_DIMENSION = 0x10,
  DTARN_PLANAR_SYMBOL = 0x20,
  DTARN_PLANAR_SET_DATUM = 0x40,
  DTARN_PLANAR_ANY = 0xFF,
  DTARN_FLOAT_GTOL = 0x100,
  DTARN_FLOAT_NOTE = 0x200,
  DTARN_FLOAT_SURFACE_FINISH = 0x400,
  DTARN_FLOAT_REF_DIMENSION = 0x800,
  DTARN_FLOAT_DIMENSION = 0x1000,
  DTARN_FLOAT_ANY = 0xFF00,
  DTARN_SCREEN_NOTE = 0x20000,
  DTARN_SCREEN_SURFACE_FINISH = 0x40000,
  DTARN_SCREEN_SYMBOL = 0x200000,
  DTARN_PLANAR_FEATURE_LAYERS = 0x10000000,
  DTARN_FEATURE_DIMENSION_LAYERS = 0x20000000,
};

enum dtarnTextureFlag : uint32_t {
  DTARN_TEXTURE_USE = 0x1,
  DTARN_TEXTURE_MODIFY_PATH = 0x2,
};

// What started the conversions at work: dtarnProcess::jobFlags.
enum dtarnProcessFlag : uint32_t { DTARN_PROCESS_COMMAND_LINE = 0x1 };

enum dtarnContextFlag : uint32_t {
  DTARN_JOB_DUMMY_DOCUMENT = 0x1,
  DTARN_JOB_BACKGROUND_COLOUR = 0x4,
  DTARN_JOB_LOADED = 0x8,  // its model, which wasn't in session
};

// Layers that items were put on, so that the structure file writes them.
enum dtarnLayerMark : uint32_t {
  DTARN_MARK_SHOWN_ITEMS = 0x8,
  DTARN_MARK_SUPPLEMENTAL_ITEMS = 0x10,
  DTARN_MARK_HIDDEN_ITEMS = 0x20,
};

// The attributes that the converter registers in the structure file, in this order.
enum dtarnAttribute : int32_t {
  DTARN_ATTR_MODEL,                  // "TARN_MODEL"
  DTARN_ATTR_INSTANCE_NAME,          // "Instance_Name"
  DTARN_ATTR_DRAWING,                // "TARN_DRAWING"
  DTARN_ATTR_SHAPE_TYPE,             // "shapetype"
  DTARN_ATTR_PARAMETER,              // "Parameter"
  DTARN_ATTR_FEATURE_ID,             // "Feature_Id"
  DTARN_ATTR_FEATURE_NAME,           // "Feature_Name"
  DTARN_ATTR_LAYER,                  // "Layer"
  DTARN_ATTR_QUILT,                  // "Quilt"
  DTARN_ATTR_WELD_INFO,              // "Weld_Info"
  DTARN_ATTR_REVISION,               // "Model_RevNum"
  DTARN_ATTR_CABLE_PARAMETERS,       // "CableParameters"
  DTARN_ATTR_ANNOTATION_PARAMETERS,  // "AnnotationParameters"
  DTARN_ATTR_MASS_PARAMETERS,        // "MassPropertyParameters"
  DTARN_ATTR_ALT_MASS_PARAMETERS,    // "AltMassPropertyParameters"
  DTARN_ATTR_PROCESS_STEP,           // "ProcStep"
  DTARN_ATTR_CABLE,                  // "Cable"
  DTARN_ATTR_PIPELINE,               // "Pipeline"
  DTARN_ATTR_COUNT,
};
extern const char* const dtarnAttributeNames[DTARN_ATTR_COUNT];

struct dtarnFile : dtarnRecordOwner {
  dvfFile* file = nullptr;      // owned until the job loop hands it to the driver
  dtarnModel* model = nullptr;  // the current level; between conversions the job's own, owned

  int32_t attributes[DTARN_ATTR_COUNT] = {};  // indices in the structure file's attribute table

  // Recipe switches, by the names of their keys where one key sets them. One that a single file
  // needs is read there: drcpFileGetInteger(job->file->recipe->adapter, ...) costs next to nothing.
  uint32_t stateFlags = 0;       // DTARN_STATE_...
  uint32_t annotationFlags = 0;  // DTARN_PLANAR_..., DTARN_FLOAT_..., DTARN_SCREEN_...
  uint32_t textureFlags = 0;     // DTARN_TEXTURE_...
  int32_t convSkeleton = 0;
  int32_t convLayerState = 1;
  int32_t convInvisibleLayer = 1;
  int32_t convDrawingModels = 0;
  int32_t convCables = 0;
  int32_t convMassProperty = 0;
  int32_t convPMISemantic = 0;
  int32_t useTarnTess = 1;
  int32_t useTarnPlanarAnnotTess = 0;
  int32_t useTarnScreenAnnotTess = 0;
  int32_t useTarnPlanarNoteTess = 0;
  int32_t useTarnScreenNoteTess = 0;
  int32_t useTarnEdge = 1;
  int32_t useTransparency = 0;
  int32_t useDefExportProfile = 0;
  int32_t outputTextAsLines = 1;
  int32_t stripAssemblyExt = 1;
  int32_t regenerateModel = 0;
  int32_t regenerateDrawing = 1;
  int32_t drawingKeepSize = 0;
  int32_t drawingSizeX = 600;
  int32_t drawingSizeY = 600;
  std::vector<int32_t> assyFeatList;     // feature types
  std::vector<int32_t> harnessFeatList;  // feature types
  std::string copyrightParamName;        // until a notice is chosen

  uint32_t jobFlags = 0;                       // DTARN_JOB_...
  dappAppearance* colourAppearance = nullptr;  // of the host's background colour
  uint32_t layerMarks = 0;                     // DTARN_MARK_...
  int32_t convAllStateAnnotsOnly = 0;          // 1: only annotations in `referencedAnnotations`
  std::unordered_set<std::string> referencedAnnotations;  // ID_OWNER

  int32_t depth = 0;  // conversions of this job at work: 1 for its own model, more for components
};

// The data-management workspace of the job's models; null when they are files.
const char* dtarnFileWorkspaceGet(const dtarnFile* job);

// State of the process that jobs share. The job loop resets what belongs to one job.
struct dtarnProcess {
  int32_t closeStatus = 0;       // -1: the host couldn't erase all models
  int32_t macroCount = -1;       // re-entries left; -1 not read yet
  int32_t terminateOnExit = -1;  // -1 not decided yet
  int32_t useTarnMacros = 1;
  int32_t closeRemaining = 0;
  int32_t eraseNotDisplayed = 0;
  int32_t displayState = 0;  // 1 model windows are used, -1 not, 0 undecided
  uint32_t jobFlags = 0;     // DTARN_PROCESS_...
  bool saveAs = false;

  ZemMdl firstModel = nullptr;  // first one loaded since the last erase
  ZemMdl lastDisplayedModel = nullptr;
  int32_t baseWindow = 0;
  int32_t modelWindow = 0;
  int32_t baseWindowCounter = 0;

  // The simplified representation that the job names.
  bool simprepNamed = false;
  ZemSimprep simprep = {};
  ZemSimprepdata* simprepData = nullptr;  // the host's; null while it isn't at hand

  // Faces without an exact form only have ids once an assembly has given one a look.
  bool facesArePainted = false;
  bool facesLackIds = false;  // those that were converted before

  bool subAssemblySimpreps = false;
  bool hiddenLayersAreTold = false;  // the warning that some files show what layers hide
  int32_t nestingDepth = 0;          // odd while a progress line is open
  int32_t asmFeatureMark = 0;        // of the top assembly: 0 none, 1 direct, 2 below, 3 both
  std::string copyrightNotice;
  int32_t languageCode = 0;  // from ZEM_LANG
  int32_t dateCode = 0;      // of the host
};
extern dtarnProcess dtarnState;
