// Inside the library: names that may come from a disk. $NAME and ~ are a part of them, and so they are for the system.
#pragma once

#include "toolkit/files/pfa.h"

// A new record, null when it can't be parsed.
pfaOwner pfaAsWritten(const char16_t* name);

// Whether a file is spelt like the record, which then means that one alone.
bool pfaMeansAsSpelt(pfa* file);

// The file that is called and spelt like this. Without one, what the name means to a user.
pfaOwner pfaExistingFile(const char16_t* name);
