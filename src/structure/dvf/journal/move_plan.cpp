#include "structure/dvf/journal/move_plan.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>

#include "foundation/dpg/error.h"
#include "foundation/dpg/temporaries.h"
#include "structure/dvf/journal/earlier_result.h"
#include "structure/dvf/journal/job_folder.h"
#include "structure/dvf/journal/model_name.h"
#include "structure/dvf/journal/shape_list.h"
#include "structure/dvf/journal/user_reach.h"
#include "structure/dvf/output/writers.h"

namespace journal {
namespace {

void warnOfReplacing(const std::string& path, const std::string& model, bool isFamily = false) {
  dpgWarning(
      1, "%s replaces the result of another model: %s%s\n", dpgTemporaryShown(path).c_str(),
      model.c_str(),
      isFamily ? ". Members of a family get files of their own with edNameAddPartName=1" : "");
}

void warnOfPackage(const std::string& path, const OutputFile& file) {
  const std::string earlier = packageRoot(path, file.name);
  if (earlier.empty() || isSameModel(earlier, file.root)) return;
  warnOfReplacing(path, earlier, stemOf(earlier) != stemOf(file.root));
}

// Returns whether a writer has written the output file with the temporary name `started`. The job
// creates this file empty and with an old time. So a new time shows that it was written, even if it
// is still empty.
bool isWritten(const OutputFile& file, const std::string& started) {
  struct stat info;
  return lstat(started.c_str(), &info) == 0 && S_ISREG(info.st_mode) &&
         (info.st_size > 0 || info.st_ino != file.begun.st_ino ||
          info.st_mtime != file.begun.st_mtime);
}

// Decides which files of one output folder are removed and which are moved, and adds these steps to
// a list of moves.
class Planner {
 public:
  Planner(const std::vector<OutputFile>& files, MoveList* list)
      : files_(files), list_(list), reach_(list->folder) {}

  void replace(const OutputFile& file);
  bool place(const OutputFile& file);

 private:
  bool isOfUnknownModel(const OutputFile& structure) const;
  bool mayReplace(const OutputFile& file, const struct stat& earlier) const;

