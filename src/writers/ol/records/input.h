// Reads the records of a shape file. next() finds a record, then read() or skip() must be called
// for it. The records nested in it follow until next() returns Tag::end.
//
//   while (input.next() != Tag::end) {
//     if (input.tag() != Tag::face) {
//       input.skipUnexpected();
//       continue;
//     }
//     FaceRecord face;
//     if (!input.read(&face)) return false;
//     readWithinFace(&input);
//   }
//   return input.good();
//
// Unknown records are skipped with a warning. Any other error is reported once, with its position
// in the file, and then next() always returns Tag::end. So check good() before you treat the data
// as complete. No memory is allocated for counts that are too large for the file.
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
  // Reads records from `file`, which must be positioned before a record and must have the byte
  // order of the binary records. `text` is true for the text form.
  Input(dfuFile* file, bool text, int version);
  Input(const Input&) = delete;
  Input& operator=(const Input&) = delete;

  Tag next();
  Tag tag() const { return tag_; }
  template <class Record>
  bool read(Record* record) {
    assert(record->tag == tag_);
    return readFields([record](Fields& fields) { record->describe(fields); }, true);
  }
  // Reads the fields of the present record. If they are invalid, reports that and returns false,
  // but the next records can still be read. After an error in read(), they can't.
  template <class Record>
  bool readIfSound(Record* record) {
    assert(record->tag == tag_);
    return readFields([record](Fields& fields) { record->describe(fields); }, false);
  }
  void skip();            // skips a record and all records nested in it
  void skipUnexpected();  // like skip(), but warns that the record isn't expected here
  bool good() const { return good_; }

  // Call this if the record that was read last contains impossible values. Reports the record's
  // position and ends the reading. Always returns false.
  bool refuse();

  int section = 0;                   // number of the current section
  std::vector<std::string> symbols;  // texts that a binary file stores once for several places

  // The version that the file's version record states. Without such a record, the version that was
  // passed to the constructor.
  int majorVersion;
  int minorVersion = 0;

 private:
  bool readFields(const std::function<void(Fields& fields)>& describe, bool needed);
  bool readText(const std::function<void(Fields& fields)>& describe, bool needed);
  bool findBinary();
  bool findText();
  bool readHead(uint32_t* word, uint32_t* size);
  bool skipBinary(uint32_t word, uint32_t size);
  bool skipBraces(int open);
  void reportPlace(const char* token);
  void warnOfPlace(const char* token);
  bool fail();

  dfuFile* file_;
  bool text_;
  int version_;
  bool good_ = true;
  bool unread_ = false;  // next() has found a record whose fields haven't been read yet
  Tag tag_ = Tag::end;
  uint32_t code_ = 0;                 // binary files: code of the current record
  int64_t place_ = 0;                 // binary files: offset of its fields
  std::string bytes_;                 // binary files: its fields
  std::vector<dfuKeyword> keywords_;  // used in text files
  int64_t textSize_ = 0;
};

}  // namespace ol
