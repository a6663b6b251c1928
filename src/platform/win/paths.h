// Inside the library: finding the Linux files that callers' names stand for, and
// reading their attributes.
#pragma once

#include <string>

#include "platform/win/types.h"

namespace win {

// Returns the Linux name of a file: as it is spelt, else one that differs only in case,
// else the name that a new file would get. For another drive or machine, returns "" and
// sets the error and errno.
std::string fileOf(const char* name);

// Like fileOf, for calls that remove, move, replace or empty a file: its last name is taken as it
// is spelt, and only the folders may differ in case.
std::string fileAsSpelt(const char* name);

// Call this when a system call about `path` has failed: sets the error from errno and returns
// false. A missing folder gives another error than a missing file. errno is unchanged.
bool failFor(const std::string& path);

struct Facts {
  uint32_t attributes;  // FileAttribute in files.h
  FileTime created, accessed, written;
  uint64_t size;
};

// Reads the attributes of a file. For a link, they are those of its target, or of the link itself
// when the target is missing. Returns false and sets errno on failure.
bool factsOf(const std::string& path, Facts* facts);
bool factsOf(int descriptor, Facts* facts);

// Reads the attributes of fileOf(name), with a single system call when the file exists in the given
// spelling. Returns false after setting the error.
bool factsOfFile(const char* name, Facts* facts);

}  // namespace win
