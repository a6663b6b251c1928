// What the records of a shape file hold. Each record is described once, as a list of its fields in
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
// The same description writes the record (output.h) and reads it (input.h), in a binary and in a
// text file. The type of a member says how it is stored: numbers as they are, but a double in four
// bytes where the file has single precision. A record that occurs under several tags has `tag` as a
// member. What only some files hold stands behind an `if` on version() or on a field before it.
//
// The records: tables.h, topology.h, datums.h, geometry.h, mesh.h, markup.h.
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

// In the character set of the file. A missing text is something else than an empty one.
using Text = std::optional<std::string>;

// A text that a binary file may hold once for all places where it occurs.
struct SharedText {
  Text text;
};

// Of values that come in rows, each row a field of its own.
struct Layout {
  int width = 1;         // values in a row
  bool numbered = true;  // text files show the place of each row
};

class Fields {
 public:
  // `section` holds the record.
  Fields(int version, int section, Tag record);
  Fields(const Fields&) = delete;
  Fields& operator=(const Fields&) = delete;

  int version() const { return version_; }   // of the file, 6 to 9
  bool doubles() const { return doubles_; }  // the record holds its doubles in full

  template <class T>
  void value(Tag tag, T& value) {
    transfer(tag, std::span<T>(&value, 1), {1, false});
  }
  template <class T, size_t N>
  void value(Tag tag, std::array<T, N>& values) {
    transfer(tag, std::span<T>(values), {N, false});
  }

  // A byte that says whether there is a value, then the value.
  template <class T>
  void optional(Tag set, Tag tag, std::optional<T>& member) {
    uint8_t isSet = member.has_value();
    value(set, isSet);
    if (!isSet) return;
    if (!member) member.emplace();
    value(tag, *member);
  }

  // A byte that stands for one of `names`; text files show the name.
  virtual void choice(Tag tag, std::span<const Tag> names, uint8_t& place) = 0;

  // The number of rows, then the rows.
  template <class T>
  void list(Tag countTag, Tag tag, std::vector<T>& values, Layout layout = {}) {
    auto size = static_cast<int32_t>(values.size() / layout.width);
    count(countTag, size);
    rows(tag, values, size, layout);
  }

  // The same in two steps, where the number of rows follows from several counts.
  void count(Tag tag, int32_t& count) {
    value(tag, count);
    if (!fits(count, 1)) count = 0;
  }
  template <class T>
  void rows(Tag tag, std::vector<T>& values, int64_t count, Layout layout = {}) {
    constexpr bool kVaries = std::is_same_v<T, double> || !std::is_arithmetic_v<T>;
    if (!fits(count, layout.width * (kVaries ? 4 : sizeof(T)))) count = 0;
    values.resize(count * layout.width);  // changes nothing in writing
    if (!values.empty()) transfer(tag, std::span<T>(values), layout);
  }

  // Plain numbers up to the end of the record. Text files have `perLine` in a line, 0: all.
  virtual void rest(std::vector<uint32_t>& numbers, int perLine) = 0;

  // Reading a binary file: what the record still holds. Else -1.
  virtual int64_t bytesLeft() const { return -1; }

 protected:
  ~Fields() = default;

  using Values =
      std::variant<std::span<uint8_t>, std::span<int16_t>, std::span<uint16_t>, std::span<int32_t>,
                   std::span<float>, std::span<double>, std::span<Text>, std::span<SharedText>>;

  // Writes the values or reads them.
  virtual void transfer(Tag tag, Values values, Layout layout) = 0;

  // Reading: whether `count` items of at least `size` bytes may follow. If not, reading has failed.
  virtual bool fits(int64_t count, int64_t size) = 0;

  bool doubles_;

 private:
  int version_;
};

}  // namespace ol
