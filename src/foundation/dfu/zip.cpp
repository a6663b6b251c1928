#include "foundation/dfu/zip.h"

#include <fcntl.h>
#include <minizip/unzip.h>
#include <minizip/zip.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <ctime>
#include <string>
#include <vector>

#include "foundation/dfu/file_private.h"
#include "foundation/dfu/zip_private.h"
#include "foundation/dpg/convert.h"
#include "foundation/dpg/driver_hooks.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/system.h"
#include "foundation/dpg/temporaries.h"
#include "foundation/dpg/text.h"
#include "foundation/dpg/unfinished.h"
#include "platform/plat/disk.h"
#include "platform/plat/error.h"
#include "platform/plat/file.h"
#include "platform/plat/find.h"
#include "platform/plat/path.h"

namespace {

// The bit DVCON_MONITOR_LINES of the driver's debug messages. It also switches on the progress
// messages of packing.
constexpr uint32_t kDriverLines = 0x1;
int32_t driverModule() { return dpgMonitorModuleRegister("dvcon"); }

void* openFile(void*, const void* name, int mode) {
  const char* path = static_cast<const char*>(name);
  if ((mode & ZLIB_FILEFUNC_MODE_READWRITEFILTER) == ZLIB_FILEFUNC_MODE_READ) {
    return plat::FopenRegular(path, "rb");
  }
  return plat::FopenOwn(path, mode & ZLIB_FILEFUNC_MODE_EXISTING ? "r+b" : "w+b");
}

long seekInFile(void*, void* stream, ZPOS64_T offset, int origin) {
  return plat::Seek(static_cast<FILE*>(stream), static_cast<int64_t>(offset), origin) ? 0 : -1;
}

enum class Packed { DONE, LEFT_OUT, SPOILT };  // SPOILT: the archive can't be used any more

// Adds files to a new or existing archive. Failures are reported.
class Packer {
 public:
  // With `append`, files are added to the existing archive `name`.
  Packer(const char* name, bool append)
      : archive_(append ? dfuZipToChange(name) : dpgEmptyIfNull(name), append), appends_(append) {}

  bool open() {
    const char* name = archive_.name().c_str();
    if (*name && (!appends_ || dpgFileExists(name))) {
      const bool isNew = !appends_ || dfuZipIsEmpty(name);
      if (isNew || plat::CopyFile(name, archive_.workName().c_str())) {
        archive_.open(isNew ? APPEND_STATUS_CREATE : APPEND_STATUS_ADDINZIP);
      }
    }
    if (!archive_.zip) {
      dpgError(2032, 1, appends_ ? "Failed to append zip \"%s\"\n" : "Failed to open zip \"%s\"\n",
               name);
    }
    return archive_.zip;
  }

  // Adds a file to the archive under the name `entryName`. `path` is the name by which the file is
  // opened, and `file` its name in messages. Returns DONE, LEFT_OUT if the file can't be opened, or
  // SPOILT if the archive can't be used any more. Failures are reported.
  Packed add(const char* path, const char* file, const char* entryName) {
    errno = 0;  // fail() tells it, since the archive's functions give no reason
    // OpenMeant refuses a link that another user has made, since it could lead to a private file.
    // O_NONBLOCK keeps a pipe without a writer from blocking this process.
    const int descriptor = plat::OpenMeant(path, O_RDONLY | O_NONBLOCK);
    struct stat information;
    const bool isFile =
        descriptor >= 0 && fstat(descriptor, &information) == 0 && S_ISREG(information.st_mode);
    FILE* from = isFile ? plat::Fdopen(descriptor, "rb") : nullptr;
    if (!isFile && descriptor >= 0) ::close(descriptor);
    if (!from) return fail(file, "sopen", Packed::LEFT_OUT);
    Packed result = Packed::DONE;
    if (strlen(entryName) > kLongestEntryName ||
        dfuZipOpenNewFile(archive_.zip, entryName, information.st_size >= kLarge,
                          information.st_mtime) != ZIP_OK) {
      result = fail(file, "zadd", Packed::SPOILT);
    } else {
      if (!copy(from)) result = fail(file, "zwrite", Packed::SPOILT);
      if (zipCloseFileInZip(archive_.zip) != ZIP_OK) result = fail(file, "zclose", Packed::SPOILT);
    }
    dpgDriver.progressUpdate();
    fclose(from);
    return result;
  }

