// Inside the library: makes further versions of a job's shape files, such as smaller ones. The job
// file asks for them.
#pragma once

struct dvfFile;

// A job file can ask for further versions of the job's shape files (the files with the geometry),
// such as smaller ones. Makes them with the installation's optimiser and collects them in the job's
// archive (jobs/output_variants.h). Returns false after an error if a version fails. The others are
// still collected.
bool dvconMultiFidelityOutput(const dvfFile* file);
