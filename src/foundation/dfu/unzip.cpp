#include <fcntl.h>
#include <minizip/unzip.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <memory>
#include <string>

#include "foundation/dfu/earlier_files.h"
#include "foundation/dfu/zip.h"
#include "foundation/dfu/zip_private.h"
#include "foundation/dpg/charset.h"
#include "foundation/dpg/convert.h"
#include "foundation/dpg/directory.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/filecopy.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/job_files.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/regex.h"
#include "platform/plat/file.h"
#include "platform/plat/find.h"
#include "platform/plat/path.h"
#include "platform/plat/text.h"

namespace {

constexpr int64_t kMostExpansion = 1032;  // with deflate, two bits can stand for 258 bytes

// Returns the name of an archive's entry relative to the target folder, with single slashes.
// Returns "" for names that must not be unpacked: absolute names, drive letters, names with "..",
// the hidden files that jobs leave for later jobs (dfuIsLeftByJob), and files more than 50 folders
// deep, since finding a file takes time for each folder above it. Backslashes count as slashes.
std::string nameBelow(std::string name) {
  constexpr int kMostFolders = 50;
  std::replace(name.begin(), name.end(), '\\', '/');
  if (name.starts_with('/')) return "";
  std::string below;
  for (size_t begin = 0; begin < name.size();) {
    const size_t end = std::min(name.find('/', begin), name.size());
    const std::string part = name.substr(begin, end - begin);
    if (part == ".." || dfuIsLeftByJob(part)) return "";
    if (!part.empty() && part != ".") below += part + (end < name.size() ? "/" : "");
    begin = end + 1;
  }
  const bool hasDrive = below.size() >= 2 && below[1] == ':';
  const bool isDeep = std::count(below.begin(), below.end(), '/') > kMostFolders;
  return hasDrive || isDeep ? "" : below;
}

// Returns the name of an entry that isn't marked as UTF-8. Unix programs store names as they are. A
// name that isn't UTF-8 comes from Windows, and is in the character set that its language had under
// DOS.
std::string olderName(const char* stored) {
  if (plat::IsUtf8(stored)) return stored;
  const int32_t language = dpgLanguageGetSystem();
  const bool isAsian = language == DPG_LANGUAGE_JAPANESE || language == DPG_LANGUAGE_KOREAN ||
                       language == DPG_LANGUAGE_CHINESE_SIMPLIFIED ||
                       language == DPG_LANGUAGE_CHINESE_TRADITIONAL;
  if (isAsian) return dpgStringUtf8ToSystem(dpgStringToUtf8(dpgLanguageCharSetGet(), stored));
  std::string name;
  return plat::FromCodePage("CP437", stored, &name) ? dpgStringUtf8ToSystem(name.c_str()) : stored;
}

// Returns true when a folder in the path `name` below `folder` is a link, through which the file
// could get outside `folder`.
bool leadsThroughLink(const std::string& folder, const std::string& name) {
  for (size_t slash = name.find('/'); slash != std::string::npos;
       slash = name.find('/', slash + 1)) {
    if (plat::IsLink((folder + name.substr(0, slash)).c_str())) return true;
  }
  return false;
}

class Unpacker {
 public:
  Unpacker(const char* archiveName, const char* directory, char*** paths, int32_t* count,
           dfuEarlierFiles* earlierFiles)
      : archive_(archiveName ? archiveName : ""),
        paths_(paths),
        count_(count),
        earlierFiles_(earlierFiles) {
    const dpgOwned<char> folder(dpgFileNameBuild(directory, "", nullptr));  // ends with '/'
    folder_ = folder.get();
  }
  ~Unpacker() {
    if (zip_) unzClose(zip_);
  }

  // Unpacks all entries of the archive. Returns false after reporting an error.
  bool run() {
    if (earlierFiles_ && !dfuEarlierFilesBegin(earlierFiles_, folder_)) {
      return fail("Failed to unpack \"%s\": another job keeps its folder busy\n");
    }
    if (dfuZipIsEmpty(archive_.c_str())) return true;
    zip_ = dfuUnzOpen(archive_.c_str());
    if (!zip_) {
      dpgError(2032, 1, "Failed to open zip file \"%s\"\n", archive_.c_str());
      return false;
    }
    struct stat information;
    if (dpgStat(archive_.c_str(), &information) == 0) {
      bytesLeft_ = information.st_size * kMostExpansion;
    }
    if (!fitsOnDisk()) {
      return fail("The zipfile \"%s\" would take more than half of the free disk space\n");
    }
    int status = unzGoToFirstFile(zip_);
    if (status != UNZ_OK) {
      return fail("Failed to set the current file to the first file of the zipfile \"%s\"\n");
    }
    for (; status == UNZ_OK; status = unzGoToNextFile(zip_)) {
      if (!extractEntry()) return false;
    }
    if (status == UNZ_END_OF_LIST_OF_FILE) return true;
    return fail("Failed to get the current file info of the zipfile \"%s\"\n");
  }

