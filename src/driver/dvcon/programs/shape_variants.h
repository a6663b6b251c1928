// Inside the library: makes further versions of a job's shape files, as its job file asks for them.
#pragma once

struct dvfFile;

// Runs the installation's optimiser for each version and collects the results in the job's archive
// (jobs/output_variants.h). Returns false after an error if a version fails; the others are still
// collected.
bool dvconMultiFidelityOutput(const dvfFile* file);
