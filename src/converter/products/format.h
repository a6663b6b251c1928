// Inside the products: one of the formats that a request can ask for, and the folders of its files.
#pragma once

#include <string>
#include <vector>

#include "converter/entry/work_folder.h"
#include "driver/dvcon/jobs/output_variants.h"

struct dtarnFile;

constexpr int DTARN_REFUSED = 0;  // in place of the host's number

struct dtarnFormat {
  const char* name;
  const char* extension;
  int model;    // ZEM_3D_...
  int drawing;  // ZEM_FILE_...
};

// One file, or several in an archive, on their way.
struct dtarnFormatJob {
  dtarnFile* job;
  const dtarnFormat& format;
  const dvconOutputVariant& variant;
  std::vector<std::string>* made;  // names within the output folder
};

// Where a file goes: the host writes it under `base` into its working directory.
struct dtarnOutputPlace {
  std::string directory;  // ends with '/'
  std::string base;
  std::string fileName;  // with the extension
};
// False when there is no name for it (reported).
bool dtarnOutputPlaceFind(const dtarnFormatJob& request, bool archive, dtarnOutputPlace* place);
void dtarnOutputPlaceFilled(const dtarnFormatJob& request, const dtarnOutputPlace& place);

// Packs what the folder holds when a file of the format is there. False after a report.
bool dtarnAltFilesZip(const dtarnFormatJob& request, const dtarnWorkFolder& folder);

// ---- The model's formats (model_formats.cpp): false after a report

bool dtarnModelAltFormatExport(const dtarnFormatJob& request);
bool dtarnPdfExport(const dtarnFormatJob& request, bool isDrawing);
