// The toolkit's own settings: texts in keys below Software\ZOK of the user.
//
//   char folder[kSettingRoom] = "";
//   if (reg_value_get_locked("Folders", "Last", folder, sizeof(folder))) ...
//
// All answer 1 for success, else 0. Names of keys may hold backslashes. Keys and texts that are too long fail.
#pragma once

#include <cstdint>

#include "platform/win/registry.h"

inline constexpr int32_t kSettingRoom = 1024;  // of a value and of a key's path, with their ends
inline constexpr char kSettingsKey[] = "Software\\ZOK";
inline constexpr uint32_t kAllAccess = 0xF003F;

// ---- For any thread. Tests have settings of their own

int32_t reg_value_set_locked(const char* key, const char* name, const char* text);
int32_t reg_value_get_locked(const char* key, const char* name, char* text, int32_t room);
int32_t reg_value_delete_locked(const char* key, const char* name);

// ---- The same without a lock. Without a value the text becomes empty, without a key it stays as it was

int32_t reg_value_get(const char* key, const char* name, char text[kSettingRoom]);
int32_t reg_value_set(const char* key, const char* name, const char* text);
int32_t reg_value_delete(const char* key, const char* name);
int32_t reg_key_delete(const char* key);  // not one that holds others

// ---- Only where settings can last until the user logs off, which the port map needs (port_map.h). Else they say so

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

// ---- In keys below a key, which may be null or empty

int32_t reg_value_set_nested(const char* key, const char* path, const char* name, const char* text);
int32_t reg_value_get_nested(const char* key, const char* path, const char* name,
                             char text[kSettingRoom]);

// ---- The program that shows messages, for each version of its protocol. New ones are for version 2

int32_t comm_msg_exe_get(int32_t version, char fileName[kSettingRoom]);
int32_t comm_msg_exe_set(const char* fileName);
int32_t comm_msg_exe_delete();
