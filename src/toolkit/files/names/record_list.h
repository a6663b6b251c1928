// Inside the library: a list of all existing records, for finding those that are never freed.
//
// Records are added in run mode 9998, and after pfa_mem_debug_start. pfa_mem_debug(nullptr, false)
// prints how many there are, pfa_mem_debug(nullptr, true) prints each of them.
#pragma once

#include <cstdint>

struct pfa;

void pfa_mem_debug_start();
void pfa_mem_debug(const pfa* file, bool isNew);

uint32_t pfaShownAddress(const pfa* file);  // the address in the form that reports use
