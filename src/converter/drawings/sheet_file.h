// Lets the host export each sheet of a drawing to a file of its own.
#pragma once

#include <string>

struct dtarnFile;

// Values of the recipe's option "outputDXFDrawing".
enum dtarnDrawingFormat : int {
  DTARN_DRAWING_HPGL = 0,
  DTARN_DRAWING_DXF = 1,
  DTARN_DRAWING_CGM = 2,
  DTARN_DRAWING_DWG = 3,
  DTARN_DRAWING_PDF = 4,
};

// Lets the host write the drawing's current sheet to a file in its working directory. `hostFormat`
// is ZEM_FILE_... Returns the host's status.
int dtarnDrawingSheetWrite(const dtarnFile* job, int hostFormat, const std::string& name);

// Returns false after an error, when no sheet could be exported or a file couldn't be written.
// `format` must be DXF, CGM or DWG.
bool dtarnDrawingExportSheets(dtarnFile* job, dtarnDrawingFormat format, int sheetCount);
