// Layout of a list of moves: a line feed for each file that was started, then texts with a
// terminating zero.
//   "-" NAME       an earlier file to remove
//   NUMBER NAME    the started file with this number gets this name
//   "." IDENTITY   end of the list; without it the move never began
// Names are relative to the output folder. No other file has the same identity
// (plat::FileIdentity), so nobody can pass off another file of the user as a list by renaming it.
//
// A result without a structure file, or with one that can't be read again (.ed), has a list of its
// shapes, from which the next job learns which files belong to it. The list has the name of the
// model and then those of the files, each with a terminating zero. It is called
// ".frame.frame.asm.shapes" after the result and its model, since several models may leave shapes
// of the same name, or ".frame.ed.shapes". Scenes and listings have separate lists for their kinds
// of shapes: ".frame.vdi.shapes" and "._ps.shapes", since all listings in a folder have the same
// name.
#include "structure/dvf/names/output_files.h"

#include <fcntl.h>
#include <limits.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <iterator>
#include <map>
#include <set>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "foundation/dfu/zip.h"
#include "foundation/dpg/convert.h"
#include "foundation/dpg/directory.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/folder_lock.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/temporaries.h"
#include "foundation/dpg/temporary_folder.h"
#include "foundation/dpg/text.h"
#include "platform/plat/error.h"
#include "platform/plat/file.h"
#include "platform/plat/path.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/driver_hooks.h"
#include "structure/dvf/file.h"
#include "structure/dvf/names/name_cache.h"
#include "structure/dvf/names/taken_names.h"
#include "structure/dvf/names/user_reach.h"
#include "structure/dvf/output/output_selection.h"
#include "structure/dvf/output/writers.h"
#include "structure/dvf/source.h"

namespace {

enum : int32_t { CANT_MOVE = 11993, NOTHING_WRITTEN = 11994 };

constexpr char kUnfinished[] = ".unfinished_";
constexpr char kTakenNames[] = ".unfinished_names";
constexpr char kShapeList[] = ".shapes";
constexpr int kMissingInARow = 32;  // the search for lists ends after so many missing numbers

using Names = std::unordered_set<std::string>;

// ---- Data for signal handlers: plain memory that is complete whenever it is in use

struct Leftovers {
  // Number of started files, LIST_1 and so on. -1: the entry isn't in use.
  std::atomic<int> files = -1;
  int names = -1;  // descriptor of the folder's list of taken names
  char list[PATH_MAX];
};
// A job with more output folders than this leaves the files in the others to the next job.
Leftovers leftovers[4];

enum State : int { WRITING, MOVING, ABANDONED };
std::atomic<int> state = WRITING;
std::atomic<int> pendingSignal = 0;
std::atomic<void (*)(int)> pendingEnd = nullptr;
// Process of the job. A child that the host forks has the same handlers, but no job.
std::atomic<pid_t> owner = 0;

void removeLeftovers(const Leftovers& entry) {
  char path[PATH_MAX + 16];
  const size_t length = strlen(entry.list);
  memcpy(path, entry.list, length);
  path[length] = '_';
  path[length + 1] = 0;
  for (int file = entry.files; file > 0; file--) {
    char digits[12];
    size_t count = 0;
    for (int rest = file; rest > 0; rest /= 10) {
      digits[count++] = static_cast<char>('0' + rest % 10);
    }
    for (size_t i = 0; i < count; i++) path[length + 1 + i] = digits[count - 1 - i];
    path[length + 1 + count] = 0;
    unlink(path);
  }
  unlink(entry.list);
  if (entry.names < 0) return;
  memcpy(strrchr(path, '/') + 1, kTakenNames, sizeof kTakenNames);
  dvfTakenNamesLeave(entry.names, path);
}

// While an object of this class exists, signals that would end the process are delayed, so that a
// handler never finds incomplete data. Objects may be nested. Jobs run on one thread, handlers on
// any.
class Undisturbed {
 public:
  Undisturbed() {
    if (depth_++ > 0) return;
    // If the state isn't WRITING, a handler on another thread is ending the process. This thread
    // then waits for the end.
    for (int expected = WRITING; !state.compare_exchange_strong(expected, MOVING);) {
      expected = WRITING;
      pause();
    }
  }
  ~Undisturbed() {
    if (--depth_ > 0) return;
    state = WRITING;
    const int number = pendingSignal.exchange(0);
    if (number != 0 && dvfOutputsAbandon(number, pendingEnd)) pendingEnd.load()(number);
  }
  Undisturbed(const Undisturbed&) = delete;

 private:
  static inline int depth_ = 0;
};

// ---- Files and folders on disk. Names are used exactly as they are spelt.

bool exists(const std::string& path) {
  struct stat info;
  return lstat(path.c_str(), &info) == 0;
}

bool isRegular(const std::string& path) {
  struct stat info;
  return lstat(path.c_str(), &info) == 0 && S_ISREG(info.st_mode);
}

// Removes a folder and all folders below it, unless one of them contains a file.
void removeEmptyFolders(const std::string& path) {
  std::vector<std::string> folders = {path};
  std::error_code error;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(path, error)) {
    if (!entry.is_directory(error)) return;
    folders.push_back(entry.path());
  }
  std::for_each(folders.rbegin(), folders.rend(),
                [](const std::string& folder) { rmdir(folder.c_str()); });
}

std::string folderOf(const std::string& path) { return path.substr(0, path.rfind('/') + 1); }

// Returns whether a name stays inside its folder. Names in lists and older structure files can't be
// trusted.
bool staysInside(const std::string& name) {
  return !name.empty() && name[0] != '/' && ("/" + name + "/").find("/../") == std::string::npos;
}

