#include "structure/dvf/output/output.h"

#include <algorithm>
#include <memory>
#include <unordered_set>
#include <utility>
#include <vector>

#include "foundation/dpg/error.h"
#include "foundation/dpg/filecopy.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/pipeline.h"
#include "foundation/drcp/recipe.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/stages/orient.h"
#include "mesh/dot/stages/strip.h"
#include "platform/plat/file.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/driver_hooks.h"
#include "structure/dvf/levels/lod_generate.h"
#include "structure/dvf/module.h"
#include "structure/dvf/names/naming.h"
#include "structure/dvf/output/library_order.h"
#include "structure/dvf/output/writers.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/shapes/shape_optimise.h"
#include "structure/dvf/shapes/shape_walk.h"
#include "structure/dvf/source.h"

namespace {

enum : int32_t { NO_COPYRIGHT_FILE = 11162, TOO_MANY_FORMATS = 11991 };

constexpr uint8_t kViewablesIcon = 29;  // icon of a model that has only drawings and documents

// ---- Components that get other ids

// With the setting outputLink, a product consists of linked structure files. Colours and states in
// one of them name components of others, so these must keep their ids. Returns whether `file` is
// linked to others.
bool isLinkedToOthers(const dvfFile* file) {
  return (file->outputFlags & DVF_OUTPUT_LINK) &&
         (dvfFileHasSeparateModels(file) || dvfDriver.levelGet() != 1);
}

// Returns the attribute whose values the recipe wants as ids of components, or null.
const char* idAttributeOf(const dvfFile* file) {
  const char* name = drcpFileGetString(file->recipe->adapter, "compIdParam", nullptr);
  return name && *name ? name : nullptr;
}

bool waitsForIds(const dvfFile* file, const dvfShape* shape) {
  return idAttributeOf(file) && !isLinkedToOthers(file) &&
         dvfShapeVisitAnnotations(shape, dvfMarkupRefersToComponent);
}

void giveIds(dvfFile* file) {
  const char* attribute = idAttributeOf(file);
  if (!attribute) return;
  if (isLinkedToOthers(file)) {
    if (dvfDriver.levelGet() == 1) {
      dpgWarning(
          1, "compIdParam has no effect: components of linked files (outputLink) keep their ids\n");
    }
    return;
  }
  const bool inStates = dvfGetSwitch(file->recipe, "updateAuthorStateIds");
  if (!dvfFileUniquifyIds(file->rootDefinition, attribute, inStates)) {
    dpgWarning(1,
               "States name components by ids that compIdParam has replaced, so they don't "
               "reach them: set updateAuthorStateIds to 1\n");
  }
}

// ---- Shapes

// Returns true if the node's shape file needs a name. It needs none if only drawings of the shape
// are written, which have their own names.
bool needsShapeFileName(const dvfFile* file) {
  return file->shapeWriterCount > 1 ||
         (file->shapeWriterCount == 1 && file->shapeWriters[0] != dvfWriters.hpglShape);
}

void nameShapeFile(dvfFile* file, dvfAssembly* node) {
  if (node->shapeFileName || !needsShapeFileName(file)) return;
  node->shapeFileName = dvfFileNameShapeFile(file, node, "???");
}

void addCopyright(dvfShape* shape, const char* fileName, const char* kind) {
  dpgMonitor(dvfModule, DVF_MONITOR_OUTPUT, "Got %s copyright file [%s]\n", kind, fileName);
  // Reading from a pipe could block forever.
  dpgOwned<char> text(plat::IsRegular(fileName) ? dpgFileReadContents(fileName, DPG_READ_AS_UTF8)
                                                : nullptr);
  if (!text) {
    dpgError(NO_COPYRIGHT_FILE, 1, "Failed to load copyright file [%s]\n", fileName);
  } else if (*text) {
    dvfCopyright* notice = dvfCopyrightCreate();
    dvfCopyrightSetText(notice, text.get());
    dvfShapeAddCopyright(shape, notice);
  }
}

// While an object of this class exists, `*current` has the value `former`. Afterwards it has its
// own value again. It is used for the hidden layers and tessellation limits of a structure file:
// when a shape is written, the next model may have changed them already, but the shape needs the
// former ones.
template <class Value>
class Former {
 public:
  Former(Value* current, Value former) : current_(current), other_(std::move(former)) {
    std::swap(*current_, other_);
  }
  ~Former() { std::swap(*current_, other_); }
  Former(const Former&) = delete;

