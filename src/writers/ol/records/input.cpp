#include "writers/ol/records/input.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>

#include "foundation/dfu/parse.h"
#include "foundation/dpg/error.h"

namespace ol {
namespace {

// Memory for a section is allocated in steps of this size, so a damaged size can't make the program
// allocate much more than the file contains.
constexpr uint32_t kChunk = 1 << 20;

// Sizes in bytes of the record for an edge, which has an index and two numbers. The numbers have
// double precision only in the section with exact geometry; elsewhere the first size is right. But
// files of version 8.0 state the second size there, too.
constexpr uint32_t kEdgeSize = 12, kEdgeSizeWithDoubles = 20;

// In the text form, the tokenizer numbers the keywords from here on; lower numbers stand for single
// characters.
constexpr int32_t kFirstKeyword = 257;
constexpr int32_t keyword(Tag tag) { return kFirstKeyword + static_cast<int32_t>(tag); }

class BinaryInput final : public Fields {
 public:
  BinaryInput(std::string_view bytes, bool swapped, const std::vector<std::string>& symbols,
              int version, int section, Tag record)
      : Fields(version, section, record), bytes_(bytes), swapped_(swapped), symbols_(symbols) {
    if (record == Tag::edge) doubles_ = bytes.size() >= kEdgeSizeWithDoubles;
  }

  void choice(Tag, std::span<const Tag> names, uint8_t& place) override {
    uint8_t code = 0;
    take(&code, 1);
    if (code < names.size()) {
      place = code;
    } else {
      good = false;
    }
  }
  void rest(std::vector<uint32_t>& numbers, int) override {
    numbers.resize(good ? bytes_.size() / sizeof(uint32_t) : 0);
    take(numbers.data(), numbers.size());
  }
  int64_t bytesLeft() const override { return static_cast<int64_t>(bytes_.size()); }

  bool good = true;

 private:
  void transfer(Tag, Values values, Layout) override {
    std::visit([&](auto list) { get(list); }, values);
  }
  bool fits(int64_t count, int64_t size) override {
    good = good && count >= 0 && count <= bytesLeft() / std::max<int64_t>(size, 1);
    return good;
  }

  template <class T>
  void take(T* values, size_t count) {
    if (!fits(static_cast<int64_t>(count), sizeof(T)) || count == 0) return;
    memcpy(values, bytes_.data(), count * sizeof(T));
    bytes_.remove_prefix(count * sizeof(T));
    if (!swapped_ || sizeof(T) == 1) return;
    for (size_t i = 0; i < count; i++) {
      const auto bytes = reinterpret_cast<char*>(&values[i]);
      std::reverse(bytes, bytes + sizeof(T));
    }
  }

  template <class T>
  void get(std::span<T> values) {
    take(values.data(), values.size());
  }
  void get(std::span<double> values) {
    if (doubles()) return take(values.data(), values.size());
    for (double& value : values) {
      float single = 0;
      take(&single, 1);
      value = single;
    }
  }
  void get(std::span<Text> texts) {
    for (Text& text : texts) {
      int32_t size = 0;
      take(&size, 1);
      text = string(size);
    }
  }
  void get(std::span<SharedText> texts) {
    for (auto& [text] : texts) {
      uint32_t code = 0;
      take(&code, 1);
      if (code % 2 == 0) {
        text = string(code / 2);
      } else if (code / 2 < symbols_.size()) {
        text = symbols_[code / 2];
      } else {
        dpgWarning(1, "Symbol index %u out of range (%zu)\n", code / 2, symbols_.size());
        good = false;
      }
    }
  }
  // Reads a text of `size` bytes with a terminating zero. A size of 0 stands for no text.
  Text string(int64_t size) {
    if (!fits(size, 1) || size == 0) return std::nullopt;
    const std::string_view text = bytes_.substr(0, size);
    bytes_.remove_prefix(size);
    return std::string(text.substr(0, text.find('\0')));
  }

  std::string_view bytes_;
  bool swapped_;
  const std::vector<std::string>& symbols_;
};

class TextInput final : public Fields {
 public:
  TextInput(dfuFile* file, int64_t size, int version, int section, Tag record)
      : Fields(version, section, record), file_(file), size_(size) {}

