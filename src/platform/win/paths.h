// Inside the library: the Linux files that callers' names stand for, and what is known of them.
#pragma once

#include <string>

#include "platform/win/types.h"

namespace win {

// The file as it is spelt, else one whose name differs in upper and lower case only, else where it would
// be. "" with the reason, also in errno, for another drive and another machine.
std::string fileOf(const char* name);

// The same for what a call removes, moves, replaces or empties: the file as it is spelt, there or not. Only its
// folders are found in another case.
std::string fileAsSpelt(const char* name);

// For a call about `path` that has just set errno: keeps the reason and answers false. A missing folder is
// told from a missing file. errno stays.
bool failFor(const std::string& path);

struct Facts {
  uint32_t attributes;  // files.h
  FileTime created, accessed, written;
  uint64_t size;
};

// Of what a link leads to, or of the link itself when it leads nowhere. False with errno.
bool factsOf(const std::string& path, Facts* facts);
bool factsOf(int descriptor, Facts* facts);

// The same of fileOf(name), in one call of the system when that is spelt like the name. False with the reason.
bool factsOfFile(const char* name, Facts* facts);

}  // namespace win