 private:
  Value* current_;
  Value other_;
};

// Returns the names of the layers that are hidden in a node's shape. If the shape had to wait, for
// a merge or for new ids, the names were stored with the node. Otherwise they are those of the
// file.
std::vector<const char*> hiddenLayersOf(const dvfFile* file, dvfAssembly* node) {
  if (!dvfAssemblyDetailsGet(node).hiddenLayers) return file->hiddenNames;
  std::vector<const char*> names = std::move(*node->details->hiddenLayers);
  node->details->hiddenLayers.reset();
  return names;
}

// Returns the limits for the levels of detail of a node's shape. If others were merged into it, its
// triangles are as coarse as those of the coarsest one.
dglSettings limitsOf(const dvfFile* file, const dvfAssembly* node) {
  const dvfAssemblyDetails& details = dvfAssemblyDetailsGet(node);
  dglSettings limits = file->limits;
  if (node->secondFlags & DVF_ASSEMBLY_CHILDREN_MERGED &&
      details.maxChordHeight < DVF_LIMIT_UNSET) {
    limits.maxChordHeight = details.maxChordHeight;
  }
  return limits;
}

// Calls all functions that write the node's shape. Returns 0 on success, 1 if the shape must stay
// in memory because one of these functions asks for that, and -1 if one of them failed.
int runShapeWriters(dvfFile* file, dvfAssembly* node) {
  dpgMonitor(dvfModule, DVF_MONITOR_OUTPUT, "Writing Shape for Assembly [%s] to file [%s]\n",
             node->name ? node->name : "", node->shapeFileName ? node->shapeFileName : "");
  if (file->copyrightFile) addCopyright(node->shape, file->copyrightFile, "file");
  const char* global = drcpFileGetString(file->recipe->adapter, "copyrightFile", nullptr);
  if (global && *global) addCopyright(node->shape, global, "global");

  bool failed = false;
  bool keep = false;
  for (int32_t i = 0; i < file->shapeWriterCount; i++) {
    const int status = file->shapeWriters[i](file, node);
    failed |= status < 0;
    keep |= status > 0;
  }
  return failed ? -1 : keep;
}

// Returns whether only the new ids of components are missing before the node's shape can be
// written.
bool isReady(const dvfAssembly* node) {
  return node->shape && node->flags & DVF_ASSEMBLY_SHAPE_WRITTEN &&
         dvfAssemblyDetailsGet(node).readyLimits;
}

// Writes the node's shape, whose levels of detail are ready, and frees it. If `waits` is true,
// keeps it until components have their new ids. Returns true on success, false if a file couldn't
// be written.
bool writeShape(dvfFile* file, dvfAssembly* node, bool waits) {
  if (waits && node->shape) {
    dvfAssemblyDetails* details = dvfAssemblyDetailsMake(node);
    details->hiddenLayers = file->hiddenNames;
    details->readyLimits = file->limits;
    return true;
  }
  int status = 0;
  if (node->shape) {
    status = runShapeWriters(file, node);
  } else {
    dvfAssemblySetShapeFileName(node, nullptr);
  }
  if (status != 1) dvfAssemblyDeleteShape(node);
  if (status >= 0) return true;
  file->shapeFailed = dpgErrors.jobFailed = true;
  return false;
}

// A shape whose levels of detail are made by another thread. During that time, this object owns the
// shape, and the node has none.
class Leveled {
 public:
  Leveled(dvfFile* file, dvfAssembly* node, bool waits)
      : file_(file),
        node_(node),
        waits_(waits),
        shape_(std::exchange(node->shape, nullptr)),
        hiddenLayers_(file->hiddenNames),
        limits_(file->limits),
        job_(file, shape_) {}
  ~Leveled() {
    if (shape_) dvfShapeDelete(shape_);
  }
  Leveled(const Leveled&) = delete;

