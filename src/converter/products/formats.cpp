/*
 * Exports the job's model to the formats that a request lists and adds the resulting files to the
 * job's archive. Apart from the viewable shapes, a variant is looked up by name in a table whose
 * host numbers decide whether and how drawings and models are exported. Drawings are handled here,
 * models go to dtarnModelAltFormatExport. The result is written straight to the output folder or,
 * when there can be several files, to a work folder that is then zipped. Either way, the exporter
 * must register the file through dtarnOutputPlaceFilled, because only the names collected in
 * `made` reach the archive.
 */
#include "converter/products/formats.h"

#include <set>

#include "converter/client/host.h"
#include "converter/drawings/sheet_file.h"
#include "converter/entry/file.h"
#include "converter/entry/load.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/products/format.h"
#include "driver/dvcon/progress.h"
#include "driver/dvcon/protocol.h"
#include "foundation/dfu/zip.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/text.h"
#include "structure/dvf/driver_hooks.h"
#include "structure/dvf/file.h"
#include "structure/dvf/names/directory_list.h"
#include "structure/dvf/names/output_place.h"

namespace {

constexpr int kError = 56328;
// The table below contains the host's number for each format. This value stands there instead if
// the host has no such number, but a separate function for the format.
constexpr int kWholeModel = -1;

// The columns are the name in the request, the file extension, the number for models and the
// number for drawings. DTARN_REFUSED means that the format isn't offered for that kind of file.
// Extensions must be in lower case, because dtarnAltFilesZip compares them with lowered file
// names.
constexpr dtarnFormat formats[] = {
    {"IGES", "igs", ZEM_3D_IGES, ZEM_FILE_IGES_2D},
    {"STEP", "stp", ZEM_3D_STEP, ZEM_FILE_STEP},
    {"DXF", "dxf", ZEM_3D_DXF, ZEM_FILE_DXF},
    {"DWG", "dwg", ZEM_3D_DWG, ZEM_FILE_DWG},
    {"JT", "jt", ZEM_3D_JT, DTARN_REFUSED},
    {"PDF", "pdf", kWholeModel, kWholeModel},
    {"CGM", "cgm", DTARN_REFUSED, ZEM_FILE_CGM},
    {"PARASOLID", "x_t", ZEM_3D_PARASOLID, DTARN_REFUSED},
    {"STL", "stl", kWholeModel, DTARN_REFUSED},
    {"IDX", "idx", kWholeModel, DTARN_REFUSED},
};

// A failed call counts as no sheets, so exportAll rejects such a drawing before any export starts.
int countSheets(const dtarnModel* drawing) {
  int count = 0;
  return ZemDrawingSheetsCount(drawing->model, &count) == 0 ? count : 0;
}

// ---- Drawings

bool dtarnDrawing2dExport(const dtarnFormatJob& request, const std::string& name) {
  // CGM has a shorter limit than the other formats. The length is counted in the 16-bit units of
  // the converted name, which is what the host gets, not in the bytes of `name`.
  constexpr size_t kLongestCgm = 215, kLongest = 259;
  const std::u16string wide = dtarnWide(name.c_str());
  const bool isCgm = request.format.drawing == ZEM_FILE_CGM;
  const size_t longest = isCgm ? kLongestCgm : kLongest;
  if (wide.size() > longest) {
    dpgError(kError, 1, "Length of output file name \"%s\" is too long - max is %d\n", name.c_str(),
             static_cast<int>(longest));
    return false;
  }
  int status = 0;
  if (isCgm) {
    // CGM goes through a writer of its own, which also needs the job. Both branches leave a status
    // where 0 means success, so the error handling below is shared.
    status = dtarnDrawingSheetWrite(request.job, ZEM_FILE_CGM, name);
  } else {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_DRAWING, "Calling Zem2dExport with [%s] %s\n",
               name.c_str(), request.format.name);
    status = Zem2dExport(request.format.drawing, wide.c_str(), request.job->model->model, nullptr);
  }
  if (status == 0) return true;
  dpgError(kError, 1, "Failed to export Drawing %s to %s (%d)\n",
           request.job->model->fileName.c_str(), request.format.name, status);
  return false;
}

