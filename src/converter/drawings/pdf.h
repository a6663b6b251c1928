// Lets the host export a whole drawing as a PDF file.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;

// Lets the host write the job's drawing to a PDF file with all sheets. Returns false after it has
// reported an error.
bool dtarnDrawingExportPdf(dtarnFile* job, int sheetCount);

// Sets the host's `options` for PDF files to the values in the recipe.
void dtarnPdfOptionsSet(const dtarnFile* job, ZemPDFoptions options);
