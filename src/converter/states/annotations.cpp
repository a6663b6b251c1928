#include "converter/states/annotations.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "converter/annotations/gtol_attachment.h"
#include "converter/annotations/item.h"
#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/client/visit_action.h"
#include "converter/entry/annotation.h"
#include "converter/entry/component.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/entry/retrieve.h"
#include "converter/entry/session.h"
#include "converter/entry/work_folder.h"
#include "converter/states/build.h"
#include "converter/states/deferral.h"
#include "converter/states/filter.h"
#include "converter/states/states.h"
#include "driver/dvcon/command.h"
#include "driver/dvcon/request.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/source.h"
#include "structure/dvf/states/pmi_state.h"
#include "structure/dvf/states/state.h"
#include "structure/dvf/states/state_item.h"
#include "structure/dvf/states/state_node.h"
#include "structure/dvf/states/state_object.h"

namespace {

// ---- Where a model occurs

// Finds all components of the product that show a certain model. The list of all components is made
// once, when it is needed first, so the structure isn't searched again for each state.
class Occurrences {
 public:
  void fill(const dtarnFile* job) {
    if (!definitions_.empty() || top_) return;
    const dvfFile* file = job->file;
    if ((file->outputFlags & DVF_OUTPUT_LINK) || !dvconCommandIsTopLevel() ||
        convertsComponentsLater(job)) {
      return askHost(job);
    }
    dvfAssemblyIter iter;
    dvfAssemblyIterInit(&iter, file->libraries);
    for (const dvfAssembly* node = file->libraries; node; node = dvfAssemblyIterNext(&iter)) {
      if (node->instanceOf) {
        instances_[node->instanceOf].push_back(node);
      } else {
        definitions_[nameOf(node)].push_back(node);
      }
    }
    // A product that gets a new name is renamed in the host, while the structure keeps the name of
    // its source.
    auto& top = definitions_[dtarnUppered(dtarnModelNameExtGet(job->model->model))];
    if (top.empty()) top.push_back(file->rootDefinition);
  }

  // Calls use(path) for each component that shows the model. Leaves out those that show another
  // variant of it, which has the same name.
  template <class Use>
  void forEach(const dtarnFile* job, ZemMdl model, Use use) const {
    forEachNamed(job->file, dtarnModelNameExtGet(model), [&](const std::vector<int32_t>& ids) {
      const ZemAsmcomppath path = dtarnStatePath(job, ids.data(), static_cast<int32_t>(ids.size()));
      ZemMdl shown = nullptr;
      if (ids.empty() || ZemAsmcomppathMdlGet(&path, &shown) != 0 || shown == model) use(path);
    });
  }

 private:
  // Calls use(ids) for each component that shows a model with this name. `ids` are the components
  // that lead to it from the top of the product.
  template <class Use>
  void forEachNamed(const dvfFile* file, const std::string& model, Use use) const {
    if (top_) return forEachOfHost(dtarnUppered(model), use);
    const auto found = definitions_.find(dtarnUppered(model));
    if (found == definitions_.end()) return;
    std::vector<int32_t> ids;  // from the bottom up
    for (const dvfAssembly* node : found->second) climb(file, node, &ids, use);
  }

  struct Place {
    ZemMdl assembly;
    int32_t id;  // of the component there
  };

  // Returns whether the structure still lacks components that the host hasn't loaded. In
  // minimum-memory mode it lacks all of them, and the host names no annotations of components.
  static bool convertsComponentsLater(const dtarnFile* job) {
    return job->model->mode != DTARN_MODE_MINIMUM &&
           dvconSingleLevelModeGet() == DVCON_LEVELS_ALL && dvfFileHasSeparateModels(job->file);
  }

