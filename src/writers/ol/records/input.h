// Reads the records of a shape file: next() finds one, read() must take its fields, and the records
// within it follow until next() answers Tag::end.
//
//   while (input.next() != Tag::end) {
//     if (input.tag() != Tag::face) return unexpected(input);
//     FaceRecord face;
//     input.read(&face);
//     readWithinFace(&input);
//   }
//
// After a failure next() answers Tag::end for ever, so test good() where it matters. What was read
// until then keeps its values. Nothing is allocated for counts that the file can't hold.
#pragma once

#include <cassert>
#include <functional>
#include <string>
#include <vector>

#include "foundation/dfu/file.h"
#include "writers/ol/records/fields.h"

namespace ol {

class Input {
 public:
  // `file` stands before a record.
  Input(dfuFile* file, bool text, int version);
  Input(const Input&) = delete;
  Input& operator=(const Input&) = delete;

  Tag next();
  Tag tag() const { return tag_; }
  template <class Record>
  bool read(Record* record) {
    assert(record->tag == tag_);
    return readFields([record](Fields& fields) { record->describe(fields); });
  }
  bool good() const { return good_; }

  int section = 0;                   // the one that is being read
  std::vector<std::string> symbols;  // binary files: the shared texts

 private:
  bool readFields(const std::function<void(Fields& fields)>& describe);
  bool findBinary();
  bool findText();

  dfuFile* file_;
  bool text_;
  int version_;
  bool good_ = true;
  bool unread_ = false;  // the fields of the record that next() found
  Tag tag_ = Tag::end;
  std::string bytes_;                 // binary: the record's own fields
  std::vector<dfuKeyword> keywords_;  // text
  int64_t textSize_ = 0;
};

}  // namespace ol
