/*
 * Turns system calls for folders, files, the environment and sockets into simple results. A folder
 * search keeps its state in btkDirSearch: Dir_First fetches one entry ahead, Dir_Next hands it out
 * before asking for more, and Dir_Close releases the handle. The destroy list at the end stands
 * apart from this; it is linked through the objects themselves, and the caller owns the head
 * pointer.
 */
#include "toolkit/paths/primitives.h"

#include <unistd.h>

#include <string>

#include "platform/win/error.h"
#include "toolkit/core/abort.h"
#include "toolkit/time/calendar.h"

// ---- Folders

bool Dir_First(btkDirSearch* search, const char* folder) {
  *search = {};
  // The reset above comes first, so that Dir_Close finds no handle after a failure. It also
  // forgets an earlier handle, so close a search before reusing it.
  if (!folder || !*folder) return false;
  search->isFirst = true;
  std::string pattern = folder;
  // After the root "\", another separator would begin the name of a host.
  if (!pattern.ends_with('\\') && !pattern.ends_with('/')) pattern += '\\';
  search->handle = btk_FindFirstFileA((pattern + '*').c_str(), &search->found);
  // An empty folder gives no handle but isn't a failure. Dir_Next then reports the end.
  return search->handle != win::INVALID_HANDLE || win::GetLastError() == win::ERROR_NO_MORE_FILES;
}

btkDirResult Dir_Next(btkDirSearch* search) {
  if (search->isFirst) {
    search->isFirst = false;
    return search->handle == win::INVALID_HANDLE ? BTK_DIR_END : BTK_DIR_FOUND;
  }
  if (btk_FindNextFileA(search->handle, &search->found)) return BTK_DIR_FOUND;
  return win::GetLastError() == win::ERROR_NO_MORE_FILES ? BTK_DIR_END : BTK_DIR_FAILED;
}

void Dir_Close(btkDirSearch* search) {
  if (search->handle != win::INVALID_HANDLE) btk_FindClose(search->handle);
  // Makes a second Dir_Close do nothing.
  search->handle = win::INVALID_HANDLE;
}

// ---- Files

uint32_t File_Delete(const char* path) { return btk_DeleteFileA(path) ? 1 : win::GetLastError(); }

// Gets the time of a file. The system reports file times in UTC here, so it isn't converted from
// local time.
bool File_ModTime(const char* path, int64_t* seconds) {
  constexpr int64_t kTicksPerSecond = 10'000'000;
  win::FileFacts facts;
  if (!btk_GetFileAttributesExW(btkWideText(path).text(), &facts)) return false;
  // Times before 1970 become negative. Division rounds towards zero, so these are shifted first:
  // -1 tick becomes -10,000,000 and gives second -1, not 0.
  const auto ticks = static_cast<int64_t>(win::TicksOf(facts.written) - win::YEAR_1970);
  *seconds = (ticks - (ticks < 0 ? kTicksPerSecond - 1 : 0)) / kTicksPerSecond;  // rounds down
  return true;
}

bool File_Stat(const char* path, win::Status<int64_t>* status) {
  if (btk_stat64(path, status) != 0) return false;
  int64_t seconds;
  // Makes both functions report the same time. If this fails, the time from btk_stat64 stays.
  if (File_ModTime(path, &seconds)) status->written = seconds;
  return true;
}

bool FileTime_ToSeconds(const win::FileTime& time, int64_t* seconds, bool local) {
  btkTime result;
  const bool isTime = btk_time_from_filetime(&time, &result, local);
  *seconds = result.seconds;
  return isTime;
}

bool File_SetSize(int descriptor, int64_t size) { return ftruncate(descriptor, size) == 0; }

// ---- The system

bool Env_Get(const char* name, btkString* value) {
  const char* found = btk_getenv(name);
  // A variable that is set but empty counts as found; `value` is unchanged if there is none.
  if (found) *value = found;
  return found;
}

btkString Sys_ErrorText(uint32_t error) {
  const std::string text = win::ErrorText(error);
  return text.empty() ? btkString() : btkString(text.c_str());
}

// ---- Sockets

namespace {

bool isReady(win::Socket socket, bool toWrite, const btkTimeVal& timeOut) {
  win::SocketSet set = {1, {socket}};
  // A negative time is replaced by the default value, which Socket_Readable and Socket_Writable
  // pass too. An infinite time becomes a null limit below, so the call waits until the socket is
  // ready.
  const btkTimeVal left = timeOut < 0 ? btkTimeVal() : timeOut;
  const win::TimeLimit limit = {left.seconds, left.microseconds};
  return btk_select(0, toWrite ? nullptr : &set, toWrite ? &set : nullptr, nullptr,
                    timeOut.IsInfinite() ? nullptr : &limit) > 0;
}

bool answerCount(int32_t result, int32_t* count) {
  // Zero is a success: on a stream socket, receiving 0 bytes means that the other side has closed.
  if (result < 0) return false;
  *count = result;
  return true;
}

}  // namespace

bool Socket_Readable(win::Socket socket) { return isReady(socket, false, {}); }
bool Socket_Writable(win::Socket socket) { return isReady(socket, true, {}); }
bool Socket_WaitReadable(win::Socket socket, const btkTimeVal& timeOut) {
  return isReady(socket, false, timeOut);
}

bool Socket_Recv(win::Socket socket, void* buffer, int32_t length, int32_t* count, int32_t flags) {
  return answerCount(btk_recv(socket, buffer, length, flags), count);
}

bool Socket_Send(win::Socket socket, const void* buffer, int32_t length, int32_t* count,
                 int32_t flags) {
  // The system may take fewer bytes than `length`, so callers have to look at `count`.
  return answerCount(btk_send(socket, buffer, length, flags), count);
}

// ---- Objects that are destroyed together

btkDestroyList::~btkDestroyList() {
  // Only DestroyAll links an object to itself, just before deleting it.
  if (next_ == this) return;
  btk_abort("Attempt to delete group destroyable object explicitly",
            "btkDestroyList::~btkDestroyList", "zaderiv/baselib/baselibsrc/btkdstrlist", 0);
}

void btkDestroyList::DestroyAll(btkDestroyList** head) {
  // The head is read anew each time and moved on before the delete, so the list stays valid while
  // a destructor runs. The newest object goes first.
  while (btkDestroyList* object = *head) {
    *head = object->next_;
    object->next_ = object;
    delete object;
  }
}
