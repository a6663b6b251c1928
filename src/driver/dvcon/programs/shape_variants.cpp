#include "driver/dvcon/programs/shape_variants.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <string>
#include <utility>
#include <vector>

#include "driver/dvcon/jobs/output_variants.h"
#include "driver/dvcon/programs/external.h"
#include "driver/dvcon/programs/program.h"
#include "driver/dvcon/progress.h"
#include "driver/dvcon/state.h"
#include "foundation/dfu/zip.h"
#include "foundation/dpg/directory.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/filecopy.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/folder_lock.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/temporary_folder.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/recipe.h"
#include "platform/plat/file.h"
#include "platform/plat/find.h"
#include "structure/dvf/file.h"
#include "structure/dvf/journal/journal.h"

namespace {

enum ErrorCode : int32_t { NO_VARIANT = 13041, NO_PROGRAM = 13042 };

constexpr char kNothing[] = "There was nothing to create for multi-fidelity OL files";

bool isLog(const std::string& name) {
  constexpr size_t kShortest = 7;
  return name.size() >= kShortest &&
         (plat::MatchName("*.log", name) || plat::MatchName("*.log.?", name));
}

class Versions {
 public:
  explicit Versions(const dvfFile* file)
      : file_(file),
        structure_(dvconOutputStructure(file)),
        folder_(structure_.substr(0, structure_.rfind('/') + 1)),
        program_(drcpFileGetInteger(file->recipe->adapter, "useKSSChange", 0) != 0 ? "ksschange"
                                                                                   : "kssoptimize"),
        copies_("ksshapes") {
    for (const std::string& path : dvfFileMovedOutputs(file)) {
      if (path.ends_with(".ol")) shapes_.push_back(path);
    }
  }
  bool hasShapes() const { return !shapes_.empty(); }

  bool add(const dvconOutputVariant& variant) {
    dvconStageReport(DVF_STAGE_LONG, "Generating multi fidelity OL");
    const std::vector<std::string> lines = overlayLines(variant);
    const bool added =
        lines.empty() ? copyShapes() && pack(variant, copies_.path()) : makeVersion(variant, lines);
    if (added) dvconProgressComplete();
    return added;
  }

  bool collect() const {
    if (archives_.empty() || dvconOutputArchiveAdd(file_, archives_) == 0) return true;
    dpgError(NO_VARIANT, 1, "Failed to Create KSOA \n");
    return false;
  }

 private:
  // Returns the options of an additional output as lines of a settings file, which the program that
  // makes this output reads.
  static std::vector<std::string> overlayLines(const dvconOutputVariant& variant) {
    std::vector<std::string> lines;
    for (const auto& [name, value] : variant.options) {
      if (name == "output_prefix" || name == "output_suffix") continue;
      const std::string line = name + "=" + value;
      if (value.empty() || line.find_first_of("\r\n") != std::string::npos) {
        dpgWarning(1, "Invalid value for [%s] option.\n", name.c_str());
      } else {
        lines.push_back(line);
      }
    }
    return lines;
  }

  // The program that makes further versions of the output reads its settings from a file beside the
  // structure file (the list of the product's components). This class writes `lines` into that file
  // and removes it at the end of the scope. All jobs in the folder use the same name, so each waits
  // until the file of another one is gone.
  class Overlay {
   public:
    Overlay(const std::string& path, const std::string& program,
            const std::vector<std::string>& lines)
        : path_(path) {
      if (!open()) return;
      isWritten_ = fprintf(file_, "file=%s-rcp\nver=5\n", program.c_str()) > 0 &&
                   fputs("adapter/outputAssembly=0\nadapter/loadshape=1\n", file_) >= 0;
      for (const std::string& line : lines) {
        isWritten_ = isWritten_ && fprintf(file_, "%s\n", line.c_str()) > 0;
      }
      isWritten_ = fflush(file_) == 0 && isWritten_;
    }
    ~Overlay() {
      if (!file_) return;
      dpgRemove(path_.c_str());
      close();
    }
    Overlay(const Overlay&) = delete;
    explicit operator bool() const { return isWritten_; }

