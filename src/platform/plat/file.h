// Files and folders by name. Every function takes the names that path.h accepts, and leaves the
// reason in errno when it fails.
#pragma once

#include <sys/stat.h>

#include <cstdint>
#include <cstdio>
#include <string>

namespace plat {

// A stream of this process alone: whatever a forked child does with it, also at its exit, leaves the file
// as it is. `mode` as for fopen().
FILE* Fopen(const char* name, const char* mode);
FILE* Fdopen(int descriptor, const char* mode);  // the descriptor is the stream's from now on
// As fseeko, which makes such a stream read its buffer anew each time. This one doesn't where the buffer has the place.
bool Seek(FILE* stream, int64_t offset, int whence);
int Open(const char* name, int flags, int mode = 0666);  // closed in child programs; -1 on failure

// Like Open, but fails with EACCES at a link that somebody else has made: in a folder where others may
// write, it can lead to any file of this user. Links of the user and of root are followed. Fopen and Open
// open files in the same way when they write.
int OpenMeant(const char* name, int flags, int mode = 0666);

// Open and write a file that this process alone works on, such as a part of its result. Whatever else
// somebody has put under the name is refused: any link, a file that has a second name, a pipe.
FILE* FopenOwn(const char* name, const char* mode);
int OpenOwn(const char* name, const char* mode);  // the descriptor, -1 on failure

// The folder of a file, open for openat() and the like; `name` is seen from `root`, which ends with '/'. No link
// below `root` leads there, also none that somebody puts there meanwhile.
class FolderBelow {
 public:
  FolderBelow(const std::string& root, const std::string& name);
  ~FolderBelow();
  FolderBelow(const FolderBelow&) = delete;
  int Descriptor() const { return descriptor_; }  // -1 when it isn't there or a link is in the way

 private:
  int descriptor_;
};

bool Stat(const char* name, struct stat* result);
bool Access(const char* name, int mode);
bool Remove(const char* name);                  // a file or a link, spelt exactly; never a folder
bool Rename(const char* from, const char* to);  // `from` is spelt exactly
bool Mkdir(const char* name, int mode = 0777);
bool Rmdir(const char* name);  // spelt exactly
bool Chdir(const char* name);
std::string GetCwd();

bool Exists(const char* name);
bool ExistsAsSpelt(const char* name);  // for a name to be made: other cases are free, links are not
bool IsDirectory(const char* name);
bool IsRegular(const char* name);  // neither a folder nor a pipe, which may never end
bool IsLink(const char* name);

// By the mode's write bits, not by what the user may do: root may write everywhere.
bool IsWritable(const char* name);

// What nobody can choose about an open file, so no copy has the same. It changes when the file gets another
// name or folder; `name` is the one that it has.
std::string FileIdentity(int descriptor, const std::string& name);

// True when both names lead to one file, whatever their spelling. False when one is missing.
bool SameFile(const char* a, const char* b);

// ---- Whole files and folders

enum CopyFlag : uint32_t {
  COPY_ONLY_NEW = 1,       // EEXIST when something has the name already, also a link
  COPY_CONTENTS_ONLY = 2,  // permissions and times are those of any new file
};
enum class CopyStep { OpenSource, OpenTarget, Read, Write };

// Copies a file with its permissions and times. The target is replaced once the copy is complete, so
// a failure leaves the old one; a link is replaced, not followed. Only in a folder that the user may
// not change, the old file itself is written. EINVAL when both are the same file or one is neither a
// file nor a folder. `failed` receives where it went wrong.
bool CopyFile(const char* from, const char* to, uint32_t flags = 0, CopyStep* failed = nullptr);

// Removes a folder with all that is in it, or a file, spelt exactly. Links are never followed. What can't be
// removed stays while the rest goes: errno tells the first reason, `failed` what it was about.
bool RemoveTree(const char* name, std::string* failed = nullptr);

// A new file, open for reading and writing, that only its user may open. `name` holds how it begins,
// such as "/tmp/part-", and receives the whole name. Returns the descriptor, -1 on failure.
int TemporaryFile(std::string* name);

// The same for a folder; no '/' at the end.
bool TemporaryFolder(std::string* name);

}  // namespace plat
