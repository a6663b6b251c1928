// Simplified representations, each of which says which components of an assembly are shown, and
// how. Parts can have them, too. The master representation, which shows everything, has the id -1
// and no entry in the model file.

#include <cstdio>

#include "host/standin/serve.h"
#include "host/standin/session.h"
#include "host/standin/states.h"
#include "platform/plat/ascii.h"
#include "platform/plat/text.h"

using namespace host;

namespace {

constexpr int kMaster = -1;

constexpr std::pair<const char*, int> kActions[] = {
    {"default", ZEM_SIMPREP_DEFAULT},   {"reverse", ZEM_SIMPREP_REVERSE},
    {"include", ZEM_SIMPREP_INCLUDE},   {"exclude", ZEM_SIMPREP_EXCLUDE},
    {"geometry", ZEM_SIMPREP_GEOMETRY}, {"graphics", ZEM_SIMPREP_GRAPHICS},
    {"none", ZEM_SIMPREP_NONE},         {"automatic", ZEM_SIMPREP_AUTOMATIC}};

RepresentationRule readRule(JsonObject& rules, const char* name, const Path& path,
                            const Model& model) {
  RepresentationRule rule = {path, ZEM_SIMPREP_SUBSTITUTE, {}, {}};
  if (!rules.at(name).is_object()) {
    rule.action = readCode(rules, name, kActions);
    return rule;
  }
  JsonObject substitute = rules.object(name);
  if (substitute.has("component")) {
    rule.component =
        readPath(substitute.get<std::string>("component"), substitute, "component", model);
  } else {
    rule.representation = substitute.get<std::string>("representation");
  }
  return rule;
}

// A rule of a simplified representation can replace a component by another one. These are the paths
// to the replacing components. Records that the plug-in gets point to them, so they have to stay in
// memory.
struct SubstitutePaths {
  std::map<const RepresentationRule*, ZemAsmcomppath> paths;
};

const Representation& masterRepresentation() {
  static const Representation master = [] {
    Representation all;
    all.name = "Master Rep";
    return all;
  }();
  return master;
}

const Representation* find(const ZemSimprep* simprep) {
  if (simprep->id == kMaster) return &masterRepresentation();
  return findById(modelOf(simprep->owner)->record<States>().representations, simprep->id);
}

const Representation* findRepresentation(Model& model, const std::string& name) {
  if (name == masterRepresentation().name) return &masterRepresentation();
  return findByName(model.record<States>().representations, name);
}

// Returns null after a message when the file can't be read.
std::unique_ptr<Model> readUnloaded(const Model& assembly, const Component& component) {
  try {
    return readShown(assembly, component);
  } catch (const std::exception& e) {
    fprintf(stderr, "host: a representation of %s is unknown\n  %s\n", component.file.c_str(),
            e.what());
    return nullptr;
  }
}

// For a rule that shows another component in place of one.
ZemSimprepSubstitution otherComponent(const RepresentationRule& rule, Model* model) {
  ZemAsmcomppath& path = model->record<SubstitutePaths>().paths[&rule];
  path = pathOf(model, rule.component);
  return {ZEM_SUBSTITUTE_COMPONENT, {ZEM_ITEM_SIMPREP, kMaster, nullptr}, &path};
}

// For a rule that shows a component in one of the component's own representations.
ZemSimprepSubstitution otherRepresentation(const RepresentationRule& rule, Model* model) {
  constexpr int kNone = 0;
  const Component* component = savedComponentAt(*model, rule.path);
  Model* owner = component ? component->model : nullptr;
  // A component that isn't in memory has a rule like any other. Its file tells the id.
  const std::unique_ptr<Model> unloaded =
      component && !owner ? readUnloaded(*model, *component) : nullptr;
  Model* shown = owner ? owner : unloaded.get();
  const int type = shown && shown->type == ZEM_MDL_ASSEMBLY ? ZEM_SUBSTITUTE_ASSEMBLY_SIMPREP
                                                            : ZEM_SUBSTITUTE_PART_SIMPREP;
  const Representation* other = shown ? findRepresentation(*shown, rule.representation) : nullptr;
  if (!other && owner) {  // the representation contains itself, which a model file may say
    other = findByName(model->record<States>().representations, rule.representation);
    owner = model;
  }
  return {type, {ZEM_ITEM_SIMPREP, other ? other->id : kNone, handleOf(owner)}, nullptr};
}

ZemSimprepdataItem itemOf(const RepresentationRule& rule, Model* model) {
  ZemSimprepdataItem item = {};
  item.pathLength = static_cast<int32_t>(rule.path.size());
  std::copy(rule.path.begin(), rule.path.end(), item.path);
  item.itemId = -1;
  item.action.type = rule.action;
  if (rule.action == ZEM_SIMPREP_SUBSTITUTE) {
    item.action.substitution =
        rule.component.empty() ? otherRepresentation(rule, model) : otherComponent(rule, model);
  }
  return item;
}

// ---- What is shown

bool includes(int action, int others) {
  if (action == ZEM_SIMPREP_DEFAULT) return !isHiddenBy(others);
  if (action == ZEM_SIMPREP_REVERSE) return isHiddenBy(others);
  return !isHiddenBy(action);
}

bool leadsThrough(const Path& path, const Path& above) {
  return path.size() >= above.size() && std::equal(above.begin(), above.end(), path.begin());
}

// Of the rules that apply to a component, the one with the longest path decides. Returns it, or
// null if there is none.
const RepresentationRule* ruleOf(const Representation& representation, const Path& path) {
  const RepresentationRule* nearest = nullptr;
  for (const RepresentationRule& rule : representation.rules) {
    const bool isNearer = !nearest || rule.path.size() > nearest->path.size();
    if (leadsThrough(path, rule.path) && isNearer) nearest = &rule;
  }
  return nearest;
}

// Returns the representation in which the rule shows a component of the model. Null if it doesn't
// name one of the component's own.
const Representation* representationBy(const RepresentationRule& rule, const Model& model) {
  const Component* component =
      rule.representation.empty() ? nullptr : componentAt(model, rule.path);
  return component ? findRepresentation(*component, rule.representation) : nullptr;
}

Path pathBelow(const RepresentationRule& rule, const Path& path) {
  return {path.begin() + static_cast<long>(rule.path.size()), path.end()};
}

// Whether a simplified representation shows a component. An assembly is also shown when something
// below it is.
bool shows(const Representation& representation, const Model& model, const Path& path) {
  for (const RepresentationRule& rule : representation.rules) {
    if (!rule.component.empty() && leadsThrough(rule.component, path)) return true;
    if (rule.path.size() > path.size() && leadsThrough(rule.path, path) &&
        includes(rule.action, representation.others)) {
      return true;
    }
  }
  const Component* component = componentAt(model, path);
  // This component exists only to replace others, and this representation doesn't use it for that.
  if (component && component->isSubstitute) return false;
  const RepresentationRule* rule = ruleOf(representation, path);
  if (!rule) return !isHiddenBy(representation.others);
  if (rule->action != ZEM_SIMPREP_SUBSTITUTE) return includes(rule->action, representation.others);
  if (!rule->component.empty()) return false;
  const Representation* own = representationBy(*rule, model);
  const Path below = pathBelow(*rule, path);
  return below.empty() || !own || shows(*own, *componentAt(model, rule->path)->model, below);
}

// ---- Assemblies without some of their components

// A suppressed component stays out of every representation, and its file may be missing. So may
// that of a bulk item, which has no shape.
ZemStatus showComponent(Model* assembly, Feature* feature) {
  if (feature->status == ZEM_FEAT_SUPPRESSED) return ZEM_TK_NO_ERROR;
  if (feature->status == ZEM_FEAT_SIMPREP_SUPPRESSED) feature->status = ZEM_FEAT_ACTIVE;
  const ZemStatus status = loadComponent(assembly, feature);
  return feature->component->isBulk ? ZEM_TK_NO_ERROR : status;
}

// Shows only those components of an assembly for which isShown(feature) returns true. The models of
// all others are erased from memory, unless another assembly uses them.
template <class IsShown>
ZemStatus showOnly(Model* assembly, IsShown isShown) {
  for (Feature& feature : assembly->features) {
    if (!feature.component) continue;
    if (isShown(feature)) {
      if (ZemStatus status = showComponent(assembly, &feature)) return status;
    } else if (feature.component->model && feature.status == ZEM_FEAT_ACTIVE) {
      Model* model = feature.component->model;
      feature.status = ZEM_FEAT_SIMPREP_SUPPRESSED;
      dropComponent(&feature);
      if (model->users == 0) eraseModel(model, true);
    }
  }
  return ZEM_TK_NO_ERROR;
}

// Shows components of an assembly as `data`, a simplified representation, says. When it lists
// components, those that it includes are shown in addition to the ones that are shown already. When
// it lists none, its default action decides whether all components are shown or none.
ZemStatus showData(Model* assembly, const ZemSimprepdata& data) {
  const int count = data.items ? arraySize(data.items) : 0;
  if (count == 0) {
    return showOnly(assembly, [&](const Feature&) { return !isHiddenBy(data.defaultAction); });
  }
  for (Feature& feature : assembly->features) {
    const auto includesIt = [&feature](const ZemSimprepdataItem& item) {
      return item.pathLength > 0 && item.path[0] == feature.id && !isHiddenBy(item.action.type);
    };
    if (!feature.component || std::none_of(data.items, data.items + count, includesIt)) continue;
    if (ZemStatus status = showComponent(assembly, &feature)) return status;
  }
  return ZEM_TK_NO_ERROR;
}

ZemStatus activate(ZemMdl handle, const Representation& representation) {
  Model* model = modelOf(handle);
  model->record<States>().activeRepresentation = representation.id;
  if (model->type != ZEM_MDL_ASSEMBLY) return ZEM_TK_NO_ERROR;
  return showOnly(model, [&](const Feature& feature) {
    return representation.id == kMaster || shows(representation, *model, {feature.id});
  });
}

// ---- Parts in reduced shapes

struct ReducedPart {
  Path path;
  Representation shown;  // the part's own
};

// Returns the reduced shape in which a representation of `model` shows the part at `path`, or null
// for the whole part.
const Representation* reducedShape(const Representation& representation, const Model& model,
                                   const Path& path) {
  const RepresentationRule* rule = ruleOf(representation, path);
  const Representation* own = rule ? representationBy(*rule, model) : nullptr;
  if (!own) return nullptr;
  const Path below = pathBelow(*rule, path);
  if (!below.empty()) return reducedShape(*own, *componentAt(model, rule->path)->model, below);
  return own->changes.is_null() ? nullptr : own;
}

void findReduced(const Representation& representation, const Model& top, const Model& assembly,
                 Path* path, std::vector<ReducedPart>* found) {
  for (const Feature& feature : assembly.features) {
    if (!feature.component || !feature.component->model) continue;
    path->push_back(feature.id);
    if (const Representation* shown = reducedShape(representation, top, *path)) {
      found->push_back({*path, *shown});
    }
    findReduced(representation, top, *feature.component->model, path, found);
    path->pop_back();
  }
}

// Loads parts in the reduced shapes in which the representation shows them. The assemblies around
// such a part get models of their own, since they show the whole part in their other places.
ZemStatus reduceParts(Model* top, const Representation& representation) {
  const auto isOfOther = [](const RepresentationRule& rule) {
    return !rule.representation.empty();
  };
  if (std::none_of(representation.rules.begin(), representation.rules.end(), isOfOther)) {
    return ZEM_TK_NO_ERROR;
  }
  std::vector<ReducedPart> parts;
  Path path;
  findReduced(representation, *top, *top, &path, &parts);
  for (const ReducedPart& part : parts) {
    Model* model = top;
    for (const int& id : part.path) {
      const bool isPart = &id == &part.path.back();
      const auto feature = std::find_if(model->features.begin(), model->features.end(),
                                        [id](const Feature& each) { return each.id == id; });
      if (isPart || feature->component->changes.is_null()) {
        const nlohmann::json changes = isPart ? part.shown.changes : nlohmann::json::object();
        if (ZemStatus status = changeComponent(model, &*feature, changes)) return status;
      }
      model = feature->component->model;
    }
    model->record<States>().activeRepresentation = part.shown.id;
  }
  return ZEM_TK_NO_ERROR;
}

int retrieveAs(const char16_t* name, int type, const char16_t* representation, ZemMdl* assembly) {
  if (int status = serve::ZemMdlnameRetrieve(name, type, assembly)) return status;
  Model* model = modelOf(*assembly);
  const Representation* found =
      findByName(model->record<States>().representations, plat::ToUtf8(representation));
  if (!found) return ZEM_TK_E_NOT_FOUND;
  if (ZemStatus status = activate(*assembly, *found)) return status;
  return reduceParts(model, *found);
}

}  // namespace

