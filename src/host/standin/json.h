// Strict reading of JSON files: a wrong type, a missing key and a key that nobody asked for are
// errors that name the file and the key. Many readers may go through one file, each for the keys
// that it knows.
#pragma once

#include <nlohmann/json.hpp>
#include <optional>
#include <string>
#include <unordered_set>
#include <utility>

#include "host/standin/json_form.h"

namespace host {

class JsonObject;

nlohmann::json readJson(const std::string& file);  // throws std::runtime_error

class JsonFile {
 public:
  // Reads the file. Throws std::runtime_error, like all functions of JsonFile and JsonObject.
  explicit JsonFile(const std::string& name) : JsonFile(name, readJson(name)) {}
  JsonFile(const std::string& name, nlohmann::json content)
      : name_(name), json_(std::move(content)) {}
  JsonFile(const JsonFile&) = delete;

  JsonObject top();

  // Call this after all keys have been read. Fails when the file has a key that nobody has asked
  // for, since it is probably misspelt.
  void finish() const;

 private:
  friend class JsonObject;

  [[noreturn]] void fail(const std::string& where, const std::string& problem) const;
  // Returns where below `json` a key stands that no reader has asked for, such as "faces[2].colr",
  // or "" when there is none.
  std::string findUnread(const nlohmann::json& json) const;

  std::string name_;
  nlohmann::json json_;
  // The parts of the file that have been read: objects that were read key by key, and single
  // values. finish() fails when there are others, since nobody has read those.
  std::unordered_set<const nlohmann::json*> objects_, values_;
};

// An object in a JsonFile. The file has to live longer than this view of it.
class JsonObject {
 public:
  bool has(const char* key) const { return json_.contains(key); }
  // Names and values of all members, sorted by name. Each value still has to be read with get() or
  // the like; otherwise JsonFile::finish complains about it.
  auto items() const { return json_.items(); }
  std::string keys() const;  // names of all members, as in "boxx, id"
  const nlohmann::json& at(const char* key);

  template <class T>
  T get(const char* key) {
    const nlohmann::json& value = at(key);
    const auto fault = JsonForm<T>::findFault(value);
    if (fault) fail(key + fault->place, "should be " + fault->expected);
    return value.get<T>();
  }
  template <class T>
  T get(const char* key, const T& missing) {
    return has(key) ? get<T>(key) : missing;
  }
  template <class T>
  std::optional<T> getIf(const char* key) {
    return has(key) ? std::optional(get<T>(key)) : std::nullopt;
  }

  JsonObject object(const char* key) { return {file_, where(key), at(key)}; }
  // Returns a view of `value`, an object that stands deeper in this one, for example in a list of
  // lists. `place` is the path from this object to `value`, such as "lines[2][0]", for error
  // messages.
  JsonObject object(const std::string& place, const nlohmann::json& value) {
    return {file_, where(place), value};
  }

  // Calls `read` with each object of a list. A missing key counts as an empty list.
  template <class Read>
  void forEach(const char* key, Read read) {
    if (!has(key)) return;
    const nlohmann::json& list = at(key);
    if (!list.is_array()) fail(key, "isn't a list");
    for (size_t i = 0; i < list.size(); i++) {
      JsonObject item(file_, where(key) + "[" + std::to_string(i) + "]", list[i]);
      read(item);
    }
  }

  [[noreturn]] void fail(const std::string& key, const std::string& problem) const {
    file_.fail(where(key), problem);
  }

 private:
  friend class JsonFile;

  // Creates a view of `json`, an object in the file. `path` says where it stands, for error
  // messages: "faces[2]"; "" at the top.
  JsonObject(JsonFile& file, const std::string& path, const nlohmann::json& json);

  std::string where(const std::string& key) const {
    return path_.empty() ? key : path_ + "." + key;
  }

  JsonFile& file_;
  std::string path_;
  const nlohmann::json& json_;
};

// Reads the value of `key`, for which the file can have a word or a whole number. A word is looked
// up in the pairs (word, code) of `words`, and its code is returned; an unknown word is an error. A
// whole number is returned unchanged.
template <size_t count>
int readCode(JsonObject& json, const char* key, const std::pair<const char*, int> (&words)[count]) {
  if (json.at(key).is_number_integer()) return json.get<int>(key);
  const auto text = json.get<std::string>(key);
  for (const auto& [word, code] : words) {
    if (text == word) return code;
  }
  std::string known;
  for (const auto& word : words) known += (known.empty() ? "" : ", ") + std::string(word.first);
  json.fail(key, "is unknown: " + text + "; there are " + known);
}

}  // namespace host
