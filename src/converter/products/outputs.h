// Carries out a product-link description: creates the models that it describes (variants.h), and
// then writes what it wants for each component: the viewable product, other formats, or the model
// files.
#pragma once

#include "host/interface/zem.h"

struct ddplFile;

// The function that ddplInit takes (driver/ddpl/file.h). Counts the outputs that succeeded and
// reports the others. Always returns 0.
int dtarnDplFileConvert(ddplFile* file);

// Returns whether the changed models of a description are still in the session. They stay there
// until the end of the job, because the files that are linked to the product are converted from
// them.
bool dtarnDplIsAtWork();
// Releases the changed models. Called at the end of the job.
void dtarnDplRelease();

// Returns whether the current description names the model or one below it. Such a model mustn't be
// written into a linked file, because other products may use the same file.
bool dtarnDplConcerns(ZemMdl model);
