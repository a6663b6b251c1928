// Carries out a product-link description: creates the models that it describes (variants.h), and
// then writes what it wants for each component: the viewable product, other formats, or the model
// files.
#pragma once

#include "host/interface/zem.h"

struct ddplFile;

// Carries out a product-link description, a file that says how to change models and what to make of
// them: creates the models and writes the outputs. Counts the outputs that succeeded and reports
// the others. Always returns 0. It is passed to ddplInit (driver/ddpl/file.h).
int dtarnDplFileConvert(ddplFile* file);

// Returns whether the host still has models in memory that were changed for a product-link
// description, a file that says what to make of each component. They stay there until the end of
// the job, because further files that belong to the product are converted from them.
bool dtarnDplIsAtWork();
// A product-link description is a file that says how to change models. Removes the changed models
// from the host's memory. Call it at the end of the job.
void dtarnDplRelease();

// Returns whether the current product-link description, a file that says what to make of each
// component, has given this model a new name. There is no file of that name.
bool dtarnDplHasRenamed(ZemMdl model);

// Returns whether this model or one below it is named by the current product-link description, a
// file that says what to make of each component. Such a model must not be written into a file of
// its own, because other products may use the same file. Also returns true for a variant of a model
// that has got a new name, since there is no source file of that name.
bool dtarnDplConcerns(ZemMdl model);
