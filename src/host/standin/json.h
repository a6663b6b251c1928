// Strict reading of JSON objects: a wrong type, a missing key and a key that nobody asked for are
// errors that name the file and the key.
#pragma once

#include <nlohmann/json.hpp>
#include <set>
#include <string>

namespace host {

nlohmann::json parseJson(const std::string& file);

class JsonObject {
 public:
  // `path` says where in the file the object stands: "faces[2]"; "" at the top.
  JsonObject(const std::string& file, const std::string& path, const nlohmann::json& json);

  bool has(const char* key) const;
  const nlohmann::json& at(const char* key);

  template <class T>
  T get(const char* key) {
    const nlohmann::json& value = at(key);
    try {
      return value.get<T>();
    } catch (const nlohmann::json::exception& e) { fail(key, "has a wrong value"); }
  }
  template <class T>
  T get(const char* key, const T& missing) {
    return has(key) ? get<T>(key) : missing;
  }

  JsonObject object(const char* key);

  // Calls `read` with each object of a list. No key means an empty list.
  template <class Read>
  void forEach(const char* key, Read read) {
    if (!has(key)) return;
    const nlohmann::json& list = at(key);
    if (!list.is_array()) fail(key, "isn't a list");
    for (size_t i = 0; i < list.size(); i++) {
      JsonObject item(file_, where(key) + "[" + std::to_string(i) + "]", list[i]);
      read(item);
      item.finish();
    }
  }

  // Complains about the keys that weren't read.
  void finish() const;

  [[noreturn]] void fail(const std::string& key, const std::string& problem) const;

 private:
  std::string where(const std::string& key) const;

  std::string file_;
  std::string path_;
  const nlohmann::json& json_;
  std::set<std::string> read_;
};

}  // namespace host
