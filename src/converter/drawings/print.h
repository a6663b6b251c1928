// Printing with the host: pictures of drawings, and options that plots (plot.h) also use.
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

// Copies `value` into a text field of the host's records. A text that is too long is cut off.
template <size_t Size>
void dtarnPrintTextSet(char16_t (&text)[Size], const std::string& value) {
  text[dtarnWide(value.c_str()).copy(text, Size - 1)] = 0;
}

// Sets the host's options for printing to default values, for use when no configuration file of a
// plotter supplies them. Doesn't change printer, paper and sheets.
void dtarnPrintDefaultsSet(dtarnPrintOptions* options);

// Prints all sheets of the drawing into a TIFF file of this name in the working directory. The
// environment variable DDL_PCF_PATH may name a plot configuration for this. Returns the host's
// status.
int dtarnDplTiffPrint(ZemMdl drawing, const std::string& fileName);
