// What a product-link description asks for: the models that it describes are made (variants.h), and
// then, for each component, the viewable product, other formats, or the models' own files.
#pragma once

#include "host/interface/zem.h"

struct ddplFile;

// For ddplInit (driver/ddpl/file.h). Counts what succeeded; single failures are reported. 0 always.
int dtarnDplFileConvert(ddplFile* file);

// The changed models stay in session, for the files that are linked to the product, until the job is
// over.
bool dtarnDplIsAtWork();
void dtarnDplRelease();

// Whether the description at work names the model, or one that is below it. Files that are linked to other
// products, too, mustn't show it.
bool dtarnDplConcerns(ZemMdl model);
