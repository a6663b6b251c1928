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

// get_menu_dir, get_message_dir and get_resource_dir return the folders of the menu, message and
// resource files in the session's language. The result is never null.
const char* get_menu_dir();
const char* get_message_dir();
const char* get_resource_dir();

// Copies the path of the resource folder to `directory`, a buffer of 260 characters. Returns 0, or
// ZEM_TK_E_NOT_FOUND if the folder hasn't been set yet.
int copy_resource_dir(char* directory);
// The host reads resource files from a folder that setup_text_dirs chooses by language. This
// function selects the folder `text/resource` instead, which is the same for all languages. Returns
// 0 or the host's status.
int reset_resource_dir();

// get_library_path_w copies the path of the converter's own library file to `path`, get_text_root_w
// that of the folder that contains the `text` folder. `path` must have room for the whole path.
// Both return 0.
int get_library_path_w(char16_t* path);
int get_text_root_w(char16_t* path);

int set_app_context(int applicationId, const char* textRoot);
int get_app_context(int* applicationId, const char** textRoot);
// Selects the menu, message and resource folders of a language, which is given by the host's number
// for it. If the language has none, those of "usascii" are used. Returns 0 or the host's status.
int setup_text_dirs(int language);

// Returns the host function with exactly this name, or null if the host has none.
void* find_host_function(const char* name);

// ---- The adapter's own start

// Starts the converter after the host interface has been started. The arguments are those that the
// host passes to every plug-in; the converter doesn't use them. Returns 0 even if the converter's
// own initialisation has failed.
int user_initialize(int argument1, void* argument2, const char* version, const char* build,
                    char16_t* message);
void user_terminate();
