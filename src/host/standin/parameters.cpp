// Parameters: those in the model files, and those that this program makes for every model.

#include "host/standin/parameters.h"

#include <map>
#include <utility>

#include "host/standin/annotations.h"
#include "host/standin/mass.h"
#include "host/standin/units.h"
#include "platform/plat/text.h"

using namespace host;

namespace {

using ParametersByName = std::map<std::string, Parameter>;

// The parameters of items, by type and id of the item. A model counts as an item with the id 0.
struct ItemParameters {
  std::map<std::pair<int, int>, ParametersByName> of;
};

const ParametersByName& parametersOf(const ZemModelitem* item) {
  static const ParametersByName none;
  const auto* found =
      lookUp(modelOf(item->owner)->record<ItemParameters>().of, {item->type, item->id});
  return found ? *found : none;
}

bool isModel(const ZemModelitem* item) {
  return item->id == 0 && item->type == modelOf(item->owner)->type;
}

// Returns the parameter of an item with this name. Also finds parameters that exist for every model
// but aren't listed.
std::optional<Parameter> find(const ZemModelitem* item, const std::string& name) {
  if (const Parameter* parameter = lookUp(parametersOf(item), name)) return *parameter;
  if (!isModel(item)) return std::nullopt;
  Model* model = modelOf(item->owner);
  if (name == "ZOK_COMMON_NAME") return Parameter{name, valueOf(model->fileName())};
  return massParameter(model, name);
}

std::optional<Parameter> find(const ZemParameter* parameter) {
  return find(&parameter->owner, plat::ToUtf8(parameter->name));
}

ZemParameter recordOf(const ZemModelitem* owner, const std::string& name) {
  ZemParameter record = {*owner, {}};
  copyText(name, record.name, ZEM_NAME_SIZE);
  return record;
}

Parameter readParameter(JsonObject& list, const std::string& name) {
  if (name.empty() || plat::ToUtf16(name).size() >= ZEM_NAME_SIZE) {
    list.fail(name, "must be a name of 1 to 31 characters");
  }
  Parameter parameter;
  parameter.name = name;
  const nlohmann::json& value = list.at(name.c_str());
  if (!value.is_object() || value.contains("note")) {
    parameter.value = readParameterValue(list, name.c_str());
    return parameter;
  }
  JsonObject json = list.object(name.c_str());
  parameter.value = readParameterValue(json, "value");
  if (json.has("unit")) parameter.unit = unitCalled(json.get<std::string>("unit"));
  parameter.isDesignated = json.get("designated", false);
  return parameter;
}

}  // namespace

ZemParamvalue host::valueOf(double number) {
  ZemParamvalue value = {};
  value.type = ZEM_PARAM_DOUBLE;
  value.number = number;
  return value;
}

ZemParamvalue host::valueOf(const std::string& text) {
  ZemParamvalue value = {};
  value.type = ZEM_PARAM_STRING;
  copyText(text, value.line, ZEM_LINE_SIZE);
  return value;
}

ZemParamvalue host::readParameterValue(JsonObject& json, const char* key) {
  const nlohmann::json& given = json.at(key);
  ZemParamvalue value = {};
  if (given.is_string()) {
    const auto text = given.get<std::string>();
    if (plat::ToUtf16(text).size() >= ZEM_LINE_SIZE) json.fail(key, "has over 80 characters");
    return valueOf(text);
  }
  if (given.is_number_float()) return valueOf(given.get<double>());
  if (given.is_null()) {
    value.type = ZEM_PARAM_VOID;
  } else if (given.is_boolean()) {
    value.type = ZEM_PARAM_BOOLEAN;
    value.boolean = given.get<bool>();
  } else if (given.is_object()) {
    value.type = ZEM_PARAM_NOTE_ID;
    value.integer = json.object(key).get<int>("note");
  } else {
    value.type = ZEM_PARAM_INTEGER;
    value.integer = json.get<int>(key);
  }
  return value;
}

std::vector<Parameter> host::readParameterList(JsonObject& json) {
  std::vector<Parameter> list;
  for (const auto& [name, value] : json.items()) list.push_back(readParameter(json, name));
  return list;
}

