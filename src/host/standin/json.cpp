#include "host/standin/json.h"

#include <fstream>
#include <stdexcept>

using nlohmann::json;

namespace host {

json parseJson(const std::string& file) {
  std::ifstream stream(file, std::ios::binary);
  if (!stream) throw std::runtime_error(file + ": can't be opened");
  const std::string text(std::istreambuf_iterator<char>(stream), {});
  try {
    return json::parse(text);
  } catch (const json::exception& e) { throw std::runtime_error(file + ": " + e.what()); }
}

JsonObject::JsonObject(const std::string& file, const std::string& path, const json& json)
    : file_(file), path_(path), json_(json) {
  if (!json.is_object()) {
    throw std::runtime_error(file + ": " + (path.empty() ? "the file" : path) + " isn't an object");
  }
}

bool JsonObject::has(const char* key) const { return json_.contains(key); }

const json& JsonObject::at(const char* key) {
  auto found = json_.find(key);
  if (found == json_.end()) fail(key, "is missing");
  read_.insert(key);
  return *found;
}

JsonObject JsonObject::object(const char* key) { return {file_, where(key), at(key)}; }

void JsonObject::finish() const {
  for (auto& [key, value] : json_.items()) {
    if (!read_.contains(key)) fail(key, "is unknown");
  }
}

void JsonObject::fail(const std::string& key, const std::string& problem) const {
  throw std::runtime_error(file_ + ": " + where(key) + " " + problem);
}

std::string JsonObject::where(const std::string& key) const {
  return path_.empty() ? key : path_ + "." + key;
}

}  // namespace host
