// The host makes a PDF file of a whole drawing.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;

bool dtarnDrawingExportPdf(dtarnFile* job, int sheetCount);  // false when that failed (reported)

// What the recipe says about such files.
void dtarnPdfOptionsSet(const dtarnFile* job, ZemPDFoptions options);