  void choice(Tag tag, std::span<const Tag> names, uint8_t& place) override {
    if (!start(tag)) return;
    const int32_t word = token();
    const auto found =
        std::find_if(names.begin(), names.end(), [=](Tag name) { return keyword(name) == word; });
    good = found != names.end();
    if (good) place = static_cast<uint8_t>(found - names.begin());
    expect('}');
  }
  void rest(std::vector<uint32_t>& numbers, int) override {
    numbers.clear();
    while (good && token() == DFU_PARSE_NUMBER) {
      numbers.push_back(0);
      get(&numbers.back());
    }
    giveBack();  // the token that ends the record
  }
  void close() { expect('}'); }

  bool good = true;
  int openBraces = 1;  // including the opening brace of the record itself

 private:
  void transfer(Tag tag, Values values, Layout layout) override {
    std::visit(
        [&](auto list) {
          for (size_t i = 0; i < list.size(); i += layout.width) {
            if (!start(tag)) return;
            for (auto& value : list.subspan(i, layout.width)) take(&value);
            expect('}');
          }
        },
        values);
  }
  // Returns false if the rest of the file is too short for `count` values. Each value takes at
  // least one character and a separator.
  bool fits(int64_t count, int64_t) override {
    good = good && count >= 0 && count <= (size_ - dfuFileTell(file_)) / 2;
    return good;
  }

  static int braces(int32_t token) { return (token == '{') - (token == '}'); }
  int32_t token() {
    const int32_t token = dfuFileParseToken(file_);
    openBraces += braces(token);
    return token;
  }
  void giveBack() {
    openBraces -= braces(file_->token.type);
    dfuFileParsePushBack(file_);
  }

  bool expect(int32_t wanted) {
    good = good && token() == wanted;
    return good;
  }
  // Reads the name of the field `tag` and the opening brace. Returns false if something else comes
  // next. In some files the field lineStyle is called "id".
  bool start(Tag tag) {
    if (!good) return false;
    const int32_t word = token();
    good = word == keyword(tag) || (tag == Tag::lineStyle && word == keyword(Tag::id));
    return expect('{');
  }

  template <class T>
  void take(T* value) {
    if (expect(DFU_PARSE_NUMBER)) get(value);
  }
  void take(SharedText* shared) { take(&shared->text); }
  void take(Text* text) {
    if (!good) return;
    text->reset();
    if (token() == DFU_PARSE_STRING) {
      *text = dfuFileParseTokenText(file_);
    } else {
      giveBack();
    }
  }

  // Converts the number that was read last to the type T. Fails if it doesn't fit into that type.
  template <class T>
  void get(T* value) {
    const double number = file_->token.number;
    good = number >= std::numeric_limits<T>::lowest() && number <= std::numeric_limits<T>::max() &&
           (!std::is_integral_v<T> || number == std::trunc(number));
    if (good) *value = static_cast<T>(number);
  }

