// The host's printing: a picture of a drawing, and the options that plots (plot.h) have too.
#pragma once

#include <cstddef>
#include <string>

#include "converter/entry/names.h"
#include "host/interface/zem.h"

struct dtarnPrintOptions {
  ZemPrintPrinterOptions printer = {};
  ZemPrintMdlOptions content = {};
  ZemPrintPlacementOptions placement = {};
};

// Sets a text of these records, which may hold a longer one.
template <size_t Size>
void dtarnPrintTextSet(char16_t (&text)[Size], const std::string& value) {
  text[dtarnWide(value.c_str()).copy(text, Size - 1)] = 0;
}

// For a print without a plot configuration. Printer, paper and sheets stay as they are.
void dtarnPrintDefaultsSet(dtarnPrintOptions* options);

// Shows the drawing in a window of its own and prints its sheets into a TIFF file of this name in the
// working directory. The variable DDL_PCF_PATH may name a plot configuration file for it. The host's
// status.
int dtarnDplTiffPrint(ZemMdl drawing, const std::string& fileName);
