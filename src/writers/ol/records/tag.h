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

// Binary files store a tag as a word: its code, and a bit that is set for containers.
constexpr uint32_t kContainerBit = 0x01000000;
uint32_t word(Tag tag);
bool fromWord(uint32_t word, Tag* tag);  // returns false for an unknown word

}  // namespace ol