  // The structure of a job with linked files ends at the links, so the host tells what is below
  // them. It also does so for a model that a drawing shows, because components that were converted
  // for the drawing's other models aren't in the structure.
  void askHost(const dtarnFile* job) {
    top_ = job->model->model;
    const std::string& folder = job->model->directory;
    std::optional<dtarnDirectoryScope> directory;
    std::set<ZemMdl> bare;  // loaded for this search, without their components
    std::vector<ZemMdl> assemblies = {top_};
    places_[top_];
    while (!assemblies.empty()) {
      const ZemMdl assembly = assemblies.back();
      assemblies.pop_back();
      for (const ZemFeature& component : dtarnComponentsOf(assembly, bare.contains(assembly))) {
        ZemMdl model = nullptr;
        if (ZemAsmcompMdlGet(&component, &model) == 0 && model) {
          named_[dtarnUppered(dtarnModelNameExtGet(model))].push_back({assembly, component.id});
        } else {
          named_[dtarnComponentModelNameGet(component)].push_back({assembly, component.id});
          // The host looks for the assembly in its working directory. An empty directory means that
          // the models come from a workspace.
          if (!directory && !folder.empty()) directory.emplace(folder);
          model = loadBare(component, &bare);
          if (!model) continue;
        }
        if (!places_.contains(model)) assemblies.push_back(model);
        places_[model].push_back({assembly, component.id});
      }
    }
    for (const ZemMdl assembly : bare) ZemMdlErase(assembly);
  }

  // Loads the assembly that a component shows, without its own components, and adds it to `bare`.
  // Returns null if the component shows a part, or if the host can't load the assembly.
  static ZemMdl loadBare(const ZemModelitem& component, std::set<ZemMdl>* bare) {
    int type = 0;
    char16_t name[ZEM_MDLNAME_SIZE] = {};
    if (ZemAsmcompMdlMdlnameGet(&component, &type, name) != 0 || !dtarnFileTypeIsAssembly(type)) {
      return nullptr;
    }
    bool isLoaded = false;
    const ZemMdl assembly = dtarnModelFindOrLoad(name, type, &isLoaded);
    if (isLoaded) bare->insert(assembly);
    return assembly;
  }

  template <class Use>
  void forEachOfHost(const std::string& model, Use use) const {
    if (model == dtarnUppered(dtarnModelNameExtGet(top_))) return use(std::vector<int32_t>());
    const auto found = named_.find(model);
    if (found == named_.end()) return;
    std::vector<int32_t> ids;  // from the bottom up
    for (const Place& place : found->second) climb(place, &ids, use);
  }

  template <class Use>
  void climb(const Place& place, std::vector<int32_t>* ids, Use use) const {
    ids->push_back(place.id);
    if (place.assembly == top_) use(std::vector<int32_t>(ids->rbegin(), ids->rend()));
    for (const Place& above : places_.at(place.assembly)) climb(above, ids, use);
    ids->pop_back();
  }

  // Returns the name of the node's model file. The result is in upper case, because the host and
  // the structure may write the same name differently.
  static std::string nameOf(const dvfAssembly* node) {
    if (!node->source) return dtarnUppered(node->name ? node->name : "");
    const dpgOwned<char> name(dvfSourceDisplayName(node->source));
    return dtarnUppered(dtarnNameWithoutVersion(name.get() ? name.get() : ""));
  }

  template <class Use>
  void climb(const dvfFile* file, const dvfAssembly* node, std::vector<int32_t>* ids,
             Use use) const {
    if (node == file->rootDefinition) return use(std::vector<int32_t>(ids->rbegin(), ids->rend()));
    if (node->id) ids->push_back(atoi(node->id));
    const auto instances = instances_.find(node);
    if (instances != instances_.end()) {
      for (const dvfAssembly* instance : instances->second) climb(file, instance, ids, use);
    } else if (node->flags & DVF_ASSEMBLY_CHILD) {
      climb(file, node->parent, ids, use);
    }
    if (node->id) ids->pop_back();
  }

