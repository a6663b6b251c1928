// Internal to this folder: the formats to which the host can export models and drawings, and the
// places of the exported files.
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

// An export of the job's model to one format. The result is one file, or an archive with several
// files.
struct dtarnFormatJob {
  dtarnFile* job;
  const dtarnFormat& format;
  const dvconOutputVariant& variant;
  std::vector<std::string>* made;  // names of the finished files in the output folder
};

// The folder and the name of an exported file. The host is given `base`, writes into its working
// directory and adds the extension.
struct dtarnOutputPlace {
  std::string directory;  // ends with '/'
  std::string base;
  std::string fileName;  // with the extension
};
// Finds a free name in the output folder for a file, or for an `archive` of files. Returns false
// after it has reported an error.
bool dtarnOutputPlaceFind(const dtarnFormatJob& request, bool archive, dtarnOutputPlace* place);
// Adds the file at this place to the finished ones.
void dtarnOutputPlaceFilled(const dtarnFormatJob& request, const dtarnOutputPlace& place);

// Packs all files of the folder into an archive. Returns false after an error, also when none of
// the files has the format's extension.
bool dtarnAltFilesZip(const dtarnFormatJob& request, const dtarnWorkFolder& folder);

// ---- Exports (model_formats.cpp). Both return false after they have reported an error.

bool dtarnModelAltFormatExport(const dtarnFormatJob& request);
bool dtarnPdfExport(const dtarnFormatJob& request, bool isDrawing);
