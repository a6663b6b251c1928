// Inside the library: the files of a recorded program.
//
// A recording keeps each version that the program has read, as FOLDER/FILE/VERSION with the numbers that content.map
// gives their names; THREAD.PROCESS.faccess lists the versions that each thread saw. A replay works on copies below
// its working folder, where it leaves what the recorded program has left.
//
// Only ordinary files are kept.
#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

// A file or folder that a call has opened.
struct btkSbFile {
  std::string name;  // absolute; "" when the call has failed
  int32_t id = -1;   // of its contents; -1 for a device
};

class btkSbContent {
 public:
  // The name as the following have it. A replay has another current folder than the recorded program.
  static std::string Absolute(const std::string& name);
  // A device or a pipe, also by a link: a replay opens it itself, but no pipe, which has nobody at its other end.
  static bool IsDevice(const std::string& name);
  static std::string ReplayDevice(const std::string& name);

  // Of a recording: after the call, and before the program changes anything.
  btkSbFile RecordRead(const std::string& name);   // opened as it was
  btkSbFile RecordWrite(const std::string& name);  // opened as an empty file

  // Of a replay: what to open in its place. The file is there after a read, and may be there in both cases.
  std::string ReplayReadPath(const btkSbFile& file);
  std::string ReplayWritePath(const btkSbFile& file);

  // What the program has made, moved and removed by name.
  void ReplayFileMade(const std::string& name);
  void ReplayFolderMade(const std::string& name);
  void ReplayRemoved(const std::string& name);
  void ReplayTransfer(const btkSbFile& from, const std::string& to, bool isMove, bool hasWorked);

  void Load();   // content.map, before a replay
  void Write();  // with all .faccess files

 private:
  struct Entry {
    int32_t id;
    std::vector<int32_t> earlier;  // before the file was written anew
  };
  using Versions = std::map<int32_t, std::vector<int32_t>>;  // by id
  struct Accesses {
    Versions versions;
    std::map<int32_t, size_t> replayed;
  };

  static std::string copyOf(const std::string& path);  // with its folder
  Entry& enter(const std::string& path, char kind);
  bool isFolder(const btkSbFile& file);
  std::string storeOf(const btkSbFile& file);
  int32_t keep(const btkSbFile& file);
  Accesses& replayedAccesses();
  std::string nextVersion(const btkSbFile& file);

  std::mutex lock_;
  std::map<std::pair<std::string, char>, Entry> entries_;  // by path and kind, 'f' or 'd'
  int32_t nextId_ = 0;
  std::map<int32_t, int32_t> latest_;         // version that is kept, by id
  std::map<std::string, Versions> seen_;      // by thread, for the new recording
  std::map<std::string, Accesses> replayed_;  // by thread, of the old one
};
