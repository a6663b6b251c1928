#include "toolkit/runtime/system_calls.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <string>
#include <vector>

#include "platform/plat/lasting.h"
#include "platform/plat/text.h"
#include "platform/win/process.h"
#include "platform/win/system.h"
#include "toolkit/memory/memmgr.h"

namespace {

uint32_t answer(const std::string& text, char* result, uint32_t room) {
  const auto length = static_cast<uint32_t>(text.size());
  if (!result || length >= room) return length + 1;
  memcpy(result, text.c_str(), length + 1);
  return length;
}

// Reports a failure: makes the caller's buffer an empty text, so that its old contents aren't taken
// for a result, and returns 0.
uint32_t noAnswer(char* result, uint32_t room) {
  if (result && room > 0) *result = 0;
  return 0;
}

// Returns a word of a command line as it has to be written there: in quotes if it would otherwise
// be split or changed.
std::string quoted(const std::string& word) {
  if (!word.empty() && word.find_first_of(" \t\"") == word.npos) return word;
  std::string text = "\"";
  size_t slashes = 0;  // backslashes before a quote are doubled
  for (const char c : word) {
    if (c == '"') text.append(slashes + 1, '\\');
    slashes = c == '\\' ? slashes + 1 : 0;
    text += c;
  }
  return text.append(slashes, '\\') + '"';
}

}  // namespace

std::string btkCommandLineOf(const std::vector<std::string>& words) {
  std::string line;
  for (const std::string& word : words) line += (&word == &words.front() ? "" : " ") + quoted(word);
  return line;
}

// ---- Texts

uint32_t GetEnvironmentVariable_AW(const char* name, char* value, uint32_t room) {
  const char* text = win::GetEnvironmentVariable(name);
  return text ? answer(text, value, room) : noAnswer(value, room);
}

uint32_t GetModuleFileName_AW(win::Module module, char* path, uint32_t room) {
  std::u16string name(win::GetModuleFileNameW(module, nullptr, 0), 0);
  if (name.empty()) return noAnswer(path, room);
  name.resize(win::GetModuleFileNameW(module, name.data(), static_cast<uint32_t>(name.size())));
  return answer(plat::ToUtf8(name), path, room);
}

uint32_t GetLongPathName_AW(const char* name, char* longName, uint32_t room) {
  if (GetFileAttributes_AW(name) != win::NO_ATTRIBUTES) return answer(name, longName, room);
  return longName == name ? 0 : noAnswer(longName, room);
}

uint32_t GetShortPathName_AW(const char* name, char* shortName, uint32_t room) {
  return GetLongPathName_AW(name, shortName, room);
}

uint32_t GetLogicalDriveStrings_AW(uint32_t room, char* roots) {
  std::string list;
  const uint32_t drives = win::GetLogicalDrives();
  for (char letter = 'A'; letter <= 'Z'; letter++) {
    if (drives >> (letter - 'A') & 1) list += {letter, ':', '\\', '\0'};
  }
  return answer(list, roots, room);
}

uint32_t GetProfileString_AW(const char*, const char*, const char* standard, char* text,
                             uint32_t room) {
  return answer(standard ? standard : "", text, room);
}

int32_t GetProfileInt_AW(const char*, const char*, int32_t standard) { return standard; }

bool GetUserName_AW(char* name, uint32_t* size) {
  const std::string user = win::GetUserName();
  const uint32_t room = *size;
  *size = answer(user, name, room);
  return !user.empty() && *size < room;
}

// ---- Others

bool GetVolumeInformation_AW(const char* root, char* label, uint32_t labelRoom, uint32_t* serial,
                             char* fileSystem, uint32_t fileSystemRoom) {
  char16_t wideLabel[win::NAME_ROOM + 1];
  char16_t wideSystem[win::NAME_ROOM + 1];
  if (!win::GetVolumeInformationW(plat::ToUtf16(root ? root : "").c_str(), wideLabel,
                                  std::size(wideLabel), serial, wideSystem,
                                  std::size(wideSystem))) {
    return false;
  }
  if (label) snprintf(label, labelRoom, "%s", plat::ToUtf8(wideLabel).c_str());
  if (fileSystem) snprintf(fileSystem, fileSystemRoom, "%s", plat::ToUtf8(wideSystem).c_str());
  return true;
}

bool GetDiskFreeSpace_AW(const char* root, uint32_t* sectorsInCluster, uint32_t* bytesInSector,
                         uint32_t* freeClusters, uint32_t* clusters) {
  uint64_t free = 0;
  uint64_t total = 0;
  if (!btk_GetDiskFreeSpaceEx(root, &free, &total)) return false;
  *sectorsInCluster = 8;
  *bytesInSector = 512;
  constexpr uint64_t kCluster = 8 * 512;
  *freeClusters = static_cast<uint32_t>(std::min<uint64_t>(free / kCluster, UINT32_MAX));
  *clusters = static_cast<uint32_t>(std::min<uint64_t>(total / kCluster, UINT32_MAX));
  return true;
}

const char* GetCommandLine_AW() {
  static plat::Lasting<std::string> line(
      [] { return btkCommandLineOf(win::GetProcessArguments(win::THIS_PROCESS)); });
  return line->c_str();
}

char* GetEnvironmentStrings_AW() {
  std::string block;
  for (const std::string& entry : win::GetEnvironmentStrings()) block += entry + '\0';
  const size_t size = block.size() + 1;
  char* result = static_cast<char*>(getmem(static_cast<uint32_t>(size)));
  if (result) memcpy(result, block.c_str(), size);
  return result;
}

bool FreeEnvironmentStrings_AW(char* block) {
  freemem(block);
  return true;
}

void OutputDebugString_AW(const char* text) { fputs(text, stderr); }
