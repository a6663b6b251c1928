// Inside the library: how the encoding of a text stream is found.
#pragma once

#include <string_view>

#include "toolkit/files/stream.h"

// Before the first read or write. A failure leaves it open.
int32_t pfaSettleForReading(pfa* file);
int32_t pfaSettleForWriting(pfa* file);

// From what the open file holds, for whoever goes on writing it. An empty one leaves it open.
int32_t pfaSettleForChanging(pfa* file);

int32_t pfaWriteBytes(pfa* file, std::string_view bytes);  // to the location

// Writes what a character that was never finished left behind.
int32_t pfaFinishText(pfa* file);
