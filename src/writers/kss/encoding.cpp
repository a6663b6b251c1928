#include "writers/kss/encoding.h"

#include <bit>
#include <cstdio>
#include <cstring>

#include "foundation/dfu/file.h"
#include "platform/plat/text.h"

namespace kss {
namespace {

static_assert(std::endian::native == std::endian::little);

template <class T>
void AppendRaw(std::string* bytes, const T* values, size_t count) {
  bytes->append(reinterpret_cast<const char*>(values), count * sizeof(T));
}

int BytesOf(uint32_t value) { return (std::bit_width(value) + 7) / 8; }

// Control bytes have no place in XML, and neither have bytes that aren't UTF-8.
std::string Escape(std::string_view text) {
  std::string result;
  const bool utf8 = plat::IsUtf8(text);
  for (const char c : text) {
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
      case '\t':
        result += "&#9;";
        break;
      case '\n':
        result += "&#10;";
        break;
      case '\r':
        result += "&#13;";
        break;
      default: {
        const auto byte = static_cast<uint8_t>(c);
        result += byte < 0x20 || (byte >= 0x80 && !utf8) ? '?' : c;
      }
    }
  }
  return result;
}

template <class T>
std::string Join(const char* format, const T* values, size_t count) {
  std::string text;
  for (size_t i = 0; i < count; i++) {
    char number[40];
    snprintf(number, sizeof number, format, static_cast<double>(values[i]));
    if (i > 0) text += ',';
    text += number;
  }
  return text;
}

bool Put(Output* output, const std::string& bytes) {
  return dfuFileWrite(output->file, static_cast<int64_t>(bytes.size()), 1, bytes.data()) == 0;
}

}  // namespace

void AppendVariable(std::string* bytes, uint32_t value) {
  for (; value >= 0x80; value >>= 7) *bytes += static_cast<char>(value | 0x80);
  *bytes += static_cast<char>(value);
}

void Symbols::Offer(const char* text) {
  const std::string_view key = text ? text : "";
  if (key.size() < 3) return;
  const auto found = seen_.find(key);
  if (found == seen_.end()) {
    seen_.emplace(key, -1);
  } else if (found->second < 0) {
    found->second = static_cast<int>(list_.size());
    list_.push_back(&found->first);
    std::string length;
    AppendVariable(&length, static_cast<uint32_t>(key.size()));
    bytes_ += static_cast<uint32_t>(length.size() + key.size());
  }
}

int Symbols::Find(const char* text) const {
  const auto found = seen_.find(std::string_view(text ? text : ""));
  return found == seen_.end() ? -1 : found->second;
}

void Element::XmlAttribute(const char* name, std::string_view escaped) {
  body_.append(" ").append(name).append("=\"").append(escaped).append("\"");
}

void Element::BinaryInteger(uint32_t value) { AppendVariable(&body_, value); }

void Element::BinaryText(std::string_view text) {
  BinaryInteger(static_cast<uint32_t>(text.size() * 2));
  body_ += text;
}

void Element::Integer(uint32_t mask, const char* name, uint32_t value) {
  mask_ |= mask;
  if (output_.xml) {
    XmlAttribute(name, std::to_string(static_cast<int32_t>(value)));
  } else {
    BinaryInteger(value);
  }
}

void Element::Flag(uint32_t mask, const char* name) {
  mask_ |= mask;
  if (output_.xml) XmlAttribute(name, "true");
}

void Element::Floats(uint32_t mask, const char* name, std::span<const float> values) {
  mask_ |= mask;
  if (output_.xml) {
    XmlAttribute(name, Join("%.8g", values.data(), values.size()));
  } else {
    AppendRaw(&body_, values.data(), values.size());
  }
}

void Element::Translation(uint32_t mask, const char* name, const double vector[3]) {
  mask_ |= mask;
  if (output_.xml) {
    XmlAttribute(name, Join("%.16g", vector, 3));
  } else {
    AppendRaw(&body_, vector, 3);
  }
}

void Element::Orientation(uint32_t mask, const char* name, const double rotation[9]) {
  mask_ |= mask;
  if (output_.xml) {
    XmlAttribute(name, Join("%.8g", rotation, 9));
  } else if (output_.doubleOrientation) {
    AppendRaw(&body_, rotation, 9);
  } else {
    float single[9];
    for (int i = 0; i < 9; i++) single[i] = static_cast<float>(rotation[i]);
    AppendRaw(&body_, single, 9);
  }
}

void Element::Text(uint32_t mask, const char* name, const char* text) {
  mask_ |= mask;
  const std::string_view value = text ? text : "";
  if (output_.xml) {
    XmlAttribute(name, Escape(value));
  } else {
    BinaryText(value);
  }
}

void Element::SymbolText(uint32_t mask, const char* name, const char* text) {
  const int symbol = output_.xml ? -1 : output_.symbols.Find(text);
  if (symbol < 0) {
    Text(mask, name, text);
    return;
  }
  mask_ |= mask;
  BinaryInteger(static_cast<uint32_t>(symbol) * 2 + 1);
}

void Element::SymbolDefinition(std::string_view text) {
  BinaryInteger(static_cast<uint32_t>(text.size()));
  body_ += text;
}

void Element::TextList(const char* name, std::span<const std::string> texts) {
  std::string joined;
  for (const std::string& text : texts) {
    if (!output_.xml) BinaryText(text);
    if (output_.xml) joined.append(joined.empty() ? "" : ",").append(Escape(text));
  }
  if (output_.xml && !texts.empty()) XmlAttribute(name, joined);
}

void Element::PairList(const char* name, std::span<const std::string> texts, const char* numberName,
                       std::span<const uint32_t> numbers) {
  if (output_.xml) {
    TextList(name, texts);
    std::string joined;
    for (const uint32_t number : numbers) {
      joined.append(joined.empty() ? "" : ",").append(std::to_string(number));
    }
    XmlAttribute(numberName, joined);
    return;
  }
  for (size_t i = 0; i < texts.size(); i++) {
    BinaryText(texts[i]);
    BinaryInteger(numbers[i]);
  }
}

bool Element::Write(bool children) {
  std::string bytes;
  if (output_.xml) {
    bytes.append(output_.indentation, ' ').append("<").append(tag_.name).append(body_);
    bytes += children ? ">\n" : "/>\n";
    if (children) output_.indentation += 2;
    return Put(&output_, bytes);
  }
  const auto length = static_cast<uint32_t>(body_.size());
  const int length_bytes = BytesOf(length);
  const int mask_bytes = BytesOf(mask_);
  const auto word =
      static_cast<uint16_t>(tag_.code | length_bytes << 9 | mask_bytes << 12 | int{children} << 15);
  AppendRaw(&bytes, &word, 1);
  bytes.append(reinterpret_cast<const char*>(&length), length_bytes);
  bytes.append(reinterpret_cast<const char*>(&mask_), mask_bytes);
  return Put(&output_, bytes.append(body_));
}

bool End(Output* output, const Tag& tag) {
  if (!output->xml) return Put(output, std::string(2, '\0'));
  output->indentation -= 2;
  return Put(output, std::string(output->indentation, ' ') + "</" + tag.name + ">\n");
}

}  // namespace kss
