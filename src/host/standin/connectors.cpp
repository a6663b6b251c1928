// Connectors of cables: components with parameters of their own, some of which are tables.

#include "host/standin/connectors.h"

#include <iterator>
#include <map>

#include "host/standin/parameters.h"
#include "host/standin/states.h"

using namespace host;

namespace {

struct Connectors {
  std::map<int, ConnectorParameters> of;  // by the id of the component
};

ZemConnectorParameter makeParameter(const std::string& name) {
  ZemConnectorParameter parameter = {};
  copyText(name, parameter.name, ZEM_NAME_SIZE);
  return parameter;
}

void addTable(const std::string& name, JsonObject table, std::vector<ZemConnectorParameter>* list) {
  std::vector<ZemNamedParamvalue> entries;
  for (const Parameter& entry : readParameterList(table)) {
    copyText(entry.name, entries.emplace_back().name, ZEM_NAME_SIZE);
    entries.back().value = entry.value;
  }
  ZemConnectorParameter& parameter = list->emplace_back(makeParameter(name));
  parameter.kind = 1;
  parameter.table = handOut(entries);
  keep(parameter.table);
}

// Collects the paths to all connectors among the components of a model and the components within
// them. `above` is the path from the top assembly to the model.
void collect(Model* model, const ZemAsmcomppath& above, std::vector<ZemAsmcomppath>* paths) {
  const auto& of = model->record<Connectors>().of;
  constexpr int kDeepest = std::size(ZemAsmcomppath().ids);
  for (const Feature& feature : model->features) {
    if (!feature.component || above.count == kDeepest) continue;
    ZemAsmcomppath path = above;
    path.ids[path.count++] = feature.id;
    if (of.count(feature.id)) paths->push_back(path);
    if (feature.component->model) collect(feature.component->model, path, paths);
  }
}

const ConnectorParameters* find(const ZemAsmcomppath* path) {
  Path ids = idsOf(*path);
  if (ids.empty()) return nullptr;
  const int component = ids.back();
  ids.pop_back();
  Model* assembly = modelAt(modelOf(path->owner), ids);
  return assembly ? lookUp(assembly->record<Connectors>().of, component) : nullptr;
}

}  // namespace

// Reads the parameters of a connector. Some of them are tables. The plug-in gets pointers to these
// and doesn't free them, so they are freed together with the list of parameters.
ConnectorParameters host::readConnectorParameters(JsonObject json) {
  const auto free = [](std::vector<ZemConnectorParameter>* list) {
    for (const ZemConnectorParameter& parameter : *list) {
      if (parameter.kind == 1) giveBack(parameter.table);
    }
    delete list;
  };
  const std::shared_ptr<std::vector<ZemConnectorParameter>> list(
      new std::vector<ZemConnectorParameter>, free);
  for (const auto& [name, value] : json.items()) {
    if (value.is_object()) {
      addTable(name, json.object(name.c_str()), list.get());
    } else if (value.is_array()) {
      json.forEach(name.c_str(), [&](JsonObject& table) { addTable(name, table, list.get()); });
    } else {
      list->push_back(makeParameter(name));
      list->back().value = readParameterValue(json, name.c_str());
    }
  }
  return list;
}

void host::readConnectors(JsonObject& json, Model* model) {
  json.forEach("components", [&](JsonObject& item) {
    if (!item.has("connector")) return;
    model->record<Connectors>().of[item.get<int>("id")] =
        readConnectorParameters(item.object("connector"));
  });
}

namespace serve {

int ZemAsmcompIsConnector(const ZemAsmcomppath* path, int* flag) {
  return answer(find(path) != nullptr, flag);
}

int ZemAssemblyConnectorsGet(ZemMdl assembly, ZemAsmcomppath** paths) {
  std::vector<ZemAsmcomppath> found;
  collect(modelOf(assembly), {assembly, {}, 0}, &found);
  if (found.empty()) return ZEM_TK_E_NOT_FOUND;
  *paths = handOut(found);
  return ZEM_TK_NO_ERROR;
}

int ZemConnectorParamsCollect(const ZemAsmcomppath* path, ZemConnectorParameter** parameters) {
  const ConnectorParameters* found = find(path);
  if (!found) return ZEM_TK_E_NOT_FOUND;
  *parameters = handOut(**found);
  return ZEM_TK_NO_ERROR;
}

}  // namespace serve
