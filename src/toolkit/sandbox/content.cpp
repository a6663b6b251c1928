#include "toolkit/sandbox/content.h"

#include <sys/stat.h>

#include <cerrno>
#include <cstring>
#include <filesystem>
#include <utility>

#include "platform/plat/disk.h"
#include "platform/plat/file.h"
#include "platform/win/paths.h"
#include "toolkit/core/thread_context.h"
#include "toolkit/sandbox/recording.h"

namespace {

// Files with fewer bytes than this are copied each time that the program opens them, even if their
// time is the same: a file may change twice before the disk's clock advances.
constexpr int64_t kSmall = 4096;

// A recording lists the number of the version that the program has read from a file. These two
// numbers stand there instead if there is no copy: kUnreadable if the file existed but couldn't be
// read, kGone if it didn't exist any more. A program can only write to an unreadable file, so a
// replay leaves its copy as it is.
constexpr int32_t kUnreadable = -1;
constexpr int32_t kGone = -2;

std::string folderOf(const std::string& path) { return path.substr(0, path.rfind('/')); }

std::string padded(const char* format, int32_t number) {
  char text[16];
  snprintf(text, sizeof(text), format, number);
  return text;
}

void makeFolders(const std::string& path) {
  std::error_code error;
  std::filesystem::create_directories(path, error);
  if (error) btkSbController::Abort("can't make " + path + ": " + error.message());
}

// Copies a file, and makes the copy readable and writable, since a replay doesn't repeat changes of
// permissions. Returns false if the file can't be copied.
bool tryToCopy(const std::string& from, const std::string& to) {
  makeFolders(folderOf(to));
  return plat::CopyFile(from.c_str(), to.c_str()) && chmod(to.c_str(), 0600) == 0;
}
[[noreturn]] void failToCopy(const std::string& from, const std::string& to) {
  btkSbController::Abort("can't copy " + from + " to " + to + ": " + strerror(errno));
}
void copyFile(const std::string& from, const std::string& to) {
  if (!tryToCopy(from, to)) failToCopy(from, to);
}

bool haveSameContents(const std::string& a, const std::string& b) {
  return plat::HaveSameContents(a.c_str(), b.c_str()).value_or(false);
}

// Returns true if both files have the same time, size and contents. The time alone isn't enough,
// since the disk's clock may be coarse. Small files always count as changed (kSmall).
bool isUnchanged(const std::string& path, const std::string& copy) {
  struct stat a, b;
  return plat::Stat(path.c_str(), &a) && plat::Stat(copy.c_str(), &b) && a.st_size >= kSmall &&
         a.st_size == b.st_size && a.st_mtim.tv_sec == b.st_mtim.tv_sec &&
         a.st_mtim.tv_nsec == b.st_mtim.tv_nsec && haveSameContents(path, copy);
}

// Copies the contents of `from` into the existing file `to`. That file isn't replaced, since the
// program may have it open.
void overwrite(const std::string& from, const std::string& to) {
  FILE* const source = plat::Fopen(from.c_str(), "rb");
  FILE* const target = plat::Fopen(to.c_str(), "r+b");
  if (!source || !target) btkSbController::Abort("can't write " + to + ": " + strerror(errno));
  char block[4096];
  for (size_t count; (count = fread(block, 1, sizeof(block), source)) > 0;) {
    fwrite(block, 1, count, target);
  }
  const bool isDone = fflush(target) == 0 && ftruncate(fileno(target), ftell(target)) == 0;
  fclose(source);
  fclose(target);
  if (!isDone) btkSbController::Abort("can't write " + to);
}

std::string threadName() {
  return static_cast<btkSbController*>(btk_thread_context_module()->sandboxController)->thread();
}

}  // namespace

std::string btkSbContent::Absolute(const std::string& name) {
  std::filesystem::path path = win::fileOf(name.c_str());
  if (path.is_relative()) path = plat::GetCwd() / path;
  std::string result = path.lexically_normal();
  if (result.size() > 1 && result.back() == '/') result.pop_back();
  return result;
}

bool btkSbContent::IsDevice(const std::string& name) {
  const std::string path = win::fileOf(name.c_str());
  return plat::Exists(path.c_str()) && !plat::IsRegular(path.c_str()) &&
         !plat::IsDirectory(path.c_str());
}

std::string btkSbContent::ReplayDevice(const std::string& name) {
  return std::filesystem::is_fifo(win::fileOf(name.c_str())) ? "/dev/null" : name;
}

btkSbContent::Entry& btkSbContent::enter(const std::string& path, char kind) {
  const auto [entry, isNew] = entries_.try_emplace({path, kind}, Entry{nextId_, {}});
  if (isNew) nextId_++;
  return entry->second;
}

bool btkSbContent::isFolder(const btkSbFile& file) {
  const auto folder = entries_.find({file.name, 'd'});
  return folder != entries_.end() && folder->second.id == file.id;
}

