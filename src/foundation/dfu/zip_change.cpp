// Other contents for some files of an archive.
//
// All else is copied as it is packed: damaged entries stay what they are and hinder nothing.
#include <minizip/unzip.h>
#include <minizip/zip.h>

#include <cstring>
#include <map>
#include <string>

#include "foundation/dfu/zip.h"
#include "foundation/dfu/zip_private.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/memory.h"
#include "platform/plat/file.h"

namespace {

class Changer {
 public:
  explicit Changer(const char* archiveName) : name_(archiveName), from_(dfuUnzOpen(archiveName)) {}
  ~Changer() {
    if (from_) unzClose(from_);
    if (to_) zipClose(to_, nullptr);
    if (!workName_.empty()) plat::Remove(workName_.c_str());
  }

  bool run(const char* namePart, bool (*change)(std::string* contents)) {
    if (!from_) return true;
    const bool allRead = forEachEntry([&](const unz_file_info64& information, const char* name) {
      if (!strstr(dpgFileNameSkipPath(name), namePart)) return true;
      std::string contents;
      if (!read(information, &contents)) return false;
      if (change(&contents)) changed_[unzGetOffset64(from_)] = contents;
      return true;
    });
    return (changed_.empty() || write()) && allRead;
  }

 private:
  // Goes on after a failure. False when there was one.
  template <typename Function>
  bool forEachEntry(Function function) {
    bool good = true;
    int status = unzGoToFirstFile(from_);
    for (; status == UNZ_OK; status = unzGoToNextFile(from_)) {
      char name[kLongestEntryName + 1];
      unz_file_info64 information;
      good &= unzGetCurrentFileInfo64(from_, &information, name, sizeof name, nullptr, 0, nullptr,
                                      0) == UNZ_OK &&
              information.size_filename < sizeof name && function(information, name);
    }
    return good && status == UNZ_END_OF_LIST_OF_FILE;
  }

  // `use` gets each block, and answers false to stop.
  template <typename Function>
  bool readBlocks(Function use) {
    char block[8192];
    int count;
    while ((count = unzReadCurrentFile(from_, block, sizeof block)) > 0) {
      if (!use(block, static_cast<unsigned>(count))) break;
    }
    return unzCloseCurrentFile(from_) == UNZ_OK && count == 0;
  }

  bool read(const unz_file_info64& information, std::string* contents) {
    return unzOpenCurrentFile(from_) == UNZ_OK &&
           readBlocks([&](const char* block, unsigned count) {
             contents->append(block, count);
             return contents->size() <= information.uncompressed_size;
           });
  }

  bool write() {
    const dpgOwned<char> freeName(dpgFileNameCreateTemp((name_ + ".new").c_str()));
    workName_ = freeName ? freeName.get() : "";
    to_ = dfuZipOpen(workName_.c_str(), APPEND_STATUS_CREATE);
    if (!to_ || !forEachEntry([this](const unz_file_info64& information, const char* name) {
          return writeEntry(information, name);
        })) {
      return false;
    }
    const int status = zipClose(to_, nullptr);
    to_ = nullptr;
    if (status != ZIP_OK || dpgRename(workName_.c_str(), name_.c_str()) != 0) return false;
    workName_.clear();
    return true;
  }

  bool writeEntry(const unz_file_info64& information, const char* name) {
    constexpr unsigned long kSizesFollow = 0x8;  // behind the data: here they stand before it
    const auto changed = changed_.find(unzGetOffset64(from_));
    const bool isCopy = changed == changed_.end();
    int method = Z_DEFLATED, level = Z_DEFAULT_COMPRESSION;
    if (isCopy && unzOpenCurrentFile2(from_, &method, &level, 1) != UNZ_OK) return false;
    const bool isLarge =
        information.uncompressed_size >= kLarge || information.compressed_size >= kLarge;
    const zip_fileinfo kept = {
        {}, information.dosDate, information.internal_fa, information.external_fa};
    const bool isOpen =
        zipOpenNewFileInZip4_64(to_, name, &kept, nullptr, 0, nullptr, 0, nullptr, method, level,
                                isCopy, -MAX_WBITS, DEF_MEM_LEVEL, Z_DEFAULT_STRATEGY, nullptr, 0,
                                information.version, information.flag & ~kSizesFollow,
                                isLarge) == ZIP_OK;
    const auto add = [&](const char* block, size_t count) {
      return isOpen && zipWriteInFileInZip(to_, block, static_cast<unsigned>(count)) == ZIP_OK;
    };
    if (!isCopy) {
      return add(changed->second.data(), changed->second.size()) &&
             zipCloseFileInZip(to_) == ZIP_OK;
    }
    return readBlocks(add) &&
           zipCloseFileInZipRaw64(to_, information.uncompressed_size, information.crc) == ZIP_OK;
  }

  std::string name_;
  std::string workName_;  // removed in the end unless it is empty
  unzFile from_;
  zipFile to_ = nullptr;
  std::map<uint64_t, std::string> changed_;  // by the entry's place in the archive
};

}  // namespace

int dfuZipChangeFiles(const char* archiveName, const char* namePart,
                      bool (*change)(std::string* contents)) {
  return Changer(archiveName).run(namePart, change) ? 0 : -1;
}
