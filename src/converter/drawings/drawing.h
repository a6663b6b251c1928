// Conversion of drawings to files that people can open. The structure file lists their sheets.
//
//   plot.h         one HPGL file with all sheets, plotted by the host
//   pdf.h          one PDF file
//   sheet_file.h   a DXF, CGM or DWG file for each sheet
//   output.h       tools that all of these use
//   print.h        a picture of a whole drawing, for product-link descriptions
#pragma once

struct dtarnFile;

// Converts the job's current model, which is a drawing, to the files that the recipe asks for.
// Returns false after an error when the recipe asks for files and none could be written.
bool dtarnFileConvertDrawing(dtarnFile* job);
