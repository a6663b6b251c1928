// Inside the library: the archive with the source files of a job, OUTPUT.kso.
#pragma once

struct dvfFile;

// Packs the folder in which they were gathered. In a package export only the files that the data
// management brought, with a manifest. False on failure (reported).
bool dvconSourceArchiveCreate(dvfFile* file);