// Returns whether a file may decide what happens to other files. In a folder like /tmp, where
// anybody can create files, it must belong to this user.
bool isTrusted(const struct stat& file, const std::string& path) {
  struct stat folder;
  return file.st_uid == geteuid() ||
         (stat(folderOf(path).c_str(), &folder) == 0 && !(folder.st_mode & S_ISVTX));
}

// Returns the content of a file. Returns "" if the file is longer than any list, since a sparse
// file could fill the memory.
std::string readAll(int descriptor) {
  constexpr size_t kLongestList = 64 << 20;
  std::string text;
  char block[4096];
  lseek(descriptor, 0, SEEK_SET);
  for (ssize_t count; (count = read(descriptor, block, sizeof block)) > 0;) {
    text.append(block, static_cast<size_t>(count));
    if (text.size() > kLongestList) return "";
  }
  return text;
}

bool writeAll(int descriptor, const std::string& text) {
  size_t done = 0;
  while (done < text.size()) {
    const ssize_t count = write(descriptor, text.data() + done, text.size() - done);
    if (count < 0 && errno != EINTR) return false;
    if (count > 0) done += static_cast<size_t>(count);
  }
  return true;
}

// Result of lock(). The system releases the lock when its holder ends, however that happens.
enum Lock { LOCKED, HELD, UNKNOWN };  // UNKNOWN: the file system has no locks

Lock lock(int descriptor) {
  if (flock(descriptor, LOCK_EX | LOCK_NB) == 0) return LOCKED;
  return errno == EWOULDBLOCK ? HELD : UNKNOWN;
}

// Lock that allows one move at a time in each output folder.
class FolderLock {
 public:
  explicit FolderLock(const std::string& folder) : lock_(dpgFolderLock(folder)) {
    isBusy_ = lock_ < 0 && errno == EWOULDBLOCK;
  }
  FolderLock(FolderLock&& other) noexcept
      : lock_(std::exchange(other.lock_, -1)), isBusy_(other.isBusy_) {}
  ~FolderLock() { dpgFolderUnlock(lock_); }
  bool isBusy() const { return isBusy_; }  // another process held the lock all the time

 private:
  int lock_;
  bool isBusy_;
};

// ---- Moves

struct Step {
  std::string number;  // "-": `name` is removed
  std::string name;
};

// Returns the last text of a list, without its terminating zero.
std::string endOf(int descriptor, const std::string& list) {
  return '.' + plat::FileIdentity(descriptor, list);
}

// Reads the steps of a list, which begin at `at`. Returns false if the list is incomplete or
// invalid.
bool parseSteps(const std::string& text, size_t at, const std::string& end,
                std::vector<Step>* steps) {
  while (at < text.size()) {
    const std::string word = text.c_str() + at;
    if (word == end) return at + end.size() + 1 == text.size();
    at += word.size() + 1;
    if (at >= text.size()) break;
    const std::string name = text.c_str() + at;
    at += name.size() + 1;
    const bool isNumber =
        !word.empty() && word.find_first_not_of("0123456789") == std::string::npos;
    if ((word != "-" && !isNumber) || !staysInside(name)) return false;
    steps->push_back({word, name});
  }
  return false;
}

std::string startedName(const std::string& list, const std::string& number) {
  return list + "_" + number;
}

// Makes the moves of a list. Also continues a try that was interrupted: removals come first, so
// they are complete once a file has been moved. If a file can't be moved, `failed` gets its name,
// and files that were moved already are removed, because without a structure file nobody would know
// them. `user` is the one who wrote the list.
bool carryOut(const std::string& folder, const std::string& list, const std::vector<Step>& steps,
              std::string* failed, uid_t user = geteuid()) {
  dvfUserReach reach(folder, user);
  const auto remove = [&](const Step& step) {
    const auto place = reach.find(step.name);
    return (place && unlinkat(place->folder, place->name.c_str(), 0) == 0) || errno == ENOENT;
  };
  const auto bring = [&](const Step& step) {
    const auto place = reach.find(step.name);
    struct stat info;
    return place && (renameat(AT_FDCWD, startedName(list, step.number).c_str(), place->folder,
                              place->name.c_str()) == 0 ||
                     (errno == ENOENT && fstatat(place->folder, place->name.c_str(), &info,
                                                 AT_SYMLINK_NOFOLLOW) == 0));
  };
  const auto isMoved = [&](const Step& step) {
    return step.number != "-" && !exists(startedName(list, step.number));
  };
  const bool begun = std::any_of(steps.begin(), steps.end(), isMoved);
  for (const Step& step : steps) {
    if (step.number == "-" ? begun || remove(step) : bring(step)) continue;
    const int error = errno;
    *failed = folder + step.name;
    for (const Step& moved : steps) {
      if (isMoved(moved)) remove(moved);
    }
    errno = error;
    return false;
  }
  return true;
}

// Returns whether the user who wrote the list could make all its moves himself.
bool isWithinReach(const std::string& folder, const std::string& list,
                   const std::vector<Step>& steps, uid_t user) {
  dvfUserReach reach(folder, user);
  return std::all_of(steps.begin(), steps.end(), [&](const Step& step) {
    const std::string started = startedName(list.substr(folder.size()), step.number);
    return reach.find(step.name) && (step.number == "-" || reach.find(started));
  });
}

// Removes the files of a list, and then the list, without which nobody would find the files.
void removeStarted(const std::string& list, size_t count) {
  for (size_t number = 1; number <= count; number++) {
    unlink(startedName(list, std::to_string(number)).c_str());
  }
  unlink(list.c_str());
}

