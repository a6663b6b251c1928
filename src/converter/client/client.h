// The plug-in's side of the host interface: the table of host functions, the data that the host
// passes at start-up, and the folders of texts.
//
// The host loads this library and calls `user_initialize_plus`. That function stores the table,
// checks that host and library fit together, and calls `user_initialize`. No host function may be
// called before. host.h declares the host functions.
#pragma once

#include "host/interface/zem.h"

// ---- For the converter: functions that answer int give a ZemStatus

// Stores the host's release number and returns 0. Returns -1 and stores nothing if the release is
// older than 29.
int get_host_release(int* release);

// Return the folders of menu, message and resource files in the session's language. The result is
// never null.
const char* get_menu_dir();
const char* get_message_dir();
const char* get_resource_dir();

// Copies the path of the resource folder into a buffer of 260 characters. Returns
// ZEM_TK_E_NOT_FOUND if the folder hasn't been set yet.
int copy_resource_dir(char* directory);
// Switches to the resource folder that is independent of the language, and passes its path to the
// host.
int reset_resource_dir();

// Copy the path of this library, or of the folder that contains the `text` folder, as UTF-16.
int get_library_path_w(char16_t* path);
int get_text_root_w(char16_t* path);

int set_app_context(int applicationId, const char* textRoot);
int get_app_context(int* applicationId, const char** textRoot);
// Selects the menu, message and resource folders of a language. If the language has none, those of
// "usascii" are used.
int setup_text_dirs(int language);

// Returns the host function with exactly this name, or null if the host has none.
void* find_host_function(const char* name);

// ---- The adapter's own start

// Called at the end of the start-up. Returns 0 even if the converter's own initialisation has
// failed.
int user_initialize(int argument1, void* argument2, const char* version, const char* build,
                    char16_t* message);
void user_terminate();