  // The components in the structure of the output. Not used when `top_` is set.
  std::unordered_map<std::string, std::vector<const dvfAssembly*>> definitions_;
  std::unordered_map<const dvfAssembly*, std::vector<const dvfAssembly*>> instances_;
  // The components that the host has named (askHost). `top_` is null if the host wasn't asked.
  ZemMdl top_ = nullptr;
  std::unordered_map<ZemMdl, std::vector<Place>> places_;      // by the model that is shown
  std::unordered_map<std::string, std::vector<Place>> named_;  // by its name
};

// ---- Annotations

struct Shown {
  std::string id;  // such as "N7"
  bool isTyped;
};

bool isTyped(int32_t type) {
  switch (type) {
    case ZEM_ITEM_DIMENSION:
    case ZEM_ITEM_REF_DIMENSION:
    case ZEM_ITEM_GTOL:
    case ZEM_ITEM_SURFACE_FINISH:
    case ZEM_ITEM_NOTE:
    case ZEM_ITEM_SYMBOL_INSTANCE:
    case ZEM_ITEM_SET_DATUM_TAG:
      return true;
    default:
      return false;
  }
}

// Returns whether an annotation is attached to something that refers to a cross section. Only
// tolerances and datum tags can be.
bool reachesSection(const ZemModelitem& annotation) {
  uint32_t markupType = 0;
  if (annotation.type == ZEM_ITEM_GTOL) markupType = DVF_MARKUP_TOLERANCE;
  if (annotation.type == ZEM_ITEM_SET_DATUM_TAG) markupType = DVF_MARKUP_SET_DATUM;
  return dtarnAnnotationUsesXsecReference(&annotation, markupType);
}

// Returns whether the annotation was active while its model was converted. The result lacks all
// others.
bool isConverted(dtarnFile* job, const ZemModelitem& annotation) {
  constexpr char kCaller[] = "dtarnFileProcessASAnnotation";
  const bool isOwn = annotation.owner == job->model->model;
  return !isTyped(annotation.type) || (isOwn && dtarnAnnotationsWereDeferred(job)) ||
         dtarnAnnotationUsesSection(&annotation, kCaller) ||
         dtarnAnnotationIsActive(&annotation, kCaller) || reachesSection(annotation);
}

// The host may list annotations with a state that the state doesn't show. Returns whether this one
// is shown. `all` are all annotations that are listed with the state. `road` tells whether the list
// comes from the host's functions for single states or from its neutral data, objects that describe
// all states together.
bool isShown(const ZemModelitem& annotation, std::span<const ZemModelitem> all,
             dtarnStateRoad road) {
  if (!isTyped(annotation.type) || road == DTARN_STATES_FROM_HOST) return true;
  const bool usesSection = dtarnAnnotationUsesSection(&annotation, "dtarnFileProcessASAnnotation");
  ZemAnnotationElement element = {};
  const bool lacksReferences =
      ZemAnnotationElementGet(&annotation, &element) == 0 && dtarnElementLacksReferences(&element);
  if (lacksReferences && !usesSection && !reachesSection(annotation)) return false;
  return annotation.type != ZEM_ITEM_GTOL ||
         dtarnGtolAttachIsListed(&annotation, all.data(), static_cast<int32_t>(all.size()));
}

void addObject(dvfStateNode* entry, const std::string& id, bool isVisible) {
  dvfStateObject* object = dvfStateObjectCreate();
  dvfStateObjectSetName(object, id.c_str());
  object->flags = DVF_STATE_OBJECT_SET;
  if (isVisible) object->flags |= DVF_STATE_OBJECT_VISIBLE;
  dvfStateNodeAddObject(entry, object);
}

// Makes an annotation visible in a state. `entry` is the state's entry for the component with the
// annotation. If `asObject` is true, a datum is stored as an object of the component instead of as
// an annotation, as viewers of the current formats expect.
void addAnnotation(dvfStateNode* entry, const Shown& annotation, bool asObject) {
  if (asObject && !annotation.isTyped) return addObject(entry, annotation.id, true);
  dvfPmiState* pmi = dvfPmiStateCreate();
  dvfPmiStateSetName(pmi, annotation.id.c_str());
  dvfPmiStateSetKind(pmi, annotation.isTyped ? DVF_PMI_STATE_ANNOTATION : DVF_PMI_STATE_DATUM);
  pmi->flags |= DVF_PMI_STATE_SET | DVF_PMI_STATE_VISIBLE;
  dvfStateNodeAddPmi(entry, pmi);
}

// Warns that a combined state may be incomplete. The host can't name annotations and other items of
// models that it hasn't loaded, so it leaves them out of its lists.
void warnOfMissingItems(const dtarnFile* job, const char* action, const char* name) {
  if (job->unloadedModel.empty()) return;
  dpgWarning(1, "Combined state [%s] may not %s in %s and whatever else the host hasn't loaded%s\n",
             name, action, job->unloadedModel.c_str(),
             job->model->mode == DTARN_MODE_MINIMUM ? ": conversionMode 1 loads all" : "");
}

// Returns whether the host shows or hides items of components in this combined state, so that it
// must name them.
bool needsModels(const ZemModelitem& combined) {
  int isControlled = 0;
  if (ZemCombstateAnnotationsStateGet(&combined, &isControlled) == 0 && isControlled == 1) {
    return true;
  }
  char16_t name[ZEM_NAME_SIZE] = {};
  dtarnHostArray<ZemModelitem> items;
  int sectionOption = 0, explodeShown = 0;
  return ZemCombstateDataGet(&combined, name, &items.data, &sectionOption, &explodeShown) == 0 &&
         items.measure() &&
         std::any_of(items.data, items.data + items.count, [](const ZemModelitem& item) {
           return item.type == ZEM_ITEM_LAYER_STATE && item.id >= 0;
         });
}

struct NeededModels {
  std::optional<bool> areNeeded;  // empty until the host has been asked
};

}  // namespace

