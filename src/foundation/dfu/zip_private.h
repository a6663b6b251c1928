// Inside the library: declarations that packing and unpacking share.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

constexpr size_t kLongestEntryName = 2047;   // longer names are cut when an archive is read
constexpr int64_t kLarge = 0xFFFF0000;       // below 4 GB, since compression can make a file longer
constexpr unsigned long kUtf8Names = 0x800;  // flag of an entry whose name is UTF-8

// True for an archive without entries, which the archive library can't open.
bool dfuZipIsEmpty(const char* name);

// An archive that is being written. It has a temporary name until finish() gives it the name
// `name`; without finish() it is removed.
class dfuNewArchive {
 public:
  // With `isChange`, an existing archive is replaced, whose owner and permissions are kept.
  explicit dfuNewArchive(const std::string& name, bool isChange = false);
  ~dfuNewArchive();
  dfuNewArchive(const dfuNewArchive&) = delete;

  const std::string& name() const { return name_; }
  const std::string& workName() const { return workName_; }  // "" after an error (reported)

  // Opens the new archive in `zip`, so that entries can be added. Returns false on failure.
  bool open(int appendMode);
  void* zip = nullptr;

  bool finish();  // returns false when the new archive can't be completed and renamed

 private:
  std::string name_;
  std::string workName_;
  bool isChange_;
};

// Does the work of dfuZipChangeFiles for an archive that the archive library can't read. Without
// `mayGrow`, no file may get longer, so that the other entries keep their positions.
bool dfuZipChangeDamaged(const char* name, bool mayGrow, const char* namePart,
                         bool (*change)(std::string* contents));