  dfuFile* file_;
  int64_t size_;
};

}  // namespace

Input::Input(dfuFile* file, bool text, int version)
    : majorVersion(version), file_(file), text_(text), version_(version) {
  if (!text) return;
  for (int i = 0; i <= static_cast<int>(Tag::maximum); i++) {
    const auto tag = static_cast<Tag>(i);
    keywords_.push_back({keyword(tag), 0, name(tag)});
  }
  keywords_.push_back({0, 0, ""});
  textSize_ = dfuFileSize(file);
  dfuFileParseAttach(file, DFU_ESCAPES, " ,:\t\n\r\x1a\f", nullptr, " ,:\t\n\r\x1a\f{}()",
                     keywords_.data());
  dfuFileParseAddComment(file, "(", ")");
  dfuFileParseAddComment(file, "/*", "*/");
  dfuFileParseAddComment(file, "//", nullptr);
}

Tag Input::next() {
  assert(!unread_);
  tag_ = Tag::end;
  if (good_ && !(text_ ? findText() : findBinary())) fail();
  if (!good_) tag_ = Tag::end;
  unread_ = tag_ != Tag::end;
  return tag_;
}

void Input::skip() {
  assert(unread_);
  unread_ = false;
  if (good_ && !(text_ ? skipBraces(1) : skipBinary(word(tag_), 0))) fail();
}

void Input::skipUnexpected() {
  warnOfPlace(name(tag_));
  skip();
}

bool Input::refuse() {
  if (good_) reportPlace(name(tag_));
  good_ = unread_ = false;
  return false;
}

// ---- Binary

bool Input::readHead(uint32_t* word, uint32_t* size) {
  if (dfuFileRead(file_, 1, sizeof *word, word) != 0) return false;
  if (dfuFileRead(file_, 1, sizeof *size, size) != 0) return false;
  code_ = *word & ~kContainerBit;
  place_ = dfuFileTell(file_);
  return *size <= INT32_MAX;
}

bool Input::findBinary() {
  uint32_t word, size;
  if (!readHead(&word, &size)) return false;
  while (!fromWord(word, &tag_)) {
    warnOfPlace("");
    if (!skipBinary(word, size) || !readHead(&word, &size)) return false;
  }
  const bool wrongSize = tag_ == Tag::edge && section < 3 && majorVersion >= 8 &&
                         minorVersion == 0 && size == kEdgeSizeWithDoubles;
  if (wrongSize) size = kEdgeSize;
  bytes_.clear();
  while (bytes_.size() < size) {
    const size_t start = bytes_.size();
    bytes_.resize(std::min<size_t>(size, start + kChunk));
    if (dfuFileRead(file_, bytes_.size() - start, 1, &bytes_[start]) != 0) return false;
  }
  return true;
}

// Skips a record whose head has just been read, and all records nested in it. `word` is the
// record's tag, `size` the number of bytes of its own fields. Returns false after reporting an
// error.
bool Input::skipBinary(uint32_t word, uint32_t size) {
  int64_t depth = 0;
  for (;;) {
    if (dfuFileSkip(file_, size) != 0) {
      dpgError(11124, 1, "Failed to skip tag, aborting\n");
      return false;
    }
    if (word & kContainerBit) depth++;
    if (word == 0) depth--;
    if (depth <= 0) return true;
    if (!readHead(&word, &size)) return false;
  }
}

// ---- Text

bool Input::findText() {
  for (;;) {
    const int32_t token = dfuFileParseToken(file_);
    if (token == '}') return true;
    if (token > keyword(Tag::end)) {
      tag_ = static_cast<Tag>(token - kFirstKeyword);
      return dfuFileParseExpect(file_, '{') == 0;
    }
    if (token != DFU_PARSE_STRING) return false;
    warnOfPlace(dfuFileParseTokenText(file_));
    if (dfuFileParseToken(file_) != '{') {
      dfuFileParsePushBack(file_);
    } else if (!skipBraces(1)) {
      return false;
    }
  }
}

// Skips the rest of a text record in which `open` braces are still open. Returns false if the file
// ends before.
bool Input::skipBraces(int open) {
  while (open > 0) {
    const int32_t token = dfuFileParseToken(file_);
    if (token == DFU_PARSE_END_OF_INPUT || token == DFU_PARSE_ERROR) return false;
    open += (token == '{') - (token == '}');
  }
  return true;
}

// ---- Both forms

bool Input::readFields(const std::function<void(Fields& fields)>& describe, bool needed) {
  unread_ = false;
  if (!good_) return false;
  if (text_) return readText(describe, needed);
  const bool swapped = file_->flags & DFU_SWAPPING;
  BinaryInput fields(bytes_, swapped, symbols, version_, section, tag_);
  describe(fields);
  if (fields.good) return true;
  reportPlace("");
  good_ = !needed;
  return false;
}

bool Input::readText(const std::function<void(Fields& fields)>& describe, bool needed) {
  TextInput fields(file_, textSize_, version_, section, tag_);
  describe(fields);
  // A record of a text file ends with a closing brace. Read that now, unless other records can
  // follow inside this one. The header isn't among the records for which isContainer is true, but
  // the version record stands inside it, so its brace isn't read here either.
  if (!isContainer(tag_) && tag_ != Tag::header) fields.close();
  if (fields.good) return true;
  reportPlace(dfuFileParseTokenText(file_));
  good_ = !needed && skipBraces(fields.openBraces);
  return false;
}

bool Input::fail() {
  if (good_) reportPlace(text_ ? dfuFileParseTokenText(file_) : "");
  good_ = false;
  return false;
}

// Reports an error at the current position in the file. `token` is the text that was found there,
// if it is a text file.
void Input::reportPlace(const char* token) {
  if (text_) {
    dpgError(11123, 1, "Unexpected token \"%.80s\" on line %d of section %d\n", token,
             file_->token.line, section);
  } else {
    dpgError(11122, 1, "Unexpected tag 0x%x at point %lld of section %d\n", code_,
             static_cast<long long>(place_), section);
  }
}

void Input::warnOfPlace(const char* token) {
  if (text_) {
    dpgWarning(1, "Unknown or unexpected token \"%.80s\" on line %d of section %d\n", token,
               file_->token.line, section);
  } else {
    dpgWarning(1, "Unknown or unexpected tag 0x%x at point %lld of section %d\n", code_,
               static_cast<long long>(place_), section);
  }
}

}  // namespace ol