// Returns the folder in which a recording keeps the versions of a file, FOLDER/FILE/.
std::string btkSbContent::storeOf(const btkSbFile& file) {
  return padded("%06d", enter(folderOf(file.name), 'd').id) + "/" + padded("%06d", file.id) + "/";
}

// Keeps a copy of the file in the recording, unless the latest copy is the same. Returns the
// version number of the copy.
int32_t btkSbContent::keep(const btkSbFile& file) {
  const std::string store = btkSbNow->settings.recordFolder + storeOf(file);
  const auto latest = latest_.find(file.id);
  int32_t version = 0;
  if (latest != latest_.end()) {
    if (isUnchanged(file.name, store + padded("%03d", latest->second))) return latest->second;
    version = latest->second + 1;
  }
  const std::string copy = store + padded("%03d", version);
  if (!tryToCopy(file.name, copy)) {
    if (errno == EACCES) return kUnreadable;
    if (errno == ENOENT) return kGone;  // another program has removed the file
    failToCopy(file.name, copy);
  }
  return latest_[file.id] = version;
}

btkSbFile btkSbContent::RecordRead(const std::string& name) {
  const std::lock_guard lock(lock_);
  btkSbFile file = {Absolute(name)};
  if (plat::IsDirectory(file.name.c_str())) {
    file.id = enter(file.name, 'd').id;
  } else if (plat::IsRegular(file.name.c_str())) {
    file.id = enter(file.name, 'f').id;
    const int32_t version = keep(file);
    if (version == kGone) return {file.name};
    seen_[threadName()][file.id].push_back(version);
  }
  return file;
}

btkSbFile btkSbContent::RecordWrite(const std::string& name) {
  const std::lock_guard lock(lock_);
  btkSbFile file = {Absolute(name)};
  if (!plat::IsRegular(file.name.c_str())) return file;
  Entry& entry = enter(file.name, 'f');
  enter(folderOf(file.name), 'd');
  if (latest_.count(entry.id)) {
    entry.earlier.push_back(entry.id);
    entry.id = nextId_++;
  }
  file.id = entry.id;
  return file;
}

// ---- Replay

std::string btkSbContent::copyOf(const std::string& path) {
  // The path comes from the recording, so make sure that it doesn't lead out of the working folder.
  if (path[0] != '/' || std::filesystem::path(path).lexically_normal() != path) {
    btkSbController::Abort("the recording is damaged: \"" + path + "\" isn't the name of a file");
  }
  const std::string copy = btkSbNow->settings.workingFolder + path.substr(1);
  makeFolders(folderOf(copy));
  return copy;
}

btkSbContent::Accesses& btkSbContent::replayedAccesses() {
  const std::string thread = threadName();
  const auto [accesses, isNew] = replayed_.try_emplace(thread);
  if (!isNew) return accesses->second;
  const btkSbSettings& settings = btkSbNow->settings;
  const std::string name = settings.replayFolder + thread + "." + settings.processName + ".faccess";
  FILE* file = plat::Fopen(name.c_str(), "r");
  int32_t id, version;
  while (file && fscanf(file, "%d=%d", &id, &version) == 2) {
    std::vector<int32_t>& versions = accesses->second.versions[id];
    do { versions.push_back(version); } while (fscanf(file, ",%d", &version) == 1);
  }
  if (file) fclose(file);
  return accesses->second;
}

// A recording keeps a copy of each version of a file that the program has read. Returns the path of
// the version that this thread reads next in the replay, or "" if the file couldn't be read in the
// recording.
std::string btkSbContent::nextVersion(const btkSbFile& file) {
  Accesses& accesses = replayedAccesses();
  const std::vector<int32_t>& versions = accesses.versions[file.id];
  const size_t place = accesses.replayed[file.id]++;
  if (place >= versions.size()) btkSbController::Abort("nothing is kept of " + file.name);
  const int32_t version = versions[place];

  const btkSbSettings& settings = btkSbNow->settings;
  const std::string store = storeOf(file) + padded("%03d", version);
  const std::string kept = settings.replayFolder + store;
  if (!settings.recordFolder.empty()) {
    const std::string again = settings.recordFolder + store;
    if (version != kUnreadable && !plat::Exists(again.c_str())) copyFile(kept, again);
    seen_[threadName()][file.id].push_back(version);
  }
  return version == kUnreadable ? "" : kept;
}

std::string btkSbContent::ReplayReadPath(const btkSbFile& file) {
  const std::string copy = copyOf(file.name);
  if (file.id < 0) return copy;
  const std::lock_guard lock(lock_);
  // Another program may have replaced the file by a folder, or the other way round.
  if (plat::Exists(copy.c_str()) && plat::IsDirectory(copy.c_str()) != isFolder(file)) {
    plat::RemoveTree(copy.c_str());
  }
  if (isFolder(file)) {
    makeFolders(copy);
    return copy;
  }
  const std::string kept = nextVersion(file);
  if (!plat::Exists(copy.c_str())) {
    copyFile(kept.empty() ? "/dev/null" : kept, copy);
  } else if (!kept.empty() && !haveSameContents(kept, copy)) {
    overwrite(kept, copy);
  }
  return copy;
}