void host::readRepresentations(JsonObject& json, Model* model) {
  std::vector<Representation>& list = model->record<States>().representations;
  json.forEach("representations", [&](JsonObject& item) {
    Representation representation;
    readState(item, ZEM_ITEM_SIMPREP, list.size(), model, &representation);
    if (model->type == ZEM_MDL_PART) {
      representation.changes = item.at("changes");
    } else {
      if (item.has("others")) representation.others = readCode(item, "others", kActions);
      forEachPath(item, "rules", *model,
                  [&](JsonObject& rules, const char* name, const Path& path) {
                    representation.rules.push_back(readRule(rules, name, path, *model));
                  });
    }
    list.push_back(std::move(representation));
  });
}

const Representation* host::findRepresentation(const Component& component,
                                               const std::string& name) {
  return component.model ? ::findRepresentation(*component.model, name) : nullptr;
}

namespace serve {

int ZemSolidSimprepVisit(ZemMdl model, ZemItemFilter filter, ZemItemAction action, void* data) {
  for (const Representation& one : modelOf(model)->record<States>().representations) {
    const ZemSimprep item = {ZEM_ITEM_SIMPREP, one.id, model};
    if (int result = show(&item, action, filter, data)) return result;
  }
  return ZEM_TK_NO_ERROR;
}

int ZemSimprepInit(const char16_t* name, int id, ZemMdl model, ZemSimprep* simprep) {
  *simprep = {ZEM_ITEM_SIMPREP, id, model};
  if (!name) return find(simprep) ? ZEM_TK_NO_ERROR : ZEM_TK_E_NOT_FOUND;
  const auto& list = modelOf(model)->record<States>().representations;
  const Representation* found = findByName(list, plat::ToUtf8(name));
  if (!found) return ZEM_TK_E_NOT_FOUND;
  simprep->id = found->id;
  return ZEM_TK_NO_ERROR;
}

int ZemSimprepActiveGet(ZemMdl model, ZemSimprep* simprep) {
  *simprep = {ZEM_ITEM_SIMPREP, modelOf(model)->record<States>().activeRepresentation, model};
  return ZEM_TK_NO_ERROR;
}

int ZemSimprepActivate(ZemMdl model, const ZemSimprep* simprep) {
  const Representation* found = find(simprep);
  return found ? activate(model, *found) : ZEM_TK_E_NOT_FOUND;
}

int ZemSimprepTypeGet(const ZemSimprep* simprep, int* type) {
  return answer(simprep->id == kMaster ? 0 : 1, type);
}

int ZemSimprepIsDefault(const ZemSimprep* simprep, int* flag) {
  const Representation* found = find(simprep);
  if (!found) return ZEM_TK_E_NOT_FOUND;
  return answer(plat::IsSameIgnoringCase(found->name, "DEFAULT REP"), flag);
}

int ZemAsmcompVisibilityGet(const ZemAsmcomppath* path, const ZemSimprep* simprep, int* visible) {
  const Representation* found = find(simprep);
  if (!found) return ZEM_TK_E_NOT_FOUND;
  return answer(shows(*found, *modelOf(simprep->owner), idsOf(*path)), visible);
}

int ZemSimprepdataGet(const ZemSimprep* simprep, ZemSimprepdata** data) {
  const Representation* found = find(simprep);
  if (!found) return ZEM_TK_E_NOT_FOUND;
  ZemSimprepdata record = {{}, 0, found->others, nullptr};
  copyText(found->name, record.name, ZEM_NAME_SIZE);
  std::vector<ZemSimprepdataItem> items;
  for (const RepresentationRule& rule : found->rules) {
    items.push_back(itemOf(rule, modelOf(simprep->owner)));
  }
  record.items = handOut(items);
  *data = handOutOne(record);
  return ZEM_TK_NO_ERROR;
}

int ZemSimprepdataFree(ZemSimprepdata** data) {
  if (*data) giveBack((*data)->items);
  giveBack(*data);
  *data = nullptr;
  return ZEM_TK_NO_ERROR;
}

int ZemSimprepdataAlloc(const char16_t* name, int isTemporary, int defaultAction,
                        ZemSimprepdata** data) {
  ZemSimprepdata record = {
      {}, isTemporary, defaultAction, handOut(std::vector<ZemSimprepdataItem>())};
  copyText(plat::ToUtf8(name), record.name, ZEM_NAME_SIZE);
  *data = handOutOne(record);
  return ZEM_TK_NO_ERROR;
}

int ZemSimprepdataitemAdd(ZemSimprepdata* data, const ZemSimprepdataItem* item) {
  void* items = data->items;
  appendToArray(&items, 1, item);
  data->items = static_cast<ZemSimprepdataItem*>(items);
  return ZEM_TK_NO_ERROR;
}

// Shows and hides components of the assembly as `data` says. The rules that are stored in the
// representation `simprep` stay unchanged.
int ZemSimprepdataSet(const ZemSimprep* simprep, const ZemSimprepdata* data) {
  Model* model = modelOf(simprep->owner);
  return model->type == ZEM_MDL_ASSEMBLY ? showData(model, *data) : ZEM_TK_NO_ERROR;
}

int ZemAssemblySimprepMdlnameRetrieve(const char16_t* name, int type, const char16_t* simprepName,
                                      const ZemSimprepdata* data, ZemMdl* model) {
  if (simprepName) return retrieveAs(name, type, simprepName, model);
  const int status = ZemMdlnameRetrieve(name, type, model);
  return status == 0 && data ? showData(modelOf(*model), *data) : status;
}

int ZemAssemblySimprepRetrieve(const char16_t* name, const char16_t* simprepName,
                               const ZemSimprepdata*, ZemMdl* model) {
  return retrieveAs(name, ZEM_MDL_ASSEMBLY, simprepName, model);
}

// Loads an assembly with its graphics or its geometry only. This program's models have nothing
// else, so this is the whole model.
int ZemGraphicsSimprepRetrieve(const char16_t* name, ZemMdl* model) {
  return ZemMdlnameRetrieve(name, ZEM_MDL_ASSEMBLY, model);
}
int ZemGeomSimprepRetrieve(const char16_t* name, ZemMdl* model) {
  return ZemMdlnameRetrieve(name, ZEM_MDL_ASSEMBLY, model);
}

int ZemSimprepSubstitutionNameGet(const ZemSimprep* simprep, const ZemSimprepdataItem* item,
                                  char16_t* name) {
  const Representation* around = simprep->owner ? find(simprep) : nullptr;
  if (!around) return ZEM_TK_E_NOT_FOUND;
  for (const RepresentationRule& rule : around->rules) {
    if (std::equal(rule.path.begin(), rule.path.end(), item->path, item->path + item->pathLength) &&
        !rule.representation.empty()) {
      return copyText(rule.representation, name, ZEM_NAME_SIZE);
    }
  }
  return ZEM_TK_E_NOT_FOUND;
}

int ZemSimprepMdlnameRetrieve(const char16_t* name, int type, int, const char16_t* simprepName,
                              ZemMdl* model) {
  Model* part = findModel(plat::ToUtf8(name), type);
  if (!part) return ZEM_TK_E_NOT_FOUND;
  const Representation* found =
      findByName(part->record<States>().representations, plat::ToUtf8(simprepName));
  if (!found || found->changes.is_null()) return ZEM_TK_E_NOT_FOUND;
  try {
    *model = handleOf(retrieveChanged(*part, found->name, found->changes));
    return ZEM_TK_NO_ERROR;
  } catch (const std::exception& e) {
    fprintf(stderr, "host: can't show %s as %s\n  %s\n", part->key.c_str(), found->name.c_str(),
            e.what());
    return ZEM_TK_GENERAL_ERROR;
  }
}

}  // namespace serve