// Completes or removes what a job has left behind, if that job has ended.
void recover(const std::string& folder, const std::string& list, int descriptor) {
  struct stat info;
  if (lock(descriptor) != LOCKED || fstat(descriptor, &info) != 0 || info.st_nlink != 1 ||
      !isTrusted(info, list)) {
    return;
  }
  const std::string text = readAll(descriptor);
  const size_t count = std::min(text.find_first_not_of('\n'), text.size());
  std::vector<Step> steps;
  std::string failed;
  const bool isWhole = parseSteps(text, count, endOf(descriptor, list), &steps);
  if (isWhole && info.st_uid != geteuid() && !isWithinReach(folder, list, steps, info.st_uid)) {
    return;  // the next job of that user will complete it
  }
  if (isWhole && !carryOut(folder, list, steps, &failed, info.st_uid)) {
    dpgWarning(1, "An earlier job couldn't be completed: %s: %s\n", failed.c_str(),
               plat::ErrorText(errno).c_str());
  }
  removeStarted(list, count);
}

void recoverAll(const std::string& folder) {
  for (int number = 1, missing = 0; missing < kMissingInARow; number++) {
    const std::string list = folder + kUnfinished + std::to_string(number);
    const int descriptor = open(list.c_str(), O_RDWR | O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK);
    missing = descriptor < 0 && !exists(list) ? missing + 1 : 0;
    if (descriptor < 0) continue;
    recover(folder, list, descriptor);
    close(descriptor);
  }
  const std::string names = folder + kTakenNames;
  const int descriptor = open(names.c_str(), O_RDWR | O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK);
  if (descriptor >= 0) dvfTakenNamesLeave(descriptor, names.c_str());
}

// ---- Earlier results

// Returns the name of a model without its version: "bolt.prt" for "bolt.prt.3".
std::string modelOf(const std::string& root) {
  const char* version = dpgFileNameVersion(root.c_str());
  return version ? root.substr(0, static_cast<size_t>(version - root.c_str())) : root;
}

// Returns the part before the first dot: "frame" for "frame.asm".
std::string stemOf(const std::string& root) { return root.substr(0, root.find('.')); }

bool isSameModel(const std::string& a, const std::string& b) {
  return dpgStricmp(modelOf(a).c_str(), modelOf(b).c_str()) == 0;
}

bool isShapeList(const std::string& path) { return path.ends_with(kShapeList); }

bool readShapeList(const std::string& path, dvfStructureContents* contents) {
  const int descriptor = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NOFOLLOW);
  if (descriptor < 0) return false;
  const std::string text = readAll(descriptor);
  close(descriptor);
  if (!text.ends_with('\0')) return false;
  contents->root = text.c_str();
  for (size_t at = contents->root.size() + 1; at < text.size();
       at += contents->shapes.back().size() + 1) {
    contents->shapes.push_back(text.c_str() + at);
  }
  return true;
}

using Endings = std::initializer_list<const char*>;
constexpr Endings kDrawingEndings = {".plt", ".pdf", ".dxf", ".cgm", ".dwg"};

bool hasEnding(const std::string& name, Endings endings) {
  return std::any_of(endings.begin(), endings.end(),
                     [&](const char* ending) { return name.ends_with(ending); });
}

// The output to which a shape file belongs. Each of them has its own structure file.
enum ShapeUse { VIEWER, SCENE, LISTING };

ShapeUse useOf(const std::string& shape) {
  if (hasEnding(shape, {".bgf", ".vgf", ".bmf", ".vmf"})) return SCENE;
  return shape.ends_with(".gbf") ? LISTING : VIEWER;
}

bool isListing(const std::string& name) { return ("/" + name).ends_with("/_ps"); }

// Returns whether a structure file can't be read again, so that its shapes are in a list beside it.
bool hasList(const std::string& structure) {
  return hasEnding(structure, {".ed", ".vdi"}) || isListing(structure);
}

std::string structureOf(const std::string& list) {
  const size_t name = folderOf(list).size() + 1;
  return list.substr(0, name - 1) + list.substr(name, list.size() - name - strlen(kShapeList));
}

bool readStructure(const std::string& path, dvfStructureContents* contents) {
  struct stat info;
  if (lstat(path.c_str(), &info) != 0 || !S_ISREG(info.st_mode) || !isTrusted(info, path)) {
    return false;
  }
  const bool known = isShapeList(path) ? readShapeList(path, contents)
                                       : dvfWriters.structureContents &&
                                             dvfWriters.structureContents(path.c_str(), contents);
  // Other files can't be outputs of this system, whatever the structure file says.
  std::erase_if(contents->shapes, [](const std::string& name) {
    return useOf(name) == VIEWER && !hasEnding(name, {".ol", ".ksg", ".ksa", ".etb"}) &&
           !hasEnding(name, kDrawingEndings);
  });
  return known;
}

bool isNamedBy(const std::string& structure, const std::string& shape) {
  dvfStructureContents contents;
  return !readStructure(structure, &contents) ||
         std::count(contents.shapes.begin(), contents.shapes.end(),
                    shape.substr(folderOf(shape).size())) > 0;
}

// Returns the model of an earlier package, according to the structure file in it, or "" if there is
// none. `name` is the package's name relative to the output folder.
std::string packageRoot(const std::string& path, const std::string& name) {
  struct stat info;
  if (lstat(path.c_str(), &info) != 0 || !S_ISREG(info.st_mode) || !isTrusted(info, path))
    return "";
  const dpgTemporaryFolder folder("package");
  if (!folder) return "";
  const std::string structure = folder.path() + "structure.kss";
  dvfStructureContents contents;
  const bool isKnown =
      dfuUnzipEntry(path.c_str(), (name.substr(0, name.rfind('.')) + ".kss").c_str(),
                    structure.c_str()) &&
      readStructure(structure, &contents);
  return isKnown ? contents.root : "";
}

