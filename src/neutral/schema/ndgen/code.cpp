#include "neutral/schema/ndgen/code.h"

std::string described(const Schema& schema, const std::string& type) {
  if (const Type* found = schema.find(type)) return found->className();
  const std::string value = basicValue(type);
  return value.empty() ? basicCollection(type) : value;
}

std::string passed(const Schema& schema, const std::string& type) {
  const std::string name = described(schema, type);
  return basicValue(type).empty() ? "xrchandle<" + name + ">" : name;
}

std::string unset(const Attribute& attribute) {
  if (attribute.type == "int") return " = xintNil";
  if (attribute.type == "bool") return " = xboolNil";
  if (attribute.type == "real") return " = xrealNil";
  return "";
}