bool exportWholeDrawing(const dtarnFormatJob& request) {
  const char* name = request.job->model->fileName.c_str();
  dtarnOutputPlace place;
  if (!dtarnOutputPlaceFind(request, false, &place)) return false;
  // The export gets only the base name, without folder or extension. The folder comes in through
  // this scope, which therefore has to exist before the call and live until after it.
  const dtarnDirectoryScope directory(place.directory);
  if (!directory.isReady() || !dtarnDrawing2dExport(request, place.base)) {
    // The text of the last error is sent before dpgError reports the general failure. In the other
    // order, the server would get the general message here instead of the specific cause.
    dvconServerTell(std::string("ERROR: ") + dpgErrorGetLastText());
    dpgError(kError, 1, "Failed to export drawing %s to %s\n", name, request.format.name);
    return false;
  }
  dpgPrint("Successfully exported drawing %s to %s\n", name, request.format.name);
  dtarnOutputPlaceFilled(request, place);
  return true;
}

// Writes one file per sheet into a work folder and packs them into a single zip. With the base
// name "plate" and three sheets, the exports are named "plate_1", "plate_2" and "plate_3".
bool exportSheets(const dtarnFormatJob& request, int count) {
  const dtarnModel* model = request.job->model;
  const std::string base = dvconOutputVariantBaseName(request.job->file, request.variant);
  const dtarnWorkFolder folder;
  if (!folder.isReady()) return false;
  bool isWhole = true;
  // The host counts sheets from 1, and so do the file names, but the messages about an export
  // count from 0: the file "plate_1" is reported as sheet 0. The loop ends at the first sheet
  // whose export fails.
  for (int sheet = 1; sheet <= count && isWhole; sheet++) {
    if (ZemDrawingCurrentSheetSet(model->model, sheet) != 0) {
      dpgError(56214, 1, "Failed to make sheet %d of %s current\n", sheet, model->fileName.c_str());
      continue;
    }
    isWhole = dtarnDrawing2dExport(request, base + "_" + std::to_string(sheet));
    if (isWhole) {
      dpgPrint("Successfully exported sheet %d of %s to %s\n", sheet - 1, model->fileName.c_str(),
               request.format.name);
    } else {
      dvconServerTell("ERROR: Sheet: " + std::to_string(sheet - 1) + " - " + dpgErrorGetLastText());
      dpgError(kError, 1, "Failed to export sheet %d of %s to %s\n", sheet - 1,
               model->fileName.c_str(), request.format.name);
    }
  }
  // The zip comes first in the condition so that it is also made after a failed export. If sheet 3
  // of 5 fails, the zip with sheets 1 and 2 is still registered in `made`, while the result is
  // false.
  return dtarnAltFilesZip(request, folder) && isWhole;  // finished sheets are worth having
}

bool exportDrawing(const dtarnFormatJob& request) {
  // Among the formats for drawings, only PDF has this value. dtarnPdfExport reports its own stage
  // and completion, so nothing below may run for it as well.
  if (request.format.drawing == kWholeModel) return dtarnPdfExport(request, true);
  const std::string stage = std::string("Converting Drawing to Format ") + request.format.name;
  dvconStageReport(DVF_STAGE_LONG, stage.c_str());
  const int count = countSheets(request.job->model);
  // A DXF or DWG file can contain all sheets of the drawing. For other formats, each sheet is
  // written to a file of its own.
  const bool takesAll =
      request.format.drawing == ZEM_FILE_DXF || request.format.drawing == ZEM_FILE_DWG;
  // A STEP export of a drawing with three sheets becomes a zip of three files, while a DXF export
  // of it stays one file. With a single sheet, no format needs a zip.
  const bool isExported =
      count < 2 || takesAll ? exportWholeDrawing(request) : exportSheets(request, count);
  if (!isExported) return false;
  dvconServerTell("Complete");
  dvconProgressComplete();
  return true;
}

