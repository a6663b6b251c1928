// Inside the library: reads the records of which a section of a .ksg file consists, and their data.
// Nothing is read beyond the end of a record's data, and a count is checked against the remaining
// bytes before anything is created.
#pragma once

#include <bit>
#include <string_view>
#include <vector>

#include "foundation/dpg/error.h"
#include "writers/ksg/records.h"

namespace ksg {

// A kind of record that contains others: its name in messages, and the error code that is reported
// when one of the records in it can't be read.
struct Parent {
  const char* name;
  int32_t error;
  const char* nameInError = name;
};

class Input {
 public:
  Input(std::string_view section, const char* path) : all_(section), rest_(section), path_(path) {}

  // ---- The current record, up to its children

  uint16_t tag() const { return tag_; }
  bool has(Flag flag) {
    known_ |= flag;
    return (flags_ & flag) != 0;
  }

  // Reads a number of `width` bytes. When fewer bytes are left, returns 0, and isGood() returns
  // false from then on.
  uint32_t number(int width) {
    if (width == 0 || !hasRoom(1, width)) return 0;
    if (width > 4) {
      refuse();
      return 0;
    }
    uint32_t value = 0;
    for (int i = 0; i < width; i++) value |= uint32_t{static_cast<uint8_t>(data_[i])} << 8 * i;
    data_.remove_prefix(static_cast<size_t>(width));
    return value;
  }

  uint32_t varint() {
    uint32_t value = 0;
    for (int shift = 0; shift < 32; shift += 7) {
      const uint32_t byte = number(1);
      value |= (byte & 0x7F) << shift;
      if (byte < 0x80) return value;
    }
    refuse();
    return 0;
  }

  // Reads the number of bytes that each index in the next list has.
  int width() {
    const uint32_t width = number(1);
    if (width >= 1 && width <= 4) return static_cast<int>(width);
    refuse();
    return 1;
  }

  float single() { return std::bit_cast<float>(number(4)); }

  std::string_view text() {
    const uint32_t length = varint();
    if (!hasRoom(length, 1)) return {};
    const std::string_view text = data_.substr(0, length);
    data_.remove_prefix(length);
    return text;
  }

  // Reads a list of `count` indices, each in `width` bytes. The file stores the differences between
  // them, which `run` converts back to indices (writers/ksg/records.h); then `base` is added to
  // each. When the data are too short or an index isn't below `limit`, returns an empty list, and
  // isGood() returns false from then on.
  std::vector<uint32_t> indices(Run* run, uint64_t count, int width, uint32_t base, size_t limit) {
    std::vector<uint32_t> indices;
    if (!hasRoom(count, width)) return indices;
    indices.reserve(count);
    for (uint64_t i = 0; i < count; i++) {
      const uint64_t index = uint64_t{base} + run->index(number(width));
      if (index >= limit) {
        refuse();
        return {};
      }
      indices.push_back(static_cast<uint32_t>(index));
    }
    return indices;
  }

  bool hasRoom(uint64_t count, int width) {
    if (count <= data_.size() / static_cast<size_t>(width)) return isGood_;
    refuse();
    return false;
  }

  void refuse() {
    if (isGood_) {
      dpgError(11180, 1, "Failed to read tag %d data at point %d (%x,%d)\n", tag_, point(), flags_,
               static_cast<int>(data_.size()));
    }
    isGood_ = false;
  }
  void refuseReported() { isGood_ = false; }
  bool isGood() const { return isGood_; }
  int point() const { return static_cast<int>(all_.size() - rest_.size()); }

  // ---- From record to record

  // Reads the head of the record SECTION, which contains all others. Returns false after reporting
  // an error.
  bool start() {
    if (next() && tag_ == SECTION) return true;
    dpgError(1, 1, "Failed to read structure section tag at offset %d\n", 0);
    return isGood_ = false;
  }

