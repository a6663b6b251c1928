// Inside the library: records and fields of a shape file, in its binary and its ASCII form.
//
// A binary record, all numbers little-endian:
//   u32   code of the tag; bit 24 for records that hold others
//   u32   size of the record's own fields
//   ...   the fields in fixed order, without tags
//   ...   with bit 24: nested records, then two zero words
//
// In the ASCII form a record is "tag (id) {" ... "}" and a field "tag { value }".
#pragma once

#include <cstdint>
#include <span>
#include <string>

struct dfuFile;

namespace ol {

#define C(name) name,
#define P(name) name,
enum class Tag : uint8_t {
#include "writers/ol/tags.inc"
};
#undef C
#undef P

struct Output {
  dfuFile* file = nullptr;
  bool ascii = false;
  bool doubles = false;  // exact geometry is written in double precision
  int depth = 0;         // ASCII: open records
};

// Gathers the fields of one record, then writes it. `id` shows in the ASCII form only; -1: none.
// The results of fields and records needn't be tested one by one: the stream remembers a failure.
class Record {
 public:
  Record(Output* output, Tag tag, int32_t id = -1);

  void byte(Tag tag, int32_t value, int32_t id = -1);
  void integer(Tag tag, int32_t value, int32_t id = -1);
  void ints(Tag tag, std::span<const int32_t> values);
  void single(Tag tag, float value);
  void floats(Tag tag, std::span<const float> values, int32_t id = -1);
  void doubles(Tag tag, std::span<const double> values);
  void reals(Tag tag, std::span<const double> values);    // in the file's precision
  void singles(Tag tag, std::span<const double> values);  // always in single precision
  void text(Tag tag, const char* text, int32_t id = -1);  // in the system's character set

  // Indices of a mesh. The ASCII form puts `perLine` in a line, 0: all.
  void indices(std::span<const uint32_t> indices, int perLine);

  // A record that holds others stays open: nested records follow, then close().
  void open();
  void write();  // a record without nested ones

 private:
  void indent();
  void line(Tag tag, int32_t id, const std::string& value);
  template <class T>
  void array(Tag tag, int32_t id, const char* format, std::span<const T> values);
  template <class T>
  void raw(const T* values, size_t count);
  void put(bool container);

  Output& output_;
  Tag tag_;
  int32_t id_;
  std::string fields_;
};

void close(Output* output, Tag tag);

const char* name(Tag tag);
uint32_t word(Tag tag);  // with bit 24

}  // namespace ol
