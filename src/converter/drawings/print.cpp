/*
 * Prints a drawing to a TIFF file through a window that exists only for this purpose.
 * dtarnDplTiffPrint creates the window, printIn makes it current, shows the drawing, collects the
 * options and prints, and afterwards the window that was current before is restored. The options
 * come either from a plot configuration or from default values, which plots use as well. The
 * host's status is passed up unchanged, with 0 for success.
 */
#include "converter/drawings/print.h"

#include <algorithm>
#include <cstring>
#include <iterator>

#include "converter/client/host.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/entry/session.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/system.h"

namespace {

// ---- Functions that return the host's status

int setDefaults(ZemMdl drawing, dtarnPrintOptions* options) {
  // The paper gets the size of the current sheet. If that can't be read, the function returns
  // before it has changed any option.
  int sheet = 0, size = 0;
  double width = 0, height = 0;
  int status = ZemDrawingCurrentSheetGet(drawing, &sheet);
  if (status == 0) status = ZemDrawingSheetSizeGet(drawing, sheet, &size, &width, &height);
  if (status != 0) return status;

  // The shared defaults leave out printer, paper and sheets, so these are filled in below.
  dtarnPrintDefaultsSet(options);
  ZemPrintPrinterOptions& printer = options->printer;
  strcpy(printer.printer, "TIFF");
  printer.saveToFile = printer.keepFile = 1;
  printer.paperSize = size;
  printer.paperWidth = width;
  printer.paperHeight = height;

  ZemPrintMdlOptions& content = options->content;
  content.model = drawing;
  content.sheets = ZEM_PRINT_ALL_SHEETS;
  content.firstSheet = content.lastSheet = 1;
  return 0;
}

int readOptions(ZemMdl drawing, dtarnPrintOptions* options) {
  if (const char* plotter = dpgGetenv("DDL_PCF_PATH")) {
    return ZemPrintPCFOptionsGet(dtarnWide(plotter).c_str(), drawing, &options->printer,
                                 &options->content, &options->placement);
  }
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_SESSION,
             "DDL_PCF_PATH not specified. Will use default settings to generate TIFF\n");
  return setDefaults(drawing, options);
}

int printIn(int window, ZemMdl drawing, const std::string& fileName) {
  // Each step runs only while the status is 0, so the first failure is the one returned.
  int status = ZemWindowCurrentSet(window);
  if (status == 0) status = ZemMdlDisplay(drawing);
  dtarnPrintOptions options;
  if (status == 0) status = readOptions(drawing, &options);
  if (status != 0) return status;
  // The file name is set after readOptions(), which may fill the whole printer record and would
  // overwrite it.
  dtarnPrintTextSet(options.printer.fileName, fileName);
  return ZemPrintExecute(window, &options.printer, &options.content, &options.placement);
}

}  // namespace

void dtarnPrintDefaultsSet(dtarnPrintOptions* options) {
  ZemPrintPrinterOptions& printer = options->printer;
  strcpy(printer.printCommand, "print");
  strcpy(printer.penTable, "table.pnt");
  printer.flags[0] = printer.flags[1] = 1;
  printer.flags[2] = 0;
  printer.speed = -1;
  printer.rotation = 0;
  ZemPrintMdlOptions& content = options->content;
  content.quality = 3;
  const int32_t flags[] = {0, 1, 0, 0};
  std::copy(std::begin(flags), std::end(flags), content.flags);
  dtarnPrintTextSet(content.layer, "my_layer");
  // This replaces the whole record, so no placement that the host supplied earlier remains.
  options->placement = {1, {0, 0}, 0, 0, {0, 0}, {1, 1}, 0, 0};
}

int dtarnDplTiffPrint(ZemMdl drawing, const std::string& fileName) {
  char16_t name[ZEM_NAME_SIZE] = {};
  int window = 0, shown = 0;
  int status = ZemMdlMdlnameGet(drawing, name);
  if (status != 0) return status;
  // The current window is noted before a new one is created. If there was none, nothing is
  // restored at the end.
  const bool wasShown = ZemWindowCurrentGet(&shown) == 0;
  status = ZemObjectwindowMdlnameCreate(name, ZEM_MDL_DRAWING, &window);
  if (status != 0) return status;
  status = printIn(window, drawing, fileName);
  // From here on the window is removed whether or not printing succeeded, and the status returned
  // is still that of printing.
  dtarnModelWindowDelete(window);
  if (wasShown) ZemWindowCurrentSet(shown);
  return status;
}
