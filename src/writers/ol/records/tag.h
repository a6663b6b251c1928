// The names of records and fields in a shape file.
#pragma once

#include <cstdint>

namespace ol {

#define C(name) name,
#define P(name) name,
enum class Tag : uint8_t {
#include "writers/ol/records/tags.inc"
};
#undef C
#undef P

const char* name(Tag tag);
bool isContainer(Tag tag);  // whether its records may contain others

// This bit is set in the tag of a record that can contain other records. word() converts a tag to
// the number that binary files contain, with this bit.
constexpr uint32_t kContainerBit = 0x01000000;
uint32_t word(Tag tag);
bool fromWord(uint32_t word, Tag* tag);  // returns false for an unknown word

}  // namespace ol