 private:
  // fail reports an error about the archive, failFile an error about the file `path`. Both return
  // false. `format` contains one %s for the file's name.
  bool fail(const char* format) const { return failFile(format, archive_); }
  static bool failFile(const char* format, const std::string& path) {
    dpgError(2033, 1, format, path.c_str());
    return false;
  }

  // Returns whether the files of the archive, with the sizes that it states, leave half of the free
  // disk space to others.
  bool fitsOnDisk() const {
    struct statvfs disk;
    if (statvfs(plat::ExistingPath(folder_).c_str(), &disk) != 0) return true;
    uint64_t left = uint64_t{disk.f_bavail} * disk.f_frsize / 2;
    unz_file_info64 entry;
    const auto isRead = [&] {
      return unzGetCurrentFileInfo64(zip_, &entry, nullptr, 0, nullptr, 0, nullptr, 0) == UNZ_OK;
    };
    for (int status = unzGoToFirstFile(zip_); status == UNZ_OK && isRead();
         status = unzGoToNextFile(zip_)) {
      if (entry.uncompressed_size > left) return false;
      left -= entry.uncompressed_size;
    }
    return true;  // extractEntry() reports a damaged archive
  }

  // Unpacks the current entry. Returns true also for an entry that is left out, and false after
  // reporting an error.
  bool extractEntry() {
    char stored[2049] = "";
    unz_file_info64 information;
    if (unzGetCurrentFileInfo64(zip_, &information, stored, sizeof stored - 1, nullptr, 0, nullptr,
                                0) != UNZ_OK) {
      return fail("Failed to get the current file info of the zipfile \"%s\"\n");
    }
    if (!*stored) {
      dpgWarning(1, "Failed to unzip an empty filename as part of zip file \"%s\"\n",
                 archive_.c_str());
      return true;
    }
    const std::string name = nameBelow(information.flag & kUtf8Names ? dpgStringUtf8ToSystem(stored)
                                                                     : olderName(stored));
    if (name.empty() || information.size_filename >= sizeof stored ||
        leadsThroughLink(folder_, name)) {
      dpgWarning(1, "Left out \"%s\" of zip file \"%s\": it has no place in the folder\n", stored,
                 archive_.c_str());
      return true;
    }
    if (name.ends_with('/')) return true;  // a folder, which is created with its first file
    if (unzOpenCurrentFile(zip_) != UNZ_OK) {
      return fail("Failed to open Current file of the zipfile \"%s\"\n");
    }
    const std::string path = folder_ + name;
    const int madeFolders = dpgPathCreate(path.c_str(), false);
    if (earlierFiles_) noteFolders(name, madeFolders);
    return madeFolders >= 0 && makeRoom(name) &&
           writeFile(path, name, information.uncompressed_size);
  }

  // Notes the last `count` folders in the path `name`, which are new.
  void noteFolders(const std::string& name, int count) {
    for (size_t end = name.rfind('/'); count > 0 && end != std::string::npos; count--) {
      earlierFiles_->madeFolders.insert(folder_ + name.substr(0, end));
      end = end > 0 ? name.rfind('/', end - 1) : std::string::npos;
    }
  }

  bool makeRoom(const std::string& name) {
    const std::string path = folder_ + name;
    if (!earlierFiles_) {
      if (plat::IsLink(path.c_str())) plat::Remove(path.c_str());
      return true;
    }
    return dfuEarlierFileKeep(earlierFiles_, name) ||
           failFile("Failed to keep the file \"%s\", which the zip file would replace\n", path);
  }

  bool writeFile(const std::string& path, const std::string& name, uint64_t size) {
    const plat::FolderBelow folder(folder_, name);
    const char* last = path.c_str() + path.rfind('/') + 1;
    // O_NONBLOCK: somebody may have put a pipe there since makeRoom().
    const int descriptor =
        openat(folder.Descriptor(), last,
               O_WRONLY | O_CREAT | O_TRUNC | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC, 0666);
    FILE* to = descriptor < 0 ? nullptr : plat::Fdopen(descriptor, "wb");
    if (!to) return failFile("Failed to create the current file \"%s\"\n", path);

    bool good = copy(to, path, size);
    if (fclose(to) != 0 && good) {
      good = failFile("Failed to write the current file \"%s\"\n", path);
    }
    // Closing an entry also compares its checksum, so damaged data are noticed here.
    if (unzCloseCurrentFile(zip_) != UNZ_OK && good) {
      good = failFile("Failed to read the current file \"%s\"\n", path);
    }
    if (!good) {
      unlinkat(folder.Descriptor(), last, 0);
      return false;
    }
    if (paths_ && count_) {
      *paths_ = static_cast<char**>(dpgRealloc(*paths_, (*count_ + 1) * sizeof **paths_));
      (*paths_)[(*count_)++] = dpgStrdup(path.c_str());
    }
    return true;
  }

