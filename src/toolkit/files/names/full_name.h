// Inside the library: moving the name in a file record to another folder.
#pragma once

#include <cstdint>

struct pfa;

// Gives `to` the host, drive and folder of `from`, and deletes the data that is attached to `to`.
// On failure `to` is unchanged. Returns a pfaStatus.
int32_t pfaPutPlace(const pfa* from, pfa* to);