// Returns whether a shape belongs to another structure file: to the one with the same name as the
// shape, if that names the shape or can't be read. If `structure` is a list of shapes, the name
// without its number is tried as well, since a list isn't corrected when files are removed.
bool isOfAnother(const std::string& structure, const std::string& shape) {
  const auto isOf = [&](const std::string& name) {
    const std::string other = name + ".kss";
    return other != structure && isRegular(other) && isNamedBy(other, shape);
  };
  const std::string name = shape.substr(0, shape.rfind('.'));
  const size_t number = name.find_last_not_of("0123456789");
  return isOf(name) ||
         (isShapeList(structure) && name[number] == '_' && isOf(name.substr(0, number)));
}

// Returns the full names of the shapes that belong to a structure file and that the owner of this
// file could remove himself.
Names shapesOf(const std::string& structure, const dvfStructureContents& contents) {
  Names shapes;
  struct stat info;
  if (lstat(structure.c_str(), &info) != 0) return shapes;
  dvfUserReach reach(folderOf(structure), info.st_uid);
  for (const std::string& name : contents.shapes) {
    const std::string shape = folderOf(structure) + name;
    if (staysInside(name) && reach.find(name) && !isOfAnother(structure, shape)) {
      shapes.insert(shape);
    }
  }
  return shapes;
}

// Returns the name of the top component as it is written in the structure file.
std::string rootName(const dvfFile* file) {
  const char* name = file->rootDefinition ? file->rootDefinition->name : nullptr;
  return name ? dpgUtf8Mend(dpgStringSystemToUtf8(name)) : "";
}

std::string shapePath(const dvfFile* file, std::string name, const char* extension) {
  if (name.ends_with(".???")) name.replace(name.size() - 4, 4, dpgEmptyIfNull(extension));
  constexpr dvfOutputFolder kFolders[] = {DVF_FOLDER_VIEWER, DVF_FOLDER_GEOMETRY,
                                          DVF_FOLDER_LISTING};  // index: ShapeUse
  return dvfFileOutputPath(file, name.c_str(), nullptr, kFolders[useOf(name)]);
}

// Returns the file that tells the next job to which model these shapes belong: the structure file
// or a list of shapes.
std::string contentsPath(const dvfFile* file, ShapeUse use) {
  std::string structure = dvfFileOutputPath(file, file->outputName, "kss");
  const bool hasStructure = file->finishStepCount > 0;
  const bool isOfViewer = use == VIEWER;
  if (isOfViewer && hasStructure && file->outputLevel >= DVF_LEVEL_ED_V2) return structure;
  std::string folder = folderOf(structure);
  std::string name = structure.substr(folder.size(), structure.size() - folder.size() - 4);
  if (!isOfViewer) {  // scenes and listings may be in other folders
    folder = folderOf(dpgOwned<char>(dpgFileNameCreateInSubDir(file->outputDirectory, nullptr,
                                                               nullptr, "_", nullptr))
                          .get());
    name = dpgEmptyIfNull(file->outputName);
    std::replace(name.begin(), name.end(), '/', '%');
  }
  std::string ending = isOfViewer ? ".ed" : use == SCENE ? ".vdi" : "._ps";
  if (hasStructure && ending == "._ps") {
    name = dpgEmptyIfNull(file->outputSubDirectory);
    std::replace(name.begin(), name.end(), '/', '%');
    if (name.empty()) ending = "_ps";
  }
  if (!hasStructure) {
    // A structure file that was made only from the settings of another has no source.
    const dpgOwned<char> model(file->rootSource ? dvfSourceDisplayName(file->rootSource)
                                                : dpgStrdup(""));
    ending = "." + modelOf(dvfSafeName(model.get())) + (isOfViewer ? "" : ending);
  }
  return folder + "." + name + ending + kShapeList;
}

std::string diskFolder(const char* outputDirectory) {
  std::string folder = plat::ExistingPath(outputDirectory ? outputDirectory : ".");
  if (folder.empty() || folder.back() != '/') folder += '/';
  return folder;
}

// ---- The files of a job in one output folder

struct OutputFile {
  int number;
  dvfOutputKind kind;
  std::string name;
  std::string path;   // full name, as the job spells it
  std::string root;   // name of the model, for a structure file
  struct stat begun;  // state of the empty file that the writer opens
};

class Folder {
 public:
  explicit Folder(const std::string& path) : path_(path) {}
  ~Folder() {
    if (descriptor_ < 0) return;
    const Undisturbed undisturbed;
    removeStarted(list_, static_cast<size_t>(lastNumber_));
    close(descriptor_);
    names_.close();
    if (slot_) slot_->files = -1;
  }
  Folder(const Folder&) = delete;

  const std::string& path() const { return path_; }
  const std::vector<OutputFile>& files() const { return files_; }

  std::string add(dvfOutputKind kind, const std::string& name, const std::string& path,
                  const std::string& root) {
    struct stat begun;
    if ((descriptor_ < 0 && !begin()) || !createStarted(&begun)) {
      dpgError(CANT_MOVE, 1, "Failed to write to %s: %s\n", path_.c_str(),
               plat::ErrorText(errno).c_str());
      return "";
    }
    files_.push_back({lastNumber_, kind, name, path, root, begun});
    return startedName(list_, std::to_string(lastNumber_));
  }

  // Returns the temporary name of the file that was started last for `path`, or "".
  std::string find(const std::string& path) const {
    const auto file = std::find_if(files_.rbegin(), files_.rend(),
                                   [&](const OutputFile& f) { return f.path == path; });
    return file == files_.rend() ? "" : startedName(list_, std::to_string(file->number));
  }