   private:
    // Creates the file and locks it. Returns false if that fails. A file that is there already is
    // never written: others may be able to change it, and the program would do what they want.
    bool open() {
      constexpr int kNew = O_WRONLY | O_CREAT | O_EXCL;
      const std::string folder = path_.substr(0, path_.rfind('/') + 1);
      constexpr int kMostTries = 1000;  // others may put a new file there each time
      for (int tries = 0; tries < kMostTries; tries++) {
        const int made = plat::Open(path_.c_str(), kNew, 0644);
        if (made < 0 && errno != EEXIST) return false;
        file_ = made < 0 ? openEarlier() : plat::Fdopen(made, "w", false);
        if (!file_ && errno == ENOENT) continue;  // its job has just removed it
        if (!file_) return false;
        const bool isLocked = dpgFileLock(fileno(file_), LOCK_EX, folder);
        // EBADF: network disks lock only files that this job may write.
        const bool isBusy = !isLocked && (errno == EWOULDBLOCK || errno == EBADF);
        struct stat info;
        const bool isKnown = !isBusy && fstat(fileno(file_), &info) == 0;
        // The file may have been removed while this job waited for the lock.
        const bool isThere = isKnown && info.st_nlink > 0;
        if (isThere && made >= 0) return true;
        const bool isInTheWay = isThere && dpgRemove(path_.c_str()) != 0;  // of a killed job
        close();
        if (!isKnown || isInTheWay) return false;
      }
      return false;
    }

    // Opens the file of another job, to wait for its lock. Other users' files can only be read.
    FILE* openEarlier() const {
      FILE* file = plat::FopenOwn(path_.c_str(), "r+");
      return file || errno != EACCES ? file : plat::FopenOwn(path_.c_str(), "r");
    }
    void close() {
      flock(fileno(file_), LOCK_UN);  // a forked child may have the descriptor, too
      fclose(std::exchange(file_, nullptr));
    }

    std::string path_;
    FILE* file_ = nullptr;
    bool isWritten_ = false;
  };

  bool makeVersion(const dvconOutputVariant& variant, const std::vector<std::string>& lines) {
    const Overlay overlay(folder_ + "kstel_" + program_ + "_overlay.rcp", program_, lines);
    if (!overlay) {
      dpgError(NO_VARIANT, 1,
               "Failed to open temporary recipe file for writting job file option - cannot Export "
               "for multi fidelity OL.\n");
      return false;
    }
    const dpgTemporaryFolder target("ksshapes");
    if (!target) {
      dpgError(NO_VARIANT, 1,
               "Failed to create temporary output path - cannot Export for multi-fidelity OL\n");
      return false;
    }
    if (runProgram(target.path())) return pack(variant, target.path());
    dpgError(NO_VARIANT, 1, "Failed to create multiple versions of OL files\n");
    return false;
  }

  // The job's shape files contain the geometry. Returns the command line of the program that makes
  // a further version of them, such as smaller ones. `target` is the folder for its results.
  // Returns nothing after an error if a file is missing.
  std::vector<std::string> programArguments(const std::string& target) const {
    const dpgOwned<char> root(dpgRootDirectoryGet());
    if (!root) {
      dpgError(NO_PROGRAM, 1, "Failed to find root directory - Can't locate %s.exe file\n",
               program_.c_str());
      return {};
    }
    const auto missing = [](const std::string& path) {
      dpgError(NO_PROGRAM, 1,
               "Failed to find %s - cannot generate different versions of ol files\n",
               path.c_str());
      return std::vector<std::string>();
    };
    const std::string name = std::string(root.get()) + "/bin/" + program_;
    const dpgOwned<char> program(dpgFileFindExecutable(name.c_str()));
    if (!program) return missing(name);
    std::vector<std::string> arguments = {program.get(), "-p", target};
    if (program_ == "kssoptimize") {
      const std::string recipe = std::string(root.get()) + "/recipe/kssoptimize_as_ksschange.rcp";
      if (!dpgFileExists(recipe.c_str())) return missing(recipe);
      arguments.insert(arguments.end(), {"-r", recipe});
    }
    if (!dpgLowered(structure_).ends_with(".kss")) {
      dpgError(NO_PROGRAM, 1, "KSS file not found\n");
      return {};
    }
    arguments.push_back(structure_);
    return arguments;
  }

