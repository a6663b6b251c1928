// Inside the library: a list of the records that are there, for who looks for one that is left behind.
//
// Records are noted in run mode 9998 and after pfa_mem_debug_start. Null and false print how many there are, null and
// true which.
#pragma once

#include <cstdint>

struct pfa;

void pfa_mem_debug_start();
void pfa_mem_debug(const pfa* file, bool isNew);

uint32_t pfaShownAddress(const pfa* file);  // as reports show it
