// The job context: all data that the conversion of a job shares.
//
// The job loop creates and frees it (dtarnFileCreate, dtarnFileFree). Its settings come from the
// job's recipe. dtarnState, the state of the process, outlives the job.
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

// Kinds of states for which the recipe asks. States are saved by the author of a model, such as
// exploded views.
enum dtarnStateFlag : uint32_t {
  DTARN_STATE_ALL = 0x1,
  DTARN_STATE_SIMPREPS = 0x2,
  DTARN_STATE_EXPLODES = 0x4,
  DTARN_STATE_VIEWS = 0x8,
  DTARN_STATE_PROCESS = 0x10,
  DTARN_STATE_SECTIONS = 0x20,
  DTARN_STATE_SUBSTITUTES = 0x40,
};

// Kinds of annotations for which the recipe asks.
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

// Describes the jobs that run now (dtarnProcess::jobFlags). The flag is set if they come from a
// command line that runs inside the host's session (dtarnCommandLineConvert).
enum dtarnProcessFlag : uint32_t { DTARN_PROCESS_COMMAND_LINE = 0x1 };

enum dtarnContextFlag : uint32_t {
  DTARN_JOB_DUMMY_DOCUMENT = 0x1,
  DTARN_JOB_BACKGROUND_COLOUR = 0x4,
  DTARN_JOB_LOADED = 0x8,  // the job has loaded its model, which wasn't in session
};

// The converter invents layers for items that the author has hidden or shown one by one, and for
// supplemental geometry such as datums. A job sets the bit of each such layer that it has used,
// because its converted states must then contain the layer.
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
  dvfFile* file = nullptr;  // the structure file; owned until it is passed to the driver
  // The model that is being converted. When none is, this is the job's own model, which belongs to
  // the job.
  dtarnModel* model = nullptr;

  int32_t attributes[DTARN_ATTR_COUNT] = {};  // indices in the structure file's attribute table

  // Settings of the recipe. A field that is set by a single key has the name of that key. Settings
  // that only one source file needs have no field; that file reads them from the recipe with
  // drcpFileGetInteger(job->file->recipe->adapter, ...), which is fast.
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
  // The recipe wants pictures, or transparent colours, that some of the job's files can't store.
  bool losesPictures = false;
  bool losesTransparency = false;
  std::vector<int32_t> assyFeatList;     // feature types
  std::vector<int32_t> harnessFeatList;  // feature types
  // Name of the parameter whose value selects the copyright notice. Cleared once a notice is found.
  std::string copyrightParamName;

  uint32_t jobFlags = 0;                       // DTARN_JOB_...
  dappAppearance* colourAppearance = nullptr;  // appearance in the host's background colour
  uint32_t layerMarks = 0;                     // DTARN_MARK_...
  int32_t convAllStateAnnotsOnly = 0;  // 1: convert only the annotations in `referencedAnnotations`
  std::unordered_set<std::string> referencedAnnotations;  // texts of the form ID_OWNER

  // Name of the first component that was left to another job because the host hasn't loaded it.
  std::string unloadedModel;
  // How deeply conversions are nested: 1 for the job's own model, more for components.
  int32_t depth = 0;
};

// A workspace contains models from a data-management server, on which somebody works. Returns the
// name of the workspace from which the job's models are loaded, or null if they come from folders.
const char* dtarnFileWorkspaceGet(const dtarnFile* job);

// State that all jobs of the process share. The job loop resets the fields that belong to a single
// job.
struct dtarnProcess {
  int32_t closeStatus = 0;  // -1: the host couldn't erase all models
  // How many more times the job loop may let the host run macros, which erase models and restart
  // the loop. -1 if the limit hasn't been read from the recipe yet.
  int32_t macroCount = -1;
  int32_t terminateOnExit = -1;  // -1 not decided yet
  int32_t useTarnMacros = 1;
  int32_t closeRemaining = 0;
  int32_t eraseNotDisplayed = 0;
  int32_t displayState = 0;  // 1: models are shown in windows, -1: they aren't, 0: undecided
  uint32_t jobFlags = 0;     // DTARN_PROCESS_...
  bool saveAs = false;

  ZemMdl firstModel = nullptr;  // the first model loaded since models were last erased
  ZemMdl lastDisplayedModel = nullptr;
  int32_t baseWindow = 0;
  int32_t modelWindow = 0;
  int32_t baseWindowCounter = 0;

  // The simplified representation for which the job asks: the assembly without some of its
  // components. `simprep` is only valid if `simprepNamed` is true.
  bool simprepNamed = false;
  ZemSimprep simprep = {};
  // The simplified representation for which the job asks has rules that hide or replace components.
  // These rules are allocated by the host and freed after the job. Null if they aren't available.
  ZemSimprepdata* simprepData = nullptr;

  // An assembly has given a single face an appearance. Faces without an exact surface need ids from
  // then on, because the assembly refers to them by id.
  bool facesArePainted = false;
  bool facesLackIds = false;  // faces without ids have already been converted

  // In minimum-memory mode: a simplified representation of the product refers to those of its
  // components, or may do so. So the representations of components are converted, too.
  bool subAssemblySimpreps = false;
  // The job has warned that some output files will show items on hidden layers. One warning is
  // enough.
  bool hiddenLayersAreTold = false;
  // The same for pictures and transparent colours that some output files lack.
  bool lostPicturesAreTold = false;
  bool lostTransparencyIsTold = false;
  bool lostDatumsAreTold = false;  // the same for datums other than planes and curves
  // The job has warned that the result doesn't say what pipelines connect.
  bool lostConnectionsAreTold = false;
  int32_t nestingDepth = 0;  // odd while a progress line is open
  // Which components of the top assembly have been changed by features of an assembly, such as a
  // cut: 0 none, 1 only direct components, 2 only deeper ones, 3 both.
  int32_t asmFeatureMark = 0;
  std::string copyrightNotice;
  int32_t languageCode = 0;  // language of the environment variable ZEM_LANG
  int32_t dateCode = 0;      // date code of the host's release
};
extern dtarnProcess dtarnState;