// ---- The request

std::set<std::string> listFiles(const std::string& directory) {
  char** names = nullptr;
  const int32_t count = dvfFileListDirectory(directory.c_str(), &names);
  // A negative count means that the folder couldn't be listed. Callers get an empty set and can't
  // tell this from an empty folder.
  if (count < 0) return {};
  // The names are copied into strings first, because the array is released right after.
  const std::set<std::string> files(names, names + count);
  dvfFileFreeStringArray(count, names);
  return files;
}

bool isLog(const std::string& name) {
  const std::string text = dpgLowered(name);
  // Accepts "run.log" and also "run.log.1", with exactly one character after ".log.": there rfind
  // gives 3, which is 9 - 6. The size check comes first because `size() - 6` would wrap around for
  // shorter names, and for 5 characters it would equal npos, the result of a search that found
  // nothing.
  return text.size() > 6 && (text.ends_with(".log") || text.rfind(".log.") == text.size() - 6);
}

// Removes the logs that the host wrote into a folder during the exports. `before` lists the files
// that were there earlier and must be kept.
void removeLogs(const std::string& directory, const std::set<std::string>& before) {
  // The program's own log file is also kept, even if it was created only after `before` was
  // listed. Its path is cut off because the listed names are compared without a folder.
  const std::string own = dpgFileNameSkipPath(dpgEmptyIfNull(dpgLogFileNameGet()));
  for (const std::string& name : listFiles(directory)) {
    if (!isLog(name) || before.contains(name) || name == own) continue;
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_DRAWING, "Rm: %s\n", name.c_str());
    // The two strings are joined without a separator, so `directory` has to end with one.
    dpgRemove((directory + name).c_str());
  }
}

// A request may list the viewable shapes among the other formats. Returns whether `variant` means
// these. The conversion itself writes them.
bool isShapes(const dvconOutputVariant& variant) {
  return dpgStricmp(dvconOutputVariantFormat(variant).c_str(), "OL") == 0;
}

// Exports the job's model to the format that `variant` names, with its options. Returns false for
// an unknown format. All other failures are only reported.
bool dtarnAltFormatExport(dtarnFile* job, const dvconOutputVariant& variant,
                          std::vector<std::string>* made) {
  const std::string name = dvconOutputVariantFormat(variant);
  for (const dtarnFormat& format : formats) {
    // This comparison is exact, unlike the one for the shapes: "step" is reported as an unknown
    // format.
    if (name != format.name) continue;
    const bool drawing = dtarnFileTypeIsDrawing(job->model->fileType);
    const dtarnFormatJob request = {job, format, variant, made};
    bool isExported = false;
    // The kind of the model selects the column: JT is refused for a drawing, CGM for a part or an
    // assembly.
    if ((drawing ? format.drawing : format.model) == DTARN_REFUSED) {
      dpgError(kError, 1, "Format not Supported for %s [%s] \n", drawing ? "Drawing" : "Models",
               format.name);
    } else {
      isExported = drawing ? exportDrawing(request) : dtarnModelAltFormatExport(request);
    }
    if (!isExported) dvconServerTell(std::string("ERROR: ") + dpgErrorGetLastText());
    // True means only that the format is known. Whether a file was made shows in `made`, which
    // exportAll checks at the end.
    return true;
  }
  dpgError(kError, 1, "Ignoring export format [%s] as it is not Supported \n", name.c_str());
  dvconServerTell(std::string("ERROR: ") + dpgErrorGetLastText());
  return false;
}

