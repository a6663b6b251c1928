// The toolkit's own settings: texts in registry keys below Software\ZOK of the user.
//
//   char folder[kSettingRoom] = "";
//   if (reg_value_get_locked("Folders", "Last", folder, sizeof(folder))) ...
//
// The functions return 1 on success, else 0. Names of keys may contain backslashes. Keys and texts
// that are too long are refused.
#pragma once

#include <cstdint>

#include "platform/win/registry.h"

// The largest size in bytes of a text that is stored in the registry, and of the path of the
// registry key under which it is stored. Both include the terminating zero.
inline constexpr int32_t kSettingRoom = 1024;
inline constexpr char kSettingsKey[] = "Software\\ZOK";
inline constexpr uint32_t kAllAccess = 0xF003F;

// ---- Functions that any thread may call. Tests use separate settings

int32_t reg_value_set_locked(const char* key, const char* name, const char* text);
int32_t reg_value_get_locked(const char* key, const char* name, char* text, int32_t room);
int32_t reg_value_delete_locked(const char* key, const char* name);

// ---- Functions without a lock
//
// reg_value_get reads a setting from the registry into the buffer `text`. If the key exists but has
// no value `name`, the buffer becomes empty. If there is no such key, it is unchanged.

int32_t reg_value_get(const char* key, const char* name, char text[kSettingRoom]);
int32_t reg_value_set(const char* key, const char* name, const char* text);
int32_t reg_value_delete(const char* key, const char* name);
int32_t reg_key_delete(const char* key);  // fails if the key contains other keys

// ---- Settings that exist until the user logs off, as port_map.h needs them
//
// The functions below read and write settings that are forgotten when the user logs off. These need
// a registry that supports such keys. Without that, the functions print a message and return 0.

int32_t reg_maker_root(uint32_t access, win::RegistryKey* root);
win::RegistryKey reg_default_root();

int32_t reg_value_get_checked(const char* key, const char* name, char text[kSettingRoom]);
int32_t reg_value_set_checked(const char* key, const char* name, const char* text);
int32_t reg_value_delete_checked(const char* key, const char* name);
int32_t reg_key_delete_checked(const char* key);

int32_t reg_value_get_low(win::RegistryKey root, const char* key, const char* name,
                          char text[kSettingRoom], uint32_t access);
int32_t reg_value_set_low(win::RegistryKey root, const char* key, const char* name,
                          const char* text, uint32_t access);
int32_t reg_value_delete_low(win::RegistryKey root, const char* key, const char* name,
                             uint32_t access);
int32_t reg_key_delete_low(const char* key, uint32_t access);

// ---- Settings in a key below `key`. `path` may be null or empty

int32_t reg_value_set_nested(const char* key, const char* path, const char* name, const char* text);
int32_t reg_value_get_nested(const char* key, const char* path, const char* name,
                             char text[kSettingRoom]);

// ---- The program that shows messages
//
// The functions below store which program shows messages to the user. `fileName` is the file of
// that program. `version` is the version of the protocol by which it receives the messages; each
// version can have a program of its own. comm_msg_exe_set registers a program for version 2, and
// comm_msg_exe_delete removes it.

int32_t comm_msg_exe_get(int32_t version, char fileName[kSettingRoom]);
int32_t comm_msg_exe_set(const char* fileName);
int32_t comm_msg_exe_delete();
