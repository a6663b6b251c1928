// The settings are stored in two text files: one for lasting keys, one for keys that are
// deleted when the user logs off. A key is written in brackets; its values follow, each with
// name, type and data:
//
//   [CURRENT_USER\Software\ZOK]
//   FileName=2:C:\programs\message
//   lumoFileVers=4:0c000000
//
// Texts are UTF-8, where %0a stands for the byte 0x0a; other data are hexadecimal digits.
// Lines that can't be understood are kept. Reading needs no lock, since a change replaces the
// whole file in one step.
#include "platform/win/registry.h"

#include <fcntl.h>
#include <strings.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cassert>
#include <cerrno>
#include <charconv>
#include <cstring>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/plat/ascii.h"
#include "platform/plat/env.h"
#include "platform/plat/file.h"
#include "platform/plat/path.h"
#include "platform/plat/text.h"
#include "platform/win/error.h"
#include "platform/win/named.h"
#include "platform/win/shared.h"
#include "platform/win/system.h"
#include "platform/win/texts.h"

namespace win {
namespace {

// ---- What a file holds

struct Value {
  std::string name;
  uint32_t type;
  std::string data;  // text: UTF-8 without terminating zero, but REGISTRY_TEXTS has one for each
};

struct Key {
  std::string path;  // full name, beginning with the root key
  std::vector<Value> values;
  std::vector<std::string> others;  // lines that aren't values; they are kept
};

using Keys = std::vector<Key>;  // the first element holds the lines before the first key

constexpr struct {
  RegistryKey key;
  const char* name;
} kRoots[] = {{CLASSES_ROOT, "CLASSES_ROOT"},
              {CURRENT_USER, "CURRENT_USER"},
              {LOCAL_MACHINE, "LOCAL_MACHINE"}};

bool isText(uint32_t type) {
  return type == REGISTRY_TEXT || type == REGISTRY_EXPAND_TEXT || type == REGISTRY_TEXTS;
}

bool isSame(const std::string& a, const std::string& b) { return plat::IsSameIgnoringCase(a, b); }

template <class List, class Member>
auto findName(List& list, Member name, const std::string& wanted) {
  return std::find_if(list.begin(), list.end(),
                      [&](const auto& entry) { return isSame(entry.*name, wanted); });
}

Key* findKey(Keys& keys, const std::string& path) {
  const auto key = findName(keys, &Key::path, path);
  return key == keys.end() ? nullptr : &*key;
}

// Returns true when the key `path` lies below the key `parent`, at any depth.
bool isWithin(const std::string& path, const std::string& parent) {
  return path.size() > parent.size() && path[parent.size()] == '\\' &&
         plat::StartsIgnoringCase(path, parent);
}

// ---- Lines

// Converts hexadecimal digits to bytes. Returns false when the text isn't made of pairs of digits.
bool readDigits(std::string_view digits, std::string* bytes) {
  bytes->clear();
  if (digits.size() % 2 != 0) return false;
  for (size_t i = 0; i < digits.size(); i += 2) {
    uint8_t byte = 0;
    const auto [end, error] = std::from_chars(&digits[i], &digits[i] + 2, byte, 16);
    if (end != &digits[i] + 2) return false;
    *bytes += static_cast<char>(byte);
  }
  return true;
}

// Returns a text in the form in which the file stores it, on one line: control characters, '%' and
// the characters in `special` become %XX.
std::string lineOf(const std::string& text, std::string_view special) {
  const bool isUtf8 = plat::IsUtf8(text);
  std::string line;
  for (const char c : text) {
    const auto byte = static_cast<uint8_t>(c);
    const bool plain = byte >= ' ' && byte != 0x7F && (byte < 0x7F || isUtf8) && c != '%' &&
                       special.find(c) == special.npos;
    if (plain) {
      line += c;
    } else {
      line += "%" + hexOf({&c, 1});
    }
  }
  return line;
}

std::string readLine(std::string_view line) {
  std::string text;
  std::string byte;
  for (size_t i = 0; i < line.size(); i++) {
    if (line[i] == '%' && i + 2 < line.size() && readDigits(line.substr(i + 1, 2), &byte)) {
      text += byte;
      i += 2;
    } else {
      text += line[i];
    }
  }
  return text;
}

bool readValue(std::string_view line, Value* value) {
  const size_t equals = line.find('=');
  const size_t colon = equals == line.npos ? line.npos : line.find(':', equals);
  if (colon == line.npos) return false;
  const char* const end = &line[colon];
  const auto [stop, error] = std::from_chars(&line[equals] + 1, end, value->type);
  if (stop != end || error != std::errc()) return false;
  value->name = readLine(line.substr(0, equals));
  const std::string_view data = line.substr(colon + 1);
  if (!isText(value->type)) return readDigits(data, &value->data);
  value->data = readLine(data);
  return true;
}

Keys readKeys(std::string_view text) {
  Keys keys(1);
  while (!text.empty()) {
    const size_t end = std::min(text.find('\n'), text.size());
    const std::string_view line = text.substr(0, end);
    text.remove_prefix(std::min(end + 1, text.size()));
    Value value;
    if (line.starts_with('[')) {
      const std::string_view path = line.substr(1, line.rfind(']') - 1);
      keys.push_back({readLine(path), {}, {}});
    } else if (readValue(line, &value)) {
      keys.back().values.push_back(value);
    } else {
      keys.back().others.emplace_back(line);
    }
  }
  return keys;
}

std::string writeKeys(const Keys& keys) {
  std::string text;
  for (const Key& key : keys) {
    if (&key != &keys.front()) text += "[" + lineOf(key.path, "") + "]\n";
    for (const std::string& line : key.others) text += line + "\n";
    for (const Value& value : key.values) {
      text += lineOf(value.name, "[=") + "=" + std::to_string(value.type) + ":" +
              (isText(value.type) ? lineOf(value.data, "") : hexOf(value.data)) + "\n";
    }
  }
  return text;
}

// ---- Files

enum Lifetime { LASTING, PASSING };

// Returns the name of the file that stores settings: those that last, or those that are deleted
// when the user logs off, as `lifetime` says. The file's folder is created. Returns "" when there
// is no folder for it.
std::string fileOf(Lifetime lifetime) {
  if (const char* given = plat::GetEnv("BTK_REGISTRY")) {
    return std::string(given) + (lifetime == PASSING ? ".volatile" : "");
  }
  std::string folder;
  if (lifetime == PASSING) {
    folder = runtimeFolder();
  } else {
    folder = plat::LinuxPath(GetKnownFolder(FOLDER_USER_DATA));
    if (folder.empty()) return "";
    folder += "/btk";
    mkdir(folder.c_str(), 0700);
  }
  return folder.empty() ? "" : folder + "/registry";
}

// Reads all keys from a settings file; a missing file gives no keys. Returns 0 or an Error
// (error.h). After an error nothing may be written, since that would delete the keys that weren't
// read.
uint32_t readFile(const std::string& name, Keys* keys) {
  *keys = Keys(1);
  const int file = open(name.c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0) return errno == ENOENT ? ERROR_NONE : ErrorOf(errno);
  std::string text;
  char buffer[16384];
  ssize_t count;
  while ((count = read(file, buffer, sizeof buffer)) != 0) {
    if (count > 0) text.append(buffer, static_cast<size_t>(count));
    if (count < 0 && errno != EINTR) break;
  }
  const uint32_t error = count < 0 ? ErrorOf(errno) : ERROR_NONE;
  close(file);
  *keys = readKeys(text);
  return error;
}

uint32_t writeFile(const std::string& name, const std::string& text) {
  const std::string next = name + ".new";
  const int file = open(next.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC | O_NOFOLLOW, 0600);
  if (file < 0) return ErrorOf(errno);
  bool good = plat::WriteAll(file, text);
  good = close(file) == 0 && good;
  if (good && rename(next.c_str(), name.c_str()) == 0) return ERROR_NONE;
  const uint32_t error = ErrorOf(errno);
  unlink(next.c_str());
  return error;
}

uint32_t readKeys(Lifetime lifetime, Keys* keys) {
  const uint32_t error = readFile(fileOf(lifetime), keys);
  if (lifetime == LASTING) {
    for (const auto& root : kRoots) {
      if (!findKey(*keys, root.name)) keys->push_back({root.name, {}, {}});
    }
  }
  return error;
}

// The keys of a settings file while they are being changed. The file is locked as long as a Change
// exists, so only one process at a time can have one.
struct Change {
  explicit Change(const std::string& name) : file(name), lock(name + ".lock") {}
  uint32_t write() const { return writeFile(file, writeKeys(keys)); }

