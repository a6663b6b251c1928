// Writes the records of a shape file.
//
//   open(&output, FaceRecord{.appearance = 2});
//   write(&output, AttributeUseRecord{.attribute = 0, .values = {7}});
//   close(&output);
//
// A binary record, all numbers little-endian:
//   u32   code of the tag; bit 24 for records that hold others
//   u32   size of the record's own fields
//   ...   the fields in fixed order, without tags
//   ...   with bit 24: nested records, then two zero words
//
// In the text form a record is "tag (id) {" ... "}" and a field "tag { value }".
//
// Results needn't be tested one by one: the stream remembers a failure.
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
  std::string* memory = nullptr;  // takes the bytes in the file's place
  bool text = false;
  int version = 9;
  int section = 0;                                    // the one that is being written
  std::unordered_map<std::string, uint32_t> symbols;  // binary files: places of shared texts
  std::vector<Tag> open;                              // records that nested ones go into
};

void openRecord(Output* output, Tag tag, int32_t id,
                const std::function<void(Fields& fields)>& describe);
void close(Output* output);  // the record that was opened last

// `id` shows in the text form only; -1: none.
template <class Record>
void open(Output* output, Record record, int32_t id = -1) {
  openRecord(output, record.tag, id, [&](Fields& fields) { record.describe(fields); });
}

// A record without nested ones.
template <class Record>
void write(Output* output, Record record, int32_t id = -1) {
  open(output, std::move(record), id);
  close(output);
}

}  // namespace ol
