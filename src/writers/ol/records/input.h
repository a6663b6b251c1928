// Reads the records of a shape file: next() finds one, read() or skip() must take it, and the
// records within it follow until next() answers Tag::end.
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
// Records that nobody knows are skipped with a warning. Any other failure is reported once, with its
// place; from then on next() answers Tag::end, so test good() before what was read counts as whole.
// Nothing is allocated for counts that the file can't hold.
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
  // `file` stands before a record. Its byte order is that of binary records.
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
  // The same, but a record that makes no sense is only reported, and reading goes on behind it.
  template <class Record>
  bool readIfSound(Record* record) {
    assert(record->tag == tag_);
    return readFields([record](Fields& fields) { record->describe(fields); }, false);
  }
  void skip();            // with all records within it
  void skipUnexpected();  // the same, and warns that it has no place here
  bool good() const { return good_; }

  // What the last record says can't be: reports its place and ends the reading. Returns false.
  bool refuse();

  int section = 0;                   // the one that is being read
  std::vector<std::string> symbols;  // binary files: the shared texts

  // As the file's version record says.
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
  bool unread_ = false;  // the fields of the record that next() found
  Tag tag_ = Tag::end;
  uint32_t code_ = 0;                 // binary: of the record that was found last
  int64_t place_ = 0;                 // ... and where its fields start
  std::string bytes_;                 // ... and they themselves
  std::vector<dfuKeyword> keywords_;  // text
  int64_t textSize_ = 0;
};

}  // namespace ol
