/*
 * Implements paths with backslashes and the operations on the files they name. Methods that take a
 * path apart work on its text alone. Questions about a file mostly go through attributes(), which
 * asks the system each time, while btkFSEntryInfo keeps what its last Refresh or SetInfo found.
 * Operations that change something mostly report through fail(), which has to read the system's
 * error right after the call that failed.
 */
#include "toolkit/paths/entry.h"

#include <unistd.h>

#include <string>
#include <string_view>

#include "platform/win/error.h"
#include "toolkit/runtime/table.h"
#include "toolkit/time/calendar.h"

namespace {

using std::string_view;

// Asks for the kind of "C:\" when given "C:". The size is checked first, so longer paths on a
// drive aren't drive names.
bool isDriveName(string_view text) {
  return text.size() == 2 && text[1] == ':' &&
         btk_path_kind((std::string(text) + "\\").c_str()) == BTK_PATH_DRIVE;
}

// Returns the position of the dot before the extension, or npos if the path has no extension.
size_t dotOf(string_view path) {
  // In "a.b\c" the dot at 1 lies before the separator at 3, so it belongs to the folder and there
  // is no extension.
  const size_t dot = path.rfind('.');
  const size_t separator = path.rfind('\\');
  return dot != path.npos && separator != path.npos && dot < separator ? path.npos : dot;
}

bool userMay(const char* path, int how) { return btk_access(path, how) == 0; }

// Finds out by really creating a file in the folder and deleting it again, so asking for write
// access touches the disk. If the file can't be deleted, the answer is no.
bool canCreateIn(const btkFSEntry& folder) {
  btkFSEntry test;
  if (test.MakeTempName(folder, "wtest")) return btk_DeleteFileA(test.MB());
  // The system makes no temporary names in folders with long paths, so ask for the permission there.
  return win::GetLastError() == win::ERROR_NAME_TOO_LONG_FOR_BUFFER &&
         userMay(folder.Path().IsEmpty() ? "." : folder.MB(), W_OK | X_OK);
}

bool isProgram(const btkFSEntry& entry) {
  const btkString extension = entry.GetExtension().ToUpperCopy();
  return extension == "BAT" || extension == "COM" || extension == "EXE" ||
         (entry.IsFileOnDisk() && userMay(entry.MB(), X_OK));
}

}  // namespace

// ---- The path

btkFSEntry& btkFSEntry::operator+=(const btkFSEntry& other) {
  path_.Append(other.path_);
  return *this;
}

btkFSEntry& btkFSEntry::operator/=(const btkFSEntry& other) {
  path_.AppendPath(other.path_);
  return *this;
}

bool btkFSEntry::IsAbsolute() const { return btk_path_is_absolute(MB()); }

// The empty path and "C:" count as drives, but "C:\" doesn't, having three characters.
bool btkFSEntry::IsDrive() const { return path_.IsEmpty() || isDriveName(MB()); }

btkString btkFSEntry::GetName() const {
  if (IsDrive()) return "";
  const string_view path = MB();
  // Without a separator, rfind returns npos, and adding 1 wraps it to 0, which gives the whole
  // path.
  return btkString(path.substr(path.rfind('\\') + 1));
}

btkString btkFSEntry::GetExtension() const {
  const string_view path = MB();
  const size_t dot = dotOf(path);
  return dot == path.npos ? btkString("") : btkString(path.substr(dot + 1));
}

btkString btkFSEntry::StripExtension() const {
  const string_view path = MB();
  // If there is no extension, dotOf returns npos and substr keeps the whole path.
  return btkString(path.substr(0, dotOf(path)));
}

btkFSEntry btkFSEntry::GetParent() const {
  const string_view path = MB();
  const size_t end = path.rfind('\\');
  if (IsDrive() || end == path.npos) return {};
  // "C:\a" is cut to "C:" and gets its separator back below, because "C:" alone doesn't mean the
  // root; "\\?\C:\a" likewise becomes "\\?\C:\". "\a" keeps its one separator. A root such as
  // "C:\" is its own parent, on which FindExistingAncestor relies to stop.
  std::string parent(path.substr(0, end == 0 ? 1 : end));
  const bool isLong = parent.starts_with("\\\\?\\");
  if (isDriveName(string_view(parent).substr(isLong ? 4 : 0))) parent += '\\';
  return btkFSEntry(parent.c_str());
}