  std::string file;
  FileLock lock;
  Keys keys;
};

// Whether this thread has a RegistryChanges object, which collects changes instead of storing each
// one. The functions that change keys look here. `gathered` is set by the first change, and belongs
// to that object. A std::unique_ptr would keep the library loaded until this thread ends.
constinit thread_local bool isGathering = false;
constinit thread_local Change* gathered = nullptr;

// Lets `work` change the keys of a settings file, and stores them when `work` returns 0. Returns 0
// or an Error (error.h).
uint32_t changeKeys(Lifetime lifetime, const std::function<uint32_t(Keys&)>& work) {
  if (lifetime == LASTING && gathered) return work(gathered->keys);
  const std::string file = fileOf(lifetime);
  if (file.empty()) return ERROR_ACCESS_DENIED;
  auto change = std::make_unique<Change>(file);
  if (!change->lock.isHeld()) return ERROR_ACCESS_DENIED;
  uint32_t error = readKeys(lifetime, &change->keys);
  if (error == ERROR_NONE) error = work(change->keys);
  if (error != ERROR_NONE) return error;
  if (lifetime == PASSING || !isGathering) return change->write();
  gathered = change.release();
  return ERROR_NONE;
}

struct Registry {
  Registry() {
    if (!gathered) readKeys(LASTING, &lasting);
    readKeys(PASSING, &passing);
  }
  Registry(const Registry&) = delete;
  Key* find(const std::string& path, Lifetime* lifetime = nullptr) {
    for (const Lifetime candidate : {LASTING, PASSING}) {
      if (lifetime) *lifetime = candidate;
      if (Key* key = findKey(*keys[candidate], path)) return key;
    }
    return nullptr;
  }
  std::vector<std::string> keysWithin(const std::string& parent) const {
    std::vector<std::string> paths;
    for (const Keys* some : keys) {
      for (const Key& key : *some) {
        if (isWithin(key.path, parent)) paths.push_back(key.path);
      }
    }
    return paths;
  }
  std::vector<std::string> namesIn(const std::string& parent) const {
    std::vector<std::string> names;
    for (const std::string& path : keysWithin(parent)) {
      const size_t begin = parent.size() + 1;
      if (path.find('\\', begin) == path.npos) names.push_back(path.substr(begin));
    }
    return names;
  }

