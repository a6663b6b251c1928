// Converts simplified representations. Each becomes a state that shows or hides the components for
// which the representation has rules.
//
// A rule can also replace a component: by another component, by a reduced shape of the part, or by
// a representation of the sub-assembly. In the last case, the rules of that representation apply
// below the component.
#include <algorithm>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "converter/client/host.h"
#include "converter/client/visit_action.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/models/passes.h"
#include "converter/states/build.h"
#include "converter/states/filter.h"
#include "converter/states/states.h"
#include "driver/dvcon/command.h"
#include "driver/dvcon/progress.h"
#include "driver/dvcon/request.h"
#include "foundation/dpg/error.h"
#include "foundation/drcp/tree.h"
#include "structure/dvf/assembly/alt_rep.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/file.h"
#include "structure/dvf/output/output_selection.h"
#include "structure/dvf/source.h"
#include "structure/dvf/states/state.h"
#include "structure/dvf/states/state_item.h"
#include "structure/dvf/states/state_node.h"

namespace {

// ---- The host's data of a representation

class Data {
 public:
  explicit Data(const ZemSimprep& simprep) : status(ZemSimprepdataGet(&simprep, &data_)) {}
  Data(const Data&) = delete;
  Data& operator=(const Data&) = delete;
  ~Data() {
    if (data_) ZemSimprepdataFree(&data_);
  }
  bool readName(std::string* name) const {
    char16_t wide[ZEM_NAME_SIZE] = {};
    if (ZemSimprepdataNameGet(data_, wide) != 0) return false;
    *name = dtarnNarrow(wide);
    return true;
  }
  // A simplified representation has rules that hide or replace components. Returns whether it has
  // any. Also returns true when the host can't count them.
  bool hasItems() const {
    int count = 0;
    return ZemArraySizeGet(data_->items, &count) != 0 || count > 0;
  }
  // A simplified representation has rules that hide or replace components. Calls `action` for each
  // rule, in order, and passes the pointer `caller` on to it. Returns false when one of the rules
  // can't be converted.
  bool visit(ZemSimprepdataItemAction action, void* caller) const {
    return ZemSimprepdataitemsVisit(data_, nullptr, action, caller) != -1;
  }
  const ZemSimprepdata* get() const { return data_; }

 private:
  ZemSimprepdata* data_ = nullptr;