bool dtarnStatesNeedModels(dtarnFile* job) {
  if (job->model->mode == DTARN_MODE_MINIMUM || dtarnSessionIsUsers() ||
      !dvconCommandIsTopLevel() || !(job->file->outputFlags & DVF_OUTPUT_AUTHOR_STATE) ||
      !dtarnCombStatesWanted(job)) {
    return false;
  }
  std::optional<bool>& areNeeded = job->record<NeededModels>().areNeeded;
  if (areNeeded) return *areNeeded;
  dtarnHostArray<ZemModelitem> states;
  areNeeded = ZemMdlCombstatesGet(job->model->path.owner, &states.data) == 0 && states.measure() &&
              std::any_of(states.data, states.data + states.count, needsModels);
  return *areNeeded;
}

void dtarnFileProcessASAnnotation(dtarnFile* job, dtarnStateRoad road,
                                  std::span<const ZemModelitem> annotations,
                                  std::span<const int> states, dvfState* state) {
  constexpr int kNotShown = 1;
  // By the model's name, which orders them. Variants of a model have the same name.
  std::map<std::string, std::vector<std::pair<ZemMdl, std::vector<Shown>>>> byModel;
  std::string missing;
  for (size_t i = 0; i < annotations.size() && i < states.size(); i++) {
    if (states[i] == kNotShown || !isShown(annotations[i], annotations, road)) continue;
    std::string id, name;
    const ZemMdl model = dtarnAnnotationGetIdString(&annotations[i], &id, &name);
    if (!isConverted(job, annotations[i])) {
      if (missing.empty()) missing = id + " of " + name;
      continue;
    }
    auto& variants = byModel[name];
    auto found = std::find_if(variants.begin(), variants.end(),
                              [model](const auto& variant) { return variant.first == model; });
    if (found == variants.end()) found = variants.insert(found, {model, {}});
    found->second.push_back({id, isTyped(annotations[i].type)});
  }
  if (!missing.empty() && job->annotationFlags != 0) {
    dpgWarning(1,
               "Combined state [%s] shows annotation %s, which the result lacks because it isn't "
               "active otherwise\n",
               state->name, missing.c_str());
  }
  if (byModel.empty()) return;
  Occurrences& occurrences = job->record<Occurrences>();
  dvfStateNode* root = dvfStateFindByName(state, nullptr, true);
  const bool asObjects = road == DTARN_STATES_FROM_DATA && dtarnFileIsKStelOutput(job->file);
  const auto show = [&](ZemMdl model, const std::vector<Shown>& list) {
    const auto showAt = [&](const ZemAsmcomppath& path) {
      dvfStateNode* entry = dtarnStateEntry(root, path);
      for (const Shown& annotation : list) addAnnotation(entry, annotation, asObjects);
    };
    // The job's own model needs no search, which may load assemblies.
    if (model == job->model->model) return showAt(dtarnStatePath(job, nullptr, 0));
    occurrences.fill(job);
    occurrences.forEach(job, model, showAt);
  };
  for (const auto& [name, variants] : byModel) {
    for (const auto& [model, list] : variants) show(model, list);
  }
}