  void run() { job_.run(); }
  void write() {
    if (file_->shapeFailed) return;  // the job ends soon
    const Former hidden(&file_->hiddenNames, std::move(hiddenLayers_));
    const Former limits(&file_->limits, limits_);
    node_->shape = std::exchange(shape_, nullptr);
    job_.report(file_, node_);
    dvfShapeTidy(file_, node_);
    writeShape(file_, node_, waits_);
  }

 private:
  dvfFile* file_;
  dvfAssembly* node_;
  bool waits_;
  dvfShape* shape_;
  std::vector<const char*> hiddenLayers_;
  const dglSettings limits_;
  dvfLodJob job_;
};

// Prepares the node's shape for its writers and writes it. If `waits` is true, it is only written
// when dvfFileWriteNodeShape is called after components have got their new ids. Returns 0 on
// success, -1 on failure.
int outputShape(dvfFile* file, dvfAssembly* node, bool waits) {
  if (!node->shape ||
      (node->flags & (DVF_ASSEMBLY_SHAPE_WRITTEN | DVF_ASSEMBLY_SHAPE_SUPPRESSED))) {
    return 0;
  }
  // The flag says that the shape was written. It is set even if the writing fails, because a second
  // try would find the shape half prepared.
  node->flags |= DVF_ASSEMBLY_SHAPE_WRITTEN;
  const Former hidden(&file->hiddenNames, hiddenLayersOf(file, node));
  const Former limits(&file->limits, limitsOf(file, node));
  if (file->shapeWriterCount == 0) {
    dvfAssemblyDeleteShape(node);
    return 0;
  }
  nameShapeFile(file, node);
  dpgMonitor(dvfModule, DVF_MONITOR_OUTPUT, "Optimising shape for Assembly [%s]\n",
             node->name ? node->name : "");
  if (file->optionFlags & DVF_OPTION_BORROWED_RECIPE) {
    // A structure file that dvfFileInitSimple has created takes shapes without optimising them. But
    // writers need strips, fans and polylines, so triangles and lines are joined to these.
    dotGroupOptimise(node->shape->octree, kLodEvery);
  } else if (file->leveling) {
    dvfShapeTessellate(file, node);
    const size_t size = node->shape->octree->coordCount;
    const auto shape = std::make_shared<Leveled>(file, node, waits);
    file->leveling->add(
        size, [=] { shape->run(); }, [=] { shape->write(); });
    return 0;
  } else {
    dvfShapeOptimise(file, node);
  }
  return writeShape(file, node, waits) ? 0 : -1;
}

}  // namespace

int dvfFileWriteNodeShape(dvfFile* file, dvfAssembly* node) {
  if (!isReady(node)) return outputShape(file, node, false);
  const Former hidden(&file->hiddenNames, hiddenLayersOf(file, node));
  const Former limits(&file->limits, *std::exchange(node->details->readyLimits, std::nullopt));
  return writeShape(file, node, false) ? 0 : -1;
}