 public:
  const int status;  // unless this is 0, there are no data to read
};

bool isDefault(const ZemSimprep& simprep) {
  int flag = 0;
  return ZemSimprepIsDefault(&simprep, &flag) == 0 && flag == 1;
}

bool isOldFormat(const dtarnFile* job) { return job->file->outputLevel < DVF_LEVEL_ED_V2A; }

// ---- The representation that is being converted

using Paths = std::set<std::vector<int32_t>>;

struct Visit {
  dtarnFile* job;
  dvfStateNode* root;            // entry to which the components of the rules are relative
  ZemAsmcomppath base;           // path of the component that `root` describes
  std::vector<ZemSimprep> path;  // the representation, after those that led to it
  std::string name;              // of the representation that becomes a state
  bool includes;                 // whether components without a rule are shown
  bool isSubstituted;            // whether it refers to representations of other models
  // A simplified representation has rules that hide or replace components. These are the paths of
  // the components for which the current representation has a rule. findNamed creates this list;
  // before that it is null.
  std::shared_ptr<const Paths> named = nullptr;
  // Components that have a rule in an outer representation, one that applies the current one to a
  // sub-assembly. The rules of outer representations take precedence.
  std::vector<std::shared_ptr<const Paths>> namedAbove = {};
};

// A simplified representation has rules that hide or replace components. Returns the path of the
// component to which the rule `item` applies. The path starts at the job's model.
ZemAsmcomppath pathOf(const Visit& visit, const ZemSimprepdataItem& item) {
  ZemAsmcomppath path = visit.base;
  for (int i = 0; i < item.pathLength && path.count < static_cast<int>(std::size(path.ids)); i++) {
    path.ids[path.count++] = item.path[i];
  }
  return path;
}

std::vector<int32_t> idsOf(const ZemAsmcomppath& path) { return {path.ids, path.ids + path.count}; }

// A simplified representation has rules that hide or replace components. One rule can show a
// sub-assembly in another representation, which has rules of its own. Returns whether the outer
// representation already has a rule for this component, or for an assembly around it. The inner
// one's rule must then be ignored.
bool isDecided(const Visit& visit, const ZemAsmcomppath& path) {
  std::vector<int32_t> ids = idsOf(path);
  for (; static_cast<int32_t>(ids.size()) > visit.base.count; ids.pop_back()) {
    for (const auto& named : visit.namedAbove) {
      if (named->contains(ids)) return true;
    }
  }
  return false;
}

std::shared_ptr<const Paths> findNamed(const Visit& visit) {
  struct Search {
    const Visit& visit;
    std::shared_ptr<Paths> paths = std::make_shared<Paths>();
  } search = {visit};
  const auto note = [](const ZemSimprepdataItem* item, int, void* data) {
    return dtarnVisitAnswer([=] {
      const auto& [visit, paths] = *static_cast<Search*>(data);
      if (item->action.type != ZEM_SIMPREP_DEFAULT) paths->insert(idsOf(pathOf(visit, *item)));
    });
  };
  const Data data(visit.path.back());
  if (data.status == 0) data.visit(note, &search);
  return search.paths;
}

dvfAssembly* findNode(const dtarnFile* job, const ZemAsmcomppath& path, int32_t depth) {
  return drcpTreeFindIdPath(job->model->node->firstChild, depth, path.ids, 1);
}

dvfStateNode* entryOf(const Visit& visit, const ZemSimprepdataItem& item) {
  return dvfStateNodeFindPath(visit.root, item.path, item.pathLength, true);
}

void showByRule(dvfStateNode* entry, bool isShown) {
  dtarnStateShow(entry, isShown);
  entry->flags |= DVF_STATE_NODE_HAS_RULE;
}

int dtarnSimprepItemVisitAction(const ZemSimprepdataItem* item, int status, void* data);

void warnOfRule(const Visit& visit, int rule) {
  dpgWarning(1, "Unknown SimpRep item rule %d used in %s - cannot convert\n", rule,
             visit.name.c_str());
}

// Returns whether the node contains components of the host, which have ids. So it is no pipeline or
// cable, but sorts components by an attribute.
bool hasComponents(const dvfAssembly* node) {
  for (const dvfAssembly* child = node->firstChild; child; child = child->nextSibling) {
    if (child->id || hasComponents(child)) return true;
  }
  return false;
}

// A representation can leave out all components without a rule. The pipelines, cables and quilts of
// the assembly itself stay visible. If they are components in the result, the others are hidden one
// by one, since a state can't name those that have no id.
void keepOwnContents(const Visit& visit) {
  if (visit.includes) return;
  const dvfAssembly* assembly = visit.job->model->node;
  if (visit.base.count > 0) assembly = findNode(visit.job, visit.base, visit.base.count);
  const dvfAssembly* first = assembly ? dvfAssemblyFirstComponent(assembly) : nullptr;
  bool hasOwn = false;
  for (const dvfAssembly* component = first; component; component = component->nextSibling) {
    if (component->id) continue;
    if (hasComponents(component)) return;
    hasOwn = true;
  }
  if (!hasOwn) return;
  visit.root->flags |= DVF_STATE_NODE_CHILDREN_VISIBLE;
  for (const dvfAssembly* component = first; component; component = component->nextSibling) {
    if (!component->id) continue;
    dvfStateNode* entry = dvfStateFindChild(visit.root, component->id, true);
    if (!(entry->flags & DVF_STATE_NODE_SELF_SET)) dtarnStateShow(entry, false);
  }
}

// ---- Substitutes

void reportNameless(const std::string& modelName, const ZemSimprep& simprep) {
  dpgError(56263, 1,
           "Failed to get user defined substitute Simprep name for %s[%d] - cannot convert\n",
           modelName.c_str(), simprep.id);
}

// A simplified representation has rules that hide or replace components. Applies a rule that
// replaces a component by another one. In the rule, the path of the other one starts at the
// assembly to which the representation belongs, but in the converted state at the job's model.
void substituteComponent(Visit* visit, const ZemSimprepdataItem& item) {
  const ZemAsmcomppath* other = item.action.substitution.component;
  if (!other) return;
  ZemAsmcomppath whole = visit->base;
  for (int i = 0; i < other->count && whole.count < static_cast<int>(std::size(whole.ids)); i++) {
    whole.ids[whole.count++] = other->ids[i];
  }
  const std::string path = dtarnCompPathToString(whole);
  if (std::equal(other->ids, other->ids + other->count, item.path, item.path + item.pathLength)) {
    dpgWarning(1, "SimpRep \"%s\" puts component %s in its own place\n", visit->name.c_str(),
               path.c_str());
    return;
  }
  dvfStateNode* entry = entryOf(*visit, item);
  showByRule(entry, false);
  dvfStateNodeSetSubstitutePath(entry, path.c_str());
  dvfStateNodeDetailsMake(entry)->substituteType = DVF_SUBSTITUTE_ENVELOPE;
  showByRule(dvfStateNodeFindPath(visit->root, other->ids, other->count, true), true);
}

// Makes a state show a component in the representation with this id. With DVF_SUBSTITUTE_NONE, the
// rules of that representation are put in place of the id when the state is written.
void setRepresentation(dvfStateNode* entry, int32_t id, int32_t type) {
  // The state decides how the component is shown, whatever representations around it say. If the id
  // isn't found in the end, the whole component is shown.
  if (type == DVF_SUBSTITUTE_NONE) showByRule(entry, true);
  dvfStateNodeSetRepresentationId(entry, std::to_string(id).c_str());
  dvfStateNodeDetailsMake(entry)->substituteType = type;
}

// Returns the reduced shape that a part has in its simplified representation with this id, or null
// if there is none. dtarnModelConvertPartReps has created these shapes before.
const dvfAltRep* findShape(const dvfAssembly* part, int32_t representation) {
  const std::string id = std::to_string(representation);
  const dvfAltRep* shape = dvfAssemblyDetailsGet(part).altReps;
  while (shape && (!shape->id || id != shape->id)) shape = shape->next;
  return shape;
}

// Returns whether the output contains a shape file for the part. If not, it doesn't contain the
// reduced shapes of the part either.
bool hasShape(const dvfAssembly* part) {
  return part->shapeFileName || (part->instanceOf && part->instanceOf->shapeFileName);
}

// Makes a state that shows a part in a reduced shape hide the components of its quilts and cables,
// because the reduced shape contains them. `entry` is the state's entry for the part.
void hideQuilts(const dtarnFile* job, dvfStateNode* entry) {
  if (dtarnPartsHaveComponents(job)) entry->flags &= ~DVF_STATE_NODE_CHILDREN_VISIBLE;
}

// A part can have simplified representations, which give it a reduced shape. Makes a state show the
// part in the representation with this id. `entry` is the state's entry for the component that
// shows the part.
void setShape(const dtarnFile* job, dvfStateNode* entry, int32_t id) {
  hideQuilts(job, entry);
  dvfStateNodeSetAltShapeSource(entry, std::to_string(id).c_str());
  dvfStateNodeDetailsMake(entry)->substituteType = DVF_SUBSTITUTE_PART_REPRESENTATION;
}

// Returns whether the component, or an assembly above it, is converted into a structure file of its
// own.
bool isInOtherFile(const dtarnFile* job, const ZemAsmcomppath& path) {
  const dvfAssembly* node = nullptr;
  for (int32_t depth = path.count; depth > 0 && !node; depth--) node = findNode(job, path, depth);
  const dvfAssembly* definition = node ? node->instanceOf : nullptr;
  return definition && definition->source && definition->source->kind == DVF_SOURCE_SEPARATE;
}

// Returns whether the product consists of linked structure files, one for each model.
bool isLinked(const dtarnFile* job) { return job->file->outputFlags & DVF_OUTPUT_LINK; }

// Returns whether each part gets a shape file of its own. If not, a state can't replace one shape
// by another.
bool writesShapes(const dtarnFile* job) {
  return job->file->shapeWriterCount > 0 && !(job->file->outputFlags & DVF_OUTPUT_SINGLE_SHAPE);
}

// A simplified representation has rules that hide or replace components. Applies a rule that shows
// a part in a reduced shape. This shape has been converted before.
void substituteShape(Visit* visit, const ZemSimprepdataItem& item) {
  const int32_t id = item.action.substitution.simprep.id;
  const bool isSingleLevel = dvconSingleLevelModeGet() != DVCON_LEVELS_ALL;
  dvfStateNode* entry = entryOf(*visit, item);
  showByRule(entry, true);  // even if the representation hides components without a rule
  // If only one model is in memory at a time, the part's shapes come later, so the state refers to
  // its representation by the id. In a linked product, the state names the shape's file instead.
  const bool isLater = visit->job->model->mode == DTARN_MODE_MINIMUM && !isLinked(visit->job);
  if (isLater || isSingleLevel) {
    setRepresentation(entry, id,
                      isSingleLevel ? DVF_SUBSTITUTE_PART_REPRESENTATION : DVF_SUBSTITUTE_NONE);
    hideQuilts(visit->job, entry);
    visit->isSubstituted |= !isSingleLevel;
    return;
  }
  const bool hasComponents = visit->job->file->outputFlags & DVF_OUTPUT_SUB_COMPONENT;
  if (!hasComponents || !writesShapes(visit->job)) return;
  const ZemAsmcomppath path = pathOf(*visit, item);
  if (isInOtherFile(visit->job, path)) {
    setShape(visit->job, entry, id);
    return;
  }
  const dvfAssembly* node = findNode(visit->job, path, path.count);
  if (!node) {
    // Components that the job's own representation leaves out aren't missing.
    if (!dtarnState.simprepNamed) {
      dpgWarning(1, "SimpRep \"%s\" can't show component %s, which the result lacks\n",
                 visit->name.c_str(), dtarnCompPathToString(path).c_str());
    }
    return;
  }
  if (!hasShape(node)) return;
  if (!findShape(node, id) && !(node->instanceOf && findShape(node->instanceOf, id))) {
    dpgWarning(1, "Failed to get alternate shape source for repId[%d]\n", id);
    return;
  }
  setShape(visit->job, entry, id);
}

bool isAbove(const Visit& visit, const ZemSimprep& simprep) {
  for (const ZemSimprep& above : visit.path) {
    if (above.owner == simprep.owner && above.id == simprep.id) return true;
  }
  return false;
}

bool includesByDefault(const Visit& parent, const ZemSimprep& simprep, const Data& data) {
  if (isDefault(simprep)) return true;
  int rule = ZEM_SIMPREP_INCLUDE;
  if (ZemSimprepdataDefaultActionGet(data.get(), &rule) != 0) return true;
  switch (rule) {
    case ZEM_SIMPREP_DEFAULT:
    case ZEM_SIMPREP_EXCLUDE:
    case ZEM_SIMPREP_NONE:
    case 8:
      return false;
    case ZEM_SIMPREP_REVERSE:
      return !parent.includes;
    case ZEM_SIMPREP_INCLUDE:
    case ZEM_SIMPREP_SUBSTITUTE:
    case ZEM_SIMPREP_GEOMETRY:
    case ZEM_SIMPREP_GRAPHICS:
    case ZEM_SIMPREP_AUTOMATIC:
    case 11:
      return true;
    default:
      warnOfRule(parent, rule);
      return false;
  }
}

// Applies a rule that replaces a sub-assembly by one of its representations, in the mode in which
// only one model is in memory. The rules of that representation can't be read then. So the
// converted state only contains its id. Returns false after it has reported an error.
bool nameRepresentation(Visit* visit, const ZemSimprepdataItem& item,
                        const std::string& modelName) {
  const ZemSimprep& simprep = item.action.substitution.simprep;
  char16_t name[ZEM_NAME_SIZE] = {};
  if (ZemSimprepSubstitutionNameGet(&visit->path.back(), &item, name) != 0) {
    reportNameless(modelName, simprep);
    return false;
  }
  if (simprep.id <= 0 && dtarnNarrow(name) != "DEFAULT REP") {
    dpgError(56262, 1,
             "Substitute by user-defined (Assembly) Rep conversion in positioning assembly "
             "mode is not supported with this version of Lumo - cannot convert\n");
    return false;
  }
  setRepresentation(entryOf(*visit, item), simprep.id,
                    dvconSingleLevelModeGet() == DVCON_LEVELS_VIEW_SINGLE
                        ? DVF_SUBSTITUTE_ASSEMBLY_REPRESENTATION
                        : DVF_SUBSTITUTE_NONE);
  visit->isSubstituted = true;
  return true;
}

// Applies a rule that replaces a sub-assembly by one of its representations. The rules of that
// representation then apply to the components below it. Returns 0 on success, and -1 when the state
// can't be converted.
int dtarnSimprepSubasmSubstitute(Visit* visit, const ZemSimprepdataItem& item) {
  const ZemSimprep& simprep = item.action.substitution.simprep;
  const ZemAsmcomppath path = pathOf(*visit, item);
  ZemMdl component = nullptr;
  const bool isLoaded = ZemAsmcomppathMdlGet(&path, &component) == 0;
  const std::string modelName = isLoaded ? dtarnModelNameExtGet(component) : "";

  if (visit->job->model->mode == DTARN_MODE_MINIMUM) {
    return nameRepresentation(visit, item, modelName) ? 0 : -1;
  }
  if (isAbove(*visit, simprep)) {
    dpgWarning(1, "SimpRep \"%s\" contains itself in %s\n", visit->name.c_str(), modelName.c_str());
    return 0;
  }
  const Data data(simprep);
  if (data.status != 0) {
    if (!isLoaded) {
      dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_ROUTE,
                 "Failed to get data of simp rep for %s[%d] - as component does not exists, "
                 "continuing conversation\n",
                 visit->name.c_str(), simprep.id);
      // The component is converted later. Its representation is then put in place of the id.
      setRepresentation(entryOf(*visit, item), simprep.id, DVF_SUBSTITUTE_NONE);
      visit->isSubstituted = true;
      return 0;
    }
    if (data.status == ZEM_TK_E_NOT_FOUND) {
      dpgError(56262, 1, "Invalid substitute rep for %s[%d] - skipping \n", modelName.c_str(),
               simprep.id);
      return 0;
    }
    return dpgError(56262, 1, "Failed to get data of simp rep for %s[%d] - cannot convert\n",
                    modelName.c_str(), simprep.id);
  }
  std::string name;
  if (!data.readName(&name)) {
    reportNameless(modelName, simprep);
    return -1;
  }