void dtarnCombStateAnnotationsProcess(dtarnFile* job, dtarnStateRoad road,
                                      const ZemModelitem& combined, dvfState* state) {
  int flag = 0;
  const bool isControlled = ZemCombstateAnnotationsStateGet(&combined, &flag) == 0 && flag == 1;
  if (isControlled) warnOfMissingItems(job, "show annotations", state->name);
  if (road == DTARN_STATES_FROM_HOST || isControlled) {
    state->flags |= DVF_AUTHOR_STATE_PMI_SET | DVF_AUTHOR_STATE_PMI_VISIBLE;
  }
  dtarnHostArray<ZemModelitem> annotations;
  dtarnHostArray<int> shown;
  if (int status = ZemCombstateAnnotationsGet(&combined, &annotations.data, &shown.data)) {
    if (status == ZEM_TK_E_NOT_FOUND) return;
    dpgWarning(1, "Failed to get the annotations of combined state [%s] err[%d]\n", state->name,
               status);
    return;
  }
  if (!annotations.measure() || !shown.measure()) {
    dpgWarning(1, "Failed to count the annotations of combined state [%s]\n", state->name);
    return;
  }
  const size_t count = std::min(annotations.count, shown.count);
  if (count == 0) return;
  dtarnFileProcessASAnnotation(job, road, {annotations.data, count}, {shown.data, count}, state);
}

// ---- What a layer state hides

namespace {

// Returns the letter with which the ids of items of this type begin, such as 'F' in "F12", or 0 for
// items that have no such id.
char dtarnItemTypeLetter(int32_t type) {
  switch (type) {
    case ZEM_ITEM_FEATURE:
      return 'F';
    case ZEM_ITEM_DIMENSION:
      return 'D';
    case ZEM_ITEM_REF_DIMENSION:
      return 'R';
    case ZEM_ITEM_GTOL:
      return 'G';
    case ZEM_ITEM_SURFACE_FINISH:
      return 'S';
    case ZEM_ITEM_CURVE:
      return 'C';
    case ZEM_ITEM_POINT:
      return 'O';
    case ZEM_ITEM_NOTE:
      return 'N';
    case ZEM_ITEM_SYMBOL_INSTANCE:
      return 'B';
    case ZEM_ITEM_DATUM:
      return 'A';
    case ZEM_ITEM_AXIS:
      return 'X';
    case ZEM_ITEM_CSYS:
      return 'Y';
    case ZEM_ITEM_SET_DATUM_TAG:
      return 'T';
    default:
      return 0;
  }
}

bool isComponent(int32_t type) { return type == ZEM_ITEM_PART || type == ZEM_ITEM_COMPONENT_PATH; }

// Returns whether the item is a component. The host may also list a component as a feature of its
// assembly.
bool isComponent(const ZemModelitem& item) {
  return isComponent(item.type) || (item.type == ZEM_ITEM_FEATURE && dtarnIsComponent(&item));
}

// A layer state is the author's choice of layers and single items that are shown or hidden. This
// class enters the single items into the converted state.
class Items {
 public:
  Items(dtarnFile* job, dvfStateNode* root)
      : job_(job), root_(root), hasObjects_(dtarnFileIsKStelOutput(job->file)) {}

  // Shows or hides an item. If several components show the model that contains it, the item is
  // shown or hidden in all of them, because the host doesn't tell which one is meant.
  void set(const ZemModelitem& item, bool isShown) {
    if (!item.owner || item.owner == job_->model->model) return setAt(root_, item, isShown);
    Occurrences& occurrences = job_->record<Occurrences>();
    occurrences.fill(job_);
    occurrences.forEach(job_, item.owner, [&](const ZemAsmcomppath& path) {
      setAt(dtarnStateEntry(root_, path), item, isShown);
    });
  }

 private:
  // Makes the state show or hide an item in one component. `place` is the state's entry for this
  // component.
  void setAt(dvfStateNode* place, const ZemModelitem& item, bool isShown) const {
    if (isComponent(item)) {
      dtarnStateShow(dvfStateFindChildById(place, item.id, true), isShown);
    } else if (hasObjects_) {
      setObject(place, item, isShown);
    }
  }

  static void setObject(dvfStateNode* place, const ZemModelitem& item, bool isShown) {
    int type = 0;
    if (ZemFeatureTypeGet(&item, &type) == 0 && type == ZEM_FEAT_GROUP_HEAD) {
      setGroup(place, item, isShown);
    } else if (const char letter = dtarnItemTypeLetter(item.type)) {
      addObject(place, letter + std::to_string(item.id), isShown);
    } else {
      monitor("Unknown feature type for", item.id);
    }
  }

