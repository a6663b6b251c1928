/*
 * Builds the records of a shape file in binary or ASCII form and sends them to the output. A
 * Record first gathers its fields in memory, since a binary record begins with their size; put()
 * then sends the start and the fields. Binary fields carry no tags, so the order of the calls
 * alone tells a reader what they are. After open(), nested records follow until close() is called
 * with the same tag, while write() closes the record at once. The depth in the shared Output
 * follows this nesting and sets the indentation.
 */
#include "writers/ol/encoding.h"

#include <algorithm>
#include <bit>
#include <cassert>
#include <cstdio>
#include <iterator>

#include "foundation/dfu/file.h"
#include "foundation/dpg/charset.h"
#include "foundation/dpg/convert.h"

namespace ol {
namespace {

// Numbers are copied from memory byte by byte, which gives the little-endian order of the file
// only on such a machine.
static_assert(std::endian::native == std::endian::little);

struct TagEntry {
  const char* name;
  bool container;
};

// The enum Tag is made from the same list, so a tag's value is also its index in this table.
#define C(name) {#name, true},
#define P(name) {#name, false},
constexpr TagEntry kTags[] = {
#include "writers/ol/tags.inc"
};
#undef C
#undef P
// Codes follow from the position in the list, so a tag inserted in the middle would change the
// codes of those after it.
static_assert(std::size(kTags) == 232);

constexpr uint32_t kContainerBit = 0x01000000;
constexpr uint32_t kUnusedCode = 179;  // later tags have a code one above their number

std::string number(const char* format, double value) {
  char text[40];
  snprintf(text, sizeof text, format, value);
  return text;
}

void send(Output* output, const std::string& bytes) {
  dfuFileWrite(output->file, static_cast<int64_t>(bytes.size()), 1, bytes.data());
}

// Depth 0 still gets one space; depths 1 and 2 get two and four.
std::string indentation(int depth) { return std::string(std::max(1, 2 * depth), ' '); }

std::string withId(Tag tag, int32_t id) {
  return id < 0 ? name(tag) : std::string(name(tag)) + " (" + std::to_string(id) + ")";
}

}  // namespace

const char* name(Tag tag) { return kTags[static_cast<int>(tag)].name; }

uint32_t word(Tag tag) {
  const auto number = static_cast<uint32_t>(tag);
  // Number 178 keeps its code, while 179 becomes 180. A container with number 179 thus gets
  // 0x010000B4.
  const uint32_t code = number < kUnusedCode ? number : number + 1;
  return kTags[number].container ? code | kContainerBit : code;
}

Record::Record(Output* output, Tag tag, int32_t id) : output_(*output), tag_(tag), id_(id) {}

// The depth is read when a field is added, not when the record is sent. So open the enclosing
// record before adding fields to a nested one.
void Record::indent() { fields_ += indentation(output_.depth + 1); }

void Record::line(Tag tag, int32_t id, const std::string& value) {
  indent();
  fields_.append(withId(tag, id)).append(" { ").append(value).append(" }\n");
}

template <class T>
void Record::raw(const T* values, size_t count) {
  fields_.append(reinterpret_cast<const char*>(values), count * sizeof(T));
}

template <class T>
void Record::array(Tag tag, int32_t id, const char* format, std::span<const T> values) {
  std::string text;
  for (const T value : values) text.append(text.empty() ? "" : ", ").append(number(format, value));
  if (!values.empty()) {
    line(tag, id, text);
    return;
  }
  indent();
  fields_.append(withId(tag, id)).append(" { }\n");
}

void Record::byte(Tag tag, int32_t value, int32_t id) {
  if (output_.ascii) {
    // The cast makes both forms agree: -1 is shown as 255, which is also the byte in a binary
    // file.
    line(tag, id, std::to_string(static_cast<uint8_t>(value)));
  } else {
    fields_ += static_cast<char>(value);
  }
}

void Record::integer(Tag tag, int32_t value, int32_t id) {
  if (output_.ascii) {
    line(tag, id, std::to_string(value));
  } else {
    raw(&value, 1);
  }
}

void Record::ints(Tag tag, std::span<const int32_t> values) {
  if (output_.ascii) {
    array(tag, -1, "%.0f", values);
  } else {
    // No count is stored with the values; if a reader needs one, the caller must write it as a
    // field of its own.
    raw(values.data(), values.size());
  }
}

void Record::single(Tag tag, float value) {
  if (output_.ascii) {
    line(tag, -1, number("%g", value));
  } else {
    raw(&value, 1);
  }
}

void Record::floats(Tag tag, std::span<const float> values, int32_t id) {
  if (output_.ascii) {
    array(tag, id, "%g", values);
  } else {
    raw(values.data(), values.size());
  }
}

void Record::doubles(Tag tag, std::span<const double> values) {
  if (output_.ascii) {
    array(tag, -1, "%g", values);
  } else {
    raw(values.data(), values.size());
  }
}

void Record::reals(Tag tag, std::span<const double> values) {
  if (output_.doubles) {
    doubles(tag, values);
  } else {
    singles(tag, values);
  }
}

void Record::singles(Tag tag, std::span<const double> values) {
  if (output_.ascii) {
    doubles(tag, values);
    return;
  }
  for (const double value : values) {
    const auto single = static_cast<float>(value);
    raw(&single, 1);
  }
}

void Record::text(Tag tag, const char* text, int32_t id) {
  const char* converted =
      text ? dpgStringConvert(dpgWriterCharSetGet(), dpgCharSetGetSystem(), text) : nullptr;
  if (!output_.ascii) {
    const std::string_view value = converted ? converted : "";
    // The length includes the final zero byte, which keeps null and empty apart: null gives 0 and
    // no bytes, "" gives 1, and "ab" gives 3.
    const auto length = static_cast<int32_t>(converted ? value.size() + 1 : 0);
    raw(&length, 1);
    if (converted) fields_.append(value).push_back('\0');
    return;
  }
  std::string quoted;
  if (converted) {
    quoted = '"';
    for (const char* c = converted; *c; c++) {
      if (*c == '"' || *c == '\\') quoted += '\\';
      quoted += *c;
    }
    quoted += '"';
  }
  line(tag, id, quoted);
}

void Record::indices(std::span<const uint32_t> indices, int perLine) {
  if (!output_.ascii) {
    raw(indices.data(), indices.size());
    return;
  }
  for (size_t i = 0; i < indices.size(); i++) {
    // With `perLine` 3, seven indices fill lines of 3, 3 and 1.
    const bool newLine = i == 0 || (perLine > 0 && i % perLine == 0);
    if (i > 0) fields_ += newLine ? ",\n" : ", ";
    if (newLine) indent();
    fields_ += std::to_string(indices[i]);
  }
  fields_ += '\n';
}

void Record::put(bool container) {
  std::string start;
  if (output_.ascii) {
    start = indentation(output_.depth) + withId(tag_, id_) + " {\n";
  } else {
    // The size leaves out nested records, so it is final before they are written.
    const uint32_t words[] = {word(tag_), static_cast<uint32_t>(fields_.size())};
    start.assign(reinterpret_cast<const char*>(words), sizeof words);
  }
  send(&output_, start);
  send(&output_, fields_);
  output_.depth++;
  // In binary form close() goes by the tag, not by `container`: a container tag gets its two zero
  // words even if nothing is nested in it.
  if (!container) close(&output_, tag_);
}

void Record::open() { put(true); }

void Record::write() { put(false); }

void close(Output* output, Tag tag) {
  assert(output->depth > 0);
  output->depth--;
  if (output->ascii) {
    send(output, indentation(output->depth) + "}\n");
  } else if (word(tag) & kContainerBit) {
    send(output, std::string(8, '\0'));
  }
}

}  // namespace ol