  Visit below = *visit;
  if (!visit->named) visit->named = findNamed(*visit);
  below.namedAbove.push_back(visit->named);
  below.named = nullptr;
  below.includes = includesByDefault(*visit, simprep, data);
  below.root = entryOf(*visit, item);
  below.base = path;
  below.path.push_back(simprep);
  showByRule(below.root, below.includes);
  below.root->flags |= DVF_STATE_NODE_SELF_VISIBLE;  // it may have shapes of its own
  if (!data.hasItems()) {
    dpgMonitor(
        DPG_MONITOR_APPLICATION, DTARN_MONITOR_ROUTE,
        "Skipping the conversion of Sub-Asm rep [%s], as there are no rules defined for this "
        "rep\n",
        name.c_str());
    keepOwnContents(below);
    return 0;
  }
  const bool isPossible = data.visit(dtarnGuarded<dtarnSimprepItemVisitAction>, &below);
  keepOwnContents(below);
  visit->isSubstituted |= below.isSubstituted;
  return isPossible ? 0 : -1;
}

int dtarnSimprepSubstitute(Visit* visit, const ZemSimprepdataItem& item) {
  const int32_t type = item.action.substitution.type;
  const uint32_t flags = visit->job->stateFlags;
  const bool isWanted =
      (flags & DTARN_STATE_SUBSTITUTES) && (flags & (DTARN_STATE_ALL | DTARN_STATE_SIMPREPS));
  if (!isWanted && type != ZEM_SUBSTITUTE_PART_SIMPREP && type != ZEM_SUBSTITUTE_ASSEMBLY_SIMPREP) {
    dpgWarning(1, "Unsupported SimpRep item rule SUBSTITUTE used in %s - cannot convert\n",
               visit->name.c_str());
    return -1;
  }
  switch (type) {
    case ZEM_SUBSTITUTE_COMPONENT:
    case ZEM_SUBSTITUTE_OTHER_COMPONENT:
      substituteComponent(visit, item);
      return 0;
    case ZEM_SUBSTITUTE_PART_SIMPREP:
      substituteShape(visit, item);
      return 0;
    case ZEM_SUBSTITUTE_ASSEMBLY_SIMPREP:
      return dtarnSimprepSubasmSubstitute(visit, item);
    default:
      dpgWarning(1, "Unknown SimpRep substitution type [%d] used in \"%s\" - cannot convert\n",
                 type, visit->name.c_str());
      return -1;
  }
}

