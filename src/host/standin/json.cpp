#include "host/standin/json.h"

#include <algorithm>
#include <fstream>
#include <set>
#include <sstream>
#include <stdexcept>
#include <vector>

#include "platform/plat/file.h"

using nlohmann::json;

namespace host {

namespace {

// Parses a text and fails when an object has a key twice. The parser alone would keep the last of
// the two values and silently drop the other.
json parseWithKeysOnce(const std::string& text) {
  std::vector<std::set<std::string>> keys;  // of the objects that are open, the innermost last
  std::istringstream stream(text);          // tells how far the parser has come
  return json::parse(stream, [&](int, json::parse_event_t event, json& parsed) {
    if (event == json::parse_event_t::object_start) {
      keys.emplace_back();
    } else if (event == json::parse_event_t::object_end) {
      keys.pop_back();
    } else if (event == json::parse_event_t::key) {
      const auto key = parsed.get<std::string>();
      if (!keys.back().insert(key).second) {
        const auto line = 1 + std::count(text.begin(), text.begin() + stream.tellg(), '\n');
        throw std::runtime_error("an object has the key \"" + key + "\" twice, again in line " +
                                 std::to_string(line));
      }
    }
    return true;
  });
}

}  // namespace

json readJson(const std::string& file) {
  std::ifstream stream;
  if (plat::IsRegular(file.c_str())) stream.open(file, std::ios::binary);  // a pipe may never end
  if (!stream.is_open()) throw std::runtime_error(file + ": can't be opened");
  const std::string text(std::istreambuf_iterator<char>(stream), {});
  try {
    return parseWithKeysOnce(text);
  } catch (const json::exception& e) {
    const std::string fault =
        e.what();  // "[json.exception.parse_error.101] parse error at line 2 ..."
    throw std::runtime_error(file + ": " + fault.substr(fault.find("] ") + 2));
  } catch (const std::runtime_error& e) { throw std::runtime_error(file + ": " + e.what()); }
}

JsonObject JsonFile::top() { return {*this, "", json_}; }

void JsonFile::finish() const {
  const std::string unread = findUnread(json_);
  if (!unread.empty()) fail(unread, "is unknown");
}

std::string JsonFile::findUnread(const json& json) const {
  if (json.is_array()) {
    for (size_t i = 0; i < json.size(); i++) {
      const std::string rest = findUnread(json[i]);
      if (!rest.empty()) return "[" + std::to_string(i) + "]" + (rest[0] == '[' ? "" : ".") + rest;
    }
  }
  if (!objects_.contains(&json)) return "";
  for (auto& [key, value] : json.items()) {
    if (!values_.contains(&value)) return key;
    const std::string rest = findUnread(value);
    if (!rest.empty()) return key + (rest[0] == '[' ? "" : ".") + rest;
  }
  return "";
}

void JsonFile::fail(const std::string& where, const std::string& problem) const {
  throw std::runtime_error(name_ + ": " + where + " " + problem);
}

JsonObject::JsonObject(JsonFile& file, const std::string& path, const json& json)
    : file_(file), path_(path), json_(json) {
  if (!json.is_object()) file.fail(path.empty() ? "the file" : path, "isn't an object");
  file.objects_.insert(&json);
}

std::string JsonObject::keys() const {
  std::string keys;
  for (const auto& member : json_.items()) keys += (keys.empty() ? "" : ", ") + member.key();
  return keys;
}

const json& JsonObject::at(const char* key) {
  auto found = json_.find(key);
  if (found == json_.end()) fail(key, "is missing");
  file_.values_.insert(&*found);
  return *found;
}

}  // namespace host