  bool copy(FILE* to, const std::string& path, uint64_t size) {
    char block[8192];
    uint64_t written = 0;
    int count;
    while ((count = unzReadCurrentFile(zip_, block, sizeof block)) > 0) {
      written += count;
      if (written > size) break;
      bytesLeft_ -= count;
      // The unpacked files together may not be larger than the archive could hold. They can only be
      // if several entries use the same compressed bytes, as in an archive made to fill the disk.
      if (bytesLeft_ < 0) return fail("The zipfile \"%s\" holds more than it has room for\n");
      if (fwrite(block, 1, count, to) != static_cast<size_t>(count)) {
        return failFile("Failed to write the current file \"%s\"\n", path);
      }
    }
    if (count == 0 && written == size) return true;
    return failFile("Failed to read the current file \"%s\"\n", path);
  }

  std::string archive_;
  std::string folder_;
  char*** paths_;
  int32_t* count_;
  dfuEarlierFiles* earlierFiles_;
  unzFile zip_ = nullptr;
  int64_t bytesLeft_ = 0;
};

// Returns the structure file in `folder`, the file that lists the components of the package. That
// is the one with the package's name `base`, or else the only one. Returns null when there are
// several or none.
char* findStructureFile(const char* folder, const char* base) {
  char* found = dpgFileFindInPath(base, ".kss", DPG_FIND_LIST, folder);
  if (found) return found;
  std::string other;
  meRegex pattern;
  meRegexComp(&pattern, ".*\\.kss", 0);
  for (const plat::FoundFile& file : plat::Find(std::string(folder) + "*")) {
    if (file.directory || dpgRegexMatch(&pattern, file.name.c_str()) != 1) continue;
    if (!other.empty()) return nullptr;
    other = folder + file.name;
  }
  return other.empty() ? nullptr : dpgStrdup(other.c_str());
}

}  // namespace

bool dfuIsLeftByJob(const std::string& name) {
  // Earlier versions have left files called ".temporary_1".
  return plat::MatchName(".earlier_*", name) || plat::MatchName(".unfinished_*", name) ||
         plat::MatchName(".*.shapes", name) || plat::MatchName(".temporary_*", name) ||
         dpgJobFilesIsList(name);
}

int dfuUnzip(const char* archiveName, const char* directory, char*** pathsOut, int32_t* countOut,
             dfuEarlierFiles* earlierFiles) {
  return Unpacker(archiveName, directory, pathsOut, countOut, earlierFiles).run() ? 1 : -1;
}

bool dfuUnzipEntry(const char* archiveName, const char* name, const char* path) {
  constexpr int kSameCase = 1;
  const std::unique_ptr<void, int (*)(void*)> zip(dfuUnzOpen(archiveName), unzClose);
  if (!zip || unzLocateFile(zip.get(), name, kSameCase) != UNZ_OK ||
      unzOpenCurrentFile(zip.get()) != UNZ_OK) {
    return false;
  }
  const std::unique_ptr<FILE, int (*)(FILE*)> to(plat::Fopen(path, "wb"), fclose);
  char block[8192];
  uint64_t left = DFU_LONGEST_TEXT;
  int count = to ? 0 : -1;
  while (to && (count = unzReadCurrentFile(zip.get(), block, sizeof block)) > 0) {
    const auto size = static_cast<size_t>(count);
    if (size > left || fwrite(block, 1, size, to.get()) != size) break;
    left -= size;
  }
  return unzCloseCurrentFile(zip.get()) == UNZ_OK && count == 0 && fflush(to.get()) == 0;
}

char* dfuPackageUnpack(const char* packageName) {
  char* text = nullptr;
  dpgFileNameSplit(packageName, nullptr, &text, nullptr);
  const dpgOwned<char> base(text);
  const dpgOwned<char> folder(dpgTempDirectoryCreate(nullptr, base.get()));
  if (!folder) return nullptr;
  char* found = nullptr;
  if (dfuUnzip(packageName, folder.get(), nullptr, nullptr) != 1) {
    dpgError(2033, 1, "Failed to unzip KSZ file %s\n", packageName);
  } else if (!(found = findStructureFile(folder.get(), base.get()))) {
    dpgError(2033, 1, "Failed to find %s.kss in %s.ksz\n", base.get(), base.get());
  }
  if (!found) dpgDirectoryRemoveTree(folder.get());
  return found;
}