btkFSEntry btkFSEntry::GetRoot() const {
  const string_view path = MB();
  if (path.starts_with('\\')) return btkFSEntry("\\");
  // "C:x" also has the root "C:\", while a relative path such as "a\b" has an empty one.
  if (!isDriveName(path.substr(0, 2))) return {};
  return btkFSEntry((std::string(path.substr(0, 2)) + "\\").c_str());
}

// ---- Questions to the disk

// Returns the path in a form in which the system finds the file. In a long path, which begins with
// "\\?\", a final "." or ".." would be taken for a name. A separator at the end prevents that.
btkFSString btkFSEntry::systemForm() const {
  const std::u16string_view text = WC();
  btkFSString path = path_;
  if (text.starts_with(u"\\\\?\\") && (text.ends_with(u"\\.") || text.ends_with(u"\\.."))) {
    path.Append(u"\\");
  }
  return path;
}

uint32_t btkFSEntry::attributes() const {
  // An empty path is treated as a missing file without asking the system.
  return path_.IsEmpty() ? uint32_t{win::NO_ATTRIBUTES} : btk_GetFileAttributesW(systemForm().WC());
}

bool btkFSEntry::IsFileOnDisk() const {
  // For a missing file, attributes() returns all bits set, so the result is false.
  return !IsDrive() && !(attributes() & win::ATTRIBUTE_FOLDER);
}

bool btkFSEntry::IsDirectory() const {
  const uint32_t found = attributes();
  // The value for a missing file has all bits set, including the one for folders, so it must be
  // ruled out before the bit is tested.
  return !IsDrive() && found != win::NO_ATTRIBUTES && found & win::ATTRIBUTE_FOLDER;
}

bool btkFSEntry::IsReadOnly() const {
  const uint32_t found = attributes();
  return found != win::NO_ATTRIBUTES && found & win::ATTRIBUTE_READ_ONLY;
}

bool btkFSEntry::Access(uint32_t mode) const {
  const uint32_t found = attributes();
  if (found == win::NO_ATTRIBUTES) return false;
  if (mode & BTK_FS_READ && !userMay(MB(), R_OK)) return false;
  // Writing to a file also requires that a new file can be created in its folder. For a folder,
  // its own read-only attribute is ignored and only the attempt to create something in it counts.
  if (mode & BTK_FS_WRITE) {
    const bool isFolder = found & win::ATTRIBUTE_FOLDER;
    if (!isFolder && (found & win::ATTRIBUTE_READ_ONLY || !userMay(MB(), W_OK))) return false;
    if (!canCreateIn(isFolder ? *this : GetParent())) return false;
  }
  return !(mode & BTK_FS_RUN) || isProgram(*this);
}

bool btkFSEntry::changeAttributes(uint32_t on, uint32_t off) {
  const uint32_t found = attributes();
  // Bits are cleared before others are set, so a bit in both `on` and `off` ends up set.
  // SetReadOnly relies on this: it always clears the attribute and sets it again if wanted.
  return found != win::NO_ATTRIBUTES &&
         btk_SetFileAttributesW(systemForm().WC(), (found & ~off) | on);
}

bool btkFSEntry::SetReadOnly(bool readOnly) {
  return changeAttributes(readOnly ? uint32_t{win::ATTRIBUTE_READ_ONLY} : 0,
                          win::ATTRIBUTE_READ_ONLY);
}

bool btkFSEntry::Hide() { return changeAttributes(win::ATTRIBUTE_HIDDEN, 0); }

bool btkFSEntry::Resolve(const btkFSEntry& other) {
  if (!other.Exists()) return false;
  path_ = other.path_;
  return true;
}

btkString btkFSEntry::FindExistingAncestor() const {
  btkFSEntry at = *this;
  while (!at.Exists()) {
    const btkFSEntry parent = at.GetParent();
    // If only "C:\" exists, "C:\a\b" leads to "C:\a" and then to "C:\". A path that is its own
    // parent has nothing above it, so the search ends there; a relative path ends at the empty
    // one.
    if (parent == at) return "";
    at = parent;
  }
  return at.MB();
}

