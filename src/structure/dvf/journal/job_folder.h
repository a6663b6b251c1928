// Inside the library: the files that a job writes to one output folder. They have hidden names
// until the end of the job.
#pragma once

#include <sys/stat.h>

#include <string>
#include <vector>

#include "structure/dvf/journal/disk.h"
#include "structure/dvf/journal/journal.h"
#include "structure/dvf/journal/move_list.h"
#include "structure/dvf/journal/taken_names.h"

namespace journal {

struct OutputFile {
  dvfOutputKind kind;
  std::string name;         // relative to the output folder
  std::string path;         // full name, as the job spells it
  std::string root;         // name of the model, for a structure file
  std::string number = "";  // of the started file
  struct stat begun = {};   // state of the empty file that the writer opens
};

class JobFolder {
 public:
  explicit JobFolder(const std::string& path);
  ~JobFolder();  // removes the files that weren't moved
  JobFolder(const JobFolder&) = delete;

  const std::string& path() const { return list_.folder; }  // ends with '/'
  const std::vector<OutputFile>& files() const { return files_; }
  const MoveList& list() const { return list_; }  // complete after prepare()

  // Creates an output file, which is empty and has a temporary name. Returns this name, or "" after
  // an error.
  std::string add(OutputFile file);

  // Returns the temporary name of the output file that will be called `path` at the end of the job,
  // or "" if there is none. If it was created several times, the last one that still exists counts.
  std::string find(const std::string& path) const;

  // Reserves `name`, which is relative to the output folder, for `owner` (taken_names.h). Returns
  // for whom it is taken, which is another owner if a job that runs at the same time was first.
  // Returns `owner` if the folder can't be written to, which the writer will report.
  std::string take(const std::string& name, const std::string& owner);

  // For a job with several output folders: makes the moves here count only together with those in
  // `first`, the job's first folder. Call this for all other folders before any prepare().
  void follow(JobFolder* first);

  // These functions prepare the end of the job in this folder. Then carryOut (move_list.h) gives
  // the output files their final names. prepare() does everything that can fail, before any
  // earlier file is touched. Where replaces() is true, an earlier file goes; save() then brings the
  // new ones to the disk first, so that a power cut can't cost both: each file for itself or, with
  // `wholeDisk`, all at once. prepare() and save() return false after an error.
  bool prepare();
  bool replaces() const;
  bool save(bool wholeDisk);

  // Returns the full name of the most important file that the job writes into this folder. That is
  // the package (a single file with all outputs) or the last structure file, else the first shape.
  // If the same product is written in several formats, the structure file for the viewer has
  // priority over the scene (.vdi) and the assembly listing (_ps).
  std::string mainOutput() const;

 private:
  bool begin();
  void openNames();
  bool createStarted(OutputFile* file);
  bool canTake(const std::string& folder, const OutputFile& file);

  MoveList list_;  // without a hidden folder until there is a file
  TakenNames names_;
  bool hasNames_ = false;  // whether `names_` has been opened, or couldn't be
  std::vector<OutputFile> files_;
  Names checked_;  // folders below `path()` that canTake() has seen
};

}  // namespace journal
