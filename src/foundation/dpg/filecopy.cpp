#include "foundation/dpg/filecopy.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <string>
#include <vector>

#include "foundation/dpg/charset.h"
#include "foundation/dpg/convert.h"
#include "foundation/dpg/directory.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/module.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/system.h"
#include "foundation/dpg/temporaries.h"
#include "foundation/dpg/text.h"
#include "platform/plat/disk.h"
#include "platform/plat/env.h"
#include "platform/plat/error.h"
#include "platform/plat/file.h"
#include "platform/plat/path.h"
#include "platform/plat/process.h"
#include "platform/plat/text.h"

namespace {

constexpr const char* kProgramExtensions[] = {".com", ".exe", ".btm", ".bat", ".cmd"};

bool endsWith(const std::string& name, const char* ending) {
  const size_t length = strlen(ending);
  return name.size() >= length && dpgStricmp(name.c_str() + name.size() - length, ending) == 0;
}

// Converts the contents of a text file to UTF-8, as DPG_READ_AS_UTF8 says.
std::string asUtf8(const std::string& text) {
  if (text.starts_with("\xEF\xBB\xBF")) return text.substr(3);
  std::string utf8;
  if (text.starts_with("\xFF\xFE") || text.starts_with("\xFE\xFF")) {
    plat::FromCodePage("UTF-16", text, &utf8);
    return utf8;
  }
  return plat::IsUtf8(text) ? text : dpgStringToUtf8(dpgLanguageCharSetGet(), text.c_str());
}

// Copies a file. With plat::COPY_CONTENTS_ONLY in `flags`, the copy gets the permissions and times
// of a new file, otherwise those of `source`. Returns false after reporting an error.
bool copyContents(const char* destination, const char* source, uint32_t flags) {
  plat::CopyStep step;
  if (plat::CopyFile(source, destination, flags, &step)) return true;
  const std::string cause = plat::ErrorText(errno);
  const auto report = [&](int number, const char* text, const char* name) {
    dpgError(number, 1, text, dpgTemporaryShown(name).c_str(), cause.c_str());
  };
  switch (step) {
    case plat::CopyStep::OpenSource:
      report(1023, "Copy failed to open source file [%s]: %s\n", source);
      break;
    case plat::CopyStep::OpenTarget:
      report(1024, "Copy failed to open destination file [%s]: %s\n", destination);
      break;
    case plat::CopyStep::Read:
      report(1025, "Copy failed to read source file [%s]: %s\n", source);
      break;
    case plat::CopyStep::Write:
      report(1026, "Copy failed to write destination file [%s]: %s\n", destination);
      break;
  }
  return false;
}

// Returns false if `destination` can't lead to the same file as `source`, since nothing is there. In
// a large folder it takes long to find out whether a name is there in other letters, so that is only
// done for names that differ in nothing else.
bool mayBeSame(const char* destination, const char* source) {
  const char *to = dpgFileNameSkipPath(destination), *from = dpgFileNameSkipPath(source);
  const bool isOtherSpelling = strcmp(to, from) != 0 && dpgStricmp(to, from) == 0;
  return isOtherSpelling || plat::SystemDisk().isThere(plat::NewPath(destination));
}

// Returns the name of a file's backup, or null when backups are switched off.
char* backupName(const char* path) {
  char* parts[3];
  dpgFileNameSplit(path, &parts[0], &parts[1], &parts[2]);
  const dpgOwned<char> directory(parts[0]);
  const dpgOwned<char> base(parts[1]);
  const dpgOwned<char> extension(parts[2]);
  const char* choice = dpgGetenv("KSTEL_SAVE");
  if (!choice) choice = "kstel.sav";
  if (dpgStrcmp(choice, "DISABLE") == 0) return nullptr;
  const bool hasDrive = choice[0] && choice[1] == ':';
  const dpgOwned<char> backup(dpgFileNameBuild(hasDrive ? nullptr : directory.get(), choice, ""));
  return dpgFileNameBuild(backup.get(), base.get(), extension.get());
}

// Removes an older backup. Returns false after reporting an error.
bool removeOldBackup(const char* backup) {
  struct stat information;
  if (!dpgFileExists(backup)) return true;
  if (dpgStat(backup, &information) != 0) {
    dpgError(1015, 1, "Failed to get stats on file %s\n", backup);
  } else if (S_ISDIR(information.st_mode)) {
    dpgError(1016, 1, "Backup file %s is a directory\n", backup);
  } else if (!dpgFileIsWritable(backup)) {
    dpgError(1017, 1, "No write permission for backup file %s\n", backup);
  } else if (dpgRemove(backup) != 0) {
    dpgError(1018, 1, "Failed to remove back-up file [%s]\n", backup);
  } else {
    return true;
  }
  return false;
}

// Returns the absolute name of the file if it exists, else null. The caller frees the name.
char* existingFile(const std::string& name) {
  dpgOwned<char> corrected(dpgFileNameCorrect(name.c_str()));
  return dpgFileExists(corrected.get()) ? corrected.release() : nullptr;
}

}  // namespace

int dpgFileCopy(const char* destination, const char* source) {
  if (!destination || !source) return dpgErrorNullPointer("dpgFileCopy", __LINE__);
  dpgMonitor(dpgModule, DPG_MONITOR_FILE_NAMES, "Copy [%s] to [%s]\n", source, destination);
  return plat::SameFile(destination, source) ||
                 copyContents(destination, source, plat::COPY_CONTENTS_ONLY)
             ? 0
             : -1;
}

