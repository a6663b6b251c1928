/*
 * Gathers what the host produces for a drawing and turns it into one file in the job's output
 * folder. The host's files first land in a temporary folder, and their bytes then pass through
 * append() or write() into the output stream, which the first write opens. finish() closes the
 * stream and only then lists the file in the assembly. A failure to write clears isGood_, after
 * which open() refuses further work, and the destructor discards a stream that finish() hasn't
 * taken.
 */
#include "converter/drawings/output.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <memory>
#include <utility>

#include "converter/entry/file.h"
#include "foundation/dfu/file.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "platform/plat/error.h"
#include "platform/plat/file.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/viewable.h"
#include "structure/dvf/file.h"
#include "structure/dvf/journal/journal.h"
#include "structure/dvf/names/naming.h"
#include "structure/dvf/names/output_place.h"

// ---- The folder

dtarnDrawingFolder::~dtarnDrawingFolder() {
  const std::string folder = path();
  if (!remove()) {
    dpgError(56302, 2, "Failed to remove temporary output path \"%s\"\n", folder.c_str());
  }
}

std::vector<std::string> dtarnDrawingFolder::files() const {
  std::vector<std::string> names;
  std::error_code error;
  // With the error code, a folder that can't be opened gives an empty list instead of an
  // exception.
  for (const auto& entry : std::filesystem::directory_iterator(path(), error)) {
    if (entry.is_regular_file(error)) names.push_back(entry.path().filename());
  }
  // The order of a directory listing is unspecified, so sorting makes the result repeatable.
  std::sort(names.begin(), names.end());
  return names;
}

void dtarnDrawingFolder::clear() const {
  // files() has returned a complete list before the first removal, so the directory isn't changed
  // while it is being read. Subfolders aren't in that list and stay.
  for (const std::string& name : files()) plat::Remove(pathOf(name).c_str());
}

// ---- Files

dtarnDrawingOutput::dtarnDrawingOutput(dtarnFile* job, const char* extension, bool isCompressed)
    : job_(job),
      isPlot_(!strcmp(extension, "plt")),
      flags_(isCompressed ? uint32_t{DFU_COMPRESSED} : 0) {
  const dpgOwned<char> name(dvfFileNameOutputShape(job->file, DVF_VIEWABLE_DRAWING, extension));
  name_ = name.get();
  path_ = dvfFileOutputPath(job->file, name_.c_str(), nullptr);
}

dtarnDrawingOutput::~dtarnDrawingOutput() {
  if (stream_) dfuFileFinish(stream_, false);
}

bool dtarnDrawingOutput::fail(int32_t code, const std::string& problem) {
  // errno is read first, because later calls may overwrite it.
  const std::string cause = plat::ErrorText(errno);
  isGood_ = false;
  dpgError(code, 1, "%s: %s\n", problem.c_str(), cause.c_str());
  dpgErrors.jobFailed = true;  // last, because dpgErrorGetReason ignores later errors
  return false;
}

bool dtarnDrawingOutput::failToWrite() {
  return fail(isPlot_ ? 56223 : 56217, "Unable to write file \"" + path_ + "\"");
}

bool dtarnDrawingOutput::open() {
  // After a failed write stream_ is still set but isGood_ is false, so later calls return false
  // without a second report.
  if (stream_ || !isGood_) return isGood_;
  const std::string started = dvfFileStartOutput(job_->file, DVF_OUTPUT_FILE_SHAPE, path_);
  if (!started.empty()) stream_ = dfuFileOpenWrite(started.c_str(), flags_);
  return stream_ || failToWrite();
}

bool dtarnDrawingOutput::write(const std::string& bytes) {
  if (!open()) return false;
  const auto size = static_cast<int64_t>(bytes.size());
  // An empty text counts as written, though open() has already created the file.
  return size == 0 || dfuFileWrite(stream_, size, 1, bytes.data()) == 0 || failToWrite();
}

bool dtarnDrawingOutput::append(const std::string& file) {
  const std::unique_ptr<FILE, int (*)(FILE*)> source(plat::Fopen(file.c_str(), "rb"), fclose);
  if (!source) {
    dpgError(56216, 1, "Failed to open export plot file [%s]\n", file.c_str());
    return false;
  }
  char block[4096];
  size_t count = 0;
  // fread() returns 0 both at the end and on an error, so ferror() decides afterwards. A file of
  // 10000 bytes arrives in blocks of 4096, 4096 and 1808.
  while ((count = fread(block, 1, sizeof block, source.get())) > 0) {
    if (!write({block, count})) return false;
  }
  return !ferror(source.get()) || fail(isPlot_ ? 56222 : 56218, "Sheet plot file Read failure");
}

bool dtarnDrawingOutput::finish(const std::vector<int>& sheets, bool isFirst, bool isLast) {
  if (!open()) return false;
  // stream_ is emptied even if closing fails, so that the destructor can't finish the same stream
  // twice. No write may follow, because open() would start the file again.
  if (!dfuFileFinish(std::exchange(stream_, nullptr), true)) return failToWrite();
  dvfViewable* drawing = dvfViewableCreate(DVF_VIEWABLE_DRAWING);
  dvfViewableSetFileName(drawing, name_.c_str());
  dvfViewableSetNotFirst(drawing, !isFirst);
  dvfViewableSetNotLast(drawing, !isLast);
  for (const int index : sheets) {
    dtarnDrawingSheetFill(job_, index, dvfViewableAddSheet(drawing));
  }
  dvfAssemblyAddViewable(job_->model->node, drawing);
  return true;
}
