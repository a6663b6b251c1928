// Inside the library: finding the Linux files that callers' names stand for, and
// reading their attributes.
#pragma once

#include <string>

#include "platform/win/types.h"

namespace win {

// Returns the Linux name of the file that a caller means by `name`: first a file with exactly this
// name, then one whose name differs only in case. If there is neither, returns the name that a new
// file would get. For another drive or machine, returns "" and sets the error and errno.
std::string fileOf(const char* name);

// Returns the Linux name of the file that a caller means by `name`, for functions that remove,
// move, replace or empty it. The last part of the name must match exactly, and only the folders may
// differ in case.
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

// Reads the attributes of the file that a caller means by `name`: the one with exactly this name,
// else one whose name differs only in case. This takes a single system call when the file exists in
// the given spelling. Returns false after setting the error.
bool factsOfFile(const char* name, Facts* facts);

}  // namespace win
