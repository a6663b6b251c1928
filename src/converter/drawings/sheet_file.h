// Lets the host export each sheet of a drawing to a file of its own.
#pragma once

#include <string>

struct dtarnFile;

// File formats of drawings. These are the values of the recipe's option "outputDXFDrawing".
enum dtarnDrawingFormat : int {
  DTARN_DRAWING_HPGL = 0,
  DTARN_DRAWING_DXF = 1,
  DTARN_DRAWING_CGM = 2,
  DTARN_DRAWING_DWG = 3,
  DTARN_DRAWING_PDF = 4,
};

// Lets the host write the current sheet of the drawing to the file `name` in its working directory.
// `hostFormat` is the host's number for the format (ZEM_FILE_...). Returns the host's status.
int dtarnDrawingSheetWrite(const dtarnFile* job, int hostFormat, const std::string& name);

// Lets the host export each sheet of the job's drawing to a file of its own. `format` must be DXF,
// CGM or DWG. Returns false after an error, when no sheet could be exported or a file couldn't be
// written.
bool dtarnDrawingExportSheets(dtarnFile* job, dtarnDrawingFormat format, int sheetCount);
