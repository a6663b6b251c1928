#include "toolkit/services/settings.h"

#include <cstring>
#include <mutex>
#include <string>

#include "platform/plat/text.h"
#include "toolkit/report/console.h"
#include "toolkit/report/switches.h"
#include "toolkit/runtime/system_calls.h"
#include "toolkit/services/open_key.h"

namespace {

const char kMessageProgram[] = "ZEM_COMM_MSG_EXE";

constinit std::mutex frontLock;

// Returns the path of a key in the registry, or "" if it is too long.
std::string pathOf(const std::string& key) {
  const std::string path = std::string(kSettingsKey) + "\\" + key;
  return path.size() < kSettingRoom ? path : "";
}

int32_t readText(win::RegistryKey key, const char* name, char* text) {
  char value[kSettingRoom + 1] = "";
  uint32_t size = kSettingRoom;
  const bool isRead = btk_RegQueryValueExA(key, name, nullptr, value, &size) == 0;
  value[isRead ? kSettingRoom - 1 : 0] = 0;
  strcpy(text, value);
  return isRead;
}

// Writes a text to the registry and returns 1. Returns 0 on failure, also if the text is so long
// that it couldn't be read again.
int32_t writeText(win::RegistryKey key, const char* name, const char* text) {
  const size_t size = strlen(text) + 1;
  return size <= kSettingRoom && btk_RegSetValueExA(key, name, win::REGISTRY_EXPAND_TEXT, text,
                                                    static_cast<uint32_t>(size)) == 0;
}

bool isGiven(const char* text) { return text && *text; }

// Returns true if the registry supports keys that are removed when the user logs off. Finds that
// out by creating such a key and opening it with the rights `access`.
bool canKeepForSession(uint32_t access) {
  char user[257];
  uint32_t size = sizeof(user);
  if (!GetUserName_AW(user, &size)) strcpy(user, "anonymous");
  const std::string path = pathOf(std::string("volatile_portmap\\") + user + "_" +
                                  std::to_string(win::GetCurrentProcessId()));
  if (path.empty()) return false;
  if (!btkOpenKey::create(win::CURRENT_USER, path.c_str(), win::VOLATILE_KEY)) return false;
  const bool isThere{btkOpenKey::open(win::CURRENT_USER, path.c_str(), access)};
  btk_RegDeleteKeyExA(win::CURRENT_USER, path.c_str(), access);
  return isThere;
}

}  // namespace

int32_t reg_maker_root(uint32_t access, win::RegistryKey* root) {
  static constinit std::mutex lock;
  static bool isUsable = false;
  static uint32_t checkedAccess = 0;

  const std::lock_guard guard(lock);
  if (!isUsable || access != checkedAccess) {
    btkOpenKey::create(win::CURRENT_USER, kSettingsKey);
    isUsable = canKeepForSession(access);
    checkedAccess = access;
  }
  if (!isUsable) {
    stdout_printf("Can not use registry for rpc mapping. portmapper must run\n");
    return 0;
  }
  *root = reg_default_root();
  return 1;
}

win::RegistryKey reg_default_root() { return win::CURRENT_USER; }

// ---- Values

int32_t reg_value_get_low(win::RegistryKey root, const char* key, const char* name, char* text,
                          uint32_t access) {
  const std::string path = pathOf(key);
  if (path.empty()) return 0;
  const btkOpenKey open = btkOpenKey::open(root, path.c_str(), access);
  return open && readText(open.get(), name, text);
}

int32_t reg_value_set_low(win::RegistryKey root, const char* key, const char* name,
                          const char* text, uint32_t /*access*/) {
  const std::string path = pathOf(key);
  if (path.empty()) return 0;
  const btkOpenKey open = btkOpenKey::create(root, path.c_str());
  return open && writeText(open.get(), name, text);
}

int32_t reg_value_delete_low(win::RegistryKey root, const char* key, const char* name,
                             uint32_t access) {
  const std::string path = pathOf(key);
  if (path.empty()) return 0;
  const btkOpenKey open = btkOpenKey::open(root, path.c_str(), access);
  return open && btk_RegDeleteValueA(open.get(), name) == 0;
}

