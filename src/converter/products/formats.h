// Exports of the job's model to other formats, which the host writes. A request can ask for them in
// addition to the structure file (driver/dvcon/jobs/output_variants.h). The files are put into the
// job's archive.
#pragma once

#include "driver/dvcon/jobs/output_variants.h"

struct dtarnFile;

// Exports the job's model to all formats in `variants`, and packs the files into the job's archive.
// Returns 0 on success, also when only some of the formats failed. Returns -1 when there is no file
// at all or the archive can't be written. Failures are reported, also to the server from which the
// jobs come.
int dtarnExportZemIntoAltFormats(dtarnFile* job, const dvconOutputVariants& variants);
