// Gives jobs access to the models in a workspace of the data-management system.
//
// The recipe's setting "haldenMethod" selects how: 1 not at all, 2 through the host (the CAD
// program), 3 through a library that copies the models to the disk. The library is loaded for the
// first such job and stays loaded.
#pragma once

#include <cstdint>

struct drcpFile;

// Makes a model available for conversion. `part` is the name of a variant in the file, `form` that
// of a simplified representation; both may be null. Returns 1 on success, 0 after an error.
//
// A model in a data-management system is fetched by a library. If that copies the model to the
// disk, the texts are replaced. `source` becomes the copied file and `directory` its folder.
// `workspace` becomes null if the host (the CAD program) no longer needs it. `handle`, which may be
// null, becomes 1 if the library keeps the model for itself, and 0 if not.
int dvconHaldenAccess(drcpFile* recipe, char** source, char** workspace, const char* part,
                      const char* form, char** directory, int32_t* handle);

// Ends the use of the model that was made available last. Does nothing if there is none.
void dvconFileSyncClose();

// Closes the last model and the library that copies models. The next job that needs the library
// loads it again.
void dvconFileSyncTerminate();

// A job can export a package, an archive with the files of one product. These two functions set and
// return the number of files that were copied from the data-management system for that. It is 0 if
// the models don't come from there.
void dvconPackageSyncCountSet(int32_t count);
int32_t dvconPackageSyncCountGet();

// Stores a pointer that is passed to the library that copies models from the data-management
// system, when that is initialised. Only the library knows what it points to.
void dvconFileSyncExtraSet(void* extra);
