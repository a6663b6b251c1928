#include "foundation/dpg/file.h"

#include <unistd.h>

#include <cstring>
#include <string>
#include <vector>

#include "foundation/dpg/memory.h"
#include "platform/plat/file.h"
#include "platform/plat/find.h"

namespace {

bool isEmpty(const char* text) { return !text || !*text; }

}  // namespace

FILE* dpgFopen(const char* path, const char* mode) {
  return isEmpty(path) || isEmpty(mode) ? nullptr : plat::Fopen(path, mode);
}

int dpgOpen(const char* path, int flags, int permission) {
  return isEmpty(path) ? -1 : plat::Open(path, flags, permission);
}

int dpgClose(int descriptor) { return close(descriptor); }

int dpgFileno(FILE* stream) { return stream ? fileno(stream) : -1; }

int64_t dpgLseek(int descriptor, int64_t offset, int origin) {
  return lseek(descriptor, offset, origin);
}

int dpgRemove(const char* path) { return isEmpty(path) || plat::Remove(path) ? 0 : -1; }

int dpgRename(const char* oldPath, const char* newPath) {
  return !isEmpty(oldPath) && !isEmpty(newPath) && plat::Rename(oldPath, newPath) ? 0 : -1;
}

int dpgStat(const char* path, struct stat* information) {
  return !isEmpty(path) && plat::Stat(path, information) ? 0 : -1;
}

int dpgAccess(const char* path, int mode) {
  return !isEmpty(path) && plat::Access(path, mode) ? 0 : -1;
}

int dpgChdir(const char* path) { return !isEmpty(path) && plat::Chdir(path) ? 0 : -1; }

int dpgMkdir(const char* path) { return !isEmpty(path) && plat::Mkdir(path) ? 0 : 1; }

int dpgRmdir(const char* path) { return !isEmpty(path) && plat::Rmdir(path) ? 1 : 0; }

char* dpgGetCwd(int size, char* buffer) {
  const std::string folder = plat::GetCwd();
  if (folder.empty() || folder.size() >= static_cast<size_t>(size)) return nullptr;
  return strcpy(buffer, folder.c_str());
}

bool dpgFileExists(const char* path) { return !isEmpty(path) && plat::Exists(path); }

bool dpgIsDirectory(const char* path) { return !isEmpty(path) && plat::IsDirectory(path); }

bool dpgFileIsWritable(const char* path) {
  return dpgFileExists(path) && !plat::IsDirectory(path) && plat::IsWritable(path);
}

struct dpgFindSearch {
  std::vector<plat::FoundFile> files;
  size_t next;
};

dpgFindSearch* dpgFindFirstFile(const char* pattern, dpgFindData* data) {
  if (isEmpty(pattern)) return nullptr;
  auto* search = new dpgFindSearch{plat::Find(pattern), 0};
  if (dpgFindNextFile(search, data)) return search;
  delete search;
  return nullptr;
}

bool dpgFindNextFile(dpgFindSearch* search, dpgFindData* data) {
  if (search->next == search->files.size()) return false;
  const plat::FoundFile& file = search->files[search->next++];
  *data = {file.name.c_str(), file.size, file.directory};
  return true;
}

char* dpgFindDataGetName(const dpgFindData* data) { return dpgStrdup(data->name); }

void dpgFindClose(dpgFindSearch* search) { delete search; }
