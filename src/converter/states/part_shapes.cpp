// Converts the simplified representations of parts. Each becomes a shape file of its own. States
// refer to it by the id of the representation.
#include <algorithm>
#include <cstring>
#include <map>
#include <set>
#include <string>
#include <utility>

#include "converter/client/host.h"
#include "converter/client/visit_action.h"
#include "converter/entry/component.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/models/attributes.h"
#include "converter/models/face.h"
#include "converter/models/passes.h"
#include "converter/states/build.h"
#include "converter/states/states.h"
#include "driver/dvcon/command.h"
#include "foundation/dpg/attributes.h"
#include "foundation/dpg/error.h"
#include "structure/dvf/assembly/alt_rep.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/assembly/viewable.h"
#include "structure/dvf/output/output.h"

namespace {

// ---- Representations of parts that the job's model uses

struct UsedShapes {
  bool isFilled = false;
  // A part can have simplified representations, which give it a reduced shape. These are the ids of
  // those that a representation of the product uses. The key is the name of the part in upper case,
  // or "" for a part that isn't known because an assembly around the component isn't loaded.
  std::map<std::string, std::set<int32_t>> ids;
  // Representations of assemblies that have already been searched for the representations of parts
  // that they use.
  std::set<std::pair<ZemMdl, int32_t>> assemblies;
};

int dtarnSimprepCollect(const ZemModelitem* simprep, int status, void* data);

// Returns the name of the model to which a rule of `assembly` applies, even if that model isn't
// loaded. Returns "" if the assembly around the component isn't loaded either.
std::string modelNameOf(ZemMdl assembly, const ZemSimprepdataItem& item) {
  ZemAsmcomppath above = {assembly, {}, item.pathLength - 1};
  if (above.count < 0 || above.count >= static_cast<int>(std::size(above.ids))) return "";
  std::copy_n(item.path, above.count, above.ids);
  ZemFeature component = {ZEM_ITEM_FEATURE, item.path[above.count], assembly};
  if (above.count > 0 && ZemAsmcomppathMdlGet(&above, &component.owner) != 0) return "";
  return dtarnComponentModelNameGet(component);
}

struct Search {
  dtarnFile* job;
  ZemMdl assembly;  // to which the representation belongs
};

int dtarnSimprepItemCollect(const ZemSimprepdataItem* item, int, void* data) {
  if (item->action.type != ZEM_SIMPREP_SUBSTITUTE) return 0;
  const auto& [job, assembly] = *static_cast<Search*>(data);
  const ZemSimprepSubstitution& substitution = item->action.substitution;
  const std::pair key(substitution.simprep.owner, substitution.simprep.id);
  if (substitution.type == ZEM_SUBSTITUTE_PART_SIMPREP) {
    dtarnSubstitutionIdAdd(
        job, key.first ? dtarnModelNameExtGet(key.first) : modelNameOf(assembly, *item),
        key.second);
  }
  if (substitution.type == ZEM_SUBSTITUTE_ASSEMBLY_SIMPREP && key.first &&
      job->record<UsedShapes>().assemblies.insert(key).second) {
    dtarnSimprepCollect(&substitution.simprep, 0, job);
  }
  return 0;
}

int dtarnSimprepCollect(const ZemModelitem* simprep, int, void* data) {
  ZemSimprepdata* rules = nullptr;
  if (ZemSimprepdataGet(simprep, &rules) != 0) return 0;
  Search search = {static_cast<dtarnFile*>(data), simprep->owner};
  ZemSimprepdataitemsVisit(rules, nullptr, dtarnGuarded<dtarnSimprepItemCollect>, &search);
  ZemSimprepdataFree(&rules);
  return 0;
}

// Returns whether a simplified representation of a part, which gives the part a reduced shape, must
// be converted. It must if a representation of the top assembly uses it, or if the part itself is
// the job's model. In minimum-memory mode, assemblies that aren't loaded yet may use it. A part in
// a drawing's models is converted only once, and a representation of any of these models may use
// its shapes, so all of them are converted.
bool isUsed(dtarnFile* job, const ZemModelitem& simprep) {
  const ZemAsmcomppath& path = job->model->path;
  const bool isOfDrawing = !dvconCommandIsTopLevel() && dvconLevelGet() == path.count + 1;
  if (path.count == 0 || isOfDrawing || dtarnState.subAssemblySimpreps) return true;
  UsedShapes& used = job->record<UsedShapes>();
  if (!std::exchange(used.isFilled, true)) {
    ZemSolidSimprepVisit(path.owner, nullptr, dtarnGuarded<dtarnSimprepCollect>, job);
  }
  return used.ids[dtarnUppered(dtarnModelNameExtGet(simprep.owner))].contains(simprep.id) ||
         used.ids[""].contains(simprep.id);
}

// ---- Their shapes

// Makes a reduced shape of a part the model that is converted. It gets a new structure node, and
// its own data on faces, layers and so forth. The destructor makes the part the converted model
// again, with its former node and data.
class ShapeScope {
 public:
  ShapeScope(dtarnModel* model, ZemMdl shown)
      : node(dvfAssemblyCreate()),
        model_(model),
        host_(std::exchange(model->model, shown)),
        structure_(std::exchange(model->node, node)) {
    dvfAssemblySetName(node, structure_->name);
    dvfAssemblySetId(node, structure_->id);
    dpgAttrListCopy(&node->attributes, &structure_->attributes);
    node->appearance = structure_->appearance;
    swapRecords();
  }
  ShapeScope(const ShapeScope&) = delete;
  ShapeScope& operator=(const ShapeScope&) = delete;
  ~ShapeScope() {
    swapRecords();
    model_->node = structure_;
    model_->model = host_;
    dvfAssemblyDelete(node);
  }