  // Calls handle() for each record within the current one. handle() returns false for a record that
  // doesn't belong there, which is then skipped with a warning. Returns false when the file is
  // damaged.
  template <class Handle>
  bool forEachChild(const Parent& parent, Handle handle) {
    finish();
    while (isGood_ && hasChildren_) {
      if (!next()) {
        dpgError(parent.error, 1, "Failed to read tag in %s\n", parent.nameInError);
        return false;
      }
      if (tag_ == END) break;
      const uint16_t tag = tag_;
      if (!handle() && isGood_) {
        dpgWarning(1, "Unknown or unexpected sub tag %d in %s - skipping\n", tag, parent.name);
        skipData(1, "tag");
      }
      finish();
      skipChildren();
      hasChildren_ = true;
    }
    hasChildren_ = false;
    return isGood_;
  }

  // Reads what the current record contains. There should be no further records in it, so prints a
  // warning for each. Returns false when the file is damaged.
  bool expectNoChildren(const Parent& parent) {
    return forEachChild(parent, [] { return false; });
  }

 private:
  // Goes on to the next record: reads its tag and its flags, and finds its data. Returns false
  // after reporting an error.
  bool next() {
    if (!isGood_) return false;
    known_ = flags_ = 0;
    hasChildren_ = isCut_ = false;
    uint32_t word = 0, size = 0;
    if (!takeHead(2, &word, "") || !takeHead(word >> SIZE_SHIFT & WIDTH_MASK, &size, " size") ||
        !takeHead(word >> FLAGS_SHIFT & WIDTH_MASK, &flags_, " bit flags")) {
      return isGood_ = false;
    }
    tag_ = word & TAG_MASK;
    hasChildren_ = word & HAS_CHILDREN;
    isCut_ = size > rest_.size();
    data_ = rest_.substr(0, size);
    rest_.remove_prefix(data_.size());
    return true;
  }

  bool takeHead(uint32_t width, uint32_t* value, const char* what) {
    if (width > 4 || width > rest_.size()) {
      dpgError(1, 2, "Failed to read tag%s at point %d\n", what, point());
      return false;
    }
    for (uint32_t i = 0; i < width; i++)
      *value |= uint32_t{static_cast<uint8_t>(rest_[i])} << 8 * i;
    rest_.remove_prefix(width);
    return true;
  }

  // Skips the data of the current record. When the section ends before these data, reports an error
  // with the number `error`, in which the record is called `what`, such as "tag".
  void skipData(int32_t error, const char* what) {
    if (isCut_ && isGood_) {
      dpgError(error, 1, "Failed to skip %s %d at point %d of file [%s]\n", what, tag_, point(),
               path_);
      isGood_ = false;
    }
    data_ = {};
    known_ = ~0u;
    isCut_ = false;
  }

  // Ends the current record. Prints a warning when it has data or flags that nobody has read.
  void finish() {
    if (isGood_ && (!data_.empty() || isCut_ || flags_ & ~known_)) {
      dpgWarning(1, "Extra information given with tag %d (%x,%d) - read may be incomplete\n", tag_,
                 flags_, static_cast<int>(data_.size()));
      if (isCut_) {
        dpgError(11181, 1, "Failed to skip extra information given with tag %d at point %d\n", tag_,
                 point());
        isGood_ = false;
      }
    }
    data_ = {};
    flags_ = 0;
    isCut_ = false;
  }

  void skipChildren() {
    for (size_t open = hasChildren_; open > 0 && isGood_;) {
      if (!next()) {
        dpgError(11174, 1, "Failed to read next tag while skipping tag\n");
        return;
      }
      if (tag_ == END) {
        open--;
        continue;
      }
      if (hasChildren_) open++;
      skipData(11175, "sub tag");
    }
  }

  std::string_view all_, rest_;  // `rest_` begins behind the current record's data
  const char* const path_;
  std::string_view data_;  // rest of the current record's data
  uint32_t flags_ = 0, known_ = 0;
  uint16_t tag_ = END;
  bool hasChildren_ = false;
  bool isCut_ = false;  // the section ends within the record's data
  bool isGood_ = true;
};

}  // namespace ksg
