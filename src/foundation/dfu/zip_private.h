// Inside the library: declarations that packing and unpacking share.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>

class dpgUnfinished;

constexpr size_t kLongestEntryName = 2047;   // longer names are cut when an archive is read
constexpr int64_t kLarge = 0xFFFF0000;       // below 4 GB, since compression can make a file longer
constexpr unsigned long kUtf8Names = 0x800;  // flag of an entry whose name is UTF-8

// Returns true for the hidden files and folders that jobs leave for later jobs. They are no part of
// a result, so none is packed. They decide which files a job may move, replace or remove, so none
// may come from an archive.
bool dfuIsLeftByJob(const std::string& name);

// Returns true for an archive without entries, which the zip library can't open.
bool dfuZipIsEmpty(const char* name);

// Returns the name of the archive to replace when `name` is changed. If that is a link, it is the
// link's target, so the link stays. A link of another user isn't followed, since it could lead to
// any archive of this user; the result is then "".
std::string dfuZipToChange(const char* name);

// An archive that is being written under a temporary name. finish() renames it to `name`; without
// finish() it is removed.
class dfuNewArchive {
 public:
  // With `isChange`, the new archive is a changed form of the existing archive `name`, and gets its
  // owner and permissions. Otherwise it is created like any new file.
  explicit dfuNewArchive(const std::string& name, bool isChange = false);
  ~dfuNewArchive();
  dfuNewArchive(const dfuNewArchive&) = delete;

  const std::string& name() const { return name_; }
  const std::string& workName() const { return workName_; }  // "" after an error (reported)

  // Opens the new archive in the member `zip`, so that entries can be added. Returns false on
  // failure. `appendMode` is 0 to create the archive, or 2 to add to an existing one.
  bool open(int appendMode);
  void* zip = nullptr;

  bool finish();  // returns false when the new archive can't be completed and renamed

 private:
  std::string name_;
  std::shared_ptr<dpgUnfinished> hidden_;  // contains the new archive
  std::string workName_;
  bool isChange_;
};

// Changes files in an archive that is so damaged that the archive library can't read it. Calls
// `change` with the contents of each file whose name contains `namePart`, and stores them when it
// returns true. Without `mayGrow`, no file may get longer, so that the other entries keep their
// positions.
bool dfuZipChangeDamaged(const char* name, bool mayGrow, const char* namePart,
                         bool (*change)(std::string* contents));
