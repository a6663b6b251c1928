/*
 * Registers file types under the registry's classes root, and reads and writes single values.
 * register_versioned_file_types continues from the highest number registered so far, while
 * register_content_type adds the keys that are missing; both build on the reg_ functions, which
 * open the key anew for each call. The lock guards the two stored texts and the registration of
 * versions, but `highest` can be read without it.
 */
#include "toolkit/services/file_types.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <mutex>
#include <string>

#include "toolkit/report/fork_lock.h"
#include "toolkit/report/formatted.h"
#include "toolkit/services/open_key.h"
#include "toolkit/services/settings.h"

namespace {

const char kClass[] = "lumoFile";
const char kRegistered[] = "lumoFileVers";
constexpr size_t kRoom = 260;
constexpr int32_t kHighestExtension = 999;

constinit btkForkLock typesLock;
char verbText[kRoom] = "Open with Lumo";
char applicationId[kRoom] = "Lumo_Vestar";
// Model files end with a version number, as in "bolt.prt.3", and these numbers are registered as
// file extensions. This is the highest one, or -1 until it was read from the registry. Each access
// to a file reads this variable. It is atomic, so that this needs no lock.
constinit std::atomic<int32_t> highest{-1};

// The text is cut to leave room for its terminating zero, which the copy includes.
int32_t store(char (&place)[kRoom], const char* text) {
  std::string kept = text;
  btkCut(&kept, kRoom - 1);
  const std::lock_guard guard(typesLock);
  memcpy(place, kept.c_str(), kept.size() + 1);
  return kRoom - 1;
}

bool isKey(const std::string& path) {
  return bool{btkOpenKey::open(win::CLASSES_ROOT, path.c_str(), kAllAccess)};
}

bool writeClass(const std::string& key, const char* name, const std::string& text) {
  return reg_write_string(win::CLASSES_ROOT, key.c_str(), name,
                          static_cast<uint32_t>(text.size() + 1), text.c_str());
}

// Call this with typesLock held, since it reads both stored texts. It stops at the first text that
// can't be written, except for the application's id, whose result is ignored.
void registerClass(const char* command, const char* icon) {
  const std::string name = kClass;
  if (!writeClass(name, "", "Lumo Versioned File")) return;
  if (!writeClass(name + "\\DefaultIcon", "", icon)) return;
  writeClass(name, "AppUserModelID", applicationId);
  if (!writeClass(name + "\\shell", "", "Open")) return;
  if (!writeClass(name + "\\shell\\Open", "", verbText)) return;
  writeClass(name + "\\shell\\Open\\command", "", command);
}

// Model files end with a version number, as in "bolt.prt.3". Returns true for the numbers that
// other programs use as extensions of their files, so they can't be registered for models.
bool isForeign(int32_t version) { return version == 123 || version == 323 || version == 386; }

// An extension that exists already counts as done and keeps its class, so the caller can go on to
// the next number.
bool registerExtension(int32_t version) {
  const std::string key = "." + std::to_string(version);
  return isKey(key) || writeClass(key, "", kClass);
}

}  // namespace

int32_t register_versioned_file_types(int32_t version) {
  version = std::min(version, kHighestExtension);
  // This answers most repeated calls without the lock. Since the version is limited to 999 first,
  // larger numbers also end here once 999 is registered.
  if (version <= highest) return 0;
  const std::lock_guard guard(typesLock);
  if (highest == -1) {
    uint32_t stored = 0;
    reg_read_dword(win::CURRENT_USER, kSettingsKey, kRegistered, &stored);
    // Without the sign bit, a stored number can't be negative and so can't be mistaken for the -1
    // that means "not read yet". If nothing is stored, this becomes 0 and registration begins with
    // ".1".
    highest = static_cast<int32_t>(stored & INT32_MAX);
  }
  // The check is repeated because `highest` may just have been read, or another thread may have
  // raised it while this one waited for the lock.
  if (version <= highest) return 0;

  char command[kRoom], icon[kRoom];
  if (!reg_read_string(win::CURRENT_USER, kSettingsKey, "lumomsg", kRoom, command)) return 0;
  if (!reg_read_string(win::CURRENT_USER, kSettingsKey, "zokicon", kRoom, icon)) return 0;
  win::RegistryChanges changes;  // collects changes, since there may be hundreds of new keys
  registerClass(command, icon);
  // Foreign numbers are passed over but counted: from 121 to 125, the loop registers 122, 124 and
  // 125, and `last` becomes 125. It stops at the first number that fails, so that no gap is hidden
  // below `last`.
  int32_t last = highest;
  while (last < version && (isForeign(last + 1) || registerExtension(last + 1))) last++;
  if (last > highest) reg_write_dword(win::CURRENT_USER, kSettingsKey, kRegistered, last);
  if (changes.write() != 0) return 0;
  // This is raised only after the changes were written, so that a later call tries the same
  // numbers again after a failure.
  highest = last;
  return last;
}

