#include "platform/win/files.h"
#include "platform/win/process.h"
#include "toolkit/sandbox/opens.h"
#include "toolkit/sandbox/shims.h"

namespace sb {
namespace {

// ---- Files by handle

struct FileHandle {
  static constexpr win::Handle kNone = win::INVALID_HANDLE;
  static constexpr uint32_t kReads = 0;
  static uint32_t how(auto& call) {
    return at<1>(call) & (win::FILE_WRITE | win::FILE_APPEND) ? at<3>(call) : kReads;
  }
  static Contents contentsFor(uint32_t creation) {
    if (creation == kReads) return Contents::KEPT;
    const bool mayKeep = creation == win::FILE_OPEN_EXISTING || creation == win::FILE_OPEN_ALWAYS;
    return mayKeep ? Contents::KEPT_IF_THERE : Contents::NEW;
  }
  static win::Handle open(auto& call, const char* copy, uint32_t) {
    return btk_CreateFileA.byDefault(copy, at<1>(call), at<2>(call), win::FILE_OPEN_EXISTING,
                                     at<4>(call));
  }
};

struct IsClosedLater : Field {
  void exchange(auto& call, btkSbRecord& record) {
    if (!record.isReading()) btkSbNow->handles.AddOpenHandle(call.result);
  }
};

// Closes a handle. That is recorded only for files. Other handles, such as those of threads, also
// exist in a replay, which simply closes them.
bool closeHandle(win::Handle handle) {
  btkSbController* const controller = btkSbController::Instance();
  if (!controller || !btkSbNow->handles.TakeOpenHandle(handle)) {
    return btk_CloseHandle.byDefault(handle);
  }
  bool result = false;
  if (btkSbIsReplay()) btk_CloseHandle.byDefault(handle);  // closes the copy
  perform(
      controller, "CloseFileHandle", "Close{File}Handle()",
      [&] { result = btk_CloseHandle.byDefault(handle); },
      [&](btkSbRecord& record) {
        record.number(result);
        record.errors();
      });
  return result;
}

// ---- Names

struct CurrentFolder : Field {
  void exchange(auto& call, btkSbRecord& record) {
    exchangeText(record, at<1>(call), at<0>(call), call.result > 0 && call.result < at<0>(call));
  }
};

struct WholePath : Field {  // a path and the place of its last name; must follow Result
  void exchange(auto& call, btkSbRecord& record) {
    const bool isThere = call.result > 0 && call.result < at<1>(call);
    exchangeText(record, at<2>(call), at<1>(call), isThere);
    record.sameTag("place of the last name", at<3>(call));
    if (!at<3>(call) || !isThere) return;
    int32_t place = *at<3>(call) && !record.isReading() ? *at<3>(call) - at<2>(call) : -1;
    record.number(place);
    if (record.isReading()) *at<3>(call) = place < 0 ? nullptr : at<2>(call) + place;
  }
};

struct Expanded : Field {  // a text whose variables were replaced; must follow Result
  void exchange(auto& call, btkSbRecord& record) {
    const bool isThere = call.result > 0 && call.result <= at<2>(call);
    exchangeText(record, at<1>(call), at<2>(call), isThere);
  }
};

template <int N>
struct MaybeFound : Field {  // a text that the call stores through an argument, which may be null
  void exchange(auto& call, btkSbRecord& record) {
    record.sameTag("text", at<N>(call));
    if (at<N>(call)) record.text(*at<N>(call));
  }
};

struct NewFile : Field {
  static bool keepsOrder(auto&) { return true; }
  void exchange(auto& call, btkSbRecord& record) {
    exchangeText(record, at<2>(call), win::NAME_ROOM, call.result != 0);
    record.number(call.result);
    if (record.isReading() && record.isRight() && call.result) {
      btkSbNow->content.ReplayFileMade(narrow(at<2>(call)));
    }
  }
};

// ---- Programs

// Starts a program and records the result. A replay doesn't start any.
template <auto& slot, class Character>
bool createProcess(const Character* application, const Character* commandLine, uint32_t flags,
                   const Character* environment, const Character* folder,
                   const win::StartupInfo* startup, win::ProcessInformation* information) {
  const auto start = [&] {
    return slot.byDefault(application, commandLine, flags, environment, folder, startup,
                          information);
  };
  btkSbController* const controller = btkSbController::Instance();
  if (!controller) return start();
  const std::string name = sizeof(Character) == 1 ? "CreateProcessA" : "CreateProcessW";
  bool result = false;
  perform(
      controller, name.c_str(), name + "(" + shown(application) + ", " + shown(commandLine) + ")",
      [&] { result = start(); },
      [&](btkSbRecord& record) {
        uint32_t id = result && information ? information->id : 0;
        record.same("command", "");
        record.number(result);
        record.errors();
        record.number(id);
        if (record.isReading() && result && information) {
          *information = {win::Handle{kSbSubstitute}, id};
        }
      });
  return result;
}

// ---- Clocks of other machines

struct TimeOfDay : Field {
  static constexpr size_t kSize = 48;
  void exchange(auto& call, btkSbRecord& record) {
    uint8_t*& block = *at<1>(call);
    bool isThere = block;
    record.tag(isThere);
    uint32_t size = isThere ? kSize : 0;
    record.number(size);
    if (record.isReading()) block = isThere ? static_cast<uint8_t*>(btk_malloc(kSize)) : nullptr;
    if (isThere && size == kSize && block) return record.block(block, kSize);
    if (isThere) record.fail("the record is damaged");
  }
};

uint32_t freeBuffer(void* buffer) {
  btkSbController* const controller = btkSbController::Instance();
  if (!controller) return btk_NetApiBufferFree.byDefault(buffer);
  uint32_t result = 0;
  if (btkSbIsReplay()) btk_free(buffer);  // was allocated by TimeOfDay
  perform(
      controller, "NetApiBufferFree", "NetApiBufferFree()",
      [&] { result = btk_NetApiBufferFree.byDefault(buffer); },
      [&](btkSbRecord& record) {
        record.number(result);
        record.errors();
      });
  return result;
}

}  // namespace

void fillSystem() {
#define PAIR(name, log, ...) \
  put<btk_##name##A, __VA_ARGS__>(#name "A", log), put<btk_##name##W, __VA_ARGS__>(#name "W", log)
  // Each entry below installs the code that records the calls of a system function. It names the
  // function, the form of its line in the log, and the data to record. The columns are aligned by
  // hand.
  // clang-format off

  // System functions for files and folders. Their calls are recorded, so that a replay can return
  // the same results.
  PAIR(CreateFile,          "(%0)",     Opens<FileHandle>, IsClosedLater, Errors);
  btk_CloseHandle.putInFront(&closeHandle);
  PAIR(CopyFile,            "(%0, %1)", Text<0>, Text<1>, Result, Errors, Copies);
  PAIR(CopyFileEx,          "(%0, %1)", Text<0>, Text<1>, Result, Errors, Copies);
  PAIR(MoveFile,            "(%0, %1)", Text<0>, Text<1>, Result, Errors, Moves);
  PAIR(MoveFileEx,          "(%0, %1)", Text<0>, Text<1>, Result, Errors, Moves);
  PAIR(CreateDirectory,     "(%0)",     Text<0>, Result, Errors, MakesFolder<0>);
  PAIR(CreateDirectoryEx,   "(%0, %1)", Text<0>, Text<1>, Result, Errors, MakesFolder<1>);
  PAIR(DeleteFile,          "(%0)",     Text<0>, Result, Errors, Removes<0>);
  PAIR(RemoveDirectory,     "(%0)",     Text<0>, Result, Errors, Removes<0>);
  PAIR(SetCurrentDirectory, "(%0)",     Text<0>, Result, Errors);
  PAIR(GetFileAttributes,   "(%0)",     Text<0>, Result, Errors);
  PAIR(SetFileAttributes,   "(%0, %1)", Text<0>, Number<1>, Result, Errors);
  put<btk_GetFileAttributesExW, Text<0>, Result, Block<1>, Errors>(
      "GetFileAttributesExW", "(%0)");
  put<btk_CreateHardLinkW, Text<0>, Text<1>, Result, Errors, Transfers<false, 1, 0>>(
      "CreateHardLinkW", "(%0, %1)");
  put<btk_GetFileOwner, Text<0>, MaybeFound<1>, MaybeFound<2>, Result, Errors>(
      "GetFileOwner", "(%0)");
  put<btk_SetFileOwner, Text<0>, MaybeText<1>, MaybeText<2>, Result, Errors>(
      "SetFileOwner", "(%0)");
  PAIR(FindFirstFile,       "(%0)",     Text<0>, IsValid, Block<1>, Errors);
  PAIR(FindNextFile,        "()",       Substitute<0>, Result, Block<1>, Errors);
  put<btk_FindClose, Substitute<0>, Result, Errors>("FindClose", "()");
  put<btk_GetFileTime, MaybeBlock<1>, MaybeBlock<2>, MaybeBlock<3>, Errors, Result>("GetFileTime", "()");
  PAIR(GetCurrentDirectory, "(%0)",     CurrentFolder, Number<0>, Errors, Result);
  PAIR(GetFullPathName,     "(%0)",     Text<0>, Number<1>, Result, WholePath, Errors);
  PAIR(GetTempFileName,     nullptr,    NewFile, Errors);

  // System functions for drives. Their calls are recorded, so that a replay can return the same
  // results.
  put<btk_GetDiskFreeSpaceEx, Text<0>, Result, MaybeBlock<1>, MaybeBlock<2>, Errors>(
      "GetDiskFreeSpaceEx", "(%0)");
  put<btk_GetLogicalDrives, Result, Errors>("GetLogicalDrives", "()");
  PAIR(GetDriveType,        "(%0)",     Text<0>, Result, Errors);
  PAIR(SetVolumeLabel,      "(%0, %1)", Text<0>, Text<1>, Result, Errors);

  // System functions for programs, the time and the machine's name. Their calls are recorded, so
  // that a replay can return the same results.
  PAIR(ExpandEnvironmentStrings, "(%0)", Text<0>, Number<2>, Result, Expanded, Errors);
  btk_CreateProcessA.putInFront(&createProcess<btk_CreateProcessA, char>);
  btk_CreateProcessW.putInFront(&createProcess<btk_CreateProcessW, char16_t>);
  PAIR(GetComputerName,     "()",       MaybeNumber<1>, Data<0, 1, 1>, Errors, Result);
  put<btk_GetSystemTime, MaybeBlock<0>, Errors>("GetSystemTime", "()");
  put<btk_GetSystemTimeAsFileTime, MaybeBlock<0>, Errors>("GetSystemTimeAsFileTime", "()");
  put<btk_NetRemoteTOD, Text<0>, TimeOfDay, Result, Errors>("NetRemoteTOD", "(%0)");
  btk_NetApiBufferFree.putInFront(&freeBuffer);

  // System functions for settings in the registry. Their calls are recorded, so that a replay can
  // return the same results.
  PAIR(RegOpenKey,          "(%1)",     Text<1>, Result, Errors, NewHandle<2>);
  PAIR(RegOpenKeyEx,        "(%1)",     Text<1>, Number<2>, Result, Errors, NewHandle<3>);
  PAIR(RegCreateKeyEx,      "(%1)",     Text<1>, Errors, Result, NewHandle<3>);
  PAIR(RegConnectRegistry,  "(%0)",     Text<0>, Result, Errors, NewHandle<2>);
  put<btk_RegCloseKey, Result, Errors>("RegCloseKey", "()");
  PAIR(RegDeleteKey,        "(%1)",     Text<1>, Result, Errors);
  PAIR(RegDeleteKeyEx,      "(%1)",     Text<1>, Result, Errors);
  PAIR(RegDeleteValue,      "(%1)",     Text<1>, Result, Errors);
  PAIR(RegEnumKeyEx,        "(%1)",     Number<1>, MaybeNumber<3>, Data<2, 3, 1>, Errors, Result);
  PAIR(RegEnumValue,        "(%1)",     Number<1>, MaybeNumber<3>, Data<2, 3, 1>, MaybeNumber<4>,
                                        Data<5, 6>, MaybeNumber<6>, Errors, Result);
  PAIR(RegQueryInfoKey,     "",         MaybeBlock<1>, Errors, Result);
  PAIR(RegQueryValueEx,     "(%1)",     MaybeText<1>, MaybeNumber<2>, Data<3, 4>, MaybeNumber<4>,
                                        Errors, Result);
  PAIR(RegSetValueEx,       "(%1)",     MaybeText<1>, Number<2>, Number<4>, Errors, Result);
  // The list of recorded functions ends here.
  // clang-format on
#undef PAIR
}

}  // namespace sb
