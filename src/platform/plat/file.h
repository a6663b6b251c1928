// Files and folders by name. Every function accepts the names that path.h describes, and sets errno
// when it fails.
#pragma once

#include <sys/stat.h>

#include <cstdint>
#include <cstdio>
#include <string>

namespace plat {

// Opens a file; `mode` is that of fopen(). Only this process can use the stream: a forked
// child can neither write the buffered bytes once more nor move the position in the file,
// not even when it exits.
FILE* Fopen(const char* name, const char* mode);
FILE* Fdopen(int descriptor, const char* mode);  // the stream owns the descriptor
// Like fseeko. On these streams fseeko reads the buffer anew each time; this function only does so when
// the new position is outside the buffer.
bool Seek(FILE* stream, int64_t offset, int whence);
int Open(const char* name, int flags, int mode = 0666);  // not inherited by programs; -1 on failure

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
bool Remove(const char* name);  // a file or a link, never a folder; the case must match
bool Rename(const char* from, const char* to);  // the case of `from` must match
bool Mkdir(const char* name, int mode = 0777);
bool Rmdir(const char* name);  // the case must match
bool Chdir(const char* name);
std::string GetCwd();

bool Exists(const char* name);
bool ExistsAsSpelt(const char* name);  // the case must match; a link counts without its target
bool IsDirectory(const char* name);
bool IsRegular(const char* name);  // true for an ordinary file, which always has an end
bool IsLink(const char* name);

// Looks at the write permissions in the file's mode, not at the user's rights: root
// may write everything.
bool IsWritable(const char* name);

// Returns a text that identifies an open file and can't be forged: a copy of the file has another one,
// and the text changes when the file gets another name or folder. `name` is its current name.
std::string FileIdentity(int descriptor, const std::string& name);

// True when both names lead to the same file, however they are spelt. False when either is missing.
bool SameFile(const char* a, const char* b);

// ---- Whole files and folders

enum CopyFlag : uint32_t {
  COPY_ONLY_NEW = 1,       // fails with EEXIST when a file, folder or link has the target's name
  COPY_CONTENTS_ONLY = 2,  // the copy gets the permissions and times of a new file
};
enum class CopyStep { OpenSource, OpenTarget, Read, Write };

// Copies a file with its permissions and times. The target is replaced only when the copy
// is complete, so a failure leaves the old file. If the target is a link, the link itself
// is replaced. If the user may write the old file but not its folder, the contents are
// written into the old file.
// Fails with EINVAL when both names lead to the same file, or when either is neither a file nor a
// folder. `failed` receives the step that failed.
bool CopyFile(const char* from, const char* to, uint32_t flags = 0, CopyStep* failed = nullptr);

// Removes a file, or a folder with everything in it. The case of the name must match, and links
// aren't followed. When something can't be removed, the rest is removed all the same; errno then
// holds the first reason and `failed` the name that it belongs to.
bool RemoveTree(const char* name, std::string* failed = nullptr);

// Creates a file that only its user may open, for reading and writing. `name` holds the
// beginning of the name, such as "/tmp/part-", and receives the whole name. Returns the
// descriptor, or -1 on failure.
int TemporaryFile(std::string* name);

// Creates a folder that only its user may open. `name` holds the beginning of the name and receives
// the whole name, without '/' at the end.
bool TemporaryFolder(std::string* name);

}  // namespace plat
