// Drawings become files that people can open, and the structure file tells their sheets:
//
//   plot.h         one HPGL file with all sheets, plotted by the host
//   pdf.h          one PDF file
//   sheet_file.h   a DXF, CGM or DWG file for each sheet
//   output.h       what all of these use
//   print.h        a picture of a whole drawing, for product-link descriptions
#pragma once

struct dtarnFile;

// Converts the current model, a drawing, as the recipe asks. False, reported, when it asks for a file
// and none came of it.
bool dtarnFileConvertDrawing(dtarnFile* job);