  const std::vector<OutputFile>& files_;
  MoveList* list_;
  UserReach reach_;
  Names own_;  // shapes of earlier results, whose names the new result may use again
};

// Plans to remove the earlier result that has the name of a new structure file or list of shapes,
// together with the shapes that only it uses.
void Planner::replace(const OutputFile& file) {
  const std::string path = list_->folder + file.name;
  if (!exists(path)) return;
  list_->steps.push_back({"-", file.name});
  if (hasList(file.name)) {  // the list of its shapes tells more
    if (isOfUnknownModel(file)) warnOfReplacing(path, "unknown");
    return;
  }
  dvfStructureContents earlier;
  const bool known = readStructure(path, &earlier);
  const Names shapes = known ? shapesOf(path, earlier) : Names();
  own_.insert(shapes.begin(), shapes.end());
  if ((!known || !isSameModel(earlier.root, file.root)) && dvfWriters.structureContents) {
    const bool isList = file.kind == DVF_OUTPUT_FILE_SHAPE_LIST;
    const bool isFamily =
        known && !isListing(file.name) && stemOf(earlier.root) != stemOf(file.root);
    warnOfReplacing(isList ? structureOf(path) : path, known ? earlier.root : "unknown", isFamily);
  }
  for (const std::string& shape : shapes) {
    const std::string name = shape.substr(list_->folder.size());
    std::string state;
    // A new structure file may already have planned to remove the earlier one.
    const auto removes = [&name](const Step& step) { return step.name == name; };
    const bool isPlanned =
        isNamedInList(name) && std::any_of(list_->steps.begin(), list_->steps.end(), removes);
    if (!isPlanned && isRegular(shape) && reach_.isFreeTo(earlier.file, name, &state)) {
      list_->steps.push_back({"-", name, state});
    }
  }
}

// Returns whether nothing tells to which model the earlier result belongs. That is so if the new
// result has a list of shapes beside its structure file, which names the model, but the earlier
// result had none.
bool Planner::isOfUnknownModel(const OutputFile& structure) const {
  const std::string name = "/" + shapeListOf(structure.name);
  const auto list = std::find_if(files_.begin(), files_.end(), [&](const OutputFile& file) {
    return ("/" + file.name).ends_with(name);
  });
  return list != files_.end() && !exists(list_->folder + list->name);
}

// Plans to move a file into place, if the job has written it. Returns false after an error.
bool Planner::place(const OutputFile& file) {
  const std::string started = startedName(*list_, file.number);
  const std::string target = list_->folder + file.name;
  const bool isExtra = file.kind == DVF_OUTPUT_FILE_EXTRA;
  if (!isWritten(file, started)) {
    if (isExtra) return true;  // the extra file couldn't be copied
    errno = ENOENT;            // the file was removed by somebody else
    return failToWrite(target);
  }
  const auto at = reach_.find(file.name, true);
  if (!at || !canMove(started, at->folder)) return failToWrite(target);
  struct stat earlier;
  if (fstatat(at->folder, at->name.c_str(), &earlier, AT_SYMLINK_NOFOLLOW) == 0) {
    if (isExtra) return true;
    if (!mayReplace(file, earlier)) return failToWrite(target);
    // Companions and models, also packed ones, are moved before the structure file. So the earlier
    // file of this name isn't overwritten but set aside, and comes back if a later move fails.
    const bool isReplacedAlone =
        file.kind == DVF_OUTPUT_FILE_COMPANION || file.kind == DVF_OUTPUT_FILE_SOURCES;
    if (isReplacedAlone && own_.count(target) == 0) {
      const auto isMove = [](const Step& step) { return step.number != "-"; };
      list_->steps.insert(std::find_if(list_->steps.begin(), list_->steps.end(), isMove),
                          {"-", file.name});
    }
  }
  list_->steps.push_back({file.number, file.name});
  return true;
}

// Returns whether an output file of this job may replace the file `earlier`, which has the same
// name. Warns if the earlier file may belong to another model. Returns false and sets errno if
// `earlier` is a folder, or a shape that another job has just created.
bool Planner::mayReplace(const OutputFile& file, const struct stat& earlier) const {
  const std::string target = list_->folder + file.name;
  const bool isOwn = own_.count(target) > 0;
  if (S_ISDIR(earlier.st_mode) || (file.kind == DVF_OUTPUT_FILE_SHAPE && !isOwn)) {
    errno = S_ISDIR(earlier.st_mode) ? EISDIR : EEXIST;  // another job has just created it
    return false;
  }
  if (file.kind == DVF_OUTPUT_FILE_COMPANION && !isOwn) warnOfReplacing(target, "unknown");
  if (file.kind == DVF_OUTPUT_FILE_PACKAGE) warnOfPackage(target, file);
  return true;
}

}  // namespace

bool canMove(const std::string& started, int folder) {
  struct stat from, to;
  if (fstat(folder, &to) != 0 || faccessat(folder, ".", W_OK, 0) != 0 ||
      stat(started.c_str(), &from) != 0) {
    return false;
  }
  errno = EXDEV;
  return from.st_dev == to.st_dev;
}

bool planMoves(const std::vector<OutputFile>& files, MoveList* list) {
  Planner planner(files, list);
  // The last structure file is that of the whole product, which names the others. Its earlier
  // version goes first: if the job is killed, nobody can open a product of which parts are missing.
  std::for_each(files.rbegin(), files.rend(), [&](const OutputFile& file) {
    const bool isList = file.kind == DVF_OUTPUT_FILE_SHAPE_LIST;
    if (isList || file.kind == DVF_OUTPUT_FILE_STRUCTURE) planner.replace(file);
  });
  return std::all_of(files.begin(), files.end(),
                     [&](const OutputFile& file) { return planner.place(file); });
}

}  // namespace journal
