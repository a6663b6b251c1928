// Values as bytes and back, through the type descriptors.
//
// An object can be read when its type is registered with a maker (xrtti::Register). Attributes
// without a setter follow from the others and aren't stored. Both functions throw cipXSerialization:
// the writer for what couldn't be read again, the reader for every input that isn't exactly one
// written value.
#pragma once

#include <string>
#include <string_view>

#include "objects/xany.h"

std::string cipWriteValue(const xany& value);
xany cipReadValue(std::string_view bytes);
