// Internal to this folder: the formats to which the host can export models and drawings, and the
// names and folders of the exported files.
#pragma once

#include <string>
#include <vector>

#include "converter/entry/work_folder.h"
#include "driver/dvcon/jobs/output_variants.h"

struct dtarnFile;

constexpr int DTARN_REFUSED = 0;  // instead of a host's code: the format isn't supported

struct dtarnFormat {
  const char* name;
  const char* extension;
  int model;    // ZEM_3D_...
  int drawing;  // ZEM_FILE_...
};

// A request to export the job's model to one format. The result is one file, or an archive with
// several files.
struct dtarnFormatJob {
  dtarnFile* job;
  const dtarnFormat& format;
  const dvconOutputVariant& variant;
  std::vector<std::string>* made;  // names of the finished files in the output folder
};

// Where an exported file is written. The host gets only `base`, writes into its working directory,
// and adds the extension.
struct dtarnOutputPlace {
  std::string directory;  // ends with '/'
  std::string base;
  std::string fileName;  // with the extension
};
// Chooses folder and name for an exported file, so that no existing file is overwritten. If
// `archive` is true, the name is for an archive with several files. Returns false after it has
// reported an error.
bool dtarnOutputPlaceFind(const dtarnFormatJob& request, bool archive, dtarnOutputPlace* place);
// Must be called when the file at this place has been written. Adds its name to the list of files
// that the request has produced.
void dtarnOutputPlaceFilled(const dtarnFormatJob& request, const dtarnOutputPlace& place);

// Packs all files in a folder into an archive. Returns false after it has reported an error, also
// when none of the files has the extension of the requested format.
bool dtarnAltFilesZip(const dtarnFormatJob& request, const dtarnWorkFolder& folder);

// ---- Exports (model_formats.cpp). Both return false after they have reported an error.

bool dtarnModelAltFormatExport(const dtarnFormatJob& request);
bool dtarnPdfExport(const dtarnFormatJob& request, bool isDrawing);
