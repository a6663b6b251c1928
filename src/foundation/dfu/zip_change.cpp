// Changing the contents of some files in an archive.
//
// All other entries are copied in compressed form, so damaged ones neither change
// nor cause a failure.
#include <minizip/unzip.h>
#include <minizip/zip.h>

#include <cstring>
#include <map>
#include <string>

#include "foundation/dfu/zip.h"
#include "foundation/dfu/zip_private.h"
#include "foundation/dpg/filename.h"

namespace {

class Changer {
 public:
  Changer(const char* archiveName, unzFile from) : name_(archiveName), from_(from) {}
  ~Changer() { unzClose(from_); }
  Changer(const Changer&) = delete;

  bool run(const char* namePart, bool (*change)(std::string* contents)) {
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
  // Calls `function` for each entry of the archive, even after one call has failed. Returns false
  // when any call has failed.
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

  // Decompresses the current entry and passes its bytes to `use` in blocks, until `use` returns
  // false. Returns true when the whole entry was read without an error.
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
    if (information.uncompressed_size > bytesLeft_) return false;
    bytesLeft_ -= information.uncompressed_size;
    return unzOpenCurrentFile(from_) == UNZ_OK &&
           readBlocks([&](const char* block, unsigned count) {
             contents->append(block, count);
             return contents->size() <= information.uncompressed_size;
           }) &&
           // The zip library compares the checksum only if the entry was read to its end.
           contents->size() == information.uncompressed_size;
  }

  bool write() {
    dfuNewArchive archive(name_, true);
    return archive.open(APPEND_STATUS_CREATE) &&
           forEachEntry([&](const unz_file_info64& information, const char* name) {
             return writeEntry(archive.zip, information, name);
           }) &&
           archive.finish();
  }

  bool writeEntry(zipFile to, const unz_file_info64& information, const char* name) {
    constexpr unsigned long kSizesFollow = 0x8;  // in this copy the header has the sizes
    const auto changed = changed_.find(unzGetOffset64(from_));
    const bool isCopy = changed == changed_.end();
    int method = Z_DEFLATED, level = Z_DEFAULT_COMPRESSION;
    if (isCopy && unzOpenCurrentFile2(from_, &method, &level, 1) != UNZ_OK) return false;
    const bool isLarge =
        information.uncompressed_size >= kLarge || information.compressed_size >= kLarge;
    const zip_fileinfo kept = {
        {}, information.dosDate, information.internal_fa, information.external_fa};
    const bool isOpen =
        zipOpenNewFileInZip4_64(to, name, &kept, nullptr, 0, nullptr, 0, nullptr, method, level,
                                isCopy, -MAX_WBITS, DEF_MEM_LEVEL, Z_DEFAULT_STRATEGY, nullptr, 0,
                                information.version, information.flag & ~kSizesFollow,
                                isLarge) == ZIP_OK;
    const auto add = [&](const char* block, size_t count) {
      return isOpen && zipWriteInFileInZip(to, block, static_cast<unsigned>(count)) == ZIP_OK;
    };
    if (!isCopy) {
      return add(changed->second.data(), changed->second.size()) && zipCloseFileInZip(to) == ZIP_OK;
    }
    return readBlocks(add) &&
           zipCloseFileInZipRaw64(to, information.uncompressed_size, information.crc) == ZIP_OK;
  }

  const std::string name_;
  unzFile from_;
  uint64_t bytesLeft_ = DFU_LONGEST_TEXT;
  std::map<uint64_t, std::string> changed_;  // the key is the entry's position in the archive
};

}  // namespace

bool dfuZipChangeFiles(const char* archiveName, const char* namePart,
                       bool (*change)(std::string* contents)) {
  const std::string target = dfuZipToChange(archiveName);
  if (target.empty()) return false;
  const char* name = target.c_str();
  const unzFile archive = dfuUnzOpen(name);
  return (archive && Changer(name, archive).run(namePart, change)) ||
         dfuZipChangeDamaged(name, !archive, namePart, change);
}
