// Functions of the system for narrow text of the toolkit, such as GetUserName_AW.
//
// Narrow text is always UTF-8 here, and so are the system's names. Most of these names merely refer
// to a replaceable function (runtime/table.h) or to a function of the system.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "platform/win/error.h"
#include "platform/win/mapping.h"
#include "platform/win/module.h"
#include "platform/win/volume.h"
#include "platform/win/wait.h"
#include "toolkit/runtime/table.h"

// ---- Other names of existing functions

inline constexpr const auto& CopyFile_AW = btk_CopyFileA;
inline constexpr const auto& CopyFileEx_AW = btk_CopyFileExA;
inline constexpr const auto& CreateDirectory_AW = btk_CreateDirectoryA;
inline constexpr const auto& CreateDirectoryEx_AW = btk_CreateDirectoryExA;
inline constexpr const auto& CreateFile_AW = btk_CreateFileA;
inline constexpr const auto& CreateProcess_AW = btk_CreateProcessA;
inline constexpr const auto& DeleteFile_AW = btk_DeleteFileA;
inline constexpr const auto& FindFirstFile_AW = btk_FindFirstFileA;
inline constexpr const auto& FindNextFile_AW = btk_FindNextFileA;
inline constexpr const auto& GetComputerName_AW = btk_GetComputerNameA;
inline constexpr const auto& GetCurrentDirectory_AW = btk_GetCurrentDirectoryA;
inline constexpr const auto& GetDriveType_AW = btk_GetDriveTypeA;
inline constexpr const auto& GetFileAttributes_AW = btk_GetFileAttributesA;
inline constexpr const auto& GetTempFileName_AW = btk_GetTempFileNameA;
inline constexpr const auto& MoveFile_AW = btk_MoveFileA;
inline constexpr const auto& MoveFileEx_AW = btk_MoveFileExA;
inline constexpr const auto& RegEnumKeyEx_AW = btk_RegEnumKeyExA;
inline constexpr const auto& RegOpenKeyEx_AW = btk_RegOpenKeyExA;
inline constexpr const auto& RegQueryInfoKey_AW = btk_RegQueryInfoKeyA;
inline constexpr const auto& RegQueryValueEx_AW = btk_RegQueryValueExA;
inline constexpr const auto& RemoveDirectory_AW = btk_RemoveDirectoryA;
inline constexpr const auto& SetFileAttributes_AW = btk_SetFileAttributesA;

inline constexpr auto CreateEvent_AW = win::CreateEvent;
inline constexpr auto CreateFileMapping_AW = win::CreateFileMapping;
inline constexpr auto CreateMutex_AW = win::CreateMutex;
inline constexpr auto CreateSemaphore_AW = win::CreateSemaphore;
inline constexpr auto GetDiskFreeSpaceEx_AW = win::GetDiskFreeSpaceEx;
inline constexpr auto GetModuleHandle_AW = win::GetModuleHandleA;
inline constexpr auto LoadLibrary_AW = win::LoadLibraryA;
inline constexpr auto OpenMutex_AW = win::OpenMutex;

// ---- Texts
//
// The functions below write a text into a buffer with room for `room` characters. They return the
// length of the text if the buffer has room for it and a terminating zero. Otherwise they write
// nothing and return the size that is needed. On failure they return 0 and the text is empty.

uint32_t GetEnvironmentVariable_AW(const char* name, char* value, uint32_t room);
uint32_t GetModuleFileName_AW(win::Module module, char* path, uint32_t room);

// Copies the name unchanged, since Linux has no short names. GetShortPathName_AW does the same. The
// result may replace the name; if the file doesn't exist, the name is then kept.
uint32_t GetLongPathName_AW(const char* name, char* longName, uint32_t room);
uint32_t GetShortPathName_AW(const char* name, char* shortName, uint32_t room);

