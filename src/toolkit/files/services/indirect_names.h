// Names that stand for another file: pfainame://key. Only the host knows which one.
//
// It binds the function that does as "pfainame_get_real_pfa" (report/named_functions.h). Without it such a name is a
// name like any other.
#pragma once

#include <cstdint>

#include "toolkit/files/pfa.h"

bool is_pfainame(const char16_t* name);

// 0, and the file that it stands for, which the caller frees; 1 when nobody can say. The host's function is looked up
// once: null makes the next call do it again, and answers 9.
int32_t pfainame_get_real_pfa(pfa* file, pfa** real);

// ---- What a record keeps beside its name

struct iname_data {
  pfaText name;
  int32_t value;
};
static_assert(sizeof(iname_data) == 524);

int32_t pfa_set_iname_data(pfa* file, const char16_t* name, int32_t value);  // 1; 0: it doesn't fit
// 1, or 0 without any. The results may be null.
int32_t pfa_get_iname_data(pfa* file, pfaText* name, int32_t* value);

// Inside the library: the type of that data (containers/attached_data.h), and how it is copied.
int32_t iname_data_type();
void iname_copy_data(void* data, void** copy);