bool btkFSEntry::MakeAbsolute() {
  if (IsAbsolute()) return true;
  btkFSEntry folder;
  // The error was recorded in the temporary object and has to be carried over to this one.
  if (!folder.SetToCurrentDirectory()) return fail(static_cast<btkFSStatus>(folder.GetStatus()));
  const string_view path = MB();  // "C:x" is treated like "x"
  const bool hasDrive = isDriveName(path.substr(0, 2));
  // The path is joined in `folder` first, so this object keeps its old path if joining fails.
  if (!folder.path_.AppendName(path.data() + (hasDrive ? 2 : 0))) return fail(BTK_FS_IN_USE);
  path_ = folder.path_;
  return true;
}

double btkFSEntry::GetFreeSpace() {
  // A missing path and a failed query both give -1, but only the query's failure sets a status
  // here.
  if (!Exists()) return -1;
  uint64_t free, total;
  // Ask for the free space at this path, not on its drive, because several disks can belong to one
  // drive.
  if (btk_GetDiskFreeSpaceEx(MB(), &free, &total)) return static_cast<double>(free);
  SetStatus(BTK_FS_IN_USE);
  return -1;
}

// ---- Changes

bool btkFSEntry::CreateDirectory(bool withParents) {
  if (Exists()) return fail(BTK_FS_EXISTS);
  // The error is read only if creating failed, and directly afterwards, before another call can
  // replace it.
  return (withParents ? CreateDirectoryTree(MB()) : btk_create_directory(MB())) ||
         fail(btk_fs_error());
}

bool btkFSEntry::RemoveTree() const { return ::RemoveTree(MB()) == BTK_FS_OK; }

bool btkFSEntry::Rename(btkFSEntry& target, uint32_t flags) {
  if (!Exists()) return fail(BTK_FS_NOT_FOUND);
  // A link to a folder isn't treated as a folder, because renaming it moves the link and not what
  // it points to.
  const bool isFolder = IsDirectory() && !(attributes() & win::ATTRIBUTE_LINK);
  // Moving "C:\a" to "C:\a\b\c" would put the folder into itself. This is checked before
  // CreateParentTree, which would otherwise already have created "b" inside the source. From here
  // on, failures are recorded in the target and not in this object.
  if (isFolder && btk_path_lies_in(target.GetParent().MB(), MB())) {
    return target.fail(BTK_FS_IN_USE);
  }
  return (CreateParentTree(target) && MovePath(MB(), target.MB(), flags)) ||
         target.fail(btk_fs_error());
}

bool btkFSEntry::CopyTo(const btkFSEntry& target) {
  const btkFSStatus status = CopyEntry(*this, target);
  return status == BTK_FS_OK || fail(status);
}

namespace {

// BTK_LINK_COPIED tells CreateHardLink to make a copy instead; the other results end the attempt.
btkFSLinkResult linkResultOf(uint32_t error) {
  switch (error) {
    case win::ERROR_NO_HARD_LINKS:
    case 59:
      return BTK_LINK_COPIED;
    case win::ERROR_OTHER_DISK:
      return BTK_LINK_OTHER_DISK;
    case win::ERROR_ACCESS_DENIED:
      return BTK_LINK_DENIED;
    case win::ERROR_NO_FILE:
      return BTK_LINK_NO_FILE;
    case win::ERROR_ALREADY_EXISTS:
      return BTK_LINK_EXISTS;
    default:
      return BTK_LINK_FAILED;
  }
}

}  // namespace

bool btkFSEntry::CreateHardLink(btkFSEntry& existing, bool copyInstead, int32_t* result) {
  // Starting with this value makes copyInstead skip the link and go straight to the copy.
  btkFSLinkResult reason = BTK_LINK_COPIED;
  if (!copyInstead) {
    const bool isLinked = btk_CreateHardLinkW(systemForm().WC(), existing.WC());
    reason = isLinked ? BTK_LINK_OK : linkResultOf(win::GetLastError());
  }
  // Stored before copying, so BTK_LINK_COPIED says which way was taken, not that it succeeded; the
  // return value tells that. A failed copy leaves its status in `existing`.
  if (result) *result = reason;
  if (reason != BTK_LINK_COPIED) return reason == BTK_LINK_OK;
  return existing.CopyTo(*this);
}

// ---- Well-known places

