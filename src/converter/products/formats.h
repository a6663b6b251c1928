// The job's model in other formats, which the host writes: what a request asks for beside the structure
// file (driver/dvcon/jobs/output_variants.h). The files end up in the job's archive.
#pragma once

#include "driver/dvcon/jobs/output_variants.h"

struct dtarnFile;

// 0, also when single formats failed: those are reported, also to the server. -1 without any file.
int dtarnExportZemIntoAltFormats(dtarnFile* job, const dvconOutputVariants& variants);
