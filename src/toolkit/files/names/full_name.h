// Inside the library: how records change their place.
#pragma once

#include <cstdint>

struct pfa;

// Gives a record another one's location, which takes what is attached away. All or nothing.
int32_t pfaPutPlace(const pfa* from, pfa* to);