// ---- Rules

// Applies one rule of a simplified representation, which hides or replaces a component. The host
// calls this function for each rule. `data` points to a Visit, which describes the representation
// that is being converted. Returns 0, so that the host continues, or -1 when the representation
// can't be converted.
int dtarnSimprepItemVisitAction(const ZemSimprepdataItem* item, int, void* data) {
  auto* visit = static_cast<Visit*>(data);
  if (item->pathLength == -1) return 0;
  bool includes = true;
  switch (item->action.type) {
    case ZEM_SIMPREP_DEFAULT:
      return 0;
    case ZEM_SIMPREP_REVERSE:
      includes = !visit->includes;
      break;
    case ZEM_SIMPREP_INCLUDE:
    case ZEM_SIMPREP_GEOMETRY:
    case ZEM_SIMPREP_GRAPHICS:
    case ZEM_SIMPREP_AUTOMATIC:
    case 11:
    case ZEM_SIMPREP_SUBSTITUTE:
      break;
    case 8:
      warnOfRule(*visit, 8);
      includes = false;
      break;
    case ZEM_SIMPREP_EXCLUDE:
    case ZEM_SIMPREP_NONE:
      includes = false;
      break;
    default:
      warnOfRule(*visit, item->action.type);
      return -1;
  }
  const ZemAsmcomppath path = pathOf(*visit, *item);
  if (isDecided(*visit, path) || !dtarnStateCheckPath(path, "SimpRep", visit->name.c_str())) {
    return 0;
  }
  if (item->action.type == ZEM_SIMPREP_SUBSTITUTE) return dtarnSimprepSubstitute(visit, *item);
  showByRule(entryOf(*visit, *item), includes);
  return 0;
}