  // Completes the archive and renames it from its temporary name to its final one. Returns false on
  // failure.
  bool close() {
    if (archive_.finish()) return true;
    dpgError(2033, 1, "Failed to close zip file \"%s\"\n", archive_.name().c_str());
    return false;
  }

  // Returns true when `file` is the archive itself, which may lie in the folder that is being
  // packed.
  bool isItself(const char* file) const {
    return plat::SameFile(file, archive_.workName().c_str()) ||
           plat::SameFile(file, archive_.name().c_str());
  }

 private:
  static Packed fail(const char* file, const char* step, Packed result) {
    const std::string reason = errno == 0 ? "" : ": " + plat::ErrorText(errno);
    dpgError(2033, 1, "Failed to add file \"%s\" to zip file - %s%s\n",
             dpgTemporaryShown(file).c_str(), step, reason.c_str());
    return result;
  }

  bool copy(FILE* from) {
    char block[4096];
    while (const size_t count = fread(block, 1, sizeof block, from)) {
      if (zipWriteInFileInZip(archive_.zip, block, static_cast<unsigned>(count)) != ZIP_OK) {
        return false;
      }
    }
    return !ferror(from);
  }

  dfuNewArchive archive_;
  const bool appends_;
};

struct NameList {
  const char* const* names;  // null: pack everything
  int32_t count;
};

// Adds the files in `folder`, which ends with '/', and in its subfolders: those whose names are in
// `list`, or all if the list is null. In the archive, their names lack the first `rootLength`
// characters. Returns false when a folder can't be read or the archive can't be written.
bool addTree(Packer* packer, const std::string& folder, size_t rootLength, const NameList& list) {
  // In a folder where others may write, somebody can put a link in the place of a subfolder at any
  // time. So the files are listed and opened through the descriptor of the folder.
  const plat::FolderBelow opened(rootLength > 0 ? folder.substr(0, rootLength) : "./",
                                 folder.substr(rootLength));
  std::string held = "/proc/self/fd/" + std::to_string(opened.Descriptor()) + "/";
  if (opened.Descriptor() >= 0 && !plat::Exists(held.c_str())) held = folder;  // without /proc
  std::vector<std::string> unusable;
  const std::vector<plat::FoundFile> files = plat::Find(held + "*", &unusable);
  if (errno != 0 || !plat::Access(held.c_str(), X_OK)) {
    dpgError(2032, 1, "Failed to get directory listing of \"%s\" - cannot add to zip file\n",
             folder.c_str());
    return false;
  }
  for (const std::string& name : unusable) {
    dpgWarning(1, "Left out \"%s\" of the archive: names with a backslash can't be opened\n",
               (folder + name).c_str() + rootLength);
  }
  const int32_t monitor = driverModule();
  dpgMonitor(monitor, kDriverLines,
             list.names ? "Number of files to archieve in list: %d\n"
                        : "Number of files to archieve: %d\n",
             static_cast<int>(files.size()));
  for (size_t i = 0; i < files.size(); i++) {
    dpgMonitor(monitor, kDriverLines, "Input file name(%d) :%s%s \n", static_cast<int>(i),
               files[i].name.c_str(), files[i].directory ? "/" : "");
  }
  for (const plat::FoundFile& file : files) {
    const std::string path = folder + file.name;
    if (dfuIsLeftByJob(file.name)) continue;
    if (file.directory) {
      // Leave out links to folders: they may lead outside the packed folder or form a circle.
      if (!file.link && !addTree(packer, path + "/", rootLength, list)) return false;
    } else if (packer->isItself(path.c_str())) {
      continue;
    } else if (list.names && !dfuZipNameIncluded(file.name.c_str(), list.names, list.count)) {
      dpgMonitor(monitor, kDriverLines, "Excluding file \"%s\" from archieve.\n",
                 file.name.c_str());
    } else if (packer->add((held + file.name).c_str(), path.c_str(), path.c_str() + rootLength) ==
               Packed::SPOILT) {
      return false;
    }
  }
  dpgMonitor(monitor, kDriverLines, "Files Zip successful:\n");
  return true;
}

// Copies owner, group and permissions from one file to another. If the group can't be set, the
// file's new group gets no permissions.
void copyAccess(const char* from, const char* to) {
  struct stat before;
  const int file = plat::Stat(from, &before) ? plat::Open(to, O_RDONLY) : -1;
  if (file < 0) return;
  const bool hasGroup = fchown(file, before.st_uid, before.st_gid) == 0 ||
                        fchown(file, static_cast<uid_t>(-1), before.st_gid) == 0;
  const mode_t mode = before.st_mode & (hasGroup ? 0777 : 0707);
  if (fchmod(file, mode) != 0) dpgWarning(1, "Only its owner can read \"%s\" now\n", from);
  close(file);
}

bool packFolder(const char* directory, const char* archiveName, const NameList& list) {
  std::string folder = directory ? directory : "";
  if (!folder.empty() && folder.back() != '/') folder += '/';
  Packer packer(archiveName, false);
  return packer.open() && addTree(&packer, folder, folder.size(), list) && packer.close();
}

}  // namespace

