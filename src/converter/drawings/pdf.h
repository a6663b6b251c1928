// Lets the host export a whole drawing as a PDF file.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;

// Returns false after it has reported an error.
bool dtarnDrawingExportPdf(dtarnFile* job, int sheetCount);

// Sets the recipe's options for PDF files in the host's `options`.
void dtarnPdfOptionsSet(const dtarnFile* job, ZemPDFoptions options);
