// Indirect names, pfainame://key, stand for another file. Only the host program knows which.
//
// The host provides a function named "pfainame_get_real_pfa" (services/named_functions.h). Without
// it, these names are treated like any other.
#pragma once

#include <cstdint>

#include "toolkit/files/pfa.h"

bool is_pfainame(const char16_t* name);

// An indirect name, such as pfainame://key, stands for a file that only the host program knows.
// Gets that file as a new file record, which the caller frees. Returns 0, or 1 if the host program
// doesn't know the file.
//
// The host's function for this is looked up only once. Calling this with a null `file` returns 9,
// and makes the next call look the function up again.
int32_t pfainame_get_real_pfa(pfa* file, pfa** real);

// ---- A name and a number that can be attached to a record

struct iname_data {
  pfaText name;
  int32_t value;
};
static_assert(sizeof(iname_data) == 524);

// Attaches to a file record the name of the model that the file contains, for models whose name
// differs from that of their file. `value` is any number of the caller. Returns 1, or 0 when the
// name doesn't fit.
int32_t pfa_set_iname_data(pfa* file, const char16_t* name, int32_t value);
// Gets the model name and the number that pfa_set_iname_data has attached to a file record; both
// pointers may be null. Returns 1, or 0 when there are none.
int32_t pfa_get_iname_data(pfa* file, pfaText* name, int32_t* value);

// Only for use within the toolkit: pfa_set_iname_data attaches a model name and a number to a file
// record. Returns the number of this kind of attached data (containers/attached_data.h).
// iname_copy_data copies such data.
int32_t iname_data_type();
void iname_copy_data(void* data, void** copy);