// Writes the root folder of each drive, such as "C:\", with a terminating zero, and another zero
// after the last one. Returns the length of the whole text.
uint32_t GetLogicalDriveStrings_AW(uint32_t room, char* roots);

// Would read a setting from a profile, which is a file of the system. Linux has no profiles, so the
// result is always `standard`, or an empty text if that is null.
uint32_t GetProfileString_AW(const char* section, const char* key, const char* standard, char* text,
                             uint32_t room);
int32_t GetProfileInt_AW(const char* section, const char* key, int32_t standard);

// Writes the name of the current user. `size` holds the size of the buffer. It receives the length
// of the name; if the name doesn't fit, it receives the size that is needed, and the result is
// false.
bool GetUserName_AW(char* name, uint32_t* size);

// ---- Other functions

// Returns the label, the serial number and the file system of the drive whose root folder is
// `root`. A null `root` stands for the drive of the current folder.
bool GetVolumeInformation_AW(const char* root, char* label, uint32_t labelRoom, uint32_t* serial,
                             char* fileSystem, uint32_t fileSystemRoom);

// Returns the size of a drive and its free space in clusters. A number of clusters that doesn't fit
// into 32 bits becomes 0xFFFFFFFF.
bool GetDiskFreeSpace_AW(const char* root, uint32_t* sectorsInCluster, uint32_t* bytesInSector,
                         uint32_t* freeClusters, uint32_t* clusters);

const char* GetCommandLine_AW();  // words that contain blanks are in quotes
// Joins words to a command line, with quotes where they are needed. A program that splits this line
// gets the same words again.
std::string btkCommandLineOf(const std::vector<std::string>& words);

// Returns all environment variables as texts of the form NAME=value, each with a terminating zero,
// followed by another zero.
char* GetEnvironmentStrings_AW();
bool FreeEnvironmentStrings_AW(char* block);

void OutputDebugString_AW(const char* text);  // writes to standard error

// ---- Functions that don't exist on Linux: windows, printing, services, the event log, accounts
//
// The functions below return 0 and set ERROR_NOT_SUPPORTED. Functions for the owners of files are
// in platform/win/owner.h.

struct btkMissingCall {
  int64_t operator()(const auto&...) const {
    win::SetLastError(win::ERROR_NOT_SUPPORTED);
    return 0;
  }
};

inline constexpr btkMissingCall CopyEnhMetaFile_AW, CreateDC_AW, CreateEnhMetaFile_AW,
    CreateFontIndirect_AW, CreateMetaFile_AW, CreateService_AW, CreateWindowEx_AW,
    DefineDosDevice_AW, DefWindowProc_AW, DispatchMessage_AW, DrawText_AW, DrawTextEx_AW,
    EnumProps_AW, EnumServicesStatus_AW, ExtTextOut_AW, FindWindow_AW, FormatMessage_AW,
    GetCharacterPlacement_AW, GetClassInfo_AW, GetClassLong_AW, GetClassName_AW, GetMonitorInfo_AW,
    GetProp_AW, GetWindowText_AW, GetWindowTextLength_AW, GlobalFindAtom_AW, GlobalGetAtomName_AW,
    LoadCursor_AW, LoadIcon_AW, LoadMenu_AW, LookupAccountName_AW, LookupAccountSid_AW,
    LookupPrivilegeValue_AW, MessageBox_AW, OpenEvent_AW, OpenSCManager_AW, OpenService_AW,
    RegisterClass_AW, RegisterClipboardFormat_AW, RegisterEventSource_AW,
    RegisterServiceCtrlHandler_AW, RegisterWindowMessage_AW, RemoveProp_AW, ReportEvent_AW,
    SetProp_AW, SetWindowText_AW, ShellExecute_AW, ShellExecuteEx_AW, SHGetFileInfo_AW, StartDoc_AW,
    StartService_AW, StartServiceCtrlDispatcher_AW, SystemParametersInfo_AW, TextOut_AW,
    UnregisterClass_AW, WriteConsole_AW;
