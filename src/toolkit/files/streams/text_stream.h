// Inside the library: determining the encoding of a text stream.
#pragma once

#include <string_view>

#include "toolkit/files/stream.h"

// The two functions below determine the encoding of a text file before the first read or write. If
// they fail, the next call tries again. They return a pfaStatus.
int32_t pfaSettleForReading(pfa* file);
int32_t pfaSettleForWriting(pfa* file);

// Determines the encoding from the text in an open file, before more text is written. For an empty
// file it remains undetermined. Returns a pfaStatus.
int32_t pfaSettleForChanging(pfa* file);

int32_t pfaWriteBytes(pfa* file, std::string_view bytes);  // writes bytes without conversion

// Ends a text. If its last character was written only in part, writes the bytes of that part as
// they are. Returns a pfaStatus.
int32_t pfaFinishText(pfa* file);
