// Gives jobs access to the models in a workspace of the data-management system.
//
// The recipe's setting "haldenMethod" selects how: 1 not at all, 2 through the host, 3 through a
// library that copies the models to the disk. The library is loaded for the first such job and
// stays loaded.
#pragma once

#include <cstdint>

struct drcpFile;

// Makes a model available for conversion. Returns 1 on success, 0 after an error. If the library
// copies the model, the owned texts are replaced: `source` by the copied file, `workspace` by null
// if the host no longer needs it, and `directory` by the folder of that file. `handle` is then set
// to 1 if the library has a handle for the model, else to 0; it may be null.
int dvconHaldenAccess(drcpFile* recipe, char** source, char** workspace, const char* part,
                      const char* form, char** directory, int32_t* handle);

// Ends the use of the model that was made available last. Does nothing if there is none.
void dvconFileSyncClose();

// Closes the library as well. The next job then reads "haldenMethod" from its recipe again.
void dvconFileSyncTerminate();

// The number of files that a package synchronisation has copied. It is 0 if models don't come from
// data management.
void dvconPackageSyncCountSet(int32_t count);
int32_t dvconPackageSyncCountGet();

// Sets a value of the host that is passed to the library when it is initialised.
void dvconFileSyncExtraSet(void* extra);
