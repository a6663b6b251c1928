// Inside the library: records for names that may come from a disk, where $NAME and ~ can be parts
// of a real name.
#pragma once

#include "toolkit/files/pfa.h"

// Returns a new file record for a name, without replacing $NAME or ~ in it. Returns null if the
// name can't be parsed.
pfaOwner pfaAsWritten(const char16_t* name);

// Returns whether a file with exactly the file record's name exists. If so, the record means only
// that file from now on (PFA_LISTED), and no file whose name differs in case.
bool pfaMeansAsSpelt(pfa* file);

// Returns a file record for the file with exactly this name. If there is none, parses the name as
// one that a user typed. Returns null for an empty name.
pfaOwner pfaExistingFile(const char16_t* name);
