// Writes the records of a shape file.
//
//   open(&output, FaceRecord{.appearance = 2});
//   write(&output, AttributeUseRecord{.attribute = 0, .values = {7}});
//   close(&output);
//
// A binary record; all numbers are little-endian:
//
//   u32   code of the tag; bit 24 is set if the record can contain others
//   u32   size of the record's own fields
//   ...   the fields in a fixed order, without tags
//   ...   if bit 24 is set: nested records, then two 32-bit zeros
//
// In the text form a record is "tag (id) {" ... "}" and a field is "tag { value }".
//
// These functions return no result: the stream remembers whether writing failed.
#pragma once

#include <functional>
#include <string>
#include <unordered_map>
#include <vector>

#include "writers/ol/records/fields.h"

struct dfuFile;

namespace ol {

struct Output {
  dfuFile* file = nullptr;
  std::string* memory = nullptr;  // if not null, receives the bytes instead of the file
  bool text = false;
  int version = 9;
  int section = 0;                                    // number of the current section
  std::unordered_map<std::string, uint32_t> symbols;  // binary files: indices of the shared texts
  std::vector<Tag> open;  // tags of the records that haven't been closed
};

void openRecord(Output* output, Tag tag, int32_t id,
                const std::function<void(Fields& fields)>& describe);
void close(Output* output);  // closes the record that was opened last

// Writes the fields of a record and leaves the record open, so that nested records can follow. `id`
// is a number that appears only in the text form; -1 means none.
template <class Record>
void open(Output* output, Record record, int32_t id = -1) {
  openRecord(output, record.tag, id, [&](Fields& fields) { record.describe(fields); });
}

// Writes a whole record that contains no others.
template <class Record>
void write(Output* output, Record record, int32_t id = -1) {
  open(output, std::move(record), id);
  close(output);
}

}  // namespace ol