bool btkFSEntry::setPath(const char* path) {
  // A null or empty path means that the caller's query failed, and the reason is taken from the
  // system's last error. Callers that merely miss a variable must therefore set that error first.
  if (!path || !*path) return fail(btk_fs_error());
  return path_.Set(path) || fail(BTK_FS_FAILED);
}

bool btkFSEntry::ChangeDirectory() {
  return btk_SetCurrentDirectoryW(systemForm().WC()) || fail(btk_fs_error());
}

bool btkFSEntry::SetToCurrentDirectory() {
  // The first call returns the room needed, including the zero, the second the length without it.
  // If the second result isn't smaller than the room, the folder's name has grown in between or
  // the first call failed, and setPath gets null.
  const uint32_t room = btk_GetCurrentDirectoryA(0, nullptr);
  std::string folder(room, '\0');
  const uint32_t length = room == 0 ? 0 : btk_GetCurrentDirectoryA(room, folder.data());
  return setPath(length < room ? folder.c_str() : nullptr);
}

bool btkFSEntry::SetToHomeDirectory() {
  const char* drive = btk_getenv("HOMEDRIVE");
  // Copied before btk_getenv is called again, so the text doesn't depend on how long the first
  // pointer stays valid. "C:" and "\Users\x" then give "C:\Users\x".
  const std::string start = drive ? drive : "";
  const char* path = btk_getenv("HOMEPATH");
  if (start.empty() || !path || !*path) {
    win::Fail(win::ERROR_NO_VARIABLE);
    return setPath(nullptr);
  }
  return setPath((start + path).c_str());
}

bool btkFSEntry::SetToTempDirectory() {
  const char* folder = btk_getenv("TEMP");
  if (!folder) folder = btk_getenv("TMP");
  if (!folder) win::Fail(win::ERROR_NO_VARIABLE);
  return setPath(folder);
}

bool btkFSEntry::SetToAppDataDirectory(bool allUsers) {
  return setPath(
      win::GetKnownFolder(allUsers ? win::FOLDER_SHARED_DATA : win::FOLDER_USER_DATA).c_str());
}

bool btkFSEntry::SetToTempFile(const char* prefix) {
  btkFSEntry folder;
  return folder.SetToTempDirectory() && (MakeTempName(folder, prefix) || fail(btk_fs_error()));
}

bool btkFSEntry::MakeTempName(const btkFSEntry& folder, const char* prefix) {
  char name[win::NAME_ROOM];
  // An empty folder stands for the current one. That happens when Access tests the parent of a
  // plain file name.
  const char* place = folder.path_.IsEmpty() ? "." : folder.MB();
  return btk_GetTempFileNameA(place, prefix, name) && path_.Set(name);
}

// ---- btkFSEntryInfo

bool btkFSEntryInfo::Refresh() {
  win::FileFacts facts;
  // When this fails, the old time and size stay in place and only isValid_ tells that they no
  // longer hold.
  isValid_ = !path_.IsEmpty() && btk_GetFileAttributesExW(systemForm().WC(), &facts);
  if (!isValid_) return false;
  btk_time_from_filetime(&facts.written, &time_, false);
  isFile_ = !(facts.attributes & win::ATTRIBUTE_FOLDER);
  isLink_ = false;  // size and time are those of the link's target
  size_ = static_cast<int64_t>(facts.size);
  return true;
}

bool btkFSEntryInfo::Refresh(const btkFSEntry& other) {
  // Takes over the path alone; time, size and kind are read afresh from the disk.
  btkFSEntry::operator=(other);
  return Refresh();
}

void btkFSEntryInfo::SetInfo(const btkTime& time, bool isFile, bool isLink, int64_t size) {
  time_ = time;
  isFile_ = isFile;
  isLink_ = isLink;
  size_ = size;
  isValid_ = true;
}

void btkFSEntryInfo::SetInfo(const win::Status<int64_t>& status) {
  // The top four bits of a Unix mode give the type: 0xA000 is a link and 0x4000 a folder. Mode
  // 0x81A4 gives 0x8000 and counts as a file, 0xA1FF as a link and not as a file. Refresh, in
  // contrast, never reports a link.
  const uint32_t type = status.mode & 0xF000;
  const bool isLink = type == 0xA000;
  SetInfo({status.written}, !isLink && type != 0x4000, isLink, status.size);
}
