// The flags that the recipe sets for an attribute with "attrFlag". If any bit is set, the output
// gets the attribute. What each bit means differs between attributes.
#pragma once

#include "converter/entry/file.h"
#include "structure/dvf/file.h"

inline uint32_t dtarnAttributeFlags(const dtarnFile* job, dtarnAttribute attribute) {
  return job->file->attributeFlags[job->attributes[attribute]];
}

inline bool dtarnAttributeIsOn(const dtarnFile* job, dtarnAttribute attribute) {
  return dtarnAttributeFlags(job, attribute) & 0x1;
}
