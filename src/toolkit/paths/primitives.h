// Small calls that lists of files, streams and the network library make of the system.
#pragma once

#include <cstdint>

#include "toolkit/core/time.h"
#include "toolkit/runtime/table.h"
#include "toolkit/strings/string.h"

// ---- Folders
//
//   btkDirSearch search;
//   if (Dir_First(&search, folder)) while (Dir_Next(&search) == BTK_DIR_FOUND) use(Dir_EntryName(&search));
//   Dir_Close(&search);

enum btkDirResult : int32_t { BTK_DIR_FOUND = 0, BTK_DIR_FAILED = 1, BTK_DIR_END = 2 };

struct btkDirSearch {
  win::FindData<char> found;
  win::Handle handle = win::INVALID_HANDLE;
  bool isFirst = false;  // what the first call found wasn't handed out yet
};

bool Dir_First(btkDirSearch* search, const char* folder);  // also true for an empty one
btkDirResult Dir_Next(btkDirSearch* search);               // "." and ".." are among them
inline const char* Dir_EntryName(const btkDirSearch* search) { return search->found.name; }
void Dir_Close(btkDirSearch* search);

// ---- Files

uint32_t File_Delete(const char* path);                 // 1, else the system's error
bool File_ModTime(const char* path, int64_t* seconds);  // since 1970; -1 when there is none
bool File_Stat(const char* path, win::Status<int64_t>* status);
bool FileTime_ToSeconds(const win::FileTime& time, int64_t* seconds, bool local);
bool File_SetSize(int descriptor, int64_t size);

// ---- The system

bool Env_Get(const char* name, btkString* value);
btkString Sys_ErrorText(uint32_t error);  // without text when there is none
// Has the user's desktop open a file or an address such as "https://…" in the program that he uses for it. 0, or 1 when
// there is no such file or nothing that opens it.
int32_t Shell_Open(const char* document);

// ---- Sockets: whether a call would wait

bool Socket_Readable(win::Socket socket);
bool Socket_Writable(win::Socket socket);
bool Socket_WaitReadable(win::Socket socket, const btkTimeVal& timeOut);
bool Socket_Recv(win::Socket socket, void* buffer, int32_t length, int32_t* count, int32_t flags);
bool Socket_Send(win::Socket socket, const void* buffer, int32_t length, int32_t* count,
                 int32_t flags);

// ---- Objects that are destroyed together
//
// They are made with new, and deleting one of them by itself stops the program.

class btkDestroyList {
 public:
  explicit btkDestroyList(btkDestroyList** head) : next_(*head) { *head = this; }
  btkDestroyList(const btkDestroyList&) = delete;
  btkDestroyList& operator=(const btkDestroyList&) = delete;
  virtual ~btkDestroyList();

  static void DestroyAll(btkDestroyList** head);

 private:
  btkDestroyList* next_;  // itself: in no group
};
