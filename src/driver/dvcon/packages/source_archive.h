// Inside the library: makes the archive with the source files of a job, OUTPUT.kso.
#pragma once

struct dvfFile;

// Packs the folder with the collected source files. If the job exports a package, packs only the
// files that came from the data-management system, and adds a manifest. Returns false after an
// error.
bool dvconSourceArchiveCreate(dvfFile* file);