  static void setGroup(dvfStateNode* place, const ZemModelitem& item, bool isShown) {
    ZemModelitem group = {};
    const int status = ZemFeatureGroupGet(&item, &group);
    if (status != 0) {
      if (status != ZEM_TK_E_NOT_FOUND) dpgWarning(1, "Call to ZemFeatureGroupGet failed\n");
      monitor("Failed to get group for feature", item.id);
    }
    dtarnHostArray<ZemFeature> members;
    if (ZemGroupFeaturesCollect(status == 0 ? &group : &item, &members.data) != 0 ||
        !members.measure()) {
      monitor("Failed to collect feautures for group", item.id);
      return;
    }
    for (int i = 0; i < members.count; i++) setMember(place, members.data[i], isShown);
  }

  static void setMember(dvfStateNode* place, const ZemFeature& member, bool isShown) {
    int type = 0;
    if (ZemFeatureTypeGet(&member, &type) != 0) {
      monitor("Failed to get feature type for", member.id);
    } else if (dtarnFeatureIsComponent(type)) {
      dtarnStateShow(dvfStateFindChildById(place, member.id, true), isShown);
    } else if (const char letter = dtarnItemTypeLetter(member.type);
               letter && type != ZEM_FEAT_PROTRUSION && type != ZEM_FEAT_GROUP_HEAD) {
      addObject(place, letter + std::to_string(member.id), isShown);
    }
  }

  static void monitor(const char* problem, int32_t id) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_STATE, "%s id %d.\n", problem, id);
  }

  dtarnFile* job_;
  dvfStateNode* root_;
  bool hasObjects_;
};

// A combined state, a view that the author has saved, may contain a layer state, which shows and
// hides layers. Sets `layerState` to the first one, or its id to -1 when there is none.
// `combinedName` receives the name of the combined state. Returns false after a warning when the
// host can't tell.
bool findLayerState(const dtarnFile* job, int32_t combinedId, std::string* combinedName,
                    ZemModelitem* layerState) {
  ZemModelitem combined = {};
  if (ZemModelitemInit(job->model->model, combinedId, ZEM_ITEM_COMBINED_STATE, &combined) != 0) {
    dpgWarning(1, "Failed to get CombinedState with id:%d\n", combinedId);
    return false;
  }
  char16_t name[ZEM_NAME_SIZE] = {};
  dtarnHostArray<ZemModelitem> items;
  int sectionOption = 0, explodeShown = 0;
  if (ZemCombstateDataGet(&combined, name, &items.data, &sectionOption, &explodeShown) != 0 ||
      !items.measure()) {
    dpgWarning(1, "Failed to get data for CombinedState with id:%d\n", combinedId);
    return false;
  }
  *combinedName = dtarnNarrow(name);
  layerState->id = -1;
  for (int i = 0; i < items.count && layerState->id < 0; i++) {
    const ZemModelitem& item = items.data[i];
    if (item.type != ZEM_ITEM_LAYER_STATE || item.id < 0) continue;
    if (ZemModelitemInit(item.owner, item.id, item.type, layerState) != 0) {
      dpgWarning(1, "Failed to get LayerState[%d] for CombinedState:%s\n", item.id,
                 combinedName->c_str());
      return false;
    }
  }
  return true;
}

// A layer state is the author's choice of layers and single items that are shown or hidden. Hides
// the components on a hidden layer, except those for which the layer state itself says whether they
// are shown.
void hideComponents(const dtarnFile* job, const ZemModelitem& layer, const std::string& layerName,
                    dvfStateNode* root) {
  ZemLayerItem* items = nullptr;
  int count = 0;
  if (ZemLayerItemsPopulate(&layer, &items, &count) != 0) {
    dpgWarning(1, "Failed to populate items of the Layer:%s\n", layerName.c_str());
    return;
  }
  for (int i = 0; i < count; i++) {
    const ZemLayerItem& item = items[i];
    const bool isDeep = item.hasPath == 1;
    if (isDeep ? !isComponent(item.type) : !isComponent({item.type, item.id, item.owner})) continue;
    ZemAsmcomppath path = dtarnStatePath(job, item.path.ids, isDeep ? item.path.count : 0);
    if (path.count >= static_cast<int32_t>(std::size(path.ids))) continue;
    path.ids[path.count++] = item.id;
    if (!dtarnStateCheckPath(path, "Layer", layerName.c_str())) continue;
    dvfStateNode* entry = dtarnStateEntry(root, path);
    if (entry->flags & DVF_STATE_NODE_SELF_SET) continue;
    entry->flags |= DVF_STATE_NODE_SELF_SET | DVF_STATE_NODE_CHILDREN_SET;
  }
  if (items) ZemLayeritemarrayFree(&items);
}