  // Reserves the name of a shape. Returns false if a job that runs at the same time has taken the
  // name for another structure file. Returns true if the folder can't be written to, which the
  // writer will report.
  bool take(const std::string& shape, const std::string& structure) {
    const auto within = [this](const std::string& path) {
      return path.starts_with(path_) ? path.substr(path_.size()) : path;
    };
    return (descriptor_ < 0 && !begin()) || names_.take(within(shape), within(structure));
  }

  // Does everything that can fail, before any earlier file is touched.
  bool prepare() {
    recoverAll(path_);
    std::stable_sort(files_.begin(), files_.end(),
                     [](const OutputFile& a, const OutputFile& b) { return a.kind < b.kind; });
    Names own;
    for (const OutputFile& file : files_) {
      const bool isList = file.kind == DVF_OUTPUT_FILE_SHAPE_LIST;
      if (isList || file.kind == DVF_OUTPUT_FILE_STRUCTURE) replace(file, &own);
    }
    dvfUserReach reach(path_, geteuid());
    for (const OutputFile& file : files_) {
      if (!place(file, own, &reach)) return false;
    }
    std::string text;
    for (const Step& step : steps_) text += step.number + '\0' + step.name + '\0';
    return writeAll(descriptor_, text + endOf(descriptor_, list_) + '\0') || fail(list_);
  }

  // Returns the name of the package or of the last structure file, else of the first shape. The
  // structure file for the viewer has priority over the scene and the listing of the same product.
  std::string mainOutput() const {
    const OutputFile* found = nullptr;
    const auto rank = [](const OutputFile& file) {
      return isListing(file.name) ? 0 : file.name.ends_with(".vdi") ? 1 : 2;
    };
    for (const OutputFile& file : files_) {
      if (file.kind != DVF_OUTPUT_FILE_STRUCTURE && file.kind != DVF_OUTPUT_FILE_PACKAGE) continue;
      if (!found || rank(file) >= rank(*found)) found = &file;
    }
    return found ? found->path : files_.front().path;
  }

  bool move() {
    std::string failed;
    return carryOut(path_, list_, steps_, &failed) || fail(failed);
  }

 private:
  // Creates an empty file under the next free number. The writer then opens this file, so nobody
  // can lead it elsewhere by a link of the same name.
  bool createStarted(struct stat* begun) {
    for (;;) {
      if (!writeAll(descriptor_, "\n")) return false;
      lastNumber_++;
      if (slot_) slot_->files = lastNumber_;
      const std::string started = startedName(list_, std::to_string(lastNumber_));
      unlink(started.c_str());  // fails for files of other users in a folder like /tmp
      const int file =
          open(started.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC, 0666);
      if (file < 0 && errno == EEXIST) continue;
      if (file < 0) return false;
      const timespec longAgo[2] = {};
      // The time changes when the writer opens the file, if the disk can store it.
      futimens(file, longAgo);
      const bool isKnown = fstat(file, begun) == 0;
      close(file);
      return isKnown;
    }
  }

  // Returns whether the writer has written the file, even if it is still empty.
  static bool isWritten(const OutputFile& file, const std::string& started) {
    struct stat info;
    return lstat(started.c_str(), &info) == 0 && S_ISREG(info.st_mode) &&
           (info.st_size > 0 || info.st_ino != file.begun.st_ino ||
            info.st_mtime != file.begun.st_mtime);
  }

