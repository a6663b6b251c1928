// Indirect names, pfainame://key, stand for another file. Only the host knows which.
//
// The host provides a function named "pfainame_get_real_pfa" (services/named_functions.h). Without
// it, these names are treated like any other.
#pragma once

#include <cstdint>

#include "toolkit/files/pfa.h"

bool is_pfainame(const char16_t* name);

// Gets the file that an indirect name stands for, as a new record that the caller frees. Returns 0,
// or 1 if the host doesn't know it. The host's function is looked up only once; a null `file` makes
// the next call look it up again, and returns 9.
int32_t pfainame_get_real_pfa(pfa* file, pfa** real);

// ---- A name and a number that can be attached to a record

struct iname_data {
  pfaText name;
  int32_t value;
};
static_assert(sizeof(iname_data) == 524);

// Returns 1, or 0 when the name doesn't fit.
int32_t pfa_set_iname_data(pfa* file, const char16_t* name, int32_t value);
// Returns 1, or 0 when the record has no such data. `name` and `value` may be null.
int32_t pfa_get_iname_data(pfa* file, pfaText* name, int32_t* value);

// Inside the library: the type number of this data (containers/attached_data.h), and the function
// that copies it.
int32_t iname_data_type();
void iname_copy_data(void* data, void** copy);