// Converts a layer state, the author's choice of layers and single items that are shown or hidden.
// Stores in the converted state which components and items that concerns. `root` is the top entry
// of the converted state. Returns false after a warning when the host can't tell.
bool readLayerState(dtarnFile* job, const ZemModelitem& layerState, const std::string& name,
                    dvfStateNode* root) {
  constexpr int kHidden = 3, kHiddenToo = 5;
  dtarnHostArray<ZemModelitem> layers, hidden, shown;
  dtarnHostArray<int> statuses;
  dtarnHostArray<void> unknown;
  if (ZemLayerstateLayersGet(&layerState, 0, &layers.data, &statuses.data, &hidden.data,
                             &shown.data, &unknown.data) != 0 ||
      !layers.measure() || !statuses.measure() || !hidden.measure() || !shown.measure()) {
    dpgWarning(1, "Failed to get Layers from the LayerState[id:%d]:%s\n", layerState.id,
               name.c_str());
    return false;
  }
  Items items(job, root);
  const auto set = [&](const dtarnHostArray<ZemModelitem>& list, bool isShown) {
    const char* how = isShown ? "Shown" : "Hidden";
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_STATE,
               "In LayerState'%s'- Numner of %s Items:%d; \n", name.c_str(), how, list.count);
    for (int i = 0; i < list.count; i++) {
      const ZemModelitem& item = list.data[i];
      dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_STATE,
                 "In LayerState'%s'- %s Items: type- %d; Id- %d\n", name.c_str(), how, item.type,
                 item.id);
      items.set(item, isShown);
    }
  };
  set(hidden, false);
  set(shown, true);
  for (int i = 0; i < layers.count && i < statuses.count; i++) {
    char16_t wide[ZEM_NAME_SIZE] = {};
    const std::string layerName =
        ZemModelitemNameGet(&layers.data[i], wide) == 0 ? dtarnNarrow(wide) : "Not available";
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_STATE,
               "In LayerState'%s'- Layer %d: %s; type- %d; Id- %d; Visibility status: %d\n",
               name.c_str(), i, layerName.c_str(), layers.data[i].type, layers.data[i].id,
               statuses.data[i]);
    if (statuses.data[i] == kHidden || statuses.data[i] == kHiddenToo) {
      hideComponents(job, layers.data[i], layerName, root);
    }
  }
  return true;
}

}  // namespace

bool dtarnFileProcessCombStateLayerStates(dtarnFile* job, int32_t combinedId, dvfState* state) {
  std::string combinedName;
  ZemModelitem layerState = {};
  if (!findLayerState(job, combinedId, &combinedName, &layerState)) return false;
  if (layerState.id < 0) return true;
  warnOfMissingItems(job, "hide items", combinedName.c_str());

  char16_t wide[ZEM_NAME_SIZE] = {};
  std::string name = "Not Available";
  if (ZemLayerstateNameGet(&layerState, wide) == 0) {
    name = dtarnNarrow(wide);
  } else {
    dpgWarning(1, "Failed to get name of the LayerState with id:%d\n", layerState.id);
  }
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_STATE,
             "Got a LayerState:%s in CombinedState:%s\n", name.c_str(), combinedName.c_str());
  auto& known = dtarnStatesOf(job).layerItems(layerState.id);
  if (!known) {
    auto made = std::make_unique<const dtarnNewState>(DVF_STATE_KIND_UNSET, name);
    if (!readLayerState(job, layerState, name, made->root)) return false;
    known = std::move(made);
  }
  // A combined state is a view that the author has saved. The layer state, which shows and hides
  // layers, is part of it. Adds the settings of the layer state to the combined state. Components
  // that the combined state already hides, for example by a representation, stay hidden even if the
  // layer state shows them.
  dtarnStateNodeMerge(dvfStateFindByName(state, nullptr, true), known->root);
  return true;
}
