// What the recipe says of an attribute that the converter collects ("attrFlag"). With any bit the
// attribute is wanted. What a single bit switches differs from attribute to attribute.
#pragma once

#include "converter/entry/file.h"
#include "structure/dvf/file.h"

inline uint32_t dtarnAttributeFlags(const dtarnFile* job, dtarnAttribute attribute) {
  return job->file->attributeFlags[job->attributes[attribute]];
}

inline bool dtarnAttributeIsOn(const dtarnFile* job, dtarnAttribute attribute) {
  return dtarnAttributeFlags(job, attribute) & 0x1;
}