std::vector<Parameter> host::readParameterList(JsonObject& json, const char* key) {
  if (!json.has(key)) return {};
  JsonObject members = json.object(key);
  return readParameterList(members);
}

bool host::addParameter(const ZemModelitem* owner, const Parameter& parameter) {
  if (find(owner, parameter.name)) return false;
  auto& of = modelOf(owner->owner)->record<ItemParameters>().of;
  return of[{owner->type, owner->id}].try_emplace(parameter.name, parameter).second;
}

Parameter* host::ownParameter(const ZemParameter* parameter) {
  const ZemModelitem& owner = parameter->owner;
  auto* own = lookUp(modelOf(owner.owner)->record<ItemParameters>().of, {owner.type, owner.id});
  return own ? lookUp(*own, plat::ToUtf8(parameter->name)) : nullptr;
}

bool host::removeParameter(const ZemParameter* parameter) {
  const ZemModelitem& owner = parameter->owner;
  auto* own = lookUp(modelOf(owner.owner)->record<ItemParameters>().of, {owner.type, owner.id});
  return own && own->erase(plat::ToUtf8(parameter->name)) > 0;
}

void host::readParameters(JsonObject& json, Model* model) {
  const auto read = [model](int type, int id, JsonObject& item) {
    ParametersByName& own = model->record<ItemParameters>().of[{type, id}];
    for (Parameter& parameter : readParameterList(item, "parameters")) {
      own[parameter.name] = std::move(parameter);
    }
  };
  read(model->type, 0, json);
  for (const char* list : {"features", "components", "datums", "welds", "rods", "processes"}) {
    json.forEach(list, [&](JsonObject& item) {
      if (!item.has("parameters")) return;
      read(ZEM_ITEM_FEATURE, item.get<int>("id"), item);
    });
  }
  for (const auto& [list, type] : kAnnotationLists) {
    json.forEach(list, [&](JsonObject& item) {
      if (!item.has("element")) return;
      JsonObject element = item.object("element");
      if (!element.has("parameters")) return;
      read(ZEM_ITEM_ANNOTATION_ELEMENT, element.get<int>("id"), element);
    });
  }
}

namespace serve {

int ZemParameterVisit(const ZemModelitem* owner, ZemParameterFilter filter,
                      ZemParameterAction action, void* data) {
  for (const auto& [name, parameter] : parametersOf(owner)) {
    const ZemParameter record = recordOf(owner, name);
    if (int result = show(&record, action, filter, data)) return result;
  }
  return ZEM_TK_NO_ERROR;
}

int ZemParameterInit(const ZemModelitem* owner, const char16_t* name, ZemParameter* parameter) {
  const std::string text = plat::ToUtf8(name);
  if (!find(owner, text)) return ZEM_TK_E_NOT_FOUND;
  *parameter = recordOf(owner, text);
  return ZEM_TK_NO_ERROR;
}

int ZemParameterValueGet(const ZemParameter* parameter, ZemParamvalue* value) {
  const auto found = find(parameter);
  if (!found) return ZEM_TK_E_NOT_FOUND;
  *value = found->value;
  return ZEM_TK_NO_ERROR;
}

int ZemParameterUnitsGet(const ZemParameter* parameter, ZemUnit* unit) {
  const auto found = find(parameter);
  if (!found || !found->unit) return ZEM_TK_E_NOT_FOUND;
  *unit = found->unit;
  return ZEM_TK_NO_ERROR;
}

// Gives the value of a parameter and its unit, which is null for a value without a unit.
int ZemParameterValueWithUnitsGet(const ZemParameter* parameter, ZemParamvalue* value,
                                  ZemUnit* unit) {
  const auto found = find(parameter);
  if (!found) return ZEM_TK_E_NOT_FOUND;
  *value = found->value;
  *unit = found->unit;
  return ZEM_TK_NO_ERROR;
}

int ZemParameterDesignationVerify(const ZemParameter* parameter, int* flag) {
  const auto found = find(parameter);
  return found ? answer(found->isDesignated, flag) : ZEM_TK_E_NOT_FOUND;
}

}  // namespace serve
