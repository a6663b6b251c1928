// Inside the library: functions that register the location types of this machine. More of their
// methods are in folders/local_disk.h. All are registered while the row of the type is open.
#pragma once

#include <cstdint>
#include <cstdio>

#include "toolkit/files/stream.h"

// Registers the methods for names, for PFA_STD_FILESYSTEM, PFA_UNC and PFA_STDIO.
void pfafs_register_names(int32_t type);

void pfafs_register_streams();
void pfafs_register_standard_streams();

// Makes `stream` the open file of `slot`. Closing the file closes `stream`.
int32_t pfafs_attach_fp(pfa* file, FILE* stream, pfa_stream* slot);

// Returns the descriptor of a local file that is open for appending, or -1 for all other files.
int pfafs_appending_descriptor(const pfa* file);

// Opens a temporary file without a name for reading and writing, which is deleted when it is
// closed. Null on failure.
pfa* pfafs_alloc_scratch_pfa();
