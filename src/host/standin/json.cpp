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

// Reads a text only to find an object that has a key twice, or values that are nested so deeply that
// others would run out of stack. For a key that comes twice, the parser would keep the last of the
// two values and silently drop the other. Its own callbacks could tell that, too, but with them it
// looks through a whole list again after each object in it.
class KeyCheck : public nlohmann::json_sax<json> {
 public:
  explicit KeyCheck(const std::string& text) : text_(text), stream_(text) {
    nlohmann::json_sax<json>* const handler = this;
    json::sax_parse(stream_, handler);
  }

 private:
  bool start_object(size_t) override {
    keys_.emplace_back();
    return enter();
  }
  bool end_object() override {
    keys_.pop_back();
    return leave();
  }
  bool key(string_t& key) override {
    if (keys_.back().insert(key).second) return true;
    throw std::runtime_error("an object has the key \"" + key + "\" twice, again in line " +
                             std::to_string(line()));
  }
  // The parser that reads the text afterwards reports the error.
  bool parse_error(size_t, const std::string&, const nlohmann::detail::exception&) override {
    return false;
  }

  bool null() override { return true; }
  bool boolean(bool) override { return true; }
  bool number_integer(number_integer_t) override { return true; }
  bool number_unsigned(number_unsigned_t) override { return true; }
  bool number_float(number_float_t, const string_t&) override { return true; }
  bool string(string_t&) override { return true; }
  bool binary(binary_t&) override { return true; }
  bool start_array(size_t) override { return enter(); }
  bool end_array() override { return leave(); }

  bool enter() {
    constexpr int kMostLevels = 100;
    if (++depth_ <= kMostLevels) return true;
    throw std::runtime_error("there are more than " + std::to_string(kMostLevels) +
                             " levels of lists and objects in line " + std::to_string(line()));
  }
  bool leave() {
    depth_--;
    return true;
  }
  std::ptrdiff_t line() {
    return 1 + std::count(text_.begin(), text_.begin() + stream_.tellg(), '\n');
  }

  const std::string& text_;
  std::istringstream stream_;                // tells how far the parser has come
  std::vector<std::set<std::string>> keys_;  // of the objects that are open, the innermost last
  int depth_ = 0;                            // how many objects and lists are open
};

}  // namespace

json readJson(const std::string& file) {
  std::ifstream stream;
  if (plat::IsRegular(file.c_str())) stream.open(file, std::ios::binary);  // a pipe may never end
  if (!stream.is_open()) throw std::runtime_error(file + ": can't be opened");
  const std::string text(std::istreambuf_iterator<char>(stream), {});
  try {
    const KeyCheck keys(text);
    return json::parse(text);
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
  if (found == json_.end())
    fail(key, json_.empty() ? "is missing" : "is missing; there are " + keys());
  file_.values_.insert(&*found);
  return *found;
}

}  // namespace host