  bool begin() {
    owner = getpid();
    const Undisturbed undisturbed;
    std::error_code error;
    std::filesystem::create_directories(path_, error);
    for (int number = 1; descriptor_ < 0; number++) {
      list_ = path_ + kUnfinished + std::to_string(number);
      const int descriptor = open(list_.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
      if (descriptor < 0 && errno != EEXIST) {
        // `error` is the reason why the folder is missing.
        if (errno == ENOENT && error) errno = error.value();
        return false;
      }
      if (descriptor < 0) continue;
      struct stat info;
      if (lock(descriptor) != HELD && fstat(descriptor, &info) == 0 && info.st_nlink > 0) {
        descriptor_ = descriptor;
      } else {
        close(descriptor);  // another job has removed the list as a leftover
      }
    }
    names_.open(path_ + kTakenNames);
    const auto free = std::find_if(std::begin(leftovers), std::end(leftovers),
                                   [](const Leftovers& entry) { return entry.files < 0; });
    if (free != std::end(leftovers) && list_.size() < sizeof free->list) {
      slot_ = free;
      memcpy(slot_->list, list_.c_str(), list_.size() + 1);
      slot_->names = names_.descriptor();
      slot_->files = 0;
    }
    return true;
  }

  bool fail(const std::string& path) {
    dpgError(CANT_MOVE, 1, "Failed to write [%s]: %s\n", path.c_str(),
             plat::ErrorText(errno).c_str());
    return false;
  }

  // Plans to remove the earlier result that has the name of a new structure file, together with the
  // shapes that only it uses. The names of these shapes are added to `own`, since the new result
  // may use them again.
  void replace(const OutputFile& file, Names* own) {
    const std::string path = path_ + file.name;
    if (!exists(path)) return;
    steps_.push_back({"-", file.name});
    if (hasList(file.name)) {  // the list of its shapes tells more
      const std::string name = "/." + file.name.substr(folderOf(file.name).size()) + kShapeList;
      const auto list = std::find_if(files_.begin(), files_.end(), [&](const OutputFile& f) {
        return ("/" + f.name).ends_with(name);
      });
      if (list != files_.end() && !exists(path_ + list->name)) warn(path, "unknown");
      return;
    }
    dvfStructureContents earlier;
    const bool known = readStructure(path, &earlier);
    const Names shapes = known ? shapesOf(path, earlier) : Names();
    own->insert(shapes.begin(), shapes.end());
    if ((!known || !isSameModel(earlier.root, file.root)) && dvfWriters.structureContents) {
      const bool isList = file.kind == DVF_OUTPUT_FILE_SHAPE_LIST;
      const bool isFamily =
          known && !isListing(file.name) && stemOf(earlier.root) != stemOf(file.root);
      warn(isList ? structureOf(path) : path, known ? earlier.root : "unknown",
           isFamily ? kFamilyAdvice : "");
    }
    for (const std::string& shape : shapes) {
      if (isRegular(shape)) steps_.push_back({"-", shape.substr(path_.size())});
    }
  }

  static void warnOfPackage(const std::string& path, const OutputFile& file) {
    const std::string earlier = packageRoot(path, file.name);
    if (earlier.empty() || isSameModel(earlier, file.root)) return;
    warn(path, earlier, stemOf(earlier) != stemOf(file.root) ? kFamilyAdvice : "");
  }

  static constexpr char kFamilyAdvice[] =
      ". Members of a family get files of their own with edNameAddPartName=1";

  static void warn(const std::string& path, const std::string& model, const char* advice = "") {
    dpgWarning(1, "%s replaces the result of another model: %s%s\n", path.c_str(), model.c_str(),
               advice);
  }

  bool place(const OutputFile& file, const Names& own, dvfUserReach* reach) {
    const std::string source = startedName(list_, std::to_string(file.number));
    const std::string target = path_ + file.name;
    if (!isWritten(file, source)) {
      if (file.kind == DVF_OUTPUT_FILE_EXTRA) return true;  // the extra file couldn't be copied
      errno = ENOENT;                                       // the file was removed by somebody else
      return fail(target);
    }
    const auto at = reach->find(file.name, true);
    struct stat from, to;
    if (!at || fstat(at->folder, &to) != 0 || faccessat(at->folder, ".", W_OK, 0) != 0 ||
        stat(source.c_str(), &from) != 0) {
      return fail(target);
    }
    if (from.st_dev != to.st_dev) {
      errno = EXDEV;
      return fail(target);
    }
    if (fstatat(at->folder, at->name.c_str(), &to, AT_SYMLINK_NOFOLLOW) == 0) {
      if (file.kind == DVF_OUTPUT_FILE_EXTRA) return true;
      if (S_ISDIR(to.st_mode) || (file.kind == DVF_OUTPUT_FILE_SHAPE && !own.count(target))) {
        errno = S_ISDIR(to.st_mode) ? EISDIR : EEXIST;  // another job has just created it
        return fail(target);
      }
      if (file.kind == DVF_OUTPUT_FILE_COMPANION && !own.count(target)) warn(target, "unknown");
      if (file.kind == DVF_OUTPUT_FILE_PACKAGE) warnOfPackage(target, file);
    }
    steps_.push_back({std::to_string(file.number), file.name});
    return true;
  }

  std::string path_;  // ends with '/'
  std::string list_;
  int descriptor_ = -1;  // locked descriptor of the list; -1 until there is a file or a taken name
  dvfTakenNames names_;
  Leftovers* slot_ = nullptr;
  int lastNumber_ = 0;  // number of the file that was started last
  std::vector<OutputFile> files_;
  std::vector<Step> steps_;
};

}  // namespace

class dvfOutputFiles {
 public:
  ~dvfOutputFiles() {
    folders.clear();  // first, because their files may be in the folders that are removed now
    for (auto own = ownFolders.rbegin(); own != ownFolders.rend(); ++own) {
      const auto& [path, withContent] = *own;
      if (!withContent) {
        removeEmptyFolders(path);
      } else if (exists(path)) {
        dpgDirectoryRemoveTree(path.c_str());
      }
    }
    for (const std::string& path : heldFolders) dpgTemporaryUnmark(path);
  }

  Folder& folder(const std::string& path) {
    for (const auto& folder : folders) {
      if (folder->path() == path) return *folder;
    }
    return *folders.emplace_back(std::make_unique<Folder>(path));
  }

  // One for each output folder. That of the job's own model comes first.
  std::vector<std::unique_ptr<Folder>> folders;
  // Full names of structure files, and the model that has taken each.
  std::unordered_map<std::string, std::string> structureNames;
  std::unordered_map<std::string, dvfOutputPlace> places;  // by model
  // Folders that the job has made and must remove. The flag says whether with their content.
  std::vector<std::pair<std::string, bool>> ownFolders;
  std::vector<std::string> heldFolders;
  std::vector<std::string> moved;
  std::string mainOutput;  // one of `moved`
  Names shapeNames;
  Names recovered;  // folders whose leftovers were handled
  // By structure file: shapes of the earlier result, which may be replaced.
  std::unordered_map<std::string, Names> earlierShapes;

  // Shapes of results without a readable structure file, by the full name of the list that will
  // name them.
  std::map<std::string, dvfStructureContents> shapeLists;
};

void dvfFileJoinOutputs(dvfFile* file) {
  const dvfFile* top = dvfDriver.fileCacheGet();
  file->outputs = top && top->outputs ? top->outputs : std::make_shared<dvfOutputFiles>();
}

void dvfFileRecoverOutputs(const dvfFile* file) {
  if (!file->outputs) return;
  const std::string folder = diskFolder(file->outputDirectory);
  file->outputs->folder(folder);
  // An earlier request of the job has already done this.
  if (!file->outputs->recovered.insert(folder).second) return;
  dpgTempDirectoryClear();
  const FolderLock held(folder);
  const Undisturbed undisturbed;
  recoverAll(folder);
  dpgTemporariesClear(folder);
}

