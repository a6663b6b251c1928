// Simplified representations of assemblies and parts. The master representation, which shows all,
// has the id -1 and no entry.

#include <strings.h>

#include <cstdio>

#include "host/standin/serve.h"
#include "host/standin/session.h"
#include "host/standin/states.h"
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

// Records of the host that point at paths need some that stay.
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

ZemSimprepSubstitution substitutionOf(const RepresentationRule& rule, Model* model) {
  ZemSimprepSubstitution substitution = {
      ZEM_SUBSTITUTE_COMPONENT, {ZEM_ITEM_SIMPREP, kMaster, nullptr}, nullptr};
  if (!rule.component.empty()) {
    ZemAsmcomppath& path = model->record<SubstitutePaths>().paths[&rule];
    path = pathOf(model, rule.component);
    substitution.component = &path;
    return substitution;
  }
  const Component* component = componentAt(*model, rule.path);
  Model* owner = component ? component->model : nullptr;
  substitution.type = owner && owner->type == ZEM_MDL_ASSEMBLY ? ZEM_SUBSTITUTE_ASSEMBLY_SIMPREP
                                                               : ZEM_SUBSTITUTE_PART_SIMPREP;
  const Representation* other =
      component ? findRepresentation(*component, rule.representation) : nullptr;
  if (!other && owner) {  // one that contains itself: nothing stops an author of model files
    other = findByName(model->record<States>().representations, rule.representation);
    owner = model;
  }
  constexpr int kNone = 0;
  substitution.simprep = {ZEM_ITEM_SIMPREP, other ? other->id : kNone, handleOf(owner)};
  return substitution;
}

ZemSimprepdataItem itemOf(const RepresentationRule& rule, Model* model) {
  ZemSimprepdataItem item = {};
  item.pathLength = static_cast<int32_t>(rule.path.size());
  std::copy(rule.path.begin(), rule.path.end(), item.path);
  item.itemId = -1;
  item.action.type = rule.action;
  if (rule.action == ZEM_SIMPREP_SUBSTITUTE) item.action.substitution = substitutionOf(rule, model);
  return item;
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
  if (!component.model) return nullptr;
  if (name == masterRepresentation().name) return &masterRepresentation();
  return findByName(component.model->record<States>().representations, name);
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
  if (!find(simprep)) return ZEM_TK_E_NOT_FOUND;
  modelOf(model)->record<States>().activeRepresentation = simprep->id;
  return ZEM_TK_NO_ERROR;
}

int ZemSimprepTypeGet(const ZemSimprep* simprep, int* type) {
  return answer(simprep->id == kMaster ? 0 : 1, type);
}

int ZemSimprepIsDefault(const ZemSimprep* simprep, int* flag) {
  const Representation* found = find(simprep);
  if (!found) return ZEM_TK_E_NOT_FOUND;
  return answer(strcasecmp(found->name.c_str(), "DEFAULT REP") == 0, flag);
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

int ZemSimprepSubstitutionNameGet(const ZemSimprep*, const ZemSimprepdataItem* item,
                                  char16_t* name) {
  const ZemSimprep& other = item->action.substitution.simprep;
  const Representation* found = other.owner ? find(&other) : nullptr;
  return found ? copyText(found->name, name, ZEM_NAME_SIZE) : ZEM_TK_E_NOT_FOUND;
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
