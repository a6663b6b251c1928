// Inside the library: further versions of a job's shape files, as its job file asks for them.
#pragma once

struct dvfFile;

// Has the installation's optimiser write each version and collects them in the job's archive
// (jobs/output_variants.h). False when one fails (reported); the others are there.
bool dvconMultiFidelityOutput(const dvfFile* file);
