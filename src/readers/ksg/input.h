// Inside the library: the records of a section and what is in them. Nothing is read beyond the end of
// a record's data, and a count is checked against the bytes that are left before anything is made.
#pragma once

#include <bit>
#include <string_view>
#include <vector>

#include "foundation/dpg/error.h"
#include "writers/ksg/records.h"

namespace ksg {

class Input {
 public:
  explicit Input(std::string_view section) : all_(section), rest_(section) {}

  // ---- The current record, up to its children

  uint16_t tag() const { return tag_; }
  bool has(Flag flag) {
    known_ |= flag;
    return (flags_ & flag) != 0;
  }

  // One number of `width` bytes. 0 when there are fewer: then the input isn't good any more.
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

  // How many bytes the following indices have.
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

  // None, and the input isn't good any more, when the data can't hold as many or one of them isn't
  // below `limit`.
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
  bool isGood() const { return isGood_; }

  // ---- From record to record

  // The section's only record.
  bool start() {
    if (next() && tag_ == SECTION) return true;
    dpgError(1, 1, "Failed to read structure section tag at offset %d\n", 0);
    return isGood_ = false;
  }

  // Calls handle() at each child of the current record. It answers false for one that has no place
  // there. False when the input isn't good.
  template <class Handle>
  bool forEachChild(const char* parent, Handle handle) {
    finish();
    if (!hasChildren_) return isGood_;
    while (next() && tag_ != END) {
      const uint16_t tag = tag_;
      if (!handle() && isGood_) {
        dpgWarning(1, "Unknown or unexpected sub tag %d in %s - skipping\n", tag, parent);
        data_ = {};
        known_ = ~0u;
      }
      finish();
      skipChildren();
    }
    hasChildren_ = false;
    return isGood_;
  }

 private:
  int point() const { return static_cast<int>(all_.size() - rest_.size()); }

  bool next() {
    if (!isGood_) return false;
    known_ = flags_ = 0;
    data_ = rest_;
    const uint32_t word = number(2), size = number(word >> SIZE_SHIFT & WIDTH_MASK);
    const uint32_t flags = number(word >> FLAGS_SHIFT & WIDTH_MASK);
    tag_ = word & TAG_MASK;
    if (!hasRoom(size, 1)) return false;
    flags_ = flags;
    hasChildren_ = word & HAS_CHILDREN;
    rest_ = data_.substr(size);
    data_ = data_.substr(0, size);
    return true;
  }

  // Warns of what nobody asked for.
  void finish() {
    if (isGood_ && (!data_.empty() || flags_ & ~known_)) {
      dpgWarning(1, "Extra information given with tag %d (%x,%d) - read may be incomplete\n", tag_,
                 flags_, static_cast<int>(data_.size()));
    }
    data_ = {};
    flags_ = 0;
  }

  void skipChildren() {
    for (size_t open = hasChildren_; open > 0 && next();) {
      if (tag_ == END)
        open--;
      else if (hasChildren_)
        open++;
    }
    hasChildren_ = false;
  }

  std::string_view all_, rest_;  // `rest_` begins behind the current record's data
  std::string_view data_;        // what is left of it
  uint32_t flags_ = 0, known_ = 0;
  uint16_t tag_ = END;
  bool hasChildren_ = false;
  bool isGood_ = true;
};

}  // namespace ksg