namespace {

// Calls `write` for `firstSibling`, the siblings after it and everything below them. Returns true
// if all calls succeed, false if one of them fails.
bool writeAll(dvfFile* file, dvfAssembly* firstSibling, int (*write)(dvfFile*, dvfAssembly*)) {
  bool areWritten = true;
  for (dvfAssembly* node = firstSibling; node; node = node->nextSibling) {
    areWritten &= write(file, node) == 0;
    areWritten &= writeAll(file, node->firstChild, write);
  }
  return areWritten;
}

// Starts the threads that make levels of detail and write shapes. dvfFileFinishShapes ends them.
void startThreads(dvfFile* file) {
  constexpr size_t kLeveled = 100000;    // positions, as in ten parts of 20,000 triangles
  constexpr size_t kWritten = 16 << 20;  // bytes before compression
  const bool hasLevels = file->lodSettings.lodEnabled || file->lodSettings.prepEnabled;
  if (hasLevels && !file->leveling && !(file->optionFlags & DVF_OPTION_BORROWED_RECIPE) &&
      !dotFlipIsAsked()) {
    file->leveling = std::make_shared<dpgPipeline>(dpgCoreCount(), kLeveled);
  }
  if (!file->writing) file->writing = std::make_shared<dpgPipeline>(1, kWritten);
}

// Assemblies can have a flag which says that their components shall become part of one shape.
// Merges the shapes of these components, beginning with the deepest assemblies. Returns true if any
// assembly has merged shapes.
bool mergeEmbedded(dvfFile* file, dvfAssembly* firstSibling) {
  bool any = false;
  for (dvfAssembly* node = firstSibling; node; node = node->nextSibling) {
    any |= mergeEmbedded(file, node->firstChild);
    if (!(node->secondFlags & DVF_ASSEMBLY_CHILDREN_MERGED)) {
      dvfAssemblyMergeChildShapes(file, node, 0);
    }
    any |= (node->secondFlags & DVF_ASSEMBLY_CHILDREN_MERGED) != 0;
  }
  return any;
}

// Collects the nodes that are used in the product: `node`, its definition and everything below
// them. If the shapes of an assembly's components were merged into one, these components are only
// collected if `throughMerged` is true.
void addUses(dvfAssembly* node, bool throughMerged, std::unordered_set<dvfAssembly*>* uses) {
  if (!uses->insert(node).second) return;
  if (node->instanceOf) addUses(node->instanceOf, throughMerged, uses);
  if (!throughMerged && (node->secondFlags & DVF_ASSEMBLY_CHILDREN_MERGED)) return;
  for (dvfAssembly* child = node->firstChild; child; child = child->nextSibling) {
    addUses(child, throughMerged, uses);
  }
}

// Finds components whose shapes were merged into others wherever they occur. Marks them, so that
// they aren't written as components any more, and frees their shapes.
void dropAbsorbed(dvfFile* file) {
  if (!file->top) return;
  std::unordered_set<dvfAssembly*> before, left;
  addUses(file->top, true, &before);
  addUses(file->top, false, &left);
  for (dvfAssembly* node : before) {
    if (left.contains(node)) continue;
    dvfAssemblyDeleteShape(node);
    node->secondFlags |= DVF_ASSEMBLY_ABSORBED;
  }
}

}  // namespace

int dvfFileWriteShapes(dvfFile* file, dvfAssembly* firstSibling) {
  return writeAll(file, firstSibling, dvfFileWriteNodeShape) ? 0 : -1;
}

int dvfFileWriteAllShapes(dvfFile* file) {
  const bool inLibraries = mergeEmbedded(file, file->libraries);
  if (mergeEmbedded(file, file->top) || inLibraries) dropAbsorbed(file);
  startThreads(file);
  bool areWritten = writeAll(file, file->libraries, dvfFileWriteNodeShape);
  areWritten &= writeAll(file, file->top, dvfFileWriteNodeShape);
  return dvfFileFinishShapes(file) && areWritten ? 0 : -1;
}

bool dvfFileFinishShapes(dvfFile* file) {
  for (std::shared_ptr<dpgPipeline>* line : {&file->leveling, &file->writing}) {
    if (*line) (*line)->finish();
    line->reset();
  }
  return !file->shapeFailed;
}

// A shape that will be merged with others is written at the end of the job, and so is one whose
// annotations name components that get new ids then. Both are divided into triangles now, because
// the tessellation limits change with the next model, and faces may need the host's help. The
// layers that are hidden now are stored with the node, since the file has other ones by then.
int dvfFileOutputAssemblyShape(dvfFile* file, dvfAssembly* node) {
  startThreads(file);
  const bool isMerged =
      (file->outputFlags & DVF_OUTPUT_SINGLE_SHAPE) || dvfAssemblyWaitsForMerge(node);
  if (!node->shape || !isMerged) {
    return outputShape(file, node, node->shape && waitsForIds(file, node->shape));
  }
  const Former limits(&file->limits, file->limits);  // a part of a single shape has its own
  dvfShapeDivide(file, node);
  auto& layers = dvfAssemblyDetailsMake(node)->hiddenLayers;
  if (!layers) layers = file->hiddenNames;
  return 0;
}

