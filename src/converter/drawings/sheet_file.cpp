/*
 * Exports the sheets of a drawing one by one, each into an output file of its own. For each sheet,
 * Exporter lets the host write into a temporary folder, appends the result to the output file,
 * copies further files that the host left there, and empties the folder for the next sheet. A
 * sheet that fails is skipped and the rest go on, unless the whole job is marked as failed. The
 * export succeeds if at least one sheet was kept.
 */
#include "converter/drawings/sheet_file.h"

#include <string>

#include "converter/client/host.h"
#include "converter/drawings/output.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "driver/dvcon/progress.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/filecopy.h"
#include "foundation/drcp/recipe.h"
#include "structure/dvf/driver_hooks.h"
#include "structure/dvf/file.h"
#include "structure/dvf/journal/journal.h"
#include "structure/dvf/names/output_place.h"
#include "structure/dvf/source.h"

namespace {

struct Format {
  int hostFormat;  // ZEM_FILE_...
  const char* extension;
  uint32_t gzipSwitch;  // DVF_OUTPUT_...
};
// The entries must stand in the order of dtarnDrawingFormat, counted from DTARN_DRAWING_DXF,
// because the format is used as an index. The switch 0 for DXF matches no output flag, so those
// files aren't compressed.
constexpr Format kFormats[] = {{ZEM_FILE_DXF, "dxf", 0},
                               {ZEM_FILE_CGM, "cgm", DVF_OUTPUT_GZIP_CGM},
                               {ZEM_FILE_DWG, "dwg", DVF_OUTPUT_GZIP_DWG}};

class Exporter {
 public:
  Exporter(dtarnFile* job, const Format& format, int sheetCount)
      : job_(job), format_(format), sheetCount_(sheetCount) {}

  bool isReady() const { return folder_.isReady(); }

  bool convert(int index) {
    dvconStageReport(DVF_STAGE_LONG, ("Converting sheet " + std::to_string(index + 1)).c_str());
    std::string name = "tarn2ksdr";
    // The third of five sheets in DXF becomes "tarn2ksdr_3.dxf", and a single sheet
    // "tarn2ksdr.dxf".
    if (sheetCount_ > 1) name += "_" + std::to_string(index + 1);
    const std::string file = name + "." + format_.extension;
    const bool isKept = write(index, name) && keep(index, folder_.pathOf(file));
    if (isKept) keepOthers(file);
    // The folder is emptied after a failure too. Otherwise files() would find the leftovers with
    // the next sheet, and keepOthers() would copy them as if they belonged to it.
    folder_.clear();
    if (isKept) dvconProgressComplete();
    return isKept;
  }

 private:
  bool write(int index, const std::string& name) const {
    const ZemMdl drawing = job_->model->model;
    const char* drawingName = job_->model->fileName.c_str();
    const int number = index + 1;
    // A drawing with one sheet is written without switching sheets.
    if (sheetCount_ > 1 && ZemDrawingCurrentSheetSet(drawing, number) != 0) {
      dpgError(56214, 1, "Failed to make sheet %d of %s current\n", number, drawingName);
      return false;
    }
    monitorDrawing("Calling ZemOutputFileMdlnameWrite with [%s] %d\n", name.c_str(),
                   format_.hostFormat);
    const int status = dtarnDrawingSheetWrite(job_, format_.hostFormat, name);
    if (status == 0) return true;
    dpgError(56215, 1, "Failed to export sheet %d of %s (%d)\n", number, drawingName, status);
    return false;
  }

  bool keep(int index, const std::string& file) const {
    const bool isCompressed = job_->file->outputFlags & format_.gzipSwitch;
    // With three sheets, index 0 is the first but not the last, and index 2 the reverse. A single
    // sheet is both.
    dtarnDrawingOutput output(job_, format_.extension, isCompressed);
    return output.append(file) && output.finish({index}, index == 0, index == sheetCount_ - 1);
  }

  // The host may write further files with a sheet, such as pictures. Copies them into the output
  // folder, but leaves out the host's logs.
  void keepOthers(const std::string& sheet) const {
    constexpr char kLog[] = "__out.log.1";
    monitorDrawing("Output file list for [%s]:\n", folder_.pathOf("").c_str());
    for (const std::string& name : folder_.files()) {
      // The sheet itself has already reached the output folder through keep().
      if (name == sheet) continue;
      // The name must be longer than the ending, so "a__out.log.1" is left out, while a file named
      // just "__out.log.1" is copied. Nothing is deleted here: clear() removes the logs along with
      // the rest.
      if (name.size() > sizeof kLog - 1 && name.ends_with(kLog)) {
        monitorDrawing("   Rm: %s\n", name.c_str());
        continue;
      }
      const std::string target = dvfFileOutputPath(job_->file, name.c_str(), nullptr);
      monitorDrawing("   Cp: %s -> %s\n", name.c_str(), target.c_str());
      const std::string started = dvfFileStartOutput(job_->file, DVF_OUTPUT_FILE_EXTRA, target);
      if (started.empty() || dpgFileCopy(started.c_str(), folder_.pathOf(name).c_str()) != 0) {
        dpgErrors.jobFailed = true;  // the error has been reported
        // The remaining files are given up. The sheet still counts as kept, but jobFailed makes
        // dtarnDrawingExportSheets() return false.
        return;
      }
      // The reference is added only after the copy succeeded, so that it doesn't point to a file
      // that was never written.
      dvfFileAddExternalReference(job_->file, name.c_str(), nullptr);
    }
  }

  dtarnFile* job_;
  // Only a reference is held, so the format must outlive the exporter, as the entries of kFormats
  // do.
  const Format& format_;
  int sheetCount_;
  // All sheets share this folder, which is removed together with the exporter.
  const dtarnDrawingFolder folder_;
};

}  // namespace

int dtarnDrawingSheetWrite(const dtarnFile* job, int hostFormat, const std::string& name) {
  const dregNode* recipe = job->file->recipe->adapter;
  const int arguments[] = {drcpFileGetInteger(recipe, "outputDrawingCGMArg2", 2),
                           drcpFileGetInteger(recipe, "outputDrawingCGMArg3", 4)};
  // The two numbers from the recipe apply to CGM alone. Other formats get null pointers in their
  // place.
  const bool isCgm = hostFormat == ZEM_FILE_CGM;
  return ZemOutputFileMdlnameWrite(job->model->model, dtarnWide(name.c_str()).c_str(), hostFormat,
                                   nullptr, isCgm ? &arguments[0] : nullptr,
                                   isCgm ? &arguments[1] : nullptr, nullptr);
}

bool dtarnDrawingExportSheets(dtarnFile* job, dtarnDrawingFormat format, int sheetCount) {
  Exporter exporter(job, kFormats[format - DTARN_DRAWING_DXF], sheetCount);
  bool isAnyKept = false;
  for (int i = 0; i < sheetCount && exporter.isReady(); i++) {
    // The operator |= calls convert() for each sheet, whereas || would stop converting after the
    // first one kept.
    isAnyKept |= exporter.convert(i);
    // A failed job ends the loop at once and returns false, even if earlier sheets were kept.
    if (dpgErrors.jobFailed) return false;
  }
  return isAnyKept;
}
