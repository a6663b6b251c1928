/*
 * Writes records in binary or text form, to memory or to a file. openRecord() runs the description
 * of a record against a Fields class that collects the output, then sends the head followed by the
 * collected fields. The tags of open records form a stack in the Output, which sets the
 * indentation and tells close() what to end. So each openRecord() needs its close(), after the
 * records nested in it.
 */
#include "writers/ol/records/output.h"

#include <algorithm>
#include <bit>
#include <cassert>
#include <cstdio>

#include "foundation/dfu/file.h"

namespace ol {
namespace {

// The binary form copies numbers straight from memory, so the byte order of the machine becomes
// that of the output.
static_assert(std::endian::native == std::endian::little);

void send(Output* output, const std::string& bytes) {
  if (output->memory) {
    output->memory->append(bytes);
    return;
  }
  dfuFileWrite(output->file, static_cast<int64_t>(bytes.size()), 1, bytes.data());
}

class BinaryOutput final : public Fields {
 public:
  BinaryOutput(const Output& output, Tag record)
      : Fields(output.version, output.section, record), output_(output) {}

  // The binary form stores the position in the list of names, so the order of that list is part of
  // the format.
  void choice(Tag, std::span<const Tag>, uint8_t& place) override { append(&place, 1); }
  void rest(std::vector<uint32_t>& numbers, int) override {
    append(numbers.data(), numbers.size());
  }

  std::string bytes;

 private:
  void transfer(Tag, Values values, Layout) override {
    std::visit([&](auto list) { put(list); }, values);
  }
  bool fits(int64_t, int64_t) override { return true; }

  template <class T>
  void append(const T* values, size_t count) {
    bytes.append(reinterpret_cast<const char*>(values), count * sizeof(T));
  }

  template <class T>
  void put(std::span<T> values) {
    append(values.data(), values.size());
  }
  void put(std::span<double> values) {
    if (doubles()) return append(values.data(), values.size());
    for (const double value : values) {
      const auto single = static_cast<float>(value);
      append(&single, 1);
    }
  }
  void put(std::span<Text> texts) {
    for (const Text& text : texts) {
      // The size of the text with its terminating zero; 0 stands for a missing text.
      const auto size = static_cast<uint32_t>(text ? text->size() + 1 : 0);
      append(&size, 1);
      // The size includes the zero that c_str() supplies: "ab" gives 3 and three bytes, an empty
      // text 1 and a single zero byte.
      if (text) append(text->c_str(), size);
    }
  }
  // Writes texts that other records may share. Before each text stands a number: an even one is
  // twice the size of the text, which follows; an odd one is 2 * i + 1 for the text with the index
  // i in the table of shared texts.
  void put(std::span<SharedText> texts) {
    for (const auto& [text] : texts) {
      // Missing and empty texts both become 0 here. "ab" gives 6 and three bytes, or just 11 if it
      // has index 5 in the table.
      uint32_t code = text && !text->empty() ? 2 * static_cast<uint32_t>(text->size() + 1) : 0;
      const auto shared = code ? output_.symbols.find(*text) : output_.symbols.end();
      if (shared != output_.symbols.end()) code = 2 * shared->second + 1;
      append(&code, 1);
      if (code % 2 == 0) append(code ? text->c_str() : "", code / 2);
    }
  }

  const Output& output_;
};

// ---- Text

std::string indentation(size_t depth) { return std::string(std::max<size_t>(1, 2 * depth), ' '); }

std::string withId(Tag tag, int64_t id) {
  return id < 0 ? name(tag) : std::string(name(tag)) + " (" + std::to_string(id) + ")";
}

// Smaller integers such as uint8_t are promoted to this overload, so they appear as numbers and
// not as characters.
std::string shown(int32_t value) { return std::to_string(value); }

// Keeps six significant digits: 0.12345678 becomes 0.123457.
std::string shown(double value) {
  char text[40];
  snprintf(text, sizeof text, "%g", value);
  return text;
}

// A missing text leaves the braces empty, while an empty one is written as a pair of quotes, so
// that TextInput can tell them apart.
std::string shown(const Text& text) {
  if (!text) return "";
  std::string quoted = "\"";
  for (const char c : *text) {
    if (c == '"' || c == '\\') quoted += '\\';
    quoted += c;
  }
  return quoted + '"';
}

std::string shown(const SharedText& shared) { return shown(shared.text); }

class TextOutput final : public Fields {
 public:
  // The record isn't on the stack yet while its fields are described, hence the additional level.
  TextOutput(const Output& output, Tag record)
      : Fields(output.version, output.section, record),
        indentation_(indentation(output.open.size() + 1)) {}

  void choice(Tag tag, std::span<const Tag> names, uint8_t& place) override {
    line(tag, -1, name(names[place]));
  }
  void rest(std::vector<uint32_t>& numbers, int perLine) override {
    for (size_t i = 0; i < numbers.size(); i++) {
      // With 3 per line, 7 numbers give lines of 3, 3 and 1; with 0, all stay on one line.
      const bool newLine = i == 0 || (perLine > 0 && i % perLine == 0);
      if (i > 0) bytes += newLine ? ",\n" : ", ";
      if (newLine) bytes += indentation_;
      bytes += std::to_string(numbers[i]);
    }
    bytes += '\n';
  }

  std::string bytes;

 private:
  void transfer(Tag tag, Values values, Layout layout) override {
    std::visit(
        [&](auto list) {
          // Each row gets its own line: 6 numbers of width 3 give rows 0 and 1. The size must be a
          // multiple of the width, or subspan() would reach past the end.
          for (size_t i = 0; i < list.size(); i += layout.width) {
            std::string row;
            for (auto& value : list.subspan(i, layout.width)) {
              row.append(&value == &list[i] ? "" : ", ").append(shown(value));
            }
            line(tag, layout.numbered ? static_cast<int64_t>(i / layout.width) : -1, row);
          }
        },
        values);
  }
  bool fits(int64_t, int64_t) override { return true; }

  void line(Tag tag, int64_t id, const std::string& value) {
    bytes.append(indentation_).append(withId(tag, id)).append(" { ").append(value).append(" }\n");
  }

  std::string indentation_;
};

}  // namespace

void openRecord(Output* output, Tag tag, int32_t id,
                const std::function<void(Fields& fields)>& describe) {
  if (output->text) {
    TextOutput fields(*output, tag);
    describe(fields);
    send(output, indentation(output->open.size()) + withId(tag, id) + " {\n");
    send(output, fields.bytes);
  } else {
    BinaryOutput fields(*output, tag);
    // The fields must be complete before the head is sent, because the head contains their size.
    describe(fields);
    const uint32_t words[] = {word(tag), static_cast<uint32_t>(fields.bytes.size())};
    send(output, {reinterpret_cast<const char*>(words), sizeof words});
    send(output, fields.bytes);
  }
  output->open.push_back(tag);
}

void close(Output* output) {
  assert(!output->open.empty());
  const Tag tag = output->open.back();
  output->open.pop_back();
  if (output->text) {
    send(output, indentation(output->open.size()) + "}\n");
  } else if (isContainer(tag)) {
    // A head with tag 0 and size 0 ends a container; Input::skipBinary() counts these to find the
    // end of nested records. Other binary records end by their size alone.
    send(output, std::string(8, '\0'));
  }
}

}  // namespace ol
