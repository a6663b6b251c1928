/*
 * Converts tags to their names, and to and from the words of binary files. The list tags.inc is
 * expanded both into the enumeration and into the table here, so a tag's number is its index in
 * the table.
 */
#include "writers/ol/records/tag.h"

#include <iterator>

namespace ol {
namespace {

struct TagEntry {
  const char* name;
  bool container;
};

#define C(name) {#name, true},
#define P(name) {#name, false},
constexpr TagEntry kTags[] = {
#include "writers/ol/records/tags.inc"
};
#undef C
#undef P
static_assert(std::size(kTags) == 232);

constexpr uint32_t kUnusedCode = 179;  // later tags have a code that is 1 higher than their number

}  // namespace

const char* name(Tag tag) { return kTags[static_cast<int>(tag)].name; }

bool isContainer(Tag tag) { return kTags[static_cast<int>(tag)].container; }

uint32_t word(Tag tag) {
  const auto number = static_cast<uint32_t>(tag);
  const uint32_t code = number < kUnusedCode ? number : number + 1;
  return isContainer(tag) ? code | kContainerBit : code;
}

bool fromWord(uint32_t word, Tag* tag) {
  const uint32_t code = word & ~kContainerBit;
  const uint32_t number = code < kUnusedCode ? code : code - 1;
  if (number >= std::size(kTags)) return false;
  *tag = static_cast<Tag>(number);
  // Converting back rejects code 179, which would become tag 178, and a container bit that doesn't
  // fit the tag.
  return ol::word(*tag) == word;
}

}  // namespace ol
