#include "writers/ol/records/input.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>

#include "foundation/dfu/parse.h"

namespace ol {
namespace {

constexpr uint32_t kChunk = 1 << 20;  // what a damaged size allocates beyond the data

// Tokens of the text form; those below are single characters.
constexpr int32_t kFirstKeyword = 257;
constexpr int32_t keyword(Tag tag) { return kFirstKeyword + static_cast<int32_t>(tag); }

class BinaryFields final : public Fields {
 public:
  BinaryFields(std::string_view bytes, const std::vector<std::string>& symbols, int version,
               int section, Tag record)
      : Fields(version, section, record), bytes_(bytes), symbols_(symbols) {}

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

  bool good = true;

 private:
  void transfer(Tag, Values values, Layout) override {
    std::visit([&](auto list) { get(list); }, values);
  }
  bool fits(int64_t count, int64_t size) override {
    good = good && count >= 0 && count <= available() / std::max<int64_t>(size, 1);
    return good;
  }
  int64_t available() const { return static_cast<int64_t>(bytes_.size()); }

  template <class T>
  void take(T* values, size_t count) {
    if (!fits(static_cast<int64_t>(count), sizeof(T)) || count == 0) return;
    memcpy(values, bytes_.data(), count * sizeof(T));
    bytes_.remove_prefix(count * sizeof(T));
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
        good = false;
      }
    }
  }
  // `size` bytes that end with a zero; none for 0.
  Text string(int64_t size) {
    if (!fits(size, 1) || size == 0) return std::nullopt;
    const std::string_view text = bytes_.substr(0, size);
    bytes_.remove_prefix(size);
    return std::string(text.substr(0, text.find('\0')));
  }

  std::string_view bytes_;
  const std::vector<std::string>& symbols_;
};

class TextFields final : public Fields {
 public:
  TextFields(dfuFile* file, int64_t size, int version, int section, Tag record)
      : Fields(version, section, record), file_(file), size_(size) {}

  void choice(Tag tag, std::span<const Tag> names, uint8_t& place) override {
    if (!start(tag)) return;
    const int32_t token = dfuFileParseToken(file_);
    const auto found =
        std::find_if(names.begin(), names.end(), [=](Tag name) { return keyword(name) == token; });
    good = found != names.end();
    if (good) place = static_cast<uint8_t>(found - names.begin());
    expect('}');
  }
  void rest(std::vector<uint32_t>& numbers, int) override {
    numbers.clear();
    while (good && dfuFileParseToken(file_) == DFU_PARSE_NUMBER) {
      numbers.push_back(0);
      get(&numbers.back());
    }
    dfuFileParsePushBack(file_);  // what ends the record
  }

  bool good = true;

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
  // The smallest value takes a character and one that ends it.
  bool fits(int64_t count, int64_t) override {
    good = good && count >= 0 && count <= (size_ - dfuFileTell(file_)) / 2;
    return good;
  }

  bool expect(int32_t token) {
    good = good && dfuFileParseToken(file_) == token;
    return good;
  }
  // Some files call a line style "id".
  bool start(Tag tag) {
    const int32_t token = good ? dfuFileParseToken(file_) : +DFU_PARSE_ERROR;
    good = token == keyword(tag) || (tag == Tag::lineStyle && token == keyword(Tag::id));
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
    if (dfuFileParseToken(file_) == DFU_PARSE_STRING) {
      *text = dfuFileParseTokenText(file_);
    } else {
      dfuFileParsePushBack(file_);
    }
  }

  // The number of the current token.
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

Input::Input(dfuFile* file, bool text, int version) : file_(file), text_(text), version_(version) {
  if (!text) return;
  for (int i = 0; i <= static_cast<int>(Tag::maximum); i++) {
    const auto tag = static_cast<Tag>(i);
    keywords_.push_back({keyword(tag), 0, name(tag)});
  }
  keywords_.push_back({0, 0, ""});
  textSize_ = dfuFileSize(file);
  dfuFileParseAttach(file, DFU_ESCAPES | DFU_LOCALE, " ,:\t\n\r\x1a\f", nullptr,
                     " ,:\t\n\r\x1a\f{}()", keywords_.data());
  dfuFileParseAddComment(file, "(", ")");
  dfuFileParseAddComment(file, "/*", "*/");
  dfuFileParseAddComment(file, "//", nullptr);
}

Tag Input::next() {
  assert(!unread_);
  tag_ = Tag::end;
  good_ = good_ && (text_ ? findText() : findBinary());
  if (!good_) tag_ = Tag::end;
  unread_ = tag_ != Tag::end;
  return tag_;
}

bool Input::findBinary() {
  uint32_t words[2];  // tag and size
  if (dfuFileRead(file_, 1, sizeof words, words) != 0 || !fromWord(words[0], &tag_)) return false;
  bytes_.clear();
  while (bytes_.size() < words[1]) {
    const size_t start = bytes_.size();
    bytes_.resize(std::min<size_t>(words[1], start + kChunk));
    if (dfuFileRead(file_, bytes_.size() - start, 1, &bytes_[start]) != 0) return false;
  }
  return true;
}

bool Input::findText() {
  const int32_t token = dfuFileParseToken(file_);
  if (token == '}') return true;
  if (token <= keyword(Tag::end)) return false;
  tag_ = static_cast<Tag>(token - kFirstKeyword);
  return dfuFileParseExpect(file_, '{') == 0;
}

bool Input::readFields(const std::function<void(Fields& fields)>& describe) {
  unread_ = false;
  if (!good_) return false;
  if (text_) {
    TextFields fields(file_, textSize_, version_, section, tag_);
    describe(fields);
    // The header of a text file holds the version, though it is no container.
    const bool open = isContainer(tag_) || tag_ == Tag::header;
    good_ = fields.good && (open || dfuFileParseExpect(file_, '}') == 0);
  } else {
    BinaryFields fields(bytes_, symbols, version_, section, tag_);
    describe(fields);
    good_ = fields.good;
  }
  return good_;
}

}  // namespace ol