dfuNewArchive::dfuNewArchive(const std::string& name, bool isChange)
    : name_(name), isChange_(isChange) {
  if (name.empty()) return;
  const std::string path = plat::NewPath(name), folder = path.substr(0, path.rfind('/') + 1);
  hidden_ = dpgUnfinished::make(folder.empty() ? "./" : folder);
  if (!hidden_) return;
  workName_ = hidden_->path() + "archive";
  if (!isChange) return;
  const int file = plat::Open(workName_.c_str(), O_WRONLY | O_CREAT | O_EXCL, 0600);
  if (file >= 0) close(file);
}

dfuNewArchive::~dfuNewArchive() {
  if (zip) zipClose(zip, nullptr);
}

bool dfuNewArchive::open(int appendMode) {
  zip = dfuZipOpen(workName_.c_str(), appendMode);
  return zip;
}

bool dfuNewArchive::finish() {
  const int status = zip ? zipClose(zip, nullptr) : ZIP_OK;
  zip = nullptr;
  if (isChange_) copyAccess(name_.c_str(), workName_.c_str());
  if (status != ZIP_OK || dpgRename(workName_.c_str(), name_.c_str()) != 0) return false;
  return true;
}

std::string dfuZipToChange(const char* name) {
  if (!name) return "";
  const int meant = plat::OpenMeant(name, O_RDONLY | O_NONBLOCK);
  if (meant < 0) return errno == EACCES ? "" : name;
  const std::string opened = "/proc/self/fd/" + std::to_string(meant);
  const std::string target = plat::SystemDisk().realPath(opened.c_str());
  close(meant);
  return target.empty() ? name : target;
}

bool dfuZipIsEmpty(const char* name) {
  char end[22];  // the end record, with which an empty archive also begins
  FILE* file = name ? plat::FopenRegular(name, "rb") : nullptr;
  if (!file) return false;
  const bool isEmpty =
      fread(end, 1, sizeof end, file) == sizeof end && memcmp(end, "PK\x05\x06", 4) == 0;
  fclose(file);
  return isEmpty;
}

void dfuZipFileFuncsUtf8(zlib_filefunc64_def_s* functions) {
  fill_fopen64_filefunc(functions);
  functions->zopen64_file = openFile;
  functions->zseek64_file = seekInFile;
}

void* dfuZipOpen(const char* name, int appendMode) {
  if (!name || !*name) return nullptr;
  zlib_filefunc64_def functions;
  dfuZipFileFuncsUtf8(&functions);
  return zipOpen2_64(name, appendMode, nullptr, &functions);
}

