// Inside the library: records for names that may come from a disk, where $NAME and ~ can be parts
// of a real name.
#pragma once

#include "toolkit/files/pfa.h"

// Parses the name without replacing variables. Returns a new record, or null if the name can't be
// parsed.
pfaOwner pfaAsWritten(const char16_t* name);

// Whether a file with exactly the record's name exists. If so, the record means only that file from
// now on (PFA_LISTED).
bool pfaMeansAsSpelt(pfa* file);

// Returns a record for the file with exactly this name. If there is none, parses the name as one
// that a user typed.
pfaOwner pfaExistingFile(const char16_t* name);