// A representation has a default rule for components without a rule of their own. Reads it, and
// sets `includes` to whether these components are shown. Returns false after a message when the
// rule, and so the representation, can't be converted.
bool readDefaultRule(const Data& data, const std::string& name, bool* includes) {
  int rule = 0;
  if (ZemSimprepdataDefaultActionGet(data.get(), &rule) != 0) {
    dpgError(56264, 2, "Failed to get default rule of simp rep %s\n", name.c_str());
    return false;
  }
  const auto refuse = [&name](const char* word) {
    dpgWarning(1, "Unsupported SimpRep default rule %s used in %s - cannot convert\n", word,
               name.c_str());
    return false;
  };
  switch (rule) {
    case ZEM_SIMPREP_DEFAULT:
    case ZEM_SIMPREP_REVERSE:
      dpgWarning(1, "Unexpected SimpRep default rule %d used in %s - cannot convert\n", rule,
                 name.c_str());
      return false;
    case ZEM_SIMPREP_INCLUDE:
    case ZEM_SIMPREP_AUTOMATIC:
    case 11:
      *includes = true;
      return true;
    case ZEM_SIMPREP_EXCLUDE:
    case ZEM_SIMPREP_NONE:
      *includes = false;
      return true;
    case ZEM_SIMPREP_SUBSTITUTE:
      return refuse("SUBSTITUTE");
    case ZEM_SIMPREP_GEOMETRY:
      return refuse("GEOM");
    case ZEM_SIMPREP_GRAPHICS:
      return refuse("GRAPHICS");
    default:
      dpgWarning(1, "Unknown SimpRep item rule %d used in %s - cannot convert\n", rule,
                 name.c_str());
      return false;
  }
}