int32_t reg_key_delete_low(const char* key, uint32_t access) {
  win::RegistryKey root;
  const std::string path = pathOf(key);
  return !path.empty() && reg_maker_root(access, &root) &&
         btk_RegDeleteKeyExA(root, path.c_str(), access) == 0;
}

int32_t reg_value_get(const char* key, const char* name, char* text) {
  return reg_value_get_low(reg_default_root(), key, name, text, kAllAccess);
}
int32_t reg_value_set(const char* key, const char* name, const char* text) {
  return reg_value_set_low(reg_default_root(), key, name, text, kAllAccess);
}
int32_t reg_value_delete(const char* key, const char* name) {
  return reg_value_delete_low(reg_default_root(), key, name, kAllAccess);
}
int32_t reg_key_delete(const char* key) { return reg_key_delete_low(key, kAllAccess); }

int32_t reg_value_get_checked(const char* key, const char* name, char* text) {
  win::RegistryKey root;
  return reg_maker_root(kAllAccess, &root) && reg_value_get_low(root, key, name, text, kAllAccess);
}
int32_t reg_value_set_checked(const char* key, const char* name, const char* text) {
  win::RegistryKey root;
  return reg_maker_root(kAllAccess, &root) && reg_value_set_low(root, key, name, text, kAllAccess);
}
int32_t reg_value_delete_checked(const char* key, const char* name) {
  win::RegistryKey root;
  return reg_maker_root(kAllAccess, &root) && reg_value_delete_low(root, key, name, kAllAccess);
}
int32_t reg_key_delete_checked(const char* key) { return reg_key_delete_low(key, kAllAccess); }

// ---- Keys below a key

int32_t reg_value_set_nested(const char* key, const char* path, const char* name,
                             const char* text) {
  if (!isGiven(key) || !isGiven(name) || !text) return 0;
  std::string whole = key;
  if (isGiven(path)) {
    const std::vector<std::string> parts = plat::Split(path, '\\');
    if (parts.empty()) return 0;
    for (const std::string& part : parts) whole += "\\" + part;
  }
  return reg_value_set_checked(whole.c_str(), name, text);
}

int32_t reg_value_get_nested(const char* key, const char* path, const char* name, char* text) {
  if (!isGiven(key) || !isGiven(name) || !text) return 0;
  const std::string whole = isGiven(path) ? std::string(key) + "\\" + path : key;
  return reg_value_get_checked(whole.c_str(), name, text);
}

int32_t comm_msg_exe_get(int32_t version, char* fileName) {
  const std::string path = "CommVersion" + std::to_string(version);
  return reg_value_get_nested(kMessageProgram, path.c_str(), "FileName", fileName);
}
int32_t comm_msg_exe_set(const char* fileName) {
  return reg_value_set_nested(kMessageProgram, "CommVersion2", "FileName", fileName);
}
int32_t comm_msg_exe_delete() {
  return reg_key_delete_checked((std::string(kMessageProgram) + "\\CommVersion2").c_str());
}

// ---- Functions for any thread

int32_t reg_value_set_locked(const char* key, const char* name, const char* text) {
  const std::lock_guard guard(frontLock);
  regtest_registry_prefix(&key);
  return reg_value_set(key, name, text);
}

int32_t reg_value_get_locked(const char* key, const char* name, char* text, int32_t room) {
  const std::lock_guard guard(frontLock);
  regtest_registry_prefix(&key);
  char value[kSettingRoom] = "";
  if (!reg_value_get(key, name, value)) return 0;
  if (static_cast<int64_t>(strlen(value)) >= room) return 0;
  strcpy(text, value);
  return 1;
}

int32_t reg_value_delete_locked(const char* key, const char* name) {
  const std::lock_guard guard(frontLock);
  regtest_registry_prefix(&key);
  return reg_value_delete(key, name);
}
