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

// Returns one parameter for each member of a JSON object, in the order of their names.
std::vector<Parameter> readParameterList(JsonObject& json);
// Returns one parameter for each member of the JSON object `key`. Returns an empty list when the
// key is missing.
std::vector<Parameter> readParameterList(JsonObject& json, const char* key);

// Reads a value, whose JSON type decides the type of the parameter.
ZemParamvalue readParameterValue(JsonObject& json, const char* key);

ZemParamvalue valueOf(double number);
ZemParamvalue valueOf(const std::string& text);  // of at most 80 characters

// Add, find and remove a parameter of an item. addParameter returns false when the item already has
// a parameter of that name. When it has none, ownParameter returns null and removeParameter returns
// false.
bool addParameter(const ZemModelitem* owner, const Parameter& parameter);
Parameter* ownParameter(const ZemParameter* parameter);
bool removeParameter(const ZemParameter* parameter);

}  // namespace host
