#include "platform/plat/file.h"

#include <fcntl.h>
#include <stdlib.h>
#include <unistd.h>

#include <string>

#include "platform/plat/path.h"

namespace plat {

FILE* Fopen(const char* name, const char* mode) {
  const std::string path = mode[0] == 'r' ? ExistingPath(name) : NewPath(name);
  return fopen(path.c_str(), (std::string(mode) + "e").c_str());
}

int Open(const char* name, int flags, int mode) {
  const std::string path = flags & O_CREAT ? NewPath(name) : ExistingPath(name);
  return open(path.c_str(), flags | O_CLOEXEC, mode);
}

bool Stat(const char* name, struct stat* result) {
  return stat(ExistingPath(name).c_str(), result) == 0;
}

bool Access(const char* name, int mode) { return access(ExistingPath(name).c_str(), mode) == 0; }

bool Remove(const char* name) { return unlink(NewPath(name).c_str()) == 0; }

bool Rename(const char* from, const char* to) {
  return rename(NewPath(from).c_str(), NewPath(to).c_str()) == 0;
}

bool Mkdir(const char* name) { return mkdir(NewPath(name).c_str(), 0777) == 0; }

bool Rmdir(const char* name) { return rmdir(NewPath(name).c_str()) == 0; }

bool Chdir(const char* name) { return chdir(ExistingPath(name).c_str()) == 0; }

std::string GetCwd() {
  char* folder = getcwd(nullptr, 0);
  const std::string result = folder ? folder : "";
  free(folder);
  return result;
}

bool Exists(const char* name) { return Access(name, F_OK); }

bool ExistsAsSpelt(const char* name) {
  struct stat info;
  return lstat(NewPath(name).c_str(), &info) == 0;
}

bool IsDirectory(const char* name) {
  struct stat info;
  return Stat(name, &info) && S_ISDIR(info.st_mode);
}

bool IsRegular(const char* name) {
  struct stat info;
  return Stat(name, &info) && S_ISREG(info.st_mode);
}

bool IsLink(const char* name) {
  struct stat info;
  return lstat(ExistingPath(name).c_str(), &info) == 0 && S_ISLNK(info.st_mode);
}

bool IsWritable(const char* name) {
  struct stat info;
  return Stat(name, &info) && (info.st_mode & (S_IWUSR | S_IWGRP | S_IWOTH)) != 0;
}

bool SameFile(const char* a, const char* b) {
  struct stat first;
  struct stat second;
  return Stat(a, &first) && Stat(b, &second) && first.st_dev == second.st_dev &&
         first.st_ino == second.st_ino;
}

int TemporaryFile(std::string* name) {
  std::string path = NewPath(*name) + "XXXXXX";
  const int descriptor = mkostemp(path.data(), O_CLOEXEC);
  if (descriptor >= 0) *name = path;
  return descriptor;
}

bool TemporaryFolder(std::string* name) {
  std::string path = NewPath(*name) + "XXXXXX";
  if (!mkdtemp(path.data())) return false;
  *name = path;
  return true;
}

}  // namespace plat
