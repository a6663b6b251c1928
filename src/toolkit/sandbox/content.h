// Inside the library: the files that a recorded program uses.
//
// A recording keeps a copy of each version of a file that the program has read, as
// FOLDER/FILE/VERSION. content.map contains the names for the numbers FOLDER and FILE, and
// THREAD.PROCESS.faccess lists the versions that each thread has read. A replay uses copies
// below its working folder, which at the end contains the same files as those that the
// recorded program has left.
//
// Only ordinary files are kept.
#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

// A file or folder that a recorded call has opened.
struct btkSbFile {
  std::string name;  // absolute; "" when the call has failed
  int32_t id = -1;   // identifies its contents; -1 for a device
};

class btkSbContent {
 public:
  // Returns a file's absolute name, which the functions below need. It is stored in the recording,
  // since the current folder of a replay may be another one.
  static std::string Absolute(const std::string& name);
  // Returns true if the name is that of a device or a pipe, or of a link to one. A replay opens a
  // device itself, but /dev/null instead of a pipe, since nobody uses its other end.
  static bool IsDevice(const std::string& name);
  static std::string ReplayDevice(const std::string& name);

  // While a program's run is recorded: keeps a copy of a file that the program has opened for
  // reading, so that a replay can read the same contents. Call this after the file was opened,
  // before the program changes it.
  btkSbFile RecordRead(const std::string& name);
  // While a program's run is recorded: notes that the program has opened a file for writing, which
  // was emptied or created by that. The result identifies the file. A replay passes it to
  // ReplayWritePath, which finds the replay's copy of the file.
  btkSbFile RecordWrite(const std::string& name);

  // A replay repeats the recorded run of a program. When the program opens a file, it gets a copy
  // instead. Both functions return the path of that copy, the first one for reading, the second one
  // for writing. After ReplayReadPath the copy exists; after ReplayWritePath it may exist.
  std::string ReplayReadPath(const btkSbFile& file);
  std::string ReplayWritePath(const btkSbFile& file);

  // For a replay: the functions below repeat what the recorded program has done to files by name,
  // such as removing them. They change only the replay's copies of the files, not the files
  // themselves.
  void ReplayFileMade(const std::string& name);
  void ReplayFolderMade(const std::string& name);
  void ReplayRemoved(const std::string& name);
  void ReplayTreeRemoved(const std::string& name);
  void ReplayExchanged(const std::string& folder, const std::string& other);
  void ReplayTransfer(const btkSbFile& from, const std::string& to, bool isMove, bool hasWorked);

  void Load();   // reads content.map before a replay
  void Write();  // writes content.map and the .faccess files

 private:
  struct Entry {
    int32_t id;
    std::vector<int32_t> earlier;  // ids that the file had before it was emptied
  };
  using Versions = std::map<int32_t, std::vector<int32_t>>;  // the versions of each id
  struct Accesses {
    Versions versions;
    std::map<int32_t, size_t> replayed;
  };

  static std::string copyOf(const std::string& path);  // also creates the folder of the copy
  Entry& enter(const std::string& path, char kind);
  bool isFolder(const btkSbFile& file);
  std::string storeOf(const btkSbFile& file);
  int32_t keep(const btkSbFile& file);
  Accesses& replayedAccesses();
  std::string nextVersion(const btkSbFile& file);

  std::mutex lock_;
  std::map<std::pair<std::string, char>, Entry> entries_;  // by path and 'f' (file) or 'd' (folder)
  int32_t nextId_ = 0;
  std::map<int32_t, int32_t> latest_;         // the latest version kept of each id
  std::map<std::string, Versions> seen_;      // for each thread, in the new recording
  std::map<std::string, Accesses> replayed_;  // for each thread, in the old recording
};