  dvfAssembly* const node;

 private:
  void swapRecords() {
    std::swap(static_cast<dtarnRecordOwner&>(*model_), records_);
    std::swap(model_->annotationRecords, annotations_);
    std::swap(model_->edges, edges_);
    std::swap(model_->datumCurves, curves_);
  }

  dtarnModel* model_;
  ZemMdl host_;
  dvfAssembly* structure_;
  dtarnRecordOwner records_;
  decltype(dtarnModel::annotationRecords) annotations_;
  decltype(dtarnModel::edges) edges_;
  decltype(dtarnModel::datumCurves) curves_;
};

// Shows the reduced shapes of a part in a window, because the host has annotations and textures
// only for models that it shows. This is a new window, or the part's own if it has one. The
// destructor restores what the user saw before.
class Window {
 public:
  explicit Window(const dtarnFile* job)
      : isNeeded_(job->annotationFlags || job->textureFlags), master_(job->model) {
    if (isNeeded_ && ZemWindowCurrentGet(&former_) != 0) former_ = kNone;
  }
  Window(const Window&) = delete;
  Window& operator=(const Window&) = delete;
  ~Window() {
    if (window_ == kNone) return;
    if (!isOwn_ && ZemMdlDisplay(master_->model) != 0) {
      dpgWarning(2, "Failed to display Master Model in current Window.\n");
    }
    if (former_ != kNone && former_ != window_ && ZemWindowCurrentSet(former_) != 0) {
      dpgWarning(2, "Failed to reset current Window to [%d].\n", former_);
    }
    if (isOwn_ && ZemWindowDelete(window_) != 0) {
      dpgWarning(2, "Failed to delete Rep Window [%d].\n", window_);
    }
  }

  // Shows a reduced shape in the window. Returns false after it has reported an error.
  bool show(const char16_t* partName, ZemMdl shape) {
    if (!isNeeded_) return true;
    if ((window_ != kNone || open(partName)) && ZemMdlDisplay(shape) == 0) return true;
    dpgError(56265, 1,
             "Failed to Display Rep in Active Window OR new Window,Aborting Rep Conversion.\n");
    return false;
  }

 private:
  static constexpr int kNone = -1;

  bool open(const char16_t* partName) {
    int window = kNone;
    int status = ZemAccessorywindowWithTreeMdlnameCreate(partName, ZEM_MDL_PART, 0, &window);
    isOwn_ = status == 0;
    if (status == ZEM_TK_E_IN_USE) status = ZemMdlWindowGet(master_->model, &window);
    if (status != 0) {
      dpgError(56265, 1, "Failed to retrieve OR create window for Rep Conversion.\n");
      return false;
    }
    if (ZemWindowCurrentSet(window) != 0) {
      dpgError(56265, 1,
               "Failed to set current window to [%d] while converting simp rep for model[%s]\n",
               window, master_->fileName.c_str());
      if (isOwn_) ZemWindowDelete(window);
      return false;
    }
    window_ = window;
    return true;
  }