void* dfuUnzOpen(const char* name) {
  if (!name || !*name || !plat::IsRegular(name)) return nullptr;
  zlib_filefunc64_def functions;
  dfuZipFileFuncsUtf8(&functions);
  return unzOpen2_64(name, &functions);
}

int dfuZipOpenNewFile(void* archive, const char* entryName, bool large, int64_t modified) {
  // Some programs, such as unzip, ignore the mark for UTF-8 names unless the archive comes from a
  // system whose names are Unicode. Here that is Windows (10) and version 2.0 of the format (20).
  // An archive of Unix would need permissions for each file.
  constexpr unsigned long kMadeBy = 10 << 8 | 20;
  constexpr time_t kFirst = 315619200;  // 1980-01-02: archives have no earlier times than 1980
  const time_t time = std::max<time_t>(modified, kFirst);
  tm local = {};
  localtime_r(&time, &local);
  zip_fileinfo information = {};
  information.dosDate = static_cast<uLong>((local.tm_year - 80) << 25 | (local.tm_mon + 1) << 21 |
                                           local.tm_mday << 16 | local.tm_hour << 11 |
                                           local.tm_min << 5 | local.tm_sec / 2);
  return zipOpenNewFileInZip4_64(archive, dpgStringSystemToUtf8(entryName), &information, nullptr,
                                 0, nullptr, 0, nullptr, Z_DEFLATED, Z_DEFAULT_COMPRESSION, 0,
                                 -MAX_WBITS, DEF_MEM_LEVEL, Z_DEFAULT_STRATEGY, nullptr, 0, kMadeBy,
                                 dpgUtf8IsEnabled() ? kUtf8Names : 0, large);
}

int dfuZipAddFiles(const char* archiveName, const char* const* files, int32_t count,
                   bool removeAfter, bool append) {
  Packer packer(archiveName, append);
  if (!packer.open()) return -1;
  std::vector<const char*> packed;
  for (int32_t i = 0; i < count; i++) {
    if (packer.isItself(files[i])) continue;
    const Packed result = packer.add(files[i], files[i], dpgFileNameSkipPath(files[i]));
    if (result == Packed::SPOILT) return -1;
    if (result == Packed::DONE) packed.push_back(files[i]);
  }
  if (!packer.close()) return -1;
  if (!removeAfter) return 0;

  dpgMonitor(dfuModule, DFU_MONITOR_REMOVE, "Removing Files\n");
  for (const char* file : packed) {
    dpgMonitor(dfuModule, DFU_MONITOR_REMOVED, "Rm: %s\n", file);
    dpgRemove(file);
  }
  return 0;
}

int dfuZipAppendFiles(const char* archiveName, const char* const* files, int32_t count,
                      bool removeAfter) {
  return dfuZipAddFiles(archiveName, files, count, removeAfter, true);
}

int dfuZipCreateFromFiles(const char* archiveName, const char* const* files, int32_t count,
                          bool removeAfter) {
  return dfuZipAddFiles(archiveName, files, count, removeAfter, false);
}

int dfuZipCreate(const char* directory, const char* archiveName) {
  return dfuStatus(packFolder(directory, archiveName, {nullptr, 0}));
}

int dfuZipCreateFiltered(const char* directory, const char* archiveName, const char* const* names,
                         int32_t count) {
  static const char* const kNone[] = {nullptr};
  return dfuStatus(packFolder(directory, archiveName, {names ? names : kNone, count}));
}

bool dfuZipNameIncluded(const char* fileName, const char* const* names, int32_t count) {
  std::string name = fileName;
  // Cut off a version at the end of the name, as in "part.prt.3": a positive number without leading
  // zeros.
  const size_t dot = name.rfind('.');
  if (dot != std::string::npos && name[dot + 1] >= '1' && name[dot + 1] <= '9' &&
      name.find_first_not_of("0123456789", dot + 1) == std::string::npos) {
    name.resize(dot);
  }
  name = dpgStringSystemToUtf8(name.c_str());
  for (int32_t i = 0; i < count; i++) {
    if (dpgStricmp(name.c_str(), names[i]) == 0) return true;
  }
  return false;
}