// Every path that returns false reports an error first, because the caller sends the text of the
// last error to the server.
bool exportAll(dtarnFile* job, const dvconOutputVariants& variants) {
  const dtarnModel* model = job->model;
  if (!dtarnFileTypeIsDrawing(model->fileType) && !dtarnModelIsPart(model) &&
      !dtarnModelIsAssembly(model) && !dtarnFileTypeIsForeign(model->fileType)) {
    dpgError(56129, 1, "Internal: Unexpected type given to dtarnExportZemIntoAltFormats (%d)\n",
             model->fileType);
    return false;
  }
  if (dtarnFileTypeIsDrawing(model->fileType) && countSheets(model) == 0) {
    dpgError(56301, 1, "Drawing file \"%s\" has no sheets\n", model->fileName.c_str());
    return false;
  }
  const std::string directory = dvfFileOutputPath(job->file, nullptr, nullptr);
  // Must be listed before the first export, since removeLogs treats each log that isn't in this
  // set as written by the host.
  const std::set<std::string> before = listFiles(directory);
  std::vector<std::string> made;
  bool wantsShapes = false, wantsFormats = false;
  for (const dvconOutputVariant& variant : variants) {
    if (isShapes(variant)) {
      wantsShapes = true;
    } else {
      // The call stands on the right of |=, which doesn't short-circuit, so later variants are
      // still exported after an earlier one has set the flag.
      wantsFormats |= dtarnAltFormatExport(job, variant, &made);
    }
  }
  removeLogs(directory, before);
  // With no files made, the request succeeds only if it asked for the shapes and for no known
  // format. Shapes plus a failed STEP is a failure; STEP done and IGES failed is a success,
  // provided that the archive can be written.
  const bool isWhole =
      made.empty() ? wantsShapes && !wantsFormats : dvconOutputArchiveAdd(job->file, made) == 0;
  if (!isWhole) {
    dpgError(kError, 1, made.empty() ? "No Files Created \n" : "Failed to Create KSOA \n");
  }
  return isWhole;
}

}  // namespace

int dtarnExportZemIntoAltFormats(dtarnFile* job, const dvconOutputVariants& variants) {
  dvconStageReport(DVF_STAGE_LONG, "Begin Conversion");
  if (!exportAll(job, variants)) {
    dvconServerTell(std::string("ERROR: ") + dpgErrorGetLastText());
    return -1;
  }
  dvconServerTell("End Conversion");
  dvconProgressComplete();
  return 0;
}

// ---- Places

bool dtarnOutputPlaceFind(const dtarnFormatJob& request, bool archive, dtarnOutputPlace* place) {
  const std::string path =
      dvconOutputNameCreate(request.job->file, request.variant, request.format.extension, archive);
  if (path.empty()) return false;
  // Without a slash, rfind gives npos and adding 1 wraps to 0, so the directory is empty and the
  // whole path is the file name. "out/a.b.stp" gives the directory "out/", the file name "a.b.stp"
  // and the base "a.b".
  const size_t start = path.rfind('/') + 1;
  place->directory = path.substr(0, start);
  place->fileName = path.substr(start);
  place->base = place->fileName.substr(0, place->fileName.rfind('.'));
  return true;
}

void dtarnOutputPlaceFilled(const dtarnFormatJob& request, const dtarnOutputPlace& place) {
  // Only the name is stored, without the folder. Call this after the file has been written, since
  // exportAll hands each listed name to the archive.
  request.made->push_back(place.fileName);
}

// Checks that the work folder contains at least one file of the format before packing, so that a
// zip without any result isn't registered. Names are lowered first, so "A_1.IGS" counts as an
// ".igs" file.
bool dtarnAltFilesZip(const dtarnFormatJob& request, const dtarnWorkFolder& folder) {
  const std::string ending = std::string(".") + request.format.extension;
  bool isThere = false;
  for (const std::string& name : listFiles(folder.path())) {
    isThere |= dpgLowered(name).ends_with(ending);
  }
  if (!isThere) {
    dpgError(kError, 1, "No %s file to pack\n", request.format.name);
    return false;
  }
  dtarnOutputPlace place;
  // The `true` asks for the name of an archive instead of that of a single file. The zip is
  // created at the full path, so this step doesn't depend on the current folder.
  if (!dtarnOutputPlaceFind(request, true, &place) ||
      dfuZipCreate(folder.path().c_str(), (place.directory + place.fileName).c_str()) != 0) {
    return false;
  }
  dtarnOutputPlaceFilled(request, place);
  return true;
}
