// A file or folder by its path: what it is, and what can be done with it and all that is in it.
//
//   btkFSEntry model("C:\\models\\wheel");
//   if (!model.CopyTo(backup)) report(model.GetStatus());   // btkFSStatus
//
// A link inside a tree stays a link: nothing beyond it is copied or removed.
#pragma once

#include "platform/win/crt.h"
#include "toolkit/core/object.h"
#include "toolkit/core/time.h"
#include "toolkit/paths/file_operations.h"
#include "toolkit/paths/path_string.h"

class btkFSEntryInfo;

enum btkFSAccess : uint32_t {
  BTK_FS_EXISTENCE = 0,
  BTK_FS_RUN = 1,
  BTK_FS_WRITE = 2,
  BTK_FS_READ = 4
};

// What CreateHardLink tells beside its answer.
enum btkFSLinkResult : int32_t {
  BTK_LINK_OK = 0,
  BTK_LINK_FAILED = 1,
  BTK_LINK_COPIED = 34,  // asked for, or the disk has no hard links
  BTK_LINK_NO_FILE = 43,
  BTK_LINK_DENIED = 256,
  BTK_LINK_EXISTS = 261,
  BTK_LINK_OTHER_DISK = 265,
};

class btkFSEntry : public btkObject {
 public:
  btkFSEntry() = default;
  btkFSEntry(const btkFSString& path) : path_(path) {}
  template <btkTextLike T>
  btkFSEntry(const T& path) : path_(path) {}  // an empty one when it is no path

  virtual btkFSEntryInfo* GetInfo() { return nullptr; }
  virtual bool IsFile() const { return IsFileOnDisk(); }
  virtual bool IsFileOnDisk() const;
  virtual bool IsLink() const { return false; }

  // ---- The path. Nothing here looks at the disk

  const btkFSString& Path() const { return path_; }
  const char* MB() const { return path_.MB(); }
  const char16_t* WC() const { return path_.WC(); }
  static const char* PathSeparator() { return "\\"; }

  btkFSEntry& operator+=(const btkFSEntry& other);  // nothing in between
  btkFSEntry& operator/=(const btkFSEntry& other);  // a separator
  friend btkFSEntry operator+(btkFSEntry a, const btkFSEntry& b) { return a += b; }
  friend btkFSEntry operator/(btkFSEntry a, const btkFSEntry& b) { return a /= b; }
  friend bool operator==(const btkFSEntry& a, const btkFSEntry& b) { return a.path_ == b.path_; }

  bool IsAbsolute() const;
  bool IsDrive() const;  // "C:", or no path at all
  btkString GetName() const;
  btkString GetExtension() const;  // without its dot
  btkString StripExtension() const;
  btkFSEntry GetParent() const;
  btkFSEntry GetRoot() const;  // an empty one for a relative path
  bool Match(const char* pattern) const { return btkString(MB()).MatchPattern(pattern); }

  // ---- Questions to the disk

  // `mode` is of btkFSAccess. To see whether one may write, a file is made for a moment.
  bool Access(uint32_t mode) const;
  bool Exists() const { return Access(BTK_FS_EXISTENCE); }
  bool CanRead() const { return Access(BTK_FS_READ); }
  bool IsDirectory() const;
  bool IsFolder() const { return IsDirectory(); }
  bool IsReadOnly() const;
  bool SetReadOnly(bool readOnly);
  bool Hide();  // only what begins with a dot is hidden here
  bool Resolve() const { return Exists(); }
  bool Resolve(const btkFSEntry& other);  // takes its path when that exists
  btkString FindExistingAncestor() const;
  bool MakeAbsolute();
  double GetFreeSpace();  // bytes that the user may still write there; -1 for a failure

  // ---- Changes. A failure leaves what is done by then, and its status here

  bool CreateDirectory(bool withParents);
  bool RemoveTree() const;  // no status
  static bool RemoveTree(const btkFSEntry& entry) { return entry.RemoveTree(); }
  // With win::MOVE_OVER a file replaces another one. A move that fails leaves its status in the target.
  bool Rename(btkFSEntry& target, uint32_t flags);
  bool CopyTo(const btkFSEntry& target);
  // Of this path to an existing file, which gets the status when a copy in its place fails.
  bool CreateHardLink(btkFSEntry& existing, bool copyInstead, int32_t* result = nullptr);

  // ---- Well-known places

  bool ChangeDirectory();  // of the whole process, the host's threads included
  bool SetToCurrentDirectory();
  bool SetToHomeDirectory();
  bool SetToTempDirectory();
  bool SetToAppDataDirectory(bool allUsers);
  // A new empty file that only its user may open. The caller removes it.
  bool SetToTempFile(const char* prefix);
  bool MakeTempName(const btkFSEntry& folder, const char* prefix);

 protected:
  btkFSString systemForm() const;
  uint32_t attributes() const;
  bool changeAttributes(uint32_t on, uint32_t off);
  bool setPath(const char* path);  // false with the status of the last error for an empty one
  bool fail(btkFSStatus status) {
    SetStatus(status);
    return false;
  }

  btkFSString path_;
};

// Keeps what it has read, until it is asked to read again: a new path alone doesn't change that.
class btkFSEntryInfo : public btkFSEntry {
 public:
  btkFSEntryInfo() = default;
  explicit btkFSEntryInfo(const btkFSEntry& entry) : btkFSEntry(entry) {}
  template <btkTextLike T>
  explicit btkFSEntryInfo(const T& path) : btkFSEntry(path) {}

  using btkFSEntry::operator=;  // the path alone

  btkFSEntryInfo* GetInfo() override { return this; }
  bool IsFile() const override { return isValid_ ? isFile_ : btkFSEntry::IsFile(); }
  bool IsLink() const override { return isValid_ && isLink_; }
  virtual bool IsDirectory() const {
    return isValid_ ? !isFile_ && !isLink_ : btkFSEntry::IsDirectory();
  }

  bool Refresh();
  bool Refresh(const btkFSEntry& other);  // with its path
  void SetInfo(const btkTime& time, bool isFile, bool isLink, int64_t size);
  void SetInfo(const win::Status<int64_t>& status);
  void Invalidate() { isValid_ = false; }
  bool IsValid() const { return isValid_; }
  btkTime GetTime() const { return time_; }  // of the last change; -1 when that was before 1970
  int64_t GetSize() const { return size_; }

 private:
  btkTime time_{0};
  int64_t size_ = 0;
  bool isFile_ = false;
  bool isLink_ = false;
  bool isValid_ = false;
};
