// Inside the library: determining the encoding of a text stream.
#pragma once

#include <string_view>

#include "toolkit/files/stream.h"

// Determine the encoding before the first read or write. After a failure it is still undetermined.
int32_t pfaSettleForReading(pfa* file);
int32_t pfaSettleForWriting(pfa* file);

// Determines the encoding from the text in an open file, before more text is written. For an empty
// file it remains undetermined.
int32_t pfaSettleForChanging(pfa* file);

int32_t pfaWriteBytes(pfa* file, std::string_view bytes);  // writes bytes without conversion

// Writes the bytes of a last character that was never completed.
int32_t pfaFinishText(pfa* file);
