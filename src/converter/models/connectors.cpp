#include "converter/models/connectors.h"

#include <string>
#include <utility>
#include <vector>

#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/models/attributes.h"
#include "converter/models/parameters.h"
#include "converter/models/passes.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/text.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/shapes/attribute_group.h"

namespace {

using Values = std::vector<std::pair<std::string, std::string>>;

Values readTable(const ZemNamedParamvalue* table) {
  Values values;
  int count = 0;
  if (!table || ZemArraySizeGet(table, &count) != 0) return values;
  for (int i = 0; i < count; i++) {
    std::string value;
    if (!dtarnParamvalueToString(&table[i].value, &value)) continue;
    values.emplace_back(dtarnNarrow(table[i].name), value);
  }
  return values;
}

// A table of parameters describes one end of a cable. Returns this end, "FROM" or "TO", or "" if
// the table doesn't tell.
std::string directionOf(const Values& values) {
  for (const auto& [name, value] : values) {
    if (name == "DIRECTION" && (value == "FROM" || value == "TO")) return value;
  }
  return "";
}

void collectParameters(dtarnFile* job, const ZemAsmcomppath* path, dvfAssembly* node) {
  dtarnHostArray<ZemConnectorParameter> parameters;
  const int status = ZemConnectorParamsCollect(path, &parameters.data);
  if (status != 0 || !parameters.measure()) {
    dpgWarning(1, "Failed to collect connector param list in dtarnConvertConnectorParam[%d]\n",
               status);
    return;
  }
  dvfAttributeGroup* group = dvfAssemblyFindAttributeGroup(node, dtarnCableParameterGroup);
  dtarnConvertConnectorParam(job, group, parameters.data, parameters.count);
  dtarnAttachGroup(node, group, dtarnCableParameterGroup);
}

// Finds the structure node of a component. `path` leads to it from `node`, the node of an assembly.
// Returns null if there is no such node.
dvfAssembly* dtarnAssemblyFindNodeByPath(dvfAssembly* node, const ZemAsmcomppath* path) {
  for (int32_t depth = 0; depth < path->count && node; depth++) {
    const std::string id = std::to_string(path->ids[depth]);
    node = dvfAssemblyFirstComponent(node);
    while (node && dpgStrcmp(node->id, id.c_str()) != 0) node = node->nextSibling;
  }
  return path->count > 0 ? node : nullptr;
}

}  // namespace

bool dtarnConvertsSingleCables(const dtarnFile* job) {
  constexpr uint32_t kSingleCables = 0x10;
  return dtarnAttributeFlags(job, DTARN_ATTR_CABLE) & kSingleCables;
}

void dtarnConvertConnectorParam(dtarnFile* job, dvfAttributeGroup* group,
                                const ZemConnectorParameter* parameters, int count) {
  std::string lastTable;
  int number = 0;  // counts the tables that have the same name
  const auto add = [&](const std::string& name, const std::string& value) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_PARAMETER,
               "Got Cable Parameter [%s] value [%s]\n", name.c_str(), value.c_str());
    dvfAttributeGroupAddValue(job->file, group, name.c_str(), value.c_str());
  };
  for (int i = 0; i < count; i++) {
    const ZemConnectorParameter& parameter = parameters[i];
    const std::string name = dtarnNarrow(parameter.name);
    std::string value;
    if (parameter.kind == 0 && dtarnParamvalueToString(&parameter.value, &value)) add(name, value);
    if (parameter.kind != 1 || !dtarnConvertsSingleCables(job)) continue;

    if (std::exchange(lastTable, name) != name) number = 0;
    const Values values = readTable(parameter.table);
    const std::string direction = directionOf(values);
    if (direction.empty()) number++;
    const std::string ending =
        direction.empty() ? "_" + name + "-" + std::to_string(number) : "_" + direction;
    for (const auto& [entry, text] : values) {
      if (direction.empty() || entry != "DIRECTION") add(entry + ending, text);
    }
  }
}

void dtarnComponentSetConnector(dtarnFile* job, const dtarnModel* component) {
  if (!dtarnConvertsSingleCables(job) || !dtarnAttributeIsOn(job, DTARN_ATTR_CABLE_PARAMETERS)) {
    return;
  }
  int flag = 0;
  const int status = ZemAsmcompIsConnector(&component->path, &flag);
  if (status == 0 && flag == 1) {
    collectParameters(job, &component->path, component->node);
  } else if (status != 0 && status != ZEM_TK_E_NOT_FOUND && component->model) {
    dpgWarning(1,
               "Parameters of %s are missing if it is a connector, which isn't known (err = %d)\n",
               component->displayName.c_str(), status);
  }
}

int dtarnAssemblyConvertConnectors(dtarnFile* job) {
  const dtarnModel* model = job->model;
  if (!dtarnModelIsAssembly(model) || !(job->file->outputFlags & DVF_OUTPUT_SUB_COMPONENT) ||
      !dtarnAttributeIsOn(job, DTARN_ATTR_CABLE_PARAMETERS) || dtarnConvertsSingleCables(job)) {
    return 0;
  }
  dtarnHostArray<ZemAsmcomppath> connectors;
  const int status = ZemAssemblyConnectorsGet(model->model, &connectors.data);
  if (status != 0 || !connectors.data || !connectors.measure()) {
    if (status != ZEM_TK_E_NOT_FOUND) {
      dpgWarning(1, "Failed to get connector list [%d]\n", status);
    }
    return 0;
  }
  for (int i = 0; i < connectors.count; i++) {
    const ZemAsmcomppath& path = connectors.data[i];
    if (dvfAssembly* node = dtarnAssemblyFindNodeByPath(model->node, &path)) {
      collectParameters(job, &path, node);
    }
  }
  return 0;
}