 private:
  Keys lasting, passing;
  Keys* const keys[2] = {gathered ? &gathered->keys : &lasting, &passing};
};

// ---- Keys in use

uint32_t pathOf(RegistryKey key, std::string* path) {
  for (const auto& root : kRoots) {
    if (root.key == key) {
      *path = root.name;
      return ERROR_NONE;
    }
  }
  const SharedLock lock;
  const Object* object = find(Handle{static_cast<int64_t>(key)}, Kind::Key);
  if (!object) return ERROR_BAD_HANDLE;
  *path = object->name;
  return ERROR_NONE;
}

// Stores the full path of the key `below`, a path relative to `parent`, or of `parent` itself when
// `below` is empty. Returns 0 or an Error.
uint32_t pathOf(RegistryKey parent, const std::string& below, std::string* path) {
  const uint32_t error = pathOf(parent, path);
  for (const std::string& part : plat::Split(below, '\\')) *path += "\\" + part;
  return error;
}

uint32_t keyOf(const std::string& path, RegistryKey* key) {
  const SharedLock lock;
  Object* object = newObject(Kind::Key);
  if (!object) return ERROR_NO_MEMORY;
  object->name = strdup(path.c_str());
  *key = RegistryKey{static_cast<int64_t>(newHandle(object))};
  return *key == NO_KEY ? ERROR_NO_MEMORY : ERROR_NONE;
}

// ---- Values in the width of the call

template <class Character>
std::string keptData(uint32_t type, const void* data, uint32_t size) {
  if (!isText(type)) return std::string(static_cast<const char*>(data), size);
  std::basic_string<Character> text(size / sizeof(Character), 0);
  if (!text.empty()) memcpy(text.data(), data, text.size() * sizeof(Character));
  if (type != REGISTRY_TEXTS) return narrowOf(text.c_str());
  std::string texts;  // all texts of the value; an empty text ends them
  for (const Character* next = text.c_str(); *next;) {
    texts += narrowOf(next) + '\0';
    next += std::char_traits<Character>::length(next) + 1;
    if (next > text.data() + text.size()) break;
  }
  return texts;
}

template <class Character>
uint32_t answerData(const Value& value, uint32_t* type, void* data, uint32_t* size) {
  if (type) *type = value.type;
  if (!size) return data ? ERROR_BAD_ARGUMENT : ERROR_NONE;
  std::string bytes = value.data;
  if (isText(value.type)) {
    const std::basic_string<Character> text = textOf<Character>(value.data);
    bytes.assign(reinterpret_cast<const char*>(text.c_str()),
                 (text.size() + 1) * sizeof(Character));
  }
  const uint32_t room = *size;
  *size = static_cast<uint32_t>(bytes.size());
  if (!data) return ERROR_NONE;
  if (room < *size) return ERROR_MORE_DATA;
  if (*size > 0) memcpy(data, bytes.data(), *size);
  return ERROR_NONE;
}

template <class Character>
uint32_t answerName(const std::string& text, Character* name, uint32_t* size) {
  const uint32_t room = *size;
  const bool fits = answerText(text, room, name) < room;
  *size = static_cast<uint32_t>(textOf<Character>(text).size());
  return fits ? ERROR_NONE : ERROR_MORE_DATA;
}

// ---- The calls, for both widths

template <class Character>
uint32_t openKey(RegistryKey parent, const Character* name, RegistryKey* key) {
  std::string path;
  if (const uint32_t error = pathOf(parent, narrowOf(name), &path)) return error;
  return Registry().find(path) ? keyOf(path, key) : ERROR_NO_FILE;
}

// Creates a key and the missing keys above it. A volatile key is deleted when the user logs off. If
// one of the keys above the new one is volatile, the new one becomes volatile, too: otherwise it
// would survive the key that contains it.
template <class Character>
uint32_t createKey(RegistryKey parent, const Character* name, uint32_t options, RegistryKey* key) {
  std::string path;
  if (const uint32_t error = pathOf(parent, narrowOf(name), &path)) return error;
  Registry registry;
  std::vector<std::string> missing;
  Lifetime lifetime = LASTING;
  for (std::string next = path; !registry.find(next, &lifetime); next.resize(next.rfind('\\'))) {
    missing.insert(missing.begin(), next);
  }
  if (options & VOLATILE_KEY) lifetime = PASSING;
  if (!missing.empty()) {
    const uint32_t error = changeKeys(lifetime, [&](Keys& keys) {
      for (const std::string& next : missing) {
        if (!findKey(keys, next)) keys.push_back({next, {}, {}});
      }
      return ERROR_NONE;
    });
    if (error != ERROR_NONE) return error;
  }
  return keyOf(path, key);
}

template <class Character>
uint32_t deleteKey(RegistryKey parent, const Character* name) {
  std::string path;
  if (const uint32_t error = pathOf(parent, narrowOf(name), &path)) return error;
  Registry registry;
  Lifetime lifetime;
  if (!registry.find(path, &lifetime)) return ERROR_NO_FILE;
  if (path.find('\\') == path.npos || !registry.keysWithin(path).empty()) {
    return ERROR_ACCESS_DENIED;
  }
  return changeKeys(lifetime, [&](Keys& keys) {
    std::erase_if(keys, [&](const Key& key) { return isSame(key.path, path); });
    return ERROR_NONE;
  });
}

template <class Character>
uint32_t queryValue(RegistryKey key, const Character* name, uint32_t* type, void* data,
                    uint32_t* size) {
  std::string path;
  if (const uint32_t error = pathOf(key, &path)) return error;
  Registry registry;
  Key* found = registry.find(path);
  if (!found) return ERROR_NO_FILE;
  const auto value = findName(found->values, &Value::name, narrowOf(name));
  if (value == found->values.end()) return ERROR_NO_FILE;
  return answerData<Character>(*value, type, data, size);
}

uint32_t changeValues(RegistryKey key, const std::function<uint32_t(std::vector<Value>&)>& work) {
  std::string path;
  if (const uint32_t error = pathOf(key, &path)) return error;
  Lifetime lifetime;
  if (!Registry().find(path, &lifetime)) return ERROR_NO_FILE;
  return changeKeys(lifetime, [&](Keys& keys) {
    Key* found = findKey(keys, path);
    return found ? work(found->values) : ERROR_NO_FILE;
  });
}

template <class Character>
uint32_t setValue(RegistryKey key, const Character* name, uint32_t type, const void* data,
                  uint32_t size) {
  const Value value = {narrowOf(name), type, keptData<Character>(type, data, size)};
  return changeValues(key, [&](std::vector<Value>& values) {
    const auto old = findName(values, &Value::name, value.name);
    if (old == values.end()) {
      values.push_back(value);
    } else {
      *old = value;
    }
    return ERROR_NONE;
  });
}

template <class Character>
uint32_t deleteValue(RegistryKey key, const Character* name) {
  return changeValues(key, [&](std::vector<Value>& values) {
    const auto value = findName(values, &Value::name, narrowOf(name));
    if (value == values.end()) return ERROR_NO_FILE;
    values.erase(value);
    return ERROR_NONE;
  });
}

template <class Character>
uint32_t enumKey(RegistryKey key, uint32_t index, Character* name, uint32_t* nameSize) {
  std::string path;
  if (const uint32_t error = pathOf(key, &path)) return error;
  Registry registry;
  if (!registry.find(path)) return ERROR_NO_FILE;
  const std::vector<std::string> names = registry.namesIn(path);
  return index < names.size() ? answerName(names[index], name, nameSize) : ERROR_NO_MORE_FILES;
}

template <class Character>
uint32_t enumValue(RegistryKey key, uint32_t index, Character* name, uint32_t* nameSize,
                   uint32_t* type, void* data, uint32_t* size) {
  std::string path;
  if (const uint32_t error = pathOf(key, &path)) return error;
  Registry registry;
  const Key* found = registry.find(path);
  if (!found) return ERROR_NO_FILE;
  if (index >= found->values.size()) return ERROR_NO_MORE_FILES;
  const Value& value = found->values[index];
  const uint32_t error = answerName(value.name, name, nameSize);
  return error == ERROR_NONE ? answerData<Character>(value, type, data, size) : error;
}

template <class Character>
uint32_t queryInfo(RegistryKey key, RegistryCounts* counts) {
  std::string path;
  if (const uint32_t error = pathOf(key, &path)) return error;
  Registry registry;
  const Key* found = registry.find(path);
  if (!found) return ERROR_NO_FILE;
  *counts = {};
  const auto longer = [](uint32_t& longest, const std::string& text) {
    longest = std::max(longest, static_cast<uint32_t>(textOf<Character>(text).size()));
  };
  for (const std::string& name : registry.namesIn(path)) {
    counts->keys++;
    longer(counts->longestKey, name);
  }
  for (const Value& value : found->values) {
    counts->values++;
    longer(counts->longestName, value.name);
    uint32_t size = 0;
    answerData<Character>(value, nullptr, nullptr, &size);
    counts->longestValue = std::max(counts->longestValue, size);
  }
  return ERROR_NONE;
}

}  // namespace

uint32_t RegCloseKey(RegistryKey key) {
  for (const auto& root : kRoots) {
    if (root.key == key) return ERROR_NONE;
  }
  const SharedLock lock;
  const Handle handle{static_cast<int64_t>(key)};
  return find(handle, Kind::Key) && drop(handle) ? ERROR_NONE : ERROR_BAD_HANDLE;
}

uint32_t RegOpenKeyA(RegistryKey parent, const char* path, RegistryKey* key) {
  return openKey(parent, path, key);
}
uint32_t RegOpenKeyW(RegistryKey parent, const char16_t* path, RegistryKey* key) {
  return openKey(parent, path, key);
}
uint32_t RegOpenKeyExA(RegistryKey parent, const char* path, uint32_t, RegistryKey* key) {
  return openKey(parent, path, key);
}
uint32_t RegOpenKeyExW(RegistryKey parent, const char16_t* path, uint32_t, RegistryKey* key) {
  return openKey(parent, path, key);
}

uint32_t RegCreateKeyExA(RegistryKey parent, const char* path, uint32_t options, RegistryKey* key) {
  return createKey(parent, path, options, key);
}
uint32_t RegCreateKeyExW(RegistryKey parent, const char16_t* path, uint32_t options,
                         RegistryKey* key) {
  return createKey(parent, path, options, key);
}

uint32_t RegQueryValueExA(RegistryKey key, const char* name, uint32_t* type, void* data,
                          uint32_t* size) {
  return queryValue(key, name, type, data, size);
}
uint32_t RegQueryValueExW(RegistryKey key, const char16_t* name, uint32_t* type, void* data,
                          uint32_t* size) {
  return queryValue(key, name, type, data, size);
}

uint32_t RegSetValueExA(RegistryKey key, const char* name, uint32_t type, const void* data,
                        uint32_t size) {
  return setValue(key, name, type, data, size);
}
uint32_t RegSetValueExW(RegistryKey key, const char16_t* name, uint32_t type, const void* data,
                        uint32_t size) {
  return setValue(key, name, type, data, size);
}

uint32_t RegDeleteValueA(RegistryKey key, const char* name) { return deleteValue(key, name); }
uint32_t RegDeleteValueW(RegistryKey key, const char16_t* name) { return deleteValue(key, name); }

uint32_t RegDeleteKeyA(RegistryKey parent, const char* path) { return deleteKey(parent, path); }
uint32_t RegDeleteKeyW(RegistryKey parent, const char16_t* path) { return deleteKey(parent, path); }
uint32_t RegDeleteKeyExA(RegistryKey parent, const char* path, uint32_t) {
  return deleteKey(parent, path);
}
uint32_t RegDeleteKeyExW(RegistryKey parent, const char16_t* path, uint32_t) {
  return deleteKey(parent, path);
}

uint32_t RegEnumKeyExA(RegistryKey key, uint32_t index, char* name, uint32_t* nameSize) {
  return enumKey(key, index, name, nameSize);
}
uint32_t RegEnumKeyExW(RegistryKey key, uint32_t index, char16_t* name, uint32_t* nameSize) {
  return enumKey(key, index, name, nameSize);
}
uint32_t RegEnumValueA(RegistryKey key, uint32_t index, char* name, uint32_t* nameSize,
                       uint32_t* type, void* data, uint32_t* size) {
  return enumValue(key, index, name, nameSize, type, data, size);
}
uint32_t RegEnumValueW(RegistryKey key, uint32_t index, char16_t* name, uint32_t* nameSize,
                       uint32_t* type, void* data, uint32_t* size) {
  return enumValue(key, index, name, nameSize, type, data, size);
}

uint32_t RegQueryInfoKeyA(RegistryKey key, RegistryCounts* counts) {
  return queryInfo<char>(key, counts);
}
uint32_t RegQueryInfoKeyW(RegistryKey key, RegistryCounts* counts) {
  return queryInfo<char16_t>(key, counts);
}

RegistryChanges::RegistryChanges() {
  assert(!isGathering);
  isGathering = true;
}
RegistryChanges::~RegistryChanges() {
  isGathering = false;
  delete std::exchange(gathered, nullptr);
}
uint32_t RegistryChanges::write() {
  const std::unique_ptr<Change> change(std::exchange(gathered, nullptr));
  return change ? change->write() : ERROR_NONE;
}

uint32_t RegConnectRegistryA(const char*, RegistryKey, RegistryKey*) { return ERROR_NO_SERVER; }
uint32_t RegConnectRegistryW(const char16_t*, RegistryKey, RegistryKey*) { return ERROR_NO_SERVER; }

}  // namespace win
