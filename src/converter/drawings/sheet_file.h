// The host exports each sheet of a drawing into a file of its own.
#pragma once

#include <string>

struct dtarnFile;

// Values of "outputDXFDrawing".
enum dtarnDrawingFormat : int {
  DTARN_DRAWING_HPGL = 0,
  DTARN_DRAWING_DXF = 1,
  DTARN_DRAWING_CGM = 2,
  DTARN_DRAWING_DWG = 3,
  DTARN_DRAWING_PDF = 4,
};

// Lets the host write the sheet that it shows into its working directory, in a format of ZEM_FILE_...
// The host's status.
int dtarnDrawingSheetWrite(const dtarnFile* job, int hostFormat, const std::string& name);

// False when no sheet could be exported, or not everything could be written (reported). `format` is
// that of a sheet: DXF, CGM or DWG.
bool dtarnDrawingExportSheets(dtarnFile* job, dtarnDrawingFormat format, int sheetCount);
