// Inside the library: makes the archive with the source files of a job, OUTPUT.kso.
#pragma once

struct dvfFile;

// Packs the folder in which the source files were collected. In a package export, packs only the
// files that the data management has copied, with a manifest. Returns false after an error.
bool dvconSourceArchiveCreate(dvfFile* file);