namespace {

// Returns the folder that becomes a package, with a '/' at its end, or "" if the job makes none.
std::string packageFolder(const dvfFile* file) {
  return file->packageDirectory ? dvfFileOutputPath(file, nullptr, nullptr) : "";
}

std::string startOutput(dvfFile* file, dvfOutputKind kind, const std::string& path,
                        const std::string& root) {
  std::string directory = file->outputDirectory ? file->outputDirectory.get() : "";
  const std::string package = packageFolder(file);
  if (!package.empty() && path.starts_with(package)) directory = package;
  while (directory.ends_with('/')) directory.pop_back();
  if (!path.starts_with(directory + "/")) directory = path.substr(0, path.rfind('/'));
  const std::string name = path.substr(directory.size() + 1);
  const bool isPackage = !package.empty() && directory + "/" == package;
  Folder& folder = file->outputs->folder(isPackage ? dpgTemporaryHold(package)
                                                   : diskFolder((directory + "/").c_str()));
  if (isListing(path) && !folder.find(path).empty()) {
    dpgWarning(1, "%s: only the last listing stays, \"outPathAddOutName\" gives each a folder\n",
               path.c_str());
  }
  return folder.add(kind, name, path, root);
}

bool writeShapeLists(dvfFile* file) {
  for (const auto& [path, contents] : file->outputs->shapeLists) {
    const std::string started = startOutput(file, DVF_OUTPUT_FILE_SHAPE_LIST, path, contents.root);
    if (started.empty()) return false;
    std::string text = contents.root + '\0';
    for (const std::string& shape : contents.shapes) text += shape + '\0';
    const int descriptor = plat::OpenOwn(started.c_str(), "w");
    const bool written = descriptor >= 0 && writeAll(descriptor, text);
    if (written && close(descriptor) == 0) continue;
    dpgError(CANT_MOVE, 1, "Failed to write [%s]: %s\n", path.c_str(),
             plat::ErrorText(errno).c_str());
    if (descriptor >= 0 && !written) close(descriptor);
    return false;
  }
  return true;
}

}  // namespace

std::string dvfFileStartOutput(dvfFile* file, dvfOutputKind kind, const std::string& path) {
  if (!file->outputs) return path;
  const std::string root = rootName(file);
  const bool isStructure = kind == DVF_OUTPUT_FILE_STRUCTURE && hasList(path);
  const bool isListed =
      isStructure || kind == DVF_OUTPUT_FILE_SHAPE || kind == DVF_OUTPUT_FILE_COMPANION;
  if (isListed && !dvfOutputPlaceIsOwnFolder(dvfOutputPlaceOf(file))) {
    const ShapeUse use = !isStructure             ? useOf(path)
                         : path.ends_with(".ed")  ? VIEWER
                         : path.ends_with(".vdi") ? SCENE
                                                  : LISTING;
    const std::string contents = contentsPath(dvfNamingFile(file), use);
    if (isShapeList(contents)) {
      dvfStructureContents& list = file->outputs->shapeLists[contents];
      list.root = rootName(dvfNamingFile(file));
      if (!isStructure) list.shapes.push_back(path.substr(folderOf(contents).size()));
    }
  }
  return startOutput(file, kind, path, root);
}

std::string dvfFileWrittenOutput(const dvfFile* file, const std::string& path) {
  if (!file->outputs) return path;
  for (const auto& folder : file->outputs->folders) {
    const std::string started = folder->find(path);
    if (!started.empty()) return started;
  }
  return path;
}

namespace {

// Takes the folders out of the job whose files are moved now. The folder of a package is moved
// alone, before the folders beside it.
std::vector<std::unique_ptr<Folder>> takeFolders(dvfFile* file) {
  std::vector<std::unique_ptr<Folder>> taken = std::exchange(file->outputs->folders, {});
  std::erase_if(taken, [](const auto& folder) { return folder->files().empty(); });
  const std::string package = packageFolder(file);
  if (package.empty()) return taken;
  const auto rest = std::stable_partition(taken.begin(), taken.end(), [&](const auto& folder) {
    return folder->path() == dpgTemporaryHold(package);
  });
  if (rest == taken.begin()) return taken;
  std::move(rest, taken.end(), std::back_inserter(file->outputs->folders));
  taken.erase(rest, taken.end());
  return taken;
}

}  // namespace

bool dvfFileMoveOutputs(dvfFile* file, std::string* mainOutput) {
  if (!file->outputs) return true;
  const auto& begun = file->outputs->folders;
  const auto isEmpty = [](const auto& folder) { return folder->files().empty(); };
  if (std::all_of(begun.begin(), begun.end(), isEmpty)) {
    // The external library writes its files in place.
    if (file->outputLevel == DVF_LEVEL_EXTERNAL) return true;
    dpgError(NOTHING_WRITTEN, 1,
             "The recipe selects nothing that could be written of this model\n");
    return false;
  }
  if (!writeShapeLists(file)) return false;
  const std::vector<std::unique_ptr<Folder>> folders = takeFolders(file);
  // All jobs lock the folders in the same order, so no two of them wait for each other forever.
  std::set<std::string> places;
  std::error_code error;
  for (const auto& folder : folders) {
    places.insert(std::filesystem::canonical(folder->path(), error));
  }
  std::vector<FolderLock> locks;
  for (const std::string& place : places) {
    if (!locks.emplace_back(place).isBusy()) continue;
    dpgError(CANT_MOVE, 1, "Failed to write to %s: another process keeps it busy\n", place.c_str());
    return false;
  }
  const Undisturbed undisturbed;
  const auto all = [&](bool (Folder::*step)()) {
    return std::all_of(folders.rbegin(), folders.rend(),
                       [step](const auto& folder) { return ((*folder).*step)(); });
  };
  const bool moved = all(&Folder::prepare) && all(&Folder::move);
  *mainOutput = file->outputs->mainOutput = folders.front()->mainOutput();
  for (const auto& folder : folders) {
    for (const OutputFile& output : folder->files()) {
      if (output.kind != DVF_OUTPUT_FILE_SHAPE_LIST) file->outputs->moved.push_back(output.path);
    }
  }
  return moved;
}

