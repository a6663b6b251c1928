/*
 * Copies, moves, links, removes and makes files and folders, and answers questions about their
 * attributes and names, by means of Linux system calls. A typical call turns its names into Linux
 * paths with fileOf() or fileAsSpelt(), gives up if a path is empty, makes the system call and
 * lets failFor() or Fail() set the error. Since failFor() works from errno, nothing may change
 * errno between the failed call and failFor(). Where a call has an A and a W form, both end in the
 * same code, either by narrowing the names or through a template.
 */
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <filesystem>

#include "platform/plat/file.h"
#include "platform/plat/letters.h"
#include "platform/plat/moves.h"
#include "platform/plat/path.h"
#include "platform/win/error.h"
#include "platform/win/files.h"
#include "platform/win/paths.h"
#include "platform/win/texts.h"

namespace win {
namespace {

// Uses lstat(), so a symbolic link counts as there even if its target is missing.
bool isThere(const std::string& path) {
  struct stat info;
  return lstat(path.c_str(), &info) == 0;
}

bool copy(const std::string& from, const std::string& to, bool onlyNew) {
  const uint32_t flags = onlyNew ? uint32_t{plat::COPY_ONLY_NEW} : 0;
  return plat::CopyFile(from.c_str(), to.c_str(), flags);
}

// Inode numbers are unique only within one file system, so the device must match, too.
bool isSameFile(const struct stat& a, const struct stat& b) {
  return a.st_dev == b.st_dev && a.st_ino == b.st_ino;
}

// Returns true when the names are two hard links to one file. Returns false when they are two
// spellings of one name, or names of different files.
bool areLinksOfOne(const std::string& from, const std::string& to) {
  // Without a slash, rfind() gives npos, and npos + 1 wraps to 0, so the whole path is the name.
  const auto nameOf = [](const std::string& path) { return path.substr(path.rfind('/') + 1); };
  // The added dot keeps the result usable when there is no folder part: "/a/b.txt" gives "/a/."
  // and "b.txt" gives ".".
  const auto folderOf = [&](const std::string& path) {
    return path.substr(0, path.size() - nameOf(path).size()) + ".";
  };
  struct stat a, b;
  if (lstat(from.c_str(), &a) != 0 || lstat(to.c_str(), &b) != 0) return false;
  // One file with a single link can't have two names, so the paths must be two spellings of one.
  if (!isSameFile(a, b) || a.st_nlink < 2) return false;
  if (!plat::IsSameInAnyCase(nameOf(from), nameOf(to))) return true;
  // The names differ at most in case, so in one folder they are taken for one name. Only in
  // different folders are they two links. Here `a` and `b` are reused for the folders.
  return stat(folderOf(from).c_str(), &a) == 0 && stat(folderOf(to).c_str(), &b) == 0 &&
         !isSameFile(a, b);
}

// Renames `from` to `to`, and replaces a file of that name. When both are hard links to one file,
// rename() would keep both, so `from` is removed instead.
bool renameOver(const std::string& from, const std::string& to) {
  return (areLinksOfOne(from, to) ? unlink(from.c_str()) : rename(from.c_str(), to.c_str())) == 0;
}

// Sets the error after a failed copy or move, and returns false. The error is about `from` if that
// file is missing, else about `to`.
bool failForOneOf(const std::string& from, const std::string& to) {
  // isThere() calls lstat(), which may overwrite errno, but failFor() needs the reason of the copy
  // or move.
  const int reason = errno;
  const bool wasThere = isThere(from);
  errno = reason;
  return failFor(wasThere ? to : from);
}

// Returns the absolute Linux name without "." and "..", or "" when the current
// folder has been removed.
std::string fullNameOf(const std::string& name) {
  std::string path = plat::LinuxPath(name);
  if (path.empty()) return name;  // on another drive or machine: unchanged
  if (!path.starts_with('/')) {
    const std::string folder = plat::GetCwd();
    if (folder.empty()) return "";
    path = folder + "/" + path;
  }
  // Normalizing "/a/b/.." gives "/a/", with a slash that the caller didn't write, so it is cut off
  // below. "/a/b/" keeps its slash, and so does the root, "/".
  const bool isOpen = path.ends_with('/');
  path = std::filesystem::path(path).lexically_normal();
  if (path.size() > 1 && path.ends_with('/') && !isOpen) path.pop_back();
  return windowsName(path);
}

template <class Character>
uint32_t getFullPathName(const Character* name, uint32_t room, Character* path,
                         Character** lastName) {
  const std::string given = narrowOf(name);
  const std::string full = given.empty() ? "" : fullNameOf(given);
  if (full.empty()) return Fail(ERROR_NO_FOLDER);
  const uint32_t length = answerText(full, room, path);
  // A length of `room` or more means that the text didn't fit. Then *lastName is left as it was,
  // because `path` holds no full name to point into.
  if (lastName && length < room) {
    // Starts at the terminating zero and goes back to just after the last backslash. With
    // C:\a\b.txt, it goes from 10 to 5, where b.txt begins. If the name ends with a backslash,
    // `last` stays at the zero and the answer is null.
    Character* last = path + length;
    while (last > path && last[-1] != '\\') last--;
    *lastName = *last ? last : nullptr;
  }
  return length;
}

// Makes an empty file with a new name that starts with `prefix`, and leaves it in place so that
// the name stays taken. Returns 1 on success and 0 on failure.
template <class Character>
uint32_t getTempFileName(const Character* folder, const Character* prefix, Character* name) {
  const std::string place = fileOf(narrowOf(folder).c_str());
  if (place.empty()) return 0;
  const std::string begin = narrowOf(prefix);
  // A separator in the prefix would put the file into another folder than the caller named.
  if (begin.find_first_of("/\\") != begin.npos) return Fail(ERROR_BAD_ARGUMENT);
  const std::string start = place + "/" + begin;
  // TemporaryFile() changes `path` to the name it made, while `start` is kept for the error.
  std::string path = start;
  const int descriptor = plat::TemporaryFile(&path);
  if (descriptor < 0) return failFor(start);
  close(descriptor);
  if (answerText(fullNameOf(path), NAME_ROOM, name) >= NAME_ROOM) {
    // The caller never learns this name, so the file would be left behind.
    unlink(path.c_str());
    return Fail(ERROR_NAME_TOO_LONG_FOR_BUFFER);
  }
  return 1;
}

}  // namespace

// ---- Copying and moving

bool CopyFileA(const char* from, const char* to, bool onlyNew) {
  const std::string source = fileOf(from);
  // The second name is looked at only if the first was usable, so the error set for the first one
  // stays.
  const std::string target = source.empty() ? "" : fileAsSpelt(to);
  if (target.empty()) return false;
  // Checked before copying, since a copy that may replace the target must not write over a
  // protected file. With `onlyNew` nothing is replaced, so the check is left out.
  const bool isProtected = !onlyNew && plat::WhyNotMoveOver(source, target) == EACCES;
  if (isProtected) return Fail(ERROR_ACCESS_DENIED);
  if (copy(source, target, onlyNew)) return true;
  if (errno == EEXIST) return Fail(ERROR_FILE_EXISTS);
  if (errno == EINVAL) return Fail(ERROR_FILE_IN_USE);  // the file was to be copied onto itself
  return failForOneOf(source, target);
}

bool CopyFileW(const char16_t* from, const char16_t* to, bool onlyNew) {
  return CopyFileA(narrowOf(from).c_str(), narrowOf(to).c_str(), onlyNew);
}

bool CopyFileExA(const char* from, const char* to, uint32_t onlyNew) {
  return CopyFileA(from, to, onlyNew != 0);
}

bool CopyFileExW(const char16_t* from, const char16_t* to, uint32_t onlyNew) {
  return CopyFileW(from, to, onlyNew != 0);
}

bool MoveFileExA(const char* from, const char* to, uint32_t flags) {
  const std::string source = fileAsSpelt(from);
  const std::string target = source.empty() ? "" : fileAsSpelt(to);
  if (target.empty()) return false;
  // Moving a name onto itself counts as replacing even without MOVE_OVER. Otherwise, a folder
  // never replaces anything, whatever the flags say.
  const bool replaces =
      target == source || (flags & MOVE_OVER && !plat::IsDirectory(source.c_str()));
  // WhyNotMoveOver() answers with an errno value, or 0 if nothing is in the way. It is stored in
  // errno so that the next line can tell the cases apart.
  if (replaces && (errno = plat::WhyNotMoveOver(source, target)) != 0) {
    return Fail(errno == EINVAL ? ERROR_FILE_IN_USE : ERROR_ACCESS_DENIED);
  }
  const bool isMoved =
      replaces ? renameOver(source, target) : plat::RenameToNew(source.c_str(), target.c_str());
  if (isMoved) return true;
  // Callers think that all disks are part of drive C:, so they expect that moving a file to another
  // disk works, too.
  if (errno == EXDEV && plat::MoveToOtherDisk(source, target, replaces)) return true;
  return failForOneOf(source, target);
}

bool MoveFileExW(const char16_t* from, const char16_t* to, uint32_t flags) {
  return MoveFileExA(narrowOf(from).c_str(), narrowOf(to).c_str(), flags);
}

bool MoveFileA(const char* from, const char* to) { return MoveFileExA(from, to, 0); }
bool MoveFileW(const char16_t* from, const char16_t* to) { return MoveFileExW(from, to, 0); }

bool CreateHardLinkW(const char16_t* link, const char16_t* file) {
  const std::string source = fileOf(narrowOf(file).c_str());
  const std::string target = source.empty() ? "" : fileOf(narrowOf(link).c_str());
  if (target.empty()) return false;
  // Must come before linkat(), which refuses folders with EPERM. That would be reported below as a
  // disk without hard links.
  if (plat::IsDirectory(source.c_str())) return Fail(ERROR_ACCESS_DENIED);
  // By default linkat() would link to a symbolic link itself. The flag makes it link to the file
  // behind it.
  if (linkat(AT_FDCWD, source.c_str(), AT_FDCWD, target.c_str(), AT_SYMLINK_FOLLOW) == 0) {
    return true;
  }
  if (errno == EPERM || errno == EOPNOTSUPP) return Fail(ERROR_NO_HARD_LINKS);
  return failForOneOf(source, target);
}

// ---- Removing and making

bool DeleteFileA(const char* name) {
  const std::string path = fileAsSpelt(name);
  return !path.empty() && (unlink(path.c_str()) == 0 || failFor(path));
}

bool DeleteFileW(const char16_t* name) { return DeleteFileA(narrowOf(name).c_str()); }

bool CreateDirectoryA(const char* name) {
  const std::string path = fileOf(name);
  return !path.empty() && (::mkdir(path.c_str(), 0777) == 0 || failFor(path));
}

bool CreateDirectoryW(const char16_t* name) { return CreateDirectoryA(narrowOf(name).c_str()); }

bool CreateDirectoryExA(const char* like, const char* name) {
  const std::string model = fileOf(like);
  const std::string path = model.empty() ? "" : fileOf(name);
  if (path.empty()) return false;
  struct stat info;
  if (stat(model.c_str(), &info) != 0) return failFor(model);
  // Takes over only the permission bits of the model, and the umask of the process still applies
  // to them.
  return ::mkdir(path.c_str(), info.st_mode & 0777) == 0 || failFor(path);
}

bool CreateDirectoryExW(const char16_t* like, const char16_t* name) {
  return CreateDirectoryExA(narrowOf(like).c_str(), narrowOf(name).c_str());
}

bool RemoveDirectoryA(const char* name) {
  const std::string path = fileAsSpelt(name);
  if (path.empty()) return false;
  // rmdir() refuses a symbolic link, even one to a folder, so such a link is unlinked and its
  // target is kept. A link to a file goes to rmdir() and fails there.
  const bool isLink = plat::IsLink(path.c_str()) && plat::IsDirectory(path.c_str());
  return (isLink ? unlink(path.c_str()) : rmdir(path.c_str())) == 0 || failFor(path);
}

bool RemoveDirectoryW(const char16_t* name) { return RemoveDirectoryA(narrowOf(name).c_str()); }

// ---- Attributes

uint32_t GetFileAttributesA(const char* name) {
  Facts facts;
  return factsOfFile(name, &facts) ? facts.attributes : uint32_t{NO_ATTRIBUTES};
}

uint32_t GetFileAttributesW(const char16_t* name) {
  return GetFileAttributesA(narrowOf(name).c_str());
}

bool GetFileAttributesExW(const char16_t* name, FileFacts* facts) {
  Facts found;
  // On failure *facts isn't touched.
  if (!factsOfFile(narrowOf(name).c_str(), &found)) return false;
  *facts = {found.attributes, found.written, found.size};
  return true;
}

bool SetFileAttributesA(const char* name, uint32_t attributes) {
  const std::string path = fileOf(name);
  if (path.empty()) return false;
  Facts facts;
  struct stat info;
  if (!factsOf(path, &facts) || stat(path.c_str(), &info) != 0) return failFor(path);
  // Picks out a hidden attribute that is asked for but not there yet, which can't be granted.
  // Asking to remove it is ignored without an error.
  if (attributes & ~facts.attributes & ATTRIBUTE_HIDDEN) return Fail(ERROR_NOT_SUPPORTED);
  const bool changes = (attributes ^ facts.attributes) & ATTRIBUTE_READ_ONLY;
  // Changing the read-only attribute of a folder reports success but does nothing.
  if (!changes || S_ISDIR(info.st_mode)) return true;
  const mode_t mode = info.st_mode & 07777;
  const bool readOnly = attributes & ATTRIBUTE_READ_ONLY;
  // Read-only takes the write permission from everybody, but removing it gives it back to the
  // owner only: 0664 becomes 0444 and then 0644.
  return chmod(path.c_str(), readOnly ? mode & ~0222 : mode | S_IWUSR) == 0 || failFor(path);
}

bool SetFileAttributesW(const char16_t* name, uint32_t attributes) {
  return SetFileAttributesA(narrowOf(name).c_str(), attributes);
}

// ---- Names

uint32_t GetCurrentDirectoryA(uint32_t room, char* folder) {
  // fullNameOf() puts "." after the current folder and normalizes it away, so what remains is the
  // folder without a slash at the end.
  return GetFullPathNameA(".", room, folder, nullptr);
}

uint32_t GetCurrentDirectoryW(uint32_t room, char16_t* folder) {
  return GetFullPathNameW(u".", room, folder, nullptr);
}

uint32_t GetFullPathNameA(const char* name, uint32_t room, char* path, char** lastName) {
  return getFullPathName(name, room, path, lastName);
}

uint32_t GetFullPathNameW(const char16_t* name, uint32_t room, char16_t* path,
                          char16_t** lastName) {
  return getFullPathName(name, room, path, lastName);
}

bool SetCurrentDirectoryA(const char* folder) {
  const std::string path = fileOf(folder);
  // The current folder belongs to the whole process, so this changes what relative names mean in
  // all threads.
  return !path.empty() && (chdir(path.c_str()) == 0 || failFor(path));
}

bool SetCurrentDirectoryW(const char16_t* folder) {
  return SetCurrentDirectoryA(narrowOf(folder).c_str());
}

uint32_t GetTempFileNameA(const char* folder, const char* prefix, char* name) {
  return getTempFileName(folder, prefix, name);
}

uint32_t GetTempFileNameW(const char16_t* folder, const char16_t* prefix, char16_t* name) {
  return getTempFileName(folder, prefix, name);
}

}  // namespace win
