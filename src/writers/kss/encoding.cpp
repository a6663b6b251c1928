/*
 * Turns the values of one element into bytes and writes them to the output file, in binary or XML
 * form. Each value is appended to the body as it is added, and write() then puts the tag in front,
 * because the binary head holds the body's length and the mask, which are complete only at that
 * point. In the binary form a repeated text becomes an index into the symbol table, so texts must
 * be offered to Symbols before the elements that use them are written. An element written with
 * children raises the XML indentation and end() lowers it again, so the two calls must pair up.
 */
#include "writers/kss/encoding.h"

#include <bit>
#include <cassert>
#include <cstdio>
#include <cstring>

#include "foundation/dfu/file.h"
#include "foundation/dpg/convert.h"

namespace kss {
namespace {

// appendRaw() and write() copy numbers as they lie in memory, and the file wants the low byte
// first.
static_assert(std::endian::native == std::endian::little);

template <class T>
void appendRaw(std::string* bytes, const T* values, size_t count) {
  bytes->append(reinterpret_cast<const char*>(values), count * sizeof(T));
}

// Counts the bytes that a number needs without its leading zero bytes: 0 needs none, 255 needs 1,
// and 256, with nine bits, needs (9 + 7) / 8 = 2.
int bytesOf(uint32_t value) { return (std::bit_width(value) + 7) / 8; }

// Replaces the characters in a text that have a special meaning in an XML attribute, such as '<' by
// "&lt;". Control bytes aren't allowed in XML and become '?'.
std::string escape(std::string_view text) {
  std::string result;
  for (const char c : charactersOf(text)) {
    switch (c) {
      case '"':
        result += "&quot;";
        break;
      case '&':
        result += "&amp;";
        break;
      case '<':
        result += "&lt;";
        break;
      // An XML reader turns a plain tab or line break in an attribute into a space, so these
      // become character references.
      case '\t':
        result += "&#9;";
        break;
      case '\n':
        result += "&#10;";
        break;
      case '\r':
        result += "&#13;";
        break;
      default:
        // Without the cast, the bytes of a non-ASCII character would be negative where char is
        // signed, and would become '?'.
        result += static_cast<uint8_t>(c) < 0x20 ? '?' : c;
    }
  }
  return result;
}

template <class T>
std::string join(const char* format, const T* values, size_t count) {
  std::string text;
  for (size_t i = 0; i < count; i++) {
    char number[40];
    snprintf(number, sizeof number, format, static_cast<double>(values[i]));
    if (i > 0) text += ',';
    text += number;
  }
  return text;
}

bool put(Output* output, const std::string& bytes) {
  return dfuFileWrite(output->file, static_cast<int64_t>(bytes.size()), 1, bytes.data()) == 0;
}

}  // namespace

std::string charactersOf(std::string_view text) {
  std::string result = dpgUtf8Mend(text);
  for (const char* none : {"\xEF\xBF\xBE", "\xEF\xBF\xBF"}) {
    for (size_t at = 0; (at = result.find(none, at)) != std::string::npos;) {
      result.replace(at, strlen(none), "?");
    }
  }
  return result;
}

void appendVariable(std::string* bytes, uint32_t value) {
  // The cast keeps the low eight bits. 300 becomes 0xAC, its low seven bits with bit 7 set, and
  // then 300 >> 7 = 2.
  for (; value >= 0x80; value >>= 7) *bytes += static_cast<char>(value | 0x80);
  *bytes += static_cast<char>(value);
}

void Symbols::offer(const char* text) {
  const std::string_view key = text ? text : "";
  if (key.size() < 3) return;
  const auto found = seen_.find(key);
  if (found == seen_.end()) {
    seen_.emplace(key, -1);
  } else if (found->second < 0) {
    // A text enters the table when it is offered for the second time. The list can point to the
    // keys because an unordered_map doesn't move them when it grows.
    found->second = static_cast<int>(list_.size());
    list_.push_back(&found->first);
    std::string length;
    appendVariable(&length, static_cast<uint32_t>(key.size()));
    bytes_ += static_cast<uint32_t>(length.size() + key.size());
  }
}

int Symbols::find(const char* text) const {
  const auto found = seen_.find(std::string_view(text ? text : ""));
  return found == seen_.end() ? -1 : found->second;
}

void Element::escaped(const char* name, std::string_view value) {
  body_.append(" ").append(name).append("=\"").append(value).append("\"");
}

void Element::binaryInteger(uint32_t value) { appendVariable(&body_, value); }

void Element::binaryText(std::string_view text) {
  // The doubled length leaves bit 0 clear, which tells a text from a symbol: a text of 3 bytes
  // starts with 6, while symbol 3 is written as 7.
  binaryInteger(static_cast<uint32_t>(text.size() * 2));
  body_ += dpgUtf8Mend(text);
}

void Element::integer(uint32_t mask, const char* name, uint32_t value) {
  mark(mask);
  if (output_.xml) {
    // A negative number arrives as a large unsigned one: 0xFFFFFFFF is -1 in XML and takes five
    // bytes in the binary form.
    escaped(name, std::to_string(static_cast<int32_t>(value)));
  } else {
    binaryInteger(value);
  }
}

void Element::flag(uint32_t mask, const char* name) {
  mark(mask);
  if (output_.xml) escaped(name, "true");
}

void Element::floats(uint32_t mask, const char* name, std::span<const float> values) {
  mark(mask);
  if (output_.xml) {
    escaped(name, join("%.8g", values.data(), values.size()));
  } else {
    appendRaw(&body_, values.data(), values.size());
  }
}

void Element::translation(uint32_t mask, const char* name, const double vector[3]) {
  mark(mask);
  if (output_.xml) {
    escaped(name, join("%.16g", vector, 3));
  } else {
    appendRaw(&body_, vector, 3);
  }
}

void Element::orientation(uint32_t mask, const char* name, const double rotation[9]) {
  mark(mask);
  if (output_.xml) {
    escaped(name, join("%.8g", rotation, 9));
  } else if (output_.doubleOrientation) {
    appendRaw(&body_, rotation, 9);
  } else {
    float single[9];
    for (int i = 0; i < 9; i++) single[i] = static_cast<float>(rotation[i]);
    appendRaw(&body_, single, 9);
  }
}

void Element::text(uint32_t mask, const char* name, const char* text) {
  mark(mask);
  const std::string_view value = text ? text : "";
  if (output_.xml) {
    escaped(name, escape(value));
  } else {
    binaryText(value);
  }
}

void Element::symbolText(uint32_t mask, const char* name, const char* value) {
  const int symbol = output_.xml ? -1 : output_.symbols.find(value);
  if (symbol < 0) {
    // text() marks the attribute itself. Marking it here as well would break the rule that the
    // bits ascend.
    text(mask, name, value);
    return;
  }
  mark(mask);
  binaryInteger(static_cast<uint32_t>(symbol) * 2 + 1);
}

void Element::symbolDefinition(std::string_view text) {
  binaryInteger(static_cast<uint32_t>(text.size()));
  body_ += dpgUtf8Mend(text);
}

void Element::textList(const char* name, std::span<const std::string> texts) {
  std::string joined;
  for (const std::string& text : texts) {
    if (!output_.xml) binaryText(text);
    if (output_.xml) joined.append(joined.empty() ? "" : ",").append(escape(text));
  }
  if (output_.xml && !texts.empty()) escaped(name, joined);
}

void Element::pairList(const char* name, std::span<const std::string> texts, const char* numberName,
                       std::span<const uint32_t> numbers) {
  if (output_.xml) {
    textList(name, texts);
    std::string joined;
    for (const uint32_t number : numbers) {
      joined.append(joined.empty() ? "" : ",").append(std::to_string(number));
    }
    escaped(numberName, joined);
    return;
  }
  for (size_t i = 0; i < texts.size(); i++) {
    binaryText(texts[i]);
    binaryInteger(numbers[i]);
  }
}

bool Element::write(bool children) {
  std::string bytes;
  if (output_.xml) {
    bytes.append(output_.indentation, ' ').append("<").append(tag_.name).append(body_);
    bytes += children ? ">\n" : "/>\n";
    if (children) output_.indentation += 2;
    return put(&output_, bytes);
  }
  const auto length = static_cast<uint32_t>(body_.size());
  const int lengthBytes = bytesOf(length);
  const int maskBytes = bytesOf(mask_);
  // A body of 300 bytes with code 0x2b, an empty mask and no children gives 0x2b | 2 << 9 =
  // 0x042b, followed by the length as the bytes 2c 01.
  const auto word =
      static_cast<uint16_t>(tag_.code | lengthBytes << 9 | maskBytes << 12 | int{children} << 15);
  appendRaw(&bytes, &word, 1);
  bytes.append(reinterpret_cast<const char*>(&length), lengthBytes);
  bytes.append(reinterpret_cast<const char*>(&mask_), maskBytes);
  return put(&output_, bytes.append(body_));
}

bool end(Output* output, const Tag& tag) {
  if (!output->xml) return put(output, std::string(2, '\0'));
  assert(output->indentation >= 2);
  output->indentation -= 2;
  return put(output, std::string(output->indentation, ' ') + "</" + tag.name + ">\n");
}

}  // namespace kss
