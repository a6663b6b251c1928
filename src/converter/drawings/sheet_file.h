// Inside this folder: the host exports each sheet into a file of its own.
#pragma once

struct dtarnFile;

// Values of "outputDXFDrawing".
enum dtarnDrawingFormat : int {
  DTARN_DRAWING_HPGL = 0,
  DTARN_DRAWING_DXF = 1,
  DTARN_DRAWING_CGM = 2,
  DTARN_DRAWING_DWG = 3,
  DTARN_DRAWING_PDF = 4,
};

// False when no sheet could be exported, or not everything could be written (reported). `format` is
// that of a sheet: DXF, CGM or DWG.
bool dtarnDrawingExportSheets(dtarnFile* job, dtarnDrawingFormat format, int sheetCount);