std::string btkSbContent::ReplayWritePath(const btkSbFile& file) { return copyOf(file.name); }

void btkSbContent::ReplayFileMade(const std::string& name) {
  const std::string copy = copyOf(Absolute(name));
  if (FILE* file = plat::Fopen(copy.c_str(), "wb")) fclose(file);
}
void btkSbContent::ReplayFolderMade(const std::string& name) {
  makeFolders(copyOf(Absolute(name)));
}

void btkSbContent::ReplayRemoved(const std::string& name) {
  const std::string copy = copyOf(Absolute(name));
  std::error_code error;  // a file that the program hasn't used has no copy
  std::filesystem::remove(copy, error);
}

void btkSbContent::ReplayTreeRemoved(const std::string& name) {
  plat::RemoveTree(copyOf(Absolute(name)).c_str());
}

void btkSbContent::ReplayExchanged(const std::string& folder, const std::string& other) {
  const std::string copies[] = {copyOf(Absolute(folder)), copyOf(Absolute(other))};
  for (const std::string& copy : copies) makeFolders(copy);
  if (!plat::SystemDisk().exchange(copies[0].c_str(), copies[1].c_str())) {
    btkSbController::Abort("can't exchange " + copies[0] + ": " + strerror(errno));
  }
}

void btkSbContent::ReplayTransfer(const btkSbFile& from, const std::string& to, bool isMove,
                                  bool hasWorked) {
  if (from.id < 0) return;
  if (!hasWorked) {
    const std::lock_guard lock(lock_);
    if (!isFolder(from)) nextVersion(from);  // the recording has kept a version before the call
    return;
  }
  const std::string source = ReplayReadPath(from);
  const std::string target = copyOf(Absolute(to));
  if (!isMove) {
    copyFile(source, target);
    return;
  }
  // In the recording there was no file under the new name, or the renaming has replaced it. But a
  // replay may still have a copy of such a file, because another program can have removed the
  // original.
  if (source != target) plat::RemoveTree(target.c_str());
  if (rename(source.c_str(), target.c_str()) != 0) {
    btkSbController::Abort("can't move " + source + ": " + strerror(errno));
  }
}

// ---- The lists in a recording

namespace {

// Writes a path on one line: a line feed becomes "\n", and a backslash "\\".
std::string onOneLine(const std::string& path) {
  std::string line;
  for (const char c : path) {
    if (c == '\n' || c == '\\') line += '\\';
    line += c == '\n' ? 'n' : c;
  }
  return line;
}

bool readPath(FILE* file, std::string* path) {  // also reads the line feed after the path
  int c;
  while ((c = fgetc(file)) != '\n' && c != EOF) {
    if (c == '\\') c = fgetc(file) == 'n' ? '\n' : '\\';
    *path += static_cast<char>(c);
  }
  return c == '\n';
}

}  // namespace

void btkSbContent::Load() {
  const std::string name = btkSbNow->settings.replayFolder + "content.map";
  FILE* file = plat::Fopen(name.c_str(), "r");
  bool isRight = file && fscanf(file, "%d\n", &nextId_) == 1;
  char kind;
  int32_t count;
  size_t known = 0;
  while (isRight && fscanf(file, "%c,%d", &kind, &count) == 2) {
    std::vector<int32_t> ids;
    for (int32_t id; fscanf(file, ",%d", &id) == 1;) ids.push_back(id);
    isRight = fgetc(file) == '=' && std::ssize(ids) == int64_t{count} + 1;
    std::string path;
    if (!isRight || !readPath(file, &path)) break;
    known += ids.size();
    const int32_t id = ids.back();
    ids.pop_back();
    entries_[{path, kind}] = {id, ids};
  }
  isRight = isRight && feof(file) && std::cmp_equal(known, nextId_);  // each id occurs exactly once
  if (file) fclose(file);
  if (!isRight) btkSbController::Abort(name + " is missing or damaged");
}

void btkSbContent::Write() {
  const std::lock_guard lock(lock_);
  const btkSbSettings& settings = btkSbNow->settings;
  std::string map = std::to_string(nextId_) + "\n";
  for (const auto& [name, entry] : entries_) {
    const auto& [path, kind] = name;
    map += kind + ("," + std::to_string(entry.earlier.size()));
    for (int32_t id : entry.earlier) map += padded(",%06d", id);
    map += padded(",%06d", entry.id) + "=" + onOneLine(path) + "\n";
  }
  btkSbWriteFile("content.map", map);
  for (const auto& [thread, versions] : seen_) {
    std::string lines;
    for (const auto& [id, numbers] : versions) {
      lines += padded("%06d=", id);
      for (size_t i = 0; i < numbers.size(); i++) lines += padded(i ? ",%03d" : "%03d", numbers[i]);
      lines += "\n";
    }
    btkSbWriteFile(thread + "." + settings.processName + ".faccess", lines);
  }
}
