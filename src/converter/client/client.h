// The plug-in's side of the host interface: the table of host functions, the start-up record and
// the text directories.
//
// The host loads this library and calls `user_initialize_plus`, which keeps the table, checks that
// both sides fit and runs `user_initialize`. Nothing may call the host before that. host.h holds
// the calls.
#pragma once

#include "host/interface/zem.h"

// ---- For the converter: functions that answer int give a ZemStatus

// The release number of the host, at least 29; -1 and no number for an older one.
int get_host_release(int* release);

// Directories of the host's menu, message and resource files in the session's language. Never null.
const char* get_menu_dir();
const char* get_message_dir();
const char* get_resource_dir();

// 260 characters; ZEM_TK_E_NOT_FOUND when there is no resource directory yet.
int copy_resource_dir(char* directory);
// Goes over to the resource directory that belongs to no language, and tells the host.
int reset_resource_dir();

// Wide copies of the library's own path and of the folder that holds the `text` directory.
int get_library_path_w(char16_t* path);
int get_text_root_w(char16_t* path);

int set_app_context(int applicationId, const char* textRoot);
int get_app_context(int* applicationId, const char** textRoot);
// Chooses the three directories for a language, the fallback being "usascii".
int setup_text_dirs(int language);

// The host's function of exactly this name, or null.
void* find_host_function(const char* name);

// ---- The adapter's own start

// Called at the end of start-up. Answers 0 whatever the adapter's initialisation did.
int user_initialize(int argument1, void* argument2, const char* version, const char* build,
                    char16_t* message);
void user_terminate();
