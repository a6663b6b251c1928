// Inside the library: functions that register the location types of this machine (location.h). More
// of them are in folders/local_disk.h.
#pragma once

#include <cstdint>
#include <cstdio>

#include "toolkit/files/stream.h"

// Registers the functions that read and write names of files. `type` is the kind of place where the
// files are kept: PFA_STD_FILESYSTEM, PFA_UNC or PFA_STDIO.
void pfafs_register_names(int32_t type);

void pfafs_register_streams();
void pfafs_register_standard_streams();

// Makes the file record `file` read and write a C stream that is open already. `slot` holds what
// the record knows about its open file. Closing the file closes the C stream. Returns a pfaStatus.
int32_t pfafs_attach_fp(pfa* file, FILE* stream, pfa_stream* slot);

// Returns the descriptor of a local file that is open for appending, or -1 for all other files.
int pfafs_appending_descriptor(const pfa* file);

// Creates a temporary file that has no name, and opens it for reading and writing. It vanishes when
// it is closed. Returns null on failure.
pfa* pfafs_alloc_scratch_pfa();

// Opens the temporary file once more, with the mode `mode` of fopen and at the same position: with
// "r" it can't be written, and with "a+" all text goes to its end. Returns false on failure.
bool pfafs_set_scratch_mode(pfa* file, const char* mode);
