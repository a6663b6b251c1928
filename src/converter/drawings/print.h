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

// Copies a text into a member of the host's records. A text that is too long is cut off.
template <size_t Size>
void dtarnPrintTextSet(char16_t (&text)[Size], const std::string& value) {
  text[dtarnWide(value.c_str()).copy(text, Size - 1)] = 0;
}

// Sets the options for printing without a plot configuration. Leaves printer, paper and sheets
// unchanged.
void dtarnPrintDefaultsSet(dtarnPrintOptions* options);

// Prints all sheets of the drawing into a TIFF file of this name in the working directory. The
// environment variable DDL_PCF_PATH may name a plot configuration for this. Returns the host's
// status.
int dtarnDplTiffPrint(ZemMdl drawing, const std::string& fileName);
