// A file or folder, given by its path: queries about it, and operations on it and on everything in
// a folder.
//
//   btkFSEntry model("C:\\models\\wheel");
//   if (!model.CopyTo(backup)) report(model.GetStatus());   // btkFSStatus
//
// Symbolic links in a tree are copied and removed as links; files behind them are never touched.
#pragma once

#include <utility>

#include "platform/win/crt.h"
#include "toolkit/core/object.h"
#include "toolkit/paths/file_operations.h"
#include "toolkit/paths/path_string.h"
#include "toolkit/time/time.h"

class btkFSEntryInfo;

enum btkFSAccess : uint32_t {
  BTK_FS_EXISTENCE = 0,
  BTK_FS_RUN = 1,
  BTK_FS_WRITE = 2,
  BTK_FS_READ = 4
};

// Tells whether CreateHardLink has made a link or a copy, or why it has failed.
enum btkFSLinkResult : int32_t {
  BTK_LINK_OK = 0,
  BTK_LINK_FAILED = 1,
  BTK_LINK_COPIED = 34,  // a copy was made: it was asked for, or the disk has no hard links
  BTK_LINK_NO_FILE = 43,
  BTK_LINK_DENIED = 256,
  BTK_LINK_EXISTS = 261,
  BTK_LINK_OTHER_DISK = 265,
};

class btkFSEntry : public btkObject {
 public:
  btkFSEntry() = default;
  btkFSEntry(btkFSString path) : path_(std::move(path)) {}
  // Makes an object for the file or folder with this path, which needn't exist. The path is empty
  // if the text isn't valid.
  template <btkTextLike T>
  btkFSEntry(const T& path) : path_(path) {}

  virtual btkFSEntryInfo* GetInfo() { return nullptr; }
  virtual bool IsFile() const { return IsFileOnDisk(); }
  virtual bool IsFileOnDisk() const;
  virtual bool IsLink() const { return false; }

  // ---- The path. These functions don't access the disk

  const btkFSString& Path() const { return path_; }
  const char* MB() const { return path_.MB(); }
  const char16_t* WC() const { return path_.WC(); }
  static const char* PathSeparator() { return "\\"; }

  btkFSEntry& operator+=(const btkFSEntry& other);  // joins the texts directly
  btkFSEntry& operator/=(const btkFSEntry& other);  // joins with a separator
  friend btkFSEntry operator+(btkFSEntry a, const btkFSEntry& b) { return a += b; }
  friend btkFSEntry operator/(btkFSEntry a, const btkFSEntry& b) { return a /= b; }
  friend bool operator==(const btkFSEntry& a, const btkFSEntry& b) { return a.path_ == b.path_; }

  bool IsAbsolute() const;
  bool IsDrive() const;  // "C:", or an empty path
  btkString GetName() const;
  btkString GetExtension() const;  // without the dot
  btkString StripExtension() const;
  btkFSEntry GetParent() const;
  btkFSEntry GetRoot() const;  // empty for a relative path
  bool Match(const char* pattern) const { return btkString(MB()).MatchPattern(pattern); }

  // ---- Queries to the disk

  // Returns whether the file exists and may be used in the ways that `mode` tells (btkFSAccess). To
  // check write access to a folder, a temporary file is created in it.
  bool Access(uint32_t mode) const;
  bool Exists() const { return Access(BTK_FS_EXISTENCE); }
  bool CanRead() const { return Access(BTK_FS_READ); }
  bool IsDirectory() const;
  bool IsFolder() const { return IsDirectory(); }
  bool IsReadOnly() const;
  bool SetReadOnly(bool readOnly);
  bool Hide();  // fails unless the name begins with a dot
  bool Resolve() const { return Exists(); }
  bool Resolve(const btkFSEntry& other);  // takes over the path of `other` if that exists
  btkString FindExistingAncestor() const;
  bool MakeAbsolute();
  double GetFreeSpace();  // number of bytes that the user can still write there; -1 on failure

  // ---- Changes

  // The functions below change the disk. If an operation on a folder with its contents fails, the
  // part that was done isn't undone. GetStatus tells the reason.
  bool CreateDirectory(bool withParents);
  bool RemoveTree() const;  // doesn't set a status
  static bool RemoveTree(const btkFSEntry& entry) { return entry.RemoveTree(); }
  // Renames the file or folder to the path of `target`. With the flag win::MOVE_OVER an existing
  // file is replaced. On failure the status is stored in `target`.
  bool Rename(btkFSEntry& target, uint32_t flags);
  bool CopyTo(const btkFSEntry& target);
  // Makes this path another name (a hard link) of an existing file. With `copyInstead`, or if the
  // disk has no hard links, copies the file. If copying fails, the status is stored in `existing`.
  bool CreateHardLink(btkFSEntry& existing, bool copyInstead, int32_t* result = nullptr);

  // ---- Paths of standard folders

  bool ChangeDirectory();  // changes the folder of the whole process, for all its threads
  bool SetToCurrentDirectory();
  bool SetToHomeDirectory();
  bool SetToTempDirectory();
  bool SetToAppDataDirectory(bool allUsers);
  // Creates an empty file in the folder for temporary files, and sets this entry to its path. The
  // file's name begins with `prefix`. Only the user may open it. The caller has to delete it.
  bool SetToTempFile(const char* prefix);
  bool MakeTempName(const btkFSEntry& folder, const char* prefix);

 protected:
  btkFSString systemForm() const;
  uint32_t attributes() const;
  bool changeAttributes(uint32_t on, uint32_t off);
  // Sets the path, unless `path` is empty. In that case returns false and stores the status for the
  // system's last error.
  bool setPath(const char* path);
  bool fail(btkFSStatus status) {
    SetStatus(status);
    return false;
  }

  btkFSString path_;
};

// A file or folder with its size, time and type. These are only read by Refresh, so after a change
// of the path they are out of date.
class btkFSEntryInfo : public btkFSEntry {
 public:
  btkFSEntryInfo() = default;
  explicit btkFSEntryInfo(btkFSEntry entry) : btkFSEntry(std::move(entry)) {}
  template <btkTextLike T>
  explicit btkFSEntryInfo(const T& path) : btkFSEntry(path) {}

  using btkFSEntry::operator=;  // assigns only the path

  btkFSEntryInfo* GetInfo() override { return this; }
  bool IsFile() const override { return isValid_ ? isFile_ : btkFSEntry::IsFile(); }
  bool IsLink() const override { return isValid_ && isLink_; }
  virtual bool IsDirectory() const {
    return isValid_ ? !isFile_ && !isLink_ : btkFSEntry::IsDirectory();
  }

  bool Refresh();
  bool Refresh(const btkFSEntry& other);  // takes over the path of `other` first
  void SetInfo(const btkTime& time, bool isFile, bool isLink, int64_t size);
  void SetInfo(const win::Status<int64_t>& status);
  void Invalidate() { isValid_ = false; }
  bool IsValid() const { return isValid_; }
  btkTime GetTime() const { return time_; }  // time of the last change; -1 if that was before 1970
  int64_t GetSize() const { return size_; }

 private:
  btkTime time_{0};
  int64_t size_ = 0;
  bool isFile_ = false;
  bool isLink_ = false;
  bool isValid_ = false;
};