namespace {

bool claimShapePath(dvfFile* file, const std::string& path) {
  if (file->outputs->shapeNames.count(path)) return false;
  const std::string structure = plat::NewPath(contentsPath(file, useOf(path)));
  const auto isFree = [&] {
    if (!exists(path)) return true;
    const auto [earlier, isNew] = file->outputs->earlierShapes.try_emplace(structure);
    dvfStructureContents contents;
    if (isNew && readStructure(structure, &contents) &&
        isSameModel(contents.root, rootName(file))) {
      earlier->second = shapesOf(structure, contents);
    }
    return earlier->second.count(path) > 0;
  };
  // The second check is needed because another job may just now have moved its file into place.
  Folder& folder = file->outputs->folder(diskFolder(file->outputDirectory));
  return isFree() && folder.take(path, structure) && isFree();
}

}  // namespace

bool dvfFileClaimShapeName(dvfFile* file, const std::string& name) {
  if (!file->outputs) return true;
  Names paths;
  for (int32_t i = 0; i < std::max(file->shapeWriterCount, 1); i++) {
    const char* extension =
        i < file->shapeWriterCount ? dvfFileShapeExtension(file, file->shapeWriters[i]) : "";
    const ShapeUse use = useOf(extension);
    if (use == VIEWER) extension = file->shapeExtension;
    const std::string path = plat::NewPath(shapePath(file, name, extension));
    paths.insert(path);
    // Names of listings differ in more than capitals, so their names in small letters are reserved
    // too. The slash keeps these apart from real paths.
    if (use == LISTING && !file->outputs->shapeNames.insert(dpgLowered(path) + "/").second) {
      return false;
    }
  }
  for (const std::string& path : paths) {
    if (!claimShapePath(file, path)) return false;
  }
  file->outputs->shapeNames.insert(paths.begin(), paths.end());
  return true;
}

std::string dvfFileMainOutput(const dvfFile* file) {
  return file->outputs ? file->outputs->mainOutput : "";
}

std::vector<std::string> dvfFileMovedOutputs(const dvfFile* file) {
  return file->outputs ? file->outputs->moved : std::vector<std::string>();
}

namespace {

// Returns whether an earlier job has left the structure file of another model under this name.
bool isOfOtherModel(const std::string& structure, const dvfSource* model) {
  dvfStructureContents earlier;
  if (!readStructure(plat::NewPath(structure), &earlier)) return false;
  const dpgOwned<char> name(dvfSourceDisplayName(model));
  return !isSameModel(earlier.root, dpgUtf8Mend(dpgStringSystemToUtf8(name.get())));
}

std::string modelKey(const dvfSource* model) {
  std::string key;
  for (const char* text : {model->path, model->workspace, model->part, model->form}) {
    key += std::string(dpgEmptyIfNull(text)) + '\n';
  }
  return key;
}

}  // namespace

bool dvfFilePlaceTake(dvfFile* file, const dvfSource* model, const dvfOutputPlace& place) {
  if (!file->outputs) return true;
  const std::string key = modelKey(model);
  const std::string path =
      dvfOutputPlacePath(place, DVF_FOLDER_VIEWER, place.name.c_str(), nullptr);
  const auto taken = file->outputs->structureNames.find(path);
  if (taken != file->outputs->structureNames.end()) {
    if (taken->second != key) return false;
  } else if (file->rootSource && !dvfOutputPlaceIsOwnFolder(place) &&
             isOfOtherModel(path + ".kss", model)) {
    return false;
  }
  file->outputs->structureNames.try_emplace(path, key);
  file->outputs->places.try_emplace(key, place);
  return true;
}

const dvfOutputPlace* dvfFilePlaceFind(const dvfFile* file, const dvfSource* model) {
  if (!file->outputs) return nullptr;
  const auto found = file->outputs->places.find(modelKey(model));
  return found == file->outputs->places.end() ? nullptr : &found->second;
}

void dvfFileFolderOwn(const dvfFile* file, const std::string& path, bool withContent) {
  if (file->outputs) file->outputs->ownFolders.emplace_back(path, withContent);
}

std::string dvfFileFolderHold(const dvfFile* file, const std::string& path) {
  if (!file->outputs) return path;
  file->outputs->heldFolders.push_back(path);
  return dpgTemporaryHold(path);
}

void dvfFileFolderDisown(const dvfFile* file, const std::string& path) {
  dpgTemporaryUnmark(path);
  if (!file->outputs) return;
  std::erase_if(file->outputs->ownFolders, [&](const auto& own) { return own.first == path; });
}

bool dvfOutputsAbandon(int number, void (*end)(int number)) {
  if (getpid() != owner) return true;
  for (;;) {
    int expected = WRITING;
    if (state.compare_exchange_strong(expected, ABANDONED)) break;
    if (expected == ABANDONED) return true;
    pendingEnd = end;
    pendingSignal = number;
    if (state == MOVING) return false;
  }
  for (const Leftovers& entry : leftovers) {
    if (entry.files >= 0) removeLeftovers(entry);
  }
  return true;
}
