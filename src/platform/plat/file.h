// Files and folders by name. Every function takes the names that path.h accepts. Results are those
// of the POSIX call: 0 or a descriptor, -1 with errno on failure.
#pragma once

#include <sys/stat.h>

#include <cstdio>
#include <string>

namespace plat {

// The stream and the descriptor are closed in child programs.
FILE* Fopen(const char* name, const char* mode);
int Open(const char* name, int flags, int mode = 0666);

int Stat(const char* name, struct stat* result);
int Access(const char* name, int mode);
int Remove(const char* name);  // a file or a link; never a folder
int Rename(const char* from, const char* to);
int Mkdir(const char* name);
int Rmdir(const char* name);
int Chdir(const char* name);
std::string GetCwd();

bool Exists(const char* name);
bool ExistsAsSpelt(const char* name);  // for a name to be made: other cases are free, links are not
bool IsDirectory(const char* name);
bool IsRegular(const char* name);  // neither a folder nor a pipe, which may never end
bool IsLink(const char* name);

// By the mode's write bits, not by what the user may do: root may write everywhere.
bool IsWritable(const char* name);

// True when both names lead to one file, whatever their spelling. False when one is missing.
bool SameFile(const char* a, const char* b);

}  // namespace plat
