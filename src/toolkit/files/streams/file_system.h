// Inside the library: the location types of this machine. What others put into them is registered while the type is
// open: folders/local_disk.h, and the functions here.
#pragma once

#include <cstdint>
#include <cstdio>

#include "toolkit/files/stream.h"

// Claims, texts and parts of a location, of PFA_STD_FILESYSTEM, PFA_UNC and PFA_STDIO.
void pfafs_register_names(int32_t type);

void pfafs_register_streams();
void pfafs_register_standard_streams();

// The slot's open file becomes `stream`, which is closed with it.
int32_t pfafs_attach_fp(pfa* file, FILE* stream, pfa_stream* slot);

// The descriptor of a local file that is open for appending; -1 when `file` is anything else.
int pfafs_appending_descriptor(const pfa* file);

// An open file for reading and writing that nobody else finds, gone when it is closed. Null: there is none.
pfa* pfafs_alloc_scratch_pfa();
