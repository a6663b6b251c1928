// Inside the library: changing the location of a record.
#pragma once

#include <cstdint>

struct pfa;

// Gives `to` the location of `from`, and deletes the data that is attached to `to`. On failure `to`
// is unchanged.
int32_t pfaPutPlace(const pfa* from, pfa* to);
