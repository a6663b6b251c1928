// Files and folders by name. Every function accepts the names that path.h describes, and sets errno
// when it fails.
#pragma once

#include <sys/stat.h>

#include <cstdint>
#include <cstdio>
#include <optional>
#include <string>
#include <string_view>

namespace plat {

// Opens a file; `mode` is that of fopen(). A forked child can go on reading and writing, but its
// exit neither writes the parent's buffered bytes once more nor moves the position in the file. For
// that, seeking beyond the buffer fails in the child if the stream can read. The C library's
// functions for wide text, such as fputws, don't work with the stream.
FILE* Fopen(const char* name, const char* mode);
// Makes a stream of an open file, which then belongs to the stream. Callers that know that the file
// is no terminal save a system call by saying so.
FILE* Fdopen(int descriptor, const char* mode, bool mayBeTerminal = true);
// Makes an open stream go on with another file, like freopen(), which can't do that for streams of
// Fopen. Takes ownership of the descriptor. Returns false, and leaves the stream as it was, when
// memory is short.
bool Reopen(FILE* stream, int descriptor, const char* mode);
int OpenFlags(const char* mode);  // the flags of open() that correspond to a mode of fopen()
// Sets the position in a stream, as fseeko does, and returns false on failure. This is faster for
// streams of Fopen: fseeko reads the buffer anew each time, while this function only does so when
// the new position is outside the buffer.
bool Seek(FILE* stream, int64_t offset, int whence);
// Reads like fread(). This is faster for streams of Fopen: fread copies everything through the
// buffer, or reads single bytes if there is none, while this function reads large blocks directly.
size_t Fread(void* data, size_t size, size_t count, FILE* stream);
int Open(const char* name, int flags, int mode = 0666);  // not inherited by programs; -1 on failure

// Opens a file with the flags of open(), and returns its descriptor or -1. Fails with EACCES when
// the name is a link that another user has made. In a folder where others may write, such a link
// can lead to any file of this user. Links of the user and of root are followed. Fopen and Open do
// the same when they open a file for writing.
int OpenMeant(const char* name, int flags, int mode = 0666);

// Opens an ordinary file. Fails with EINVAL for anything else, above all a pipe: in a folder where
// others may write, somebody could put one there, for which this process would wait forever.
FILE* FopenRegular(const char* name, const char* mode);

// Open for writing a file that only this process works on, such as a part of its result. Anything
// else that somebody has put under the name is refused: a link, a pipe, or a file that has a second
// name (hard link).
FILE* FopenOwn(const char* name, const char* mode);
int OpenOwn(const char* name, const char* mode);  // the descriptor, -1 on failure

// Moves a descriptor that stays open for the whole job, which may need thousands of them, and
// returns the new one. It lies beyond the limit of this process, so the host can still open as many
// files as before. While less than half of the limit is in use, or when the system allows no more,
// `descriptor` itself is returned.
int OutOfTheWay(int descriptor);

// Writes `bytes` to an open file, also when signals interrupt that. `written` receives how many
// were written before a failure, or all.
bool WriteAll(int descriptor, std::string_view bytes, size_t* written = nullptr);

// Opens the folder that contains a file, for system calls such as openat(). `name` is the file's
// name relative to the folder `root`, which ends with '/'. Links below `root` aren't followed, so
// nobody can redirect the file.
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

// Returns true when the file's mode has a write permission. This doesn't ask whether the current
// user may write, since root may write everything.
bool IsWritable(const char* name);

// Returns whether two files have the same contents, or nothing when one of them isn't an ordinary
// file that can be read.
std::optional<bool> HaveSameContents(const char* a, const char* b);

// Returns true when this process may follow what a file says about other files, such as a list of
// files to remove. That must be an ordinary file. In a folder like /tmp, where any user can create
// files, it must also belong to this user. `path` is the file's exact Linux name.
bool IsTrusted(const struct stat& file, const std::string& path);

// Gives a new file the permissions that its folder has for reading and writing, whatever the umask
// says, so that jobs of other users can add to it. A file that isn't empty or has a second name
// (hard link) may be a private one, so it stays as it is, and so do files in a folder like /tmp,
// where any user can create files. `path` is the exact Linux name of the open file.
void ShareNewFile(int descriptor, const std::string& path);

// Gives the new folder `name` in the open folder `above` the permissions of that folder, whatever
// the umask says, so that jobs of other users can add to it. In a folder like /tmp, where any user
// can create files, it stays as it is, and so does a folder that isn't empty: somebody may have put
// a private one of this user there.
void ShareNewFolder(int above, const char* name);

// Returns true when any user of the machine may rename this folder or the files in it, and so put
// something else in their place. Nobody can do that in /tmp, thanks to its sticky bit.
bool AnyoneMayReplace(const std::string& folder);

// Returns a text that identifies an open file, whose current name is `name`. A program can write
// this text into the file, to recognise the file later. A copy of the file, or the same file in
// another folder or with another name, is then not mistaken for it, since its identity is a
// different text.
std::string FileIdentity(int descriptor, const std::string& name);

// Returns true when both names lead to the same file, however they are spelt. Returns false when
// either file is missing.
bool SameFile(const char* a, const char* b);

// ---- Whole files and folders

enum CopyFlag : uint32_t {
  COPY_ONLY_NEW = 1,       // fails with EEXIST when a file, folder or link has the target's name
  COPY_CONTENTS_ONLY = 2,  // the copy gets the permissions and times of a new file
};
enum class CopyStep { OpenSource, OpenTarget, Read, Write };

// Copies a file with its permissions and times. `flags` are COPY_ONLY_NEW and COPY_CONTENTS_ONLY.
// The target is replaced only when the copy is complete, so a failure leaves the old file. If the
// target is a link, the link itself is replaced. If the user may write the old file but not its
// folder, the contents are written into the old file. Fails with EINVAL when both names lead to the
// same file, or when either is neither a file nor a folder. `failed` receives the step that failed.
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