int32_t set_open_verb_text(const char* text) { return store(verbText, text); }
int32_t set_app_user_model_id(const char* id) { return store(applicationId, id); }

btkContentTypeStatus register_content_type(const char* contentType, const char* program,
                                           const char* description, const char* fileClass,
                                           const char* icon, const char (*extensions)[4],
                                           int32_t count) {
  if (count == 0) return BTK_CONTENT_TYPE_DONE;
  if (count < 0) return BTK_CONTENT_TYPE_BAD_ARGUMENT;
  for (int32_t i = 0; i < count; i++) {
    // An extension has at most three characters, because its zero must be within the four bytes:
    // "stp" passes, "step" doesn't.
    if (!memchr(extensions[i], 0, sizeof(extensions[i]))) return BTK_CONTENT_TYPE_BAD_ARGUMENT;
  }
  const std::string typeKey = std::string("MIME\\Database\\Content Type\\") + contentType;
  const std::string commandKey = std::string(fileClass) + "\\shell\\open\\command";
  const std::string command = std::string("\"") + program + "\" %1";
  // All lengths are checked before the first key is written, so a bad argument leaves the registry
  // as it was.
  for (const std::string& text : {typeKey, commandKey, command}) {
    if (text.size() >= kRoom) return BTK_CONTENT_TYPE_BAD_ARGUMENT;
  }

  for (int32_t i = count - 1; i >= 0; i--) {
    const std::string key = std::string(".") + extensions[i];
    // An existing extension is skipped as a whole; it doesn't get the content type either.
    if (isKey(key)) continue;
    if (!writeClass(key, "", fileClass) || !writeClass(key, "Content Type", contentType)) {
      return BTK_CONTENT_TYPE_NOT_WRITTEN;
    }
  }
  // The content type refers back to the first extension, which exists because `count` is above 0
  // here.
  if (!isKey(typeKey) && !writeClass(typeKey, "Extension", std::string(".") + extensions[0])) {
    return BTK_CONTENT_TYPE_NOT_WRITTEN;
  }
  // The description is written only together with a missing command, so a class that has its
  // command keeps its description.
  if (!isKey(commandKey) &&
      (!writeClass(fileClass, "", description) || !writeClass(commandKey, "", command))) {
    return BTK_CONTENT_TYPE_NOT_WRITTEN;
  }
  const std::string iconKey = std::string(fileClass) + "\\DefaultIcon";
  if (icon && !isKey(iconKey) && !writeClass(iconKey, "", icon)) {
    return BTK_CONTENT_TYPE_NOT_WRITTEN;
  }
  return BTK_CONTENT_TYPE_DONE;
}

// ---- Values

int32_t reg_read_dword(win::RegistryKey root, const char* key, const char* name, uint32_t* value) {
  const btkOpenKey open = btkOpenKey::open(root, key, kAllAccess);
  uint32_t type = 0, number = 0, size = sizeof(number);
  if (!open || btk_RegQueryValueExA(open.get(), name, &type, &number, &size) != 0) return 0;
  if (type != win::REGISTRY_NUMBER) return 0;
  // On failure `value` stays unchanged, so callers can set a default before the call. With null,
  // the result only tells whether there is such a number.
  if (value) *value = number;
  return 1;
}

int32_t reg_write_dword(win::RegistryKey root, const char* key, const char* name, uint32_t value) {
  const btkOpenKey open = btkOpenKey::create(root, key);
  return open &&
         btk_RegSetValueExA(open.get(), name, win::REGISTRY_NUMBER, &value, sizeof(value)) == 0;
}

int32_t reg_read_string(win::RegistryKey root, const char* key, const char* name, uint32_t room,
                        char* text) {
  // The text is emptied before the first return, so `room` must be at least 1.
  text[0] = 0;
  const btkOpenKey open = btkOpenKey::open(root, key, kAllAccess);
  if (!open) return 0;
  uint32_t type = 0;
  const bool isRead = btk_RegQueryValueExA(open.get(), name, &type, text, &room) == 0 &&
                      (type == win::REGISTRY_TEXT || type == win::REGISTRY_EXPAND_TEXT);
  // A failed query or a value of another type may have left bytes in the buffer.
  if (!isRead) text[0] = 0;
  return text[0] != 0;
}

// `length` is passed on as it is; writeClass, for example, counts the terminating zero in it.
int32_t reg_write_string(win::RegistryKey root, const char* key, const char* name, uint32_t length,
                         const char* text) {
  const btkOpenKey open = btkOpenKey::create(root, key);
  return open && btk_RegSetValueExA(open.get(), name, win::REGISTRY_TEXT, text, length) == 0;
}