// ---- Representations

struct All {
  dtarnFile* job;
  dtarnStateFilter filter;
};

void addState(const All& all, dtarnNewState* made, const ZemSimprep& simprep, const Visit& visit) {
  dtarnFile* job = all.job;
  const bool isTopLevel = dvconLevelGet() == 1;
  if (isTopLevel) {
    dtarnStatesOf(job).add(ZEM_ITEM_SIMPREP, simprep.id, made->state);
    if (visit.isSubstituted) dtarnState.subAssemblySimpreps = true;
    if (visit.isSubstituted && isLinked(job) && dvconSingleLevelModeGet() == DVCON_LEVELS_ALL) {
      dpgWarning(1,
                 "SimpRep \"%s\" can't show sub-assemblies in their own SimpReps: with outputLink, "
                 "the host must load these with the product (conversionMode 1)\n",
                 visit.name.c_str());
    }
  }
  uint8_t kind = DVF_STATE_KIND_UNSET;
  if (isOldFormat(job)) {
    kind = DVF_STATE_KIND_OLD_REPRESENTATION;
    dvfStateSetName(made->state, visit.name.c_str());
    dvfStateSetLabel(made->state, nullptr);
  } else if ((job->stateFlags & DTARN_STATE_SIMPREPS) && all.filter.accepts(visit.name)) {
    kind = isTopLevel ? DVF_STATE_KIND_REPRESENTATION : DVF_STATE_KIND_THUMBNAIL;
  }
  dvfStateItemSetLabel(made->add(job, kind), std::to_string(simprep.id).c_str());
}