int dvfFileWriteAssemblyShapes(dvfFile* file, dvfAssembly* node) {
  bool areWritten = dvfFileOutputAssemblyShape(file, node) == 0;
  areWritten &= writeAll(file, node->firstChild, dvfFileOutputAssemblyShape);
  return areWritten ? 0 : -1;
}

// ---- Registration

namespace {

template <class Function, size_t kSize>
bool addFunction(Function (&slots)[kSize], int32_t* count, Function function) {
  if (!function || std::find(slots, slots + *count, function) != slots + *count) { return true; }
  if (*count == kSize) {
    dpgError(TOO_MANY_FORMATS, 1, "More than %zu output formats of a kind have been selected\n",
             kSize);
    return false;
  }
  slots[(*count)++] = function;
  return true;
}

}  // namespace

bool dvfFileAddShapeWriter(dvfFile* file, dvfShapeWriter writer) {
  return addFunction(file->shapeWriters, &file->shapeWriterCount, writer);
}

bool dvfFileAddFinishStep(dvfFile* file, dvfFinishStep step) {
  return addFunction(file->finishSteps, &file->finishStepCount, step);
}

void dvfFileClearShapeWriters(dvfFile* file) { file->shapeWriterCount = 0; }

void dvfFileClearFinishSteps(dvfFile* file) { file->finishStepCount = 0; }

// ---- The whole file

namespace {

void finishStructure(dvfFile* file) {
  dvfFileOrderLibraries(file);
  const drcpFile* recipe = file->recipe;
  const bool hasStates =
      dvfGetSwitch(recipe, "simplifiedReps", 1) || dvfGetSwitch(recipe, "convAllStates", 1);
  if (hasStates && dvfGetSwitch(recipe, "substituteRepModifyKsa") &&
      dvfGetSwitch(recipe, "convSubstituteRep") &&
      dvfDriver.singleLevelModeGet() != DVF_LEVELS_VIEW_SINGLE) {
    dvfFileMarkSubstituteStates(file);
  }
  giveIds(file);
}

void setIcon(dvfFile* file) {
  const dvfAssembly* root = file->rootDefinition;
  if (file->top && file->top->iconCode == 0 && root && root->iconCode == 0 &&
      !root->shapeFileName && !root->firstChild && dvfAssemblyDetailsGet(root).viewables) {
    file->top->iconCode = kViewablesIcon;
  }
}

int writeStructure(dvfFile* file) {
  setIcon(file);
  int status = 1;
  for (int32_t i = 0; i < file->finishStepCount; i++) {
    const int result = file->finishSteps[i](file);
    if (result == -1) return -1;
    if (result == 0) status = 0;
  }
  dvfFileCopyExtraFiles(file);
  if (file->repositoryOutput && !dvfFileWriteTicket(file)) return -1;
  return status;
}

int generateOutput(dvfFile* file) {
  dvfFileFinishShapes(file);  // before their nodes are changed
  finishStructure(file);
  if (!(file->optionFlags & DVF_OPTION_NO_SHAPES)) dvfFileWriteAllShapes(file);
  // If a shape couldn't be written, no structure file is written either. The result would look
  // complete although files are missing.
  if (!dvfFileFinishShapes(file)) return -1;
  return dvfDriver.flagsGet() & DVF_DRIVER_STRUCTURE ? writeStructure(file) : 1;
}

}  // namespace

int dvfFileGenerateOutput(dvfFile* file) {
  const bool report = dvfDriver.flagsGet() & DVF_DRIVER_REPORT_STAGES;
  if (report) dvfDriver.stageReport(DVF_STAGE_LONG, "Generating Output");
  const int status = generateOutput(file);
  if (report) dvfDriver.progressComplete();
  dvfFilePrintLodTotals(file);
  return status;
}
