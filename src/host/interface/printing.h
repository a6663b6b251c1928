// Printing of drawings into files.
#ifndef ZEM_PRINTING_H
#define ZEM_PRINTING_H

#include "host/interface/common.h"

enum ZemPaperSize : int32_t { ZEM_PAPER_VARIABLE_MM = 99, ZEM_PAPER_VARIABLE = 100 };

enum ZemPrintSheets : int32_t { ZEM_PRINT_ALL_SHEETS = 0, ZEM_PRINT_SHEET_RANGE = 2 };

struct ZemPrintPrinterOptions {
  char printer[ZEM_LINE_SIZE];  // "TIFF" prints a picture
  int32_t saveToFile;
  int32_t keepFile;
  char16_t fileName[ZEM_PATH_SIZE];  // in the working directory
  void* unused;
  char printCommand[ZEM_LINE_SIZE];
  char penTable[ZEM_LINE_SIZE];
  int32_t paperSize;  // ZEM_PAPER_..., or a standard size
  double paperWidth;
  double paperHeight;
  int32_t flags[3];
  double speed;
  int32_t rotation;
};

struct ZemPrintMdlOptions {
  ZemMdl model;
  int32_t quality;
  int32_t flags[4];
  char16_t layer[ZEM_NAME_SIZE];
  int32_t sheets;  // ZEM_PRINT_...
  int32_t firstSheet;
  int32_t lastSheet;
};

struct ZemPrintPlacementOptions {
  double scale;
  double offset[2];
  int32_t clipping;
  int32_t shift;
  double corner[2];
  double factor[2];
  int32_t labelled;
  double labelHeight;
};

#endif
#ifdef ZEM_FUNCTION

// Gives the print options for a drawing. `plotter` is the name of a plotter, or the path of a plot
// configuration file.
ZEM_FUNCTION(ZemPrintPCFOptionsGet, (const char16_t*, plotter), (ZemMdl, drawing),
             (ZemPrintPrinterOptions*, printer), (ZemPrintMdlOptions*, model),
             (ZemPrintPlacementOptions*, placement))
ZEM_FUNCTION(ZemPrintPrinterOptionsGet, (const char*, plotter), (ZemPrintPrinterOptions*, printer))
ZEM_FUNCTION(ZemPrintMdlOptionsGet, (ZemMdl, drawing), (ZemPrintMdlOptions*, model))
ZEM_FUNCTION(ZemPrintPlacementOptionsGet, (ZemPrintPlacementOptions*, placement))
ZEM_FUNCTION(ZemPrintExecute, (int, window), (const ZemPrintPrinterOptions*, printer),
             (const ZemPrintMdlOptions*, model), (const ZemPrintPlacementOptions*, placement))

#endif