bool isLeftOut(const All& all, const std::string& name) {
  if (!isOldFormat(all.job) || all.filter.accepts(name)) return false;
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_PART, "Simprep %s filtered out\n",
             name.c_str());
  return true;
}

uint8_t groupKind(const dtarnFile* job) {
  return isOldFormat(job) ? DVF_STATE_KIND_OLD_REPRESENTATION : DVF_STATE_KIND_REPRESENTATION;
}

void publish(const std::string& name) {
  dvconProgressUpdate();
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_PART, "Publish Simprep %s\n", name.c_str());
}

void convertOfPart(const All& all, const ZemSimprep& simprep) {
  if (!writesShapes(all.job) || !hasShape(all.job->model->node)) return;
  const dvfAltRep* rep = findShape(all.job->model->node, simprep.id);
  if (!rep) {
    dpgError(56262, 1, "Failed to alternate source for part simp rep\n");
    return;
  }
  if (isLeftOut(all, rep->name)) return;
  publish(rep->name);
  dtarnNewState made(groupKind(all.job), rep->name);
  dtarnStateShow(made.root, true);
  setShape(all.job, made.root, simprep.id);
  addState(all, &made, simprep, {all.job, made.root, {}, {simprep}, rep->name, true, false});
}

void convertOfAssembly(const All& all, const ZemSimprep& simprep) {
  const Data data(simprep);
  std::string name;
  if (data.status != 0) {
    dpgError(56262, 1, "Failed to get data of simp rep\n");
    return;
  }
  if (!data.readName(&name)) {
    dpgError(56263, 1, "Failed to get name of simp rep\n");
    return;
  }
  if (isLeftOut(all, name)) return;
  publish(name);
  if (isDefault(simprep) && !data.hasItems()) {
    dpgMonitor(
        DPG_MONITOR_APPLICATION, DTARN_MONITOR_PART,
        "Skipping the convertion of default rep [%s], as there are no rules defined for this "
        "rep\n",
        name.c_str());
    return;
  }
  bool includes = true;
  if (!readDefaultRule(data, name, &includes)) return;

  dtarnNewState made(groupKind(all.job), name);
  dtarnStateShow(made.root, includes);
  Visit visit = {all.job,  made.root, dtarnStatePath(all.job, nullptr, 0), {simprep}, name,
                 includes, false};
  if (!data.visit(dtarnGuarded<dtarnSimprepItemVisitAction>, &visit)) return;
  keepOwnContents(visit);
  made.root->flags |= DVF_STATE_NODE_SELF_SET | DVF_STATE_NODE_SELF_VISIBLE;
  addState(all, &made, simprep, visit);
}

int dtarnSimprepVisitAction(const ZemModelitem* simprep, int, void* data) {
  const All& all = *static_cast<const All*>(data);
  if (dtarnModelIsPart(all.job->model)) {
    convertOfPart(all, *simprep);
  } else {
    convertOfAssembly(all, *simprep);
  }
  return 0;
}

}  // namespace

int dtarnModelConvertSimpreps(dtarnFile* job) {
  All all = {job, {job, "simpRepFilterOpt", "simpRepFilter"}};
  if (all.filter.skipsAll()) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_ROUTE,
               "Skipping conversion of all simpreps, since simpRepFilterOpt is set to NONE.\n");
    return 1;
  }
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_PART, "Visiting Simprep in: %s\n",
             job->model->fileName.c_str());
  if (const int status = ZemSolidSimprepVisit(job->model->model, nullptr,
                                              dtarnGuarded<dtarnSimprepVisitAction>, &all)) {
    if (isOldFormat(job)) {
      while (dvfStateItem* item = dvfAssemblyDetailsGet(job->model->node).stateItems) {
        dvfStateItemDelete(item);
      }
    }
    dpgError(56265, 2, "Failed to visit simp rep\n");
    dtarnVisitFailed(job->model, "ZemSolidSimprepVisit", status);
  }
  return 1;
}
