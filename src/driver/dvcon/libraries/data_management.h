// Models in a workspace of the data-management system: how a job gets at them.
//
// The recipe's "haldenMethod" chooses: 1 not at all, 2 through the host, 3 through a library that
// copies them to the disk. The library is loaded for the first such job and stays.
#pragma once

#include <cstdint>

struct drcpFile;

// 1 when the model can be converted, 0 when not (reported). Owned texts are replaced: `source` by
// the file that was brought, `workspace` by null when the host needs none any more, `directory` by
// the folder of that file. `handle` is what the library says about the model; may be null.
int dvconHaldenAccess(drcpFile* recipe, char** source, char** workspace, const char* part,
                      const char* form, char** directory, int32_t* handle);

// Ends the use of the model that was brought last. Nothing without one.
void dvconFileSyncClose();

// Ends the library too. The next job looks at its recipe anew.
void dvconFileSyncTerminate();

// How many files a package brought. 0 where models don't come from data management.
void dvconPackageSyncCountSet(int32_t count);
int32_t dvconPackageSyncCountGet();

// A value of the host's that the library gets when it starts.
void dvconFileSyncExtraSet(void* extra);
