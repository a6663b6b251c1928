// The flags that the recipe sets for an attribute with "attrFlag". If any bit is set, the output
// gets the attribute. What each bit means differs between attributes.
#pragma once

#include <algorithm>

#include "converter/entry/file.h"
#include "structure/dvf/file.h"
#include "structure/dvf/file_attributes.h"

inline uint32_t dtarnAttributeFlags(const dtarnFile* job, dtarnAttribute attribute) {
  return job->file->attributeFlags[job->attributes[attribute]];
}

inline bool dtarnAttributeIsOn(const dtarnFile* job, dtarnAttribute attribute) {
  return dtarnAttributeFlags(job, attribute) & 0x1;
}

// The recipe can sort the components of an assembly by attributes such as the material. Returns
// whether it does. Then there are further nodes between the assembly and its components.
inline bool dtarnHasLevels(const dvfFile* file) {
  const uint32_t* flags = file->attributeFlags;
  return std::any_of(flags, flags + file->attributeCount,
                     [](uint32_t bits) { return bits & (1u << DVF_ATTRIBUTES_LEVEL); });
}
