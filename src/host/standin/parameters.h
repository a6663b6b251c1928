// Named values of models, features, components and annotation elements.
#pragma once

#include <string>
#include <vector>

#include "host/standin/serve.h"

namespace host {

struct Parameter {
  std::string name;
  ZemParamvalue value = {};
  ZemUnit unit = nullptr;  // null for none
  bool isDesignated = false;
};

// The members of an object, in the order of their names.
std::vector<Parameter> readParameterList(JsonObject& json);
// The same of the object `key`. No key means none.
std::vector<Parameter> readParameterList(JsonObject& json, const char* key);

// One of `name` with the value of the member `key` of `json`, which decides its type.
ZemParamvalue readParameterValue(JsonObject& json, const char* key);

ZemParamvalue valueOf(double number);
ZemParamvalue valueOf(const std::string& text);  // of at most 80 characters

// Changes to the parameters of an item. False or null when it has one of that name already, or none.
bool addParameter(const ZemModelitem* owner, const Parameter& parameter);
Parameter* ownParameter(const ZemParameter* parameter);
bool removeParameter(const ZemParameter* parameter);

}  // namespace host