  bool isNeeded_;
  const dtarnModel* master_;
  int former_ = kNone;
  int window_ = kNone;  // the window with the shapes, once there is one
  bool isOwn_ = false;  // the window was created for the shapes
};

// Converts the current model into a single shape, that of `node`. A state can replace the shape of
// a part, but not those of its quilts and cables, so these become a part of it.
bool convertAsOne(dtarnFile* job, dvfAssembly* node) {
  if (!dtarnPartsHaveComponents(job)) return dtarnFileConvertPart(job) == 0;
  node->mergeChildren = 1;  // keeps the shapes from being written
  const bool isConverted = dtarnFileConvertPart(job) == 0;
  dvfAssemblyMergeChildShapes(job->file, node, 0);
  node->mergeChildren = 0;
  const dtarnFaceHelp help(job);
  return dvfFileOutputAssemblyShape(job->file, node) == 0 && isConverted;
}

struct PartVisit {
  dtarnFile* job;
  Window window;
};

int dtarnPartRepConvert(const ZemModelitem* simprep, int, void* data) {
  auto* visit = static_cast<PartVisit*>(data);
  dtarnFile* job = visit->job;
  dtarnModel* model = job->model;
  char16_t partName[ZEM_MDLNAME_SIZE] = {}, name[ZEM_NAME_SIZE] = {};
  if (ZemMdlMdlnameGet(model->model, partName) != 0) {
    dpgWarning(1, "Failed to get the model name while converting part for rep id[%d] \n",
               simprep->id);
    return 0;
  }
  if (ZemModelitemNameGet(simprep, name) != 0) {
    dpgWarning(1, "Failed to get the simp rep name while converting part for rep id[%d] \n",
               simprep->id);
    return 0;
  }
  if (!isUsed(job, *simprep)) return 0;
  if (model->hasAsmFeature) {
    dpgWarning(1,
               "Part rep [%d - %s] of [%s] shows the whole part, because an assembly has changed "
               "this one\n",
               simprep->id, dtarnNarrow(name).c_str(), dtarnNarrow(partName).c_str());
    return 0;
  }
  if (!model->node->shapeFileName) {
    dpgWarning(1,
               "Part rep [%d - %s] of [%s] shows the whole part, which consists of quilts and "
               "cables with components of their own (attrFlag/Quilt, attrFlag/Cable)\n",
               simprep->id, dtarnNarrow(name).c_str(), dtarnNarrow(partName).c_str());
    return 0;
  }
  ZemMdl shown = nullptr;
  if (ZemSimprepMdlnameRetrieve(partName, ZEM_MDL_PART, 1, name, &shown) != 0 || !shown) {
    dpgWarning(1,
               "Failed to convert part rep [%d - %s] - can not retrieve model [%s] in part rep.\n",
               simprep->id, dtarnNarrow(name).c_str(), dtarnNarrow(partName).c_str());
    return 0;
  }
  if (!visit->window.show(partName, shown)) return 0;
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_PART, "Converting Rep Name[%s],Rep Id[%d] \n",
             dtarnNarrow(name).c_str(), simprep->id);
  dvfAssembly* node = model->node;
  const ShapeScope scope(model, shown);
  const bool converted = convertAsOne(job, scope.node);
  if (!dvfFileFinishShapes(job->file) || !converted || !scope.node->shapeFileName) {
    dpgWarning(1, "Part rep [%d - %s] of [%s] has no shape\n", simprep->id,
               dtarnNarrow(name).c_str(), dtarnNarrow(partName).c_str());
    return 0;
  }
  std::string file = scope.node->shapeFileName;
  if (file.ends_with(".???")) file.replace(file.size() - 4, 4, job->file->shapeExtension);
  dvfAltRep* shape = dvfAssemblyFindAltRep(node, std::to_string(simprep->id).c_str(), file.c_str());
  dvfAltRepSetName(shape, dtarnNarrow(name).c_str());
  dvfAltRepSetBox(shape, scope.node->boundingBox);
  // A shape can be drawn, too. The part lists these drawings, so that viewers find their files and
  // the next conversion replaces them.
  while (dvfViewable* drawing = dvfAssemblyDetailsGet(scope.node).viewables) {
    dvfViewableSetName(drawing, dtarnNarrow(name).c_str());
    dvfAssemblyAddViewable(node, drawing);
  }
  return 0;
}

bool showsMaster(ZemMdl model) {
  ZemSimprep active = {};
  int type = 0;
  return ZemSimprepActiveGet(model, &active) != 0 || ZemSimprepTypeGet(&active, &type) != 0 ||
         type == 0;
}

}  // namespace

bool dtarnPartsHaveComponents(const dtarnFile* job) {
  const uint32_t flags =
      dtarnAttributeFlags(job, DTARN_ATTR_QUILT) | dtarnAttributeFlags(job, DTARN_ATTR_CABLE);
  return flags != 0 && dtarnHasLevels(job->file);
}

const int32_t* dtarnSubstitutionIdAdd(dtarnFile* job, const std::string& modelName, int32_t id) {
  return &*job->record<UsedShapes>().ids[dtarnUppered(modelName)].insert(id).first;
}

int dtarnModelConvertPartReps(dtarnFile* job) {
  const dtarnModel* model = job->model;
  if (!(job->stateFlags & (DTARN_STATE_ALL | DTARN_STATE_SIMPREPS)) || !model->model ||
      !dtarnModelIsPart(model) || !(model->node->shapeFileName || model->node->firstChild) ||
      !showsMaster(model->model)) {
    return 0;
  }
  PartVisit visit = {job, Window(job)};
  const int status =
      ZemSolidSimprepVisit(model->model, nullptr, dtarnGuarded<dtarnPartRepConvert>, &visit);
  if (status != 0 && status != ZEM_TK_E_NOT_FOUND) {
    dpgError(56265, 1, "Failed to visit simp rep for model[%s]\n", model->fileName.c_str());
    dtarnVisitFailed(job->model, "ZemSolidSimprepVisit", status);
  }
  return 0;
}