  bool runProgram(const std::string& target) const {
    const std::vector<std::string> arguments = programArguments(target);
    if (arguments.empty()) return false;
    dvconChildProgram* program = dvconProgramStart(program_, arguments, -1);
    if (!program) {
      dpgError(NO_PROGRAM, 1, "Failed to run %s process\n", program_.c_str());
      return false;
    }
    const bool ended = dvconProgramFollow(program, dvconProgramPatience(file_),
                                          [](const std::string&) { return true; });
    const int status = ended ? dvconProgramWait(program, kProgramEndMs) : -1;
    dvconProgramClose(program);
    return ended && status <= 0;
  }

  // Copies the job's shape files (the files with the geometry) to a temporary folder, from which
  // further versions of them are made. Does nothing if that has been done already. Returns false if
  // a file can't be copied.
  bool copyShapes() {
    if (!copies_) {
      dpgError(NO_PROGRAM, 1, "Failed to create temporary directory to copy ol files\n");
      return false;
    }
    if (copied_) return true;
    copied_ = true;
    for (const std::string& shape : shapes_) {
      // The list of the product's components can be linked to that of another product. A shape file
      // (a file with geometry) outside of the output folder belongs to such a product. Its copy
      // isn't placed in a subfolder.
      const std::string name = shape.starts_with(folder_) ? shape.substr(folder_.size())
                                                          : dpgFileNameSkipPath(shape.c_str());
      const std::string copy = copies_.path() + name;
      if (dpgPathCreate(copy.substr(0, copy.rfind('/') + 1).c_str(), false) >= 0 &&
          dpgFileCopy(copy.c_str(), shape.c_str()) == 0) {
        continue;
      }
      dpgWarning(1, "Failed to copy files from %s to %s \n", folder_.c_str(),
                 copies_.path().c_str());
      copied_ = false;
    }
    return copied_;
  }

  bool pack(const dvconOutputVariant& variant, const std::string& folder) {
    for (const plat::FoundFile& found : plat::Find(folder + "*")) {
      if (isLog(found.name)) dpgRemove((folder + found.name).c_str());
    }
    if (plat::Find(folder + "*").empty()) {
      dpgWarning(2, "%s\n", kNothing);
      return true;
    }
    const std::string archive = dvconOutputNameCreate(file_, variant, "ol", true);
    if (archive.empty() || dfuZipCreate(folder.c_str(), archive.c_str()) != 0) return false;
    archives_.push_back(archive.substr(archive.rfind('/') + 1));
    return true;
  }

  const dvfFile* file_;
  std::string structure_;
  std::string folder_;
  std::vector<std::string> shapes_;  // full names of the job's shape files
  std::string program_;
  dpgTemporaryFolder copies_;
  bool copied_ = false;
  std::vector<std::string> archives_;  // names of the archives that were made
};

}  // namespace

bool dvconMultiFidelityOutput(const dvfFile* file) {
  const auto isShape = [](const dvconOutputVariant& variant) {
    return dvconOutputVariantFormat(variant) == "OL";
  };
  const dvconOutputVariants& variants = dvconRunState.variants;
  if (std::none_of(variants.begin(), variants.end(), isShape)) return true;

  Versions versions(file);
  if (!versions.hasShapes()) {
    dvconServerTell(std::string("INFO: ") + kNothing);
    dpgWarning(1, "%s: they are made of shape files for the viewer (.ol), and the job has none\n",
               kNothing);
    return true;
  }
  bool good = true;
  for (const dvconOutputVariant& variant : variants) {
    if (isShape(variant)) good = versions.add(variant) && good;
  }
  good = versions.collect() && good;
  dvconServerTell(good ? "End Conversion" : std::string("ERROR: ") + dpgErrorGetLastText());
  return good;
}
