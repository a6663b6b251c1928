// What a product-link description asks for: the models that it describes are made (variants.h), and
// then, for each component, the viewable product, other formats, or the models' own files.
#pragma once

struct ddplFile;

// For ddplInit (driver/ddpl/file.h). Counts what succeeded; single failures are reported. 0 always.
int dtarnDplFileConvert(ddplFile* file);

// The changed models stay in session, for the files that are linked to the product, until the job is
// over.
bool dtarnDplIsAtWork();
void dtarnDplRelease();
