// Inside the library: what packing and unpacking share.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

constexpr size_t kLongestEntryName = 2047;   // what reading an archive gives back
constexpr int64_t kLarge = 0xFFFF0000;       // leaves room for what compression may add
constexpr unsigned long kUtf8Names = 0x800;  // general-purpose flag of an entry

// True for an archive without entries, which the archive library refuses to open.
bool dfuZipIsEmpty(const char* name);

// A file in the making: it has another name until it takes the place of the archive `name`, or goes.
class dfuNewArchive {
 public:
  // With `isChange` the archive is there, and keeps its owner and who may read it.
  explicit dfuNewArchive(const std::string& name, bool isChange = false);
  ~dfuNewArchive();
  dfuNewArchive(const dfuNewArchive&) = delete;

  const std::string& name() const { return name_; }
  const std::string& workName() const { return workName_; }  // "" when there is none (reported)

  // For entries; `zip` is null until then. False when it can't be opened.
  bool open(int appendMode);
  void* zip = nullptr;

  bool finish();  // false when it can't take its place

 private:
  std::string name_;
  std::string workName_;
  bool isChange_;
};

// dfuZipChangeFiles for what the archive library can't read. Without `mayGrow` no file can get more
// bytes, as the others must stay where they are.
bool dfuZipChangeDamaged(const char* name, bool mayGrow, const char* namePart,
                         bool (*change)(std::string* contents));
