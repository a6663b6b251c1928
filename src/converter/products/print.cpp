/*
 * Prints a drawing through a temporary window of the host. The window is created first, then the
 * drawing is displayed in it, the option structures are filled and the print is started, and the
 * window is deleted whether that worked or not. The options come from the plot configuration that
 * DDL_PCF_PATH names, or else from built-in TIFF settings. The first status that isn't 0 skips the
 * remaining steps and is returned.
 */
#include "converter/products/print.h"

#include <algorithm>
#include <cstring>

#include "converter/entry/host.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/entry/session.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/system.h"

namespace {

struct Options {
  ZemPrintPrinterOptions printer = {};
  ZemPrintMdlOptions content = {};
  ZemPrintPlacementOptions placement = {};
};

int setDefaults(ZemMdl drawing, Options* options) {
  int sheet = 0, size = 0;
  double width = 0, height = 0;
  int status = ZemDrawingCurrentSheetGet(drawing, &sheet);
  if (status == 0) status = ZemDrawingSheetSizeGet(drawing, sheet, &size, &width, &height);
  if (status != 0) return status;

  ZemPrintPrinterOptions& printer = options->printer;
  strcpy(printer.printer, "TIFF");
  printer.saveToFile = printer.keepFile = 1;
  strcpy(printer.printCommand, "print");
  strcpy(printer.penTable, "table.pnt");
  printer.paperSize = size;
  printer.paperWidth = width;
  printer.paperHeight = height;
  printer.flags[0] = printer.flags[1] = 1;
  printer.speed = -1;

  ZemPrintMdlOptions& content = options->content;
  content.model = drawing;
  content.quality = 3;
  content.flags[1] = 1;
  // copy() adds no terminator. At most ZEM_NAME_SIZE - 1 characters are written, and the zeroes
  // from the initialization of Options end the text.
  dtarnWide("my_layer").copy(content.layer, ZEM_NAME_SIZE - 1);
  content.sheets = ZEM_PRINT_ALL_SHEETS;
  content.firstSheet = content.lastSheet = 1;

  options->placement.scale = 1;
  std::fill_n(options->placement.factor, 2, 1.0);
  return 0;
}

int readOptions(ZemMdl drawing, Options* options) {
  if (const char* plotter = dpgGetenv("DDL_PCF_PATH")) {
    return ZemPrintPCFOptionsGet(dtarnWide(plotter).c_str(), drawing, &options->printer,
                                 &options->content, &options->placement);
  }
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_SESSION,
             "DDL_PCF_PATH not specified. Will use default settings to generate TIFF\n");
  return setDefaults(drawing, options);
}

int printIn(int window, ZemMdl drawing, const std::string& fileName) {
  int status = ZemWindowCurrentSet(window);
  if (status == 0) status = ZemMdlDisplay(drawing);
  Options options;
  if (status == 0) status = readOptions(drawing, &options);
  if (status != 0) return status;
  // Set only after readOptions, because a plot configuration fills the same structure and could
  // overwrite the name.
  dtarnWide(fileName.c_str()).copy(options.printer.fileName, ZEM_PATH_SIZE - 1);
  return ZemPrintExecute(window, &options.printer, &options.content, &options.placement);
}

}  // namespace

int dtarnDrawingPrint(ZemMdl drawing, const std::string& fileName) {
  char16_t name[ZEM_NAME_SIZE] = {};
  int window = 0, shown = 0;
  int status = ZemMdlMdlnameGet(drawing, name);
  if (status != 0) return status;
  const bool wasShown = ZemWindowCurrentGet(&shown) == 0;
  status = ZemObjectwindowMdlnameCreate(name, ZEM_MDL_DRAWING, &window);
  if (status != 0) return status;
  status = printIn(window, drawing, fileName);
  dtarnModelWindowDelete(window);
  // Makes the caller's window current again. Its status is dropped, so the caller gets the result
  // of the print.
  if (wasShown) ZemWindowCurrentSet(shown);
  return status;
}
