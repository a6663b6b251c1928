#include "foundation/dpg/job_files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdint>
#include <set>

#include "foundation/dpg/filecopy.h"
#include "platform/plat/file.h"
#include "platform/plat/find.h"

namespace {

constexpr char kJobFileList[] = ".left_by_jobs";

// Returns a text with the size and checksum (FNV-1a) of a file. Returns "" when the file can't be
// read, isn't an ordinary file or is larger than any model: others may have put it there.
std::string contentsOf(const std::string& path, int flags = O_NOFOLLOW) {
  const int file = plat::Open(path.c_str(), O_RDONLY | O_NONBLOCK | flags);
  if (file < 0) return "";
  struct stat info;
  constexpr off_t kLargest = off_t{16} << 30;
  const bool isModel = fstat(file, &info) == 0 && S_ISREG(info.st_mode) && info.st_size <= kLargest;
  ssize_t count = isModel ? 1 : -1;
  uint64_t hash = 0xcbf29ce484222325, size = 0;
  std::vector<unsigned char> block(1 << 16);
  while (count > 0) {
    count = read(file, block.data(), block.size());
    for (ssize_t i = 0; i < count; i++)
      hash = (hash ^ block[static_cast<size_t>(i)]) * 0x100000001b3;
    if (count > 0) size += static_cast<uint64_t>(count);
  }
  close(file);
  return count < 0 ? "" : std::to_string(size) + " " + std::to_string(hash);
}

int openList(const std::string& folder, int flags) {
  const std::string path = folder + kJobFileList;
  const int list = plat::Open(path.c_str(), flags | O_NOFOLLOW | O_NONBLOCK);
  struct stat info;
  if (list < 0 || (fstat(list, &info) == 0 && info.st_nlink == 1 && plat::IsTrusted(info, path))) {
    return list;
  }
  close(list);
  return -1;
}

std::set<std::string> readList(const std::string& folder) {
  const int list = openList(folder, O_RDONLY);
  std::string text;
  char block[4096];
  constexpr size_t kLongest = 64 << 20;  // others may write the list, too
  for (ssize_t count;
       list >= 0 && text.size() < kLongest && (count = read(list, block, sizeof block)) > 0;) {
    text.append(block, static_cast<size_t>(count));
  }
  if (list >= 0) close(list);
  std::set<std::string> lines;
  for (size_t at = 0, end; (end = text.find('\n', at)) != std::string::npos; at = end + 1) {
    lines.insert(text.substr(at, end - at));
  }
  return lines;
}

// Adds lines to the list of files that jobs have left in `folder`. Several jobs may do this at the
// same time, so lines are never removed, and all are written in a single call. If writing fails,
// later jobs take the new files for the user's own and don't replace them.
void addToList(const std::string& folder, const std::set<std::string>& lines) {
  if (lines.empty()) return;
  const int list = openList(folder, O_WRONLY | O_CREAT | O_APPEND);
  if (list < 0) return;
  // In the folder of a team, the jobs of all members add to the list.
  plat::ShareNewFile(list, folder + kJobFileList);
  std::string text = "\n";  // an earlier line may be incomplete
  for (const std::string& line : lines) text += line + "\n";
  while (write(list, text.data(), text.size()) < 0 && errno == EINTR) {}
  close(list);
}

// Gives a file that will be moved to `folder` the group that it would have if it were created
// there.
void takeGroup(const std::string& file, const std::string& folder) {
  struct stat above;
  if (stat(folder.c_str(), &above) != 0 || !(above.st_mode & S_ISGID)) return;
  [[maybe_unused]] const int status = lchown(file.c_str(), static_cast<uid_t>(-1), above.st_gid);
}

}  // namespace

bool dpgJobFilesBring(
    const std::string& folder, const std::vector<dpgJobFile>& files, std::string* inTheWay,
    const std::function<std::string(const std::string& name, bool isNew)>& target) {
  inTheWay->clear();
  if (files.empty()) return true;
  const std::set<std::string> left = readList(folder);
  std::set<std::string> added;
  std::vector<const dpgJobFile*> brought;
  for (const dpgJobFile& file : files) {
    const std::string path = folder + file.name, contents = contentsOf(file.from, 0);
    if (plat::ExistsAsSpelt(path.c_str())) {
      const std::string earlier = contentsOf(path);
      const bool isLeft = !earlier.empty() && left.count(earlier + " " + file.name) > 0;
      if (!isLeft && !earlier.empty() && earlier == contents) continue;
      if (!isLeft) {
        *inTheWay = path;
        return false;
      }
    }
    const std::string line = contents + " " + file.name;
    if (left.count(line) == 0) added.insert(line);
    brought.push_back(&file);
  }
  addToList(folder, added);
  bool succeeded = true;
  for (const dpgJobFile* file : brought) {
    const auto bring = file->keepsFrom ? dpgFileCopy : dpgFileMove;
    if (!file->keepsFrom) takeGroup(file->from, folder);
    std::string path = folder + file->name;
    if (target) path = target(file->name, !plat::ExistsAsSpelt(path.c_str()));
    succeeded &= !path.empty() && bring(path.c_str(), file->from.c_str()) == 0;
  }
  return succeeded;
}

bool dpgJobFilesHas(const std::string& folder, const std::string& name) {
  const std::string contents = contentsOf(folder + name);
  return !contents.empty() && readList(folder).count(contents + " " + name) > 0;
}

bool dpgJobFilesIsList(std::string_view name) { return plat::MatchName(kJobFileList, name); }
