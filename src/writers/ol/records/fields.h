// Describes the records of a shape file. Each record is described once, as a list of its fields in
// the order of the file. For example:
//
//   struct CoedgeRecord {
//     static constexpr Tag tag = Tag::coedge;
//     int32_t edge = -1;
//     uint8_t edgeSense = 0;
//
//     void describe(Fields& fields) {
//       fields.value(Tag::edge, edge);
//       fields.value(Tag::edgeSense, edgeSense);
//     }
//   };
//
// The same description is used to write the record (output.h) and to read it (input.h), in binary
// and text files. The type of a member says how it is stored; only a double takes four bytes where
// the file has single precision. If a record occurs with several tags, `tag` is a normal member.
// Fields that only some files contain come after an `if` on version() or on an earlier field.
//
// The records are in tables.h, topology.h, datums.h, geometry.h, mesh.h and markup.h.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <type_traits>
#include <variant>
#include <vector>

#include "writers/ol/records/tag.h"

namespace ol {

// A text in the character set of the file. A missing text (nullopt) differs from an empty one.
using Text = std::optional<std::string>;

// A text that may occur in several records. A binary file then stores it only once.
struct SharedText {
  Text text;
};

// Says how a list of values is divided into rows, such as the coordinates of points. In text files
// each row is a field of its own.
struct Layout {
  int width = 1;         // values in each row
  bool numbered = true;  // text files show the index of each row
};

class Fields {
 public:
  // `version` is that of the file, 6 to 9; `section` is the number of the section that contains the
  // record.
  Fields(int version, int section, Tag record);
  Fields(const Fields&) = delete;
  Fields& operator=(const Fields&) = delete;

  int version() const { return version_; }   // version of the file, 6 to 9
  bool doubles() const { return doubles_; }  // the record has doubles in full precision

  template <class T>
  void value(Tag tag, T& value) {
    transfer(tag, std::span<T>(&value, 1), {1, false});
  }
  template <class T, size_t N>
  void value(Tag tag, std::array<T, N>& values) {
    transfer(tag, std::span<T>(values), {N, false});
  }

  // A value that may be missing. First comes a byte that says whether it exists, then the value if
  // it does.
  template <class T>
  void optional(Tag set, Tag tag, std::optional<T>& member) {
    uint8_t isSet = member.has_value();
    value(set, isSet);
    if (!isSet) return;
    if (!member) member.emplace();
    value(tag, *member);
  }

  // A byte, `place`, which is the index of one of `names`. Text files contain the name instead.
  virtual void choice(Tag tag, std::span<const Tag> names, uint8_t& place) = 0;

  // A list of any length: the number of rows, followed by the rows.
  template <class T>
  void list(Tag countTag, Tag tag, std::vector<T>& values, Layout layout = {}) {
    auto size = static_cast<int32_t>(values.size() / layout.width);
    count(countTag, size);
    rows(tag, values, size, layout);
  }

  // count() reads or writes the number of rows in a list, and rows() reads or writes the rows.
  // list() does both. Use the two functions for records in which the number of rows is computed
  // from several counts.
  void count(Tag tag, int32_t& count) {
    value(tag, count);
    if (!fits(count, 1)) count = 0;
  }
  template <class T>
  void rows(Tag tag, std::vector<T>& values, int64_t count, Layout layout = {}) {
    constexpr bool kVaries = std::is_same_v<T, double> || !std::is_arithmetic_v<T>;
    if (!fits(count, layout.width * (kVaries ? 4 : sizeof(T)))) count = 0;
    values.resize(count * layout.width);  // has no effect when writing
    if (!values.empty()) transfer(tag, std::span<T>(values), layout);
  }

  // A list of numbers that reaches to the end of the record and has no count. In text files, each
  // line has `perLine` numbers, or all are in one line if that is 0.
  virtual void rest(std::vector<uint32_t>& numbers, int perLine) = 0;

  // Returns how many bytes of the record are left when a binary file is being read. Returns -1 in
  // all other cases.
  virtual int64_t bytesLeft() const { return -1; }

 protected:
  ~Fields() = default;

  using Values =
      std::variant<std::span<uint8_t>, std::span<int16_t>, std::span<uint16_t>, std::span<int32_t>,
                   std::span<float>, std::span<double>, std::span<Text>, std::span<SharedText>>;

  // Writes the values to the file, or reads them from it, depending on the derived class.
  virtual void transfer(Tag tag, Values values, Layout layout) = 0;

  // Returns false if the file being read is too short for `count` more items of at least `size`
  // bytes each; reading the record then fails. This protects against damaged counts.
  virtual bool fits(int64_t count, int64_t size) = 0;

  bool doubles_;

 private:
  int version_;
};

}  // namespace ol
