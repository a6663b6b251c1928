// Other processes: whether they run, what they were started with, where they are.
//
// An id alone may soon be that of another process: keep the creation time with it, and ask btk_process_is_same.
#pragma once

#include <cstddef>
#include <cstdint>

#include "platform/win/types.h"
#include "toolkit/core/status.h"
#include "toolkit/strings/string.h"

// ---- One process

// 147 when there is none. The system decides at each call what the caller may do, so the flags ask for nothing.
btkStatus btk_process_open(win::Handle* process, uint32_t id, uint32_t flags);

bool btk_process_is_running(win::Handle process);
bool btk_process_is_defunct(win::Handle process);
bool btk_process_is_active(win::Handle process);  // running, and not defunct
bool btk_process_has_ended(win::Handle process);

// A number that no other process with the same id has.
bool btk_process_get_creation_time(win::Handle process, uint64_t* time);
btkStatus btk_process_is_same(uint32_t id, uint64_t creationTime);  // 147 when that one has ended

// There are none of another word size.
inline bool btk_process_is_wow64(win::Handle) { return false; }
inline bool btk_process_is_wow64_pid(uint32_t) { return false; }

// ---- Its command line and folder. 1 when they can't be read, 68 when the text doesn't fit: `length` is then what it
// needs without its end. Without a buffer only the length is asked for

btkStatus btk_process_get_cmdline(win::Handle process, char* line, size_t room, size_t* length);
btkStatus btk_process_get_cmdline_w(win::Handle process, char16_t* line, size_t room,
                                    size_t* length);
btkStatus btk_process_get_curdir(win::Handle process, char* folder, size_t room, size_t* length);
btkStatus btk_process_get_curdir_w(win::Handle process, char16_t* folder, size_t room,
                                   size_t* length);

btkStatus btk_process_get_cmdline_str(win::Handle process, btkString* line);
btkStatus btk_process_get_cmdline_wstr(win::Handle process, btkWString* line);
btkStatus btk_process_get_curdir_str(win::Handle process, btkString* folder);
btkStatus btk_process_get_curdir_wstr(win::Handle process, btkWString* folder);

// ---- Finding processes. The ids are for btk_process_free_ids; null when there are none

btkStatus btk_process_list_ids(uint32_t** ids, uint32_t* count);
int32_t btk_process_enum_ids(uint32_t* ids, int32_t room);  // how many it stored, or -1
int32_t btk_process_free_ids(uint32_t* ids);                // 1

// Those that run this program; any of that name, when `path` has no folder.
btkStatus btk_process_find_by_image(uint32_t** ids, uint32_t* count, const char* path);
btkStatus btk_process_find_by_image_w(uint32_t** ids, uint32_t* count, const char16_t* path);

// Those that are in this folder, or also in those below it.
btkStatus btk_process_find_by_curdir(uint32_t** ids, uint32_t* count, const char* folder,
                                     bool below);
btkStatus btk_process_find_by_curdir_w(uint32_t** ids, uint32_t* count, const char16_t* folder,
                                       bool below);

// The first child that runs a program of this name, in whatever case, or 0.
uint32_t btk_process_find_child(const char* program, uint32_t parent);
