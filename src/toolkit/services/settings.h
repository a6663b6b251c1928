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

// Size of a value and of a key's path, with the terminating zero.
inline constexpr int32_t kSettingRoom = 1024;
inline constexpr char kSettingsKey[] = "Software\\ZOK";
inline constexpr uint32_t kAllAccess = 0xF003F;

// ---- Functions that any thread may call. Tests use separate settings

int32_t reg_value_set_locked(const char* key, const char* name, const char* text);
int32_t reg_value_get_locked(const char* key, const char* name, char* text, int32_t room);
int32_t reg_value_delete_locked(const char* key, const char* name);

// ---- Functions without a lock. When reading, a missing value makes the text empty, a missing key
// leaves it unchanged

int32_t reg_value_get(const char* key, const char* name, char text[kSettingRoom]);
int32_t reg_value_set(const char* key, const char* name, const char* text);
int32_t reg_value_delete(const char* key, const char* name);
int32_t reg_key_delete(const char* key);  // fails if the key contains other keys

// ---- Functions for settings that exist until the user logs off, as the port map needs
// (port_map.h). If the registry doesn't support that, they print a message and return 0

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

// ---- The program that shows messages, for each version of its protocol. comm_msg_exe_set
// registers it for version 2

int32_t comm_msg_exe_get(int32_t version, char fileName[kSettingRoom]);
int32_t comm_msg_exe_set(const char* fileName);
int32_t comm_msg_exe_delete();