int dpgFileMove(const char* destination, const char* source) {
  if (!destination || !source) return dpgErrorNullPointer("dpgFileMove", __LINE__);
  dpgMonitor(dpgModule, DPG_MONITOR_FILE_NAMES, "Move [%s] to [%s]\n", source, destination);
  if (mayBeSame(destination, source) && plat::SameFile(destination, source)) return 0;
  if (dpgRename(source, destination) == 0) return 0;
  if (!copyContents(destination, source, 0)) return -1;
  return dpgRemove(source) == 0 ? 0 : dpgError(1013, 1, "Failed to remove file [%s]\n", source);
}

int dpgFileBackup(const char* path, char** backup) {
  if (backup) *backup = nullptr;
  if (!dpgFileExists(path)) return 1;
  struct stat information;
  if (dpgStat(path, &information) != 0) {
    return dpgError(1010, 1, "Failed to get stats on file [%s]\n", path);
  }
  if (S_ISDIR(information.st_mode)) return dpgError(1011, 1, "File [%s] is a directory\n", path);
  if (!dpgFileIsWritable(path)) {
    return dpgError(1012, 1, "No write permission for file [%s]\n", path);
  }

  dpgOwned<char> name(backupName(path));
  if (!name) {
    return dpgRemove(path) == 0 ? 0 : dpgError(1013, 1, "Failed to remove file [%s]\n", path);
  }
  const int made = dpgPathCreate(name.get(), false);
  if (made < 0 || !removeOldBackup(name.get())) return -1;
  if (dpgRename(path, name.get()) != 0 && dpgFileMove(name.get(), path) != 0) {
    return dpgError(1019, 1, "Could not rename [%s] -> [%s]\n", path, name.get());
  }
  if (backup) *backup = name.release();
  return made;
}

int dpgFileNameRemoveBackup(const char* backup, int levels) {
  if (dpgRemove(backup) != 0) {
    return dpgError(1020, 1, "Failed to remove backup file [%s]\n", backup);
  }
  std::string directory = backup ? backup : "";
  for (int level = 0; level < levels; level++) {
    const size_t slash = directory.rfind('/');
    if (slash == std::string::npos) {
      return dpgError(
          1021, 1, "Invalid number of dirs given to dpgFileNameRemoveBackup for file [%s] (%d)\n",
          backup, levels);
    }
    directory.resize(slash);
    if (!dpgRmdir(directory.c_str())) {
      return dpgError(1022, 1, "Failed to remove backup directory [%s]\n", directory.c_str());
    }
  }
  return 0;
}

char* dpgFileReadContents(const char* path, uint32_t flags) {
  FILE* file = dpgFopen(path, "rb");
  if (!file) return nullptr;
  std::string contents;
  char block[65536];
  while (const size_t count = fread(block, 1, sizeof block, file)) contents.append(block, count);
  const bool failed = ferror(file) != 0;
  fclose(file);
  if (failed || (contents.empty() && (flags & DPG_READ_EMPTY_IS_NULL))) return nullptr;

  if (flags & DPG_READ_AS_UTF8) contents = asUtf8(contents);
  if (flags & DPG_READ_TEXT) {
    constexpr char kControlZ = 26;
    if (contents.ends_with(kControlZ)) contents.pop_back();
    size_t kept = 0;
    for (size_t i = 0; i < contents.size(); i++) {
      const bool lineEnd =
          contents[i] == '\r' && i + 1 < contents.size() && contents[i + 1] == '\n';
      if (!lineEnd) contents[kept++] = contents[i];
    }
    contents.resize(kept);
  }
  char* result = static_cast<char*>(dpgMalloc(contents.size() + 1));
  memcpy(result, contents.c_str(), contents.size() + 1);
  return result;
}

char* dpgFileFindInPath(const char* name, const char* extension, uint32_t flags,
                        const char* pathList) {
  if (!name || !*name) return nullptr;
  std::string file = name;
  if (extension && !endsWith(file, extension)) file += extension;
  if (flags & DPG_FIND_AS_GIVEN) {
    if (char* found = existingFile(file)) return found;
  }
  std::vector<std::string> folders;
  if (flags & DPG_FIND_PATH) {
    folders = plat::PathList();
  } else if (flags & DPG_FIND_LIST) {
    folders = plat::Split(pathList ? pathList : "", ';');
  }
  for (const std::string& folder : folders) {
    const char* separator = folder.ends_with('/') ? "" : "/";
    if (char* found = existingFile(folder + separator + file)) return found;
  }
  return nullptr;
}

char* dpgFileFindExecutable(const char* name) {
  if (!name || !*name) return nullptr;
  const uint32_t flags = strchr(name, '/') ? DPG_FIND_AS_GIVEN : DPG_FIND_AS_GIVEN | DPG_FIND_PATH;
  const bool complete = std::any_of(std::begin(kProgramExtensions), std::end(kProgramExtensions),
                                    [&](const char* ending) { return endsWith(name, ending); });
  for (const char* extension : kProgramExtensions) {
    if (char* found = dpgFileFindInPath(name, complete ? nullptr : extension, flags, nullptr)) {
      return found;
    }
  }
  // First look for a program: an executable file of this system has no extension.
  const std::string program = plat::FindProgram(name);
  return program.empty() ? nullptr : dpgFileNameCorrect(program.c_str());
}
