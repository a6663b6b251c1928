// Small system functions that file lists, streams and the network library use.
#pragma once

#include <cstdint>

#include "toolkit/runtime/table.h"
#include "toolkit/strings/string.h"
#include "toolkit/time/time.h"

// ---- Folders

// The names in a folder are read like this:
//
//   btkDirSearch search;
//   if (Dir_First(&search, folder)) {
//     while (Dir_Next(&search) == BTK_DIR_FOUND) use(Dir_EntryName(&search));
//   }
//   Dir_Close(&search);
enum btkDirResult : int32_t { BTK_DIR_FOUND = 0, BTK_DIR_FAILED = 1, BTK_DIR_END = 2 };

struct btkDirSearch {
  win::FindData<char> found;
  win::Handle handle = win::INVALID_HANDLE;
  bool isFirst = false;  // the first entry was found, but Dir_Next hasn't returned it yet
};

bool Dir_First(btkDirSearch* search, const char* folder);  // also true for an empty folder
btkDirResult Dir_Next(btkDirSearch* search);               // also returns "." and ".."
inline const char* Dir_EntryName(const btkDirSearch* search) { return search->found.name; }
void Dir_Close(btkDirSearch* search);

// ---- Files

uint32_t File_Delete(const char* path);  // returns 1 on success, else the system's error number
// Gets the time of a file's last change, in seconds since 1970. That is negative for older files.
// Returns false if there is no such file.
bool File_ModTime(const char* path, int64_t* seconds);
bool File_Stat(const char* path, win::Status<int64_t>* status);
bool FileTime_ToSeconds(const win::FileTime& time, int64_t* seconds, bool local);
bool File_SetSize(int descriptor, int64_t size);

// ---- The system

bool Env_Get(const char* name, btkString* value);
btkString Sys_ErrorText(uint32_t error);  // null if the error has no text

// ---- Sockets. Readable and writable mean that the next call won't wait

bool Socket_Readable(win::Socket socket);
bool Socket_Writable(win::Socket socket);
bool Socket_WaitReadable(win::Socket socket, const btkTimeVal& timeOut);
bool Socket_Recv(win::Socket socket, void* buffer, int32_t length, int32_t* count, int32_t flags);
bool Socket_Send(win::Socket socket, const void* buffer, int32_t length, int32_t* count,
                 int32_t flags);

// ---- Other programs

// Opens a document with the program that the user's desktop has chosen for it. This function
// belongs to processes/commands.h. Programs outside the repository still take its declaration from
// here.
int32_t Shell_Open(const char* document);

// ---- Objects that are destroyed together

// Base class of objects that are linked to a list and destroyed together. They must be created with
// new. DestroyAll destroys all of them; deleting a single one aborts the program.
class btkDestroyList {
 public:
  explicit btkDestroyList(btkDestroyList** head) : next_(*head) { *head = this; }
  btkDestroyList(const btkDestroyList&) = delete;
  btkDestroyList& operator=(const btkDestroyList&) = delete;
  virtual ~btkDestroyList();

  static void DestroyAll(btkDestroyList** head);

 private:
  btkDestroyList* next_;  // points to itself if the object belongs to no group
};
