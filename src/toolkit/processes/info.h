// Information about other processes: whether they are running, their command line and folder. Only
// programs outside the repository use this header.
//
// The system reuses process ids. To recognise a process later, store its creation time with the id,
// and check both with btk_process_is_same.
#pragma once

#include <cstddef>
#include <cstdint>

#include "platform/win/types.h"
#include "toolkit/core/status.h"
#include "toolkit/strings/string.h"

// ---- One process

// Gets a handle for a process that is running, by its id. Returns BTK_E_PROCESS_NOT_FOUND if there
// is no such process. `flags` has no effect, since the system checks permissions for each call.
btkStatus btk_process_open(win::Handle* process, uint32_t id, uint32_t flags);

bool btk_process_is_running(win::Handle process);
bool btk_process_is_defunct(win::Handle process);
bool btk_process_is_active(win::Handle process);  // running, but not defunct
bool btk_process_has_ended(win::Handle process);

// Gets the time when a process was created, as a number for btk_process_is_same. The system uses
// process ids again, and this time tells two processes with the same id apart.
bool btk_process_get_creation_time(win::Handle process, uint64_t* time);
// Returns BTK_E_OK if the process with this id is still the one that was created at the given time.
// Returns BTK_E_PROCESS_NOT_FOUND if that process has ended.
btkStatus btk_process_is_same(uint32_t id, uint64_t creationTime);

// Always false: there are no 32-bit processes here.
inline bool btk_process_is_wow64(win::Handle) { return false; }
inline bool btk_process_is_wow64_pid(uint32_t) { return false; }

// ---- Command line and folder of a process

// The functions below get the command line of a process or its working folder. They return
// BTK_E_ERROR if that can't be read, and BTK_E_BUFFER_OVERFLOW if the text doesn't fit. `length`
// gets the length of the text without the terminating zero. Pass a null buffer to get only the
// length.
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

// ---- Finding processes

// Lists the ids of all processes: `ids` becomes an array of `count` ids, which the caller frees
// with btk_process_free_ids, or null if there are none. The functions btk_process_find_by_... below
// return their ids in the same way.
btkStatus btk_process_list_ids(uint32_t** ids, uint32_t* count);
// Stores the ids of all processes in an array with `room` elements. Returns how many were stored,
// or -1 on failure.
int32_t btk_process_enum_ids(uint32_t* ids, int32_t room);
int32_t btk_process_free_ids(uint32_t* ids);  // always returns 1

// Both functions find processes that run this program file. If `path` has no folder, they find all
// programs of that name.
btkStatus btk_process_find_by_image(uint32_t** ids, uint32_t* count, const char* path);
btkStatus btk_process_find_by_image_w(uint32_t** ids, uint32_t* count, const char16_t* path);

// Both functions find processes whose working folder is `folder`. With `below`, they also find
// those that work in folders below it.
btkStatus btk_process_find_by_curdir(uint32_t** ids, uint32_t* count, const char* folder,
                                     bool below);
btkStatus btk_process_find_by_curdir_w(uint32_t** ids, uint32_t* count, const char16_t* folder,
                                       bool below);

// Returns the id of a process that `parent` has started and that runs a program of this name, or 0
// if there is none. Ignores case.
uint32_t btk_process_find_child(const char* program, uint32_t parent);
