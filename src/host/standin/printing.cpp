// Plots of drawings in the language HPGL. They show each sheet with its frame and its name.

#include <algorithm>

#include "host/standin/drawings.h"
#include "host/standin/files.h"
#include "host/standin/serve.h"
#include "host/standin/session.h"
#include "platform/plat/text.h"

using namespace host;

namespace {

std::vector<std::string> plotters;  // names of the plotters that have a configuration file

// Returns the plot of a sheet as HPGL text, in which 40 units are a millimetre.
std::string plotOf(const Sheet& sheet, const Model& drawing,
                   const ZemPrintPrinterOptions& printer) {
  const double unit = 40 * sheetUnit(sheet.unit);
  const std::string right = std::to_string(static_cast<int>(sheet.width * unit));
  const std::string top = std::to_string(static_cast<int>(sheet.height * unit));
  char paper[80];
  snprintf(paper, sizeof paper, "CO\"paper %d %g %g\";", printer.paperSize, printer.paperWidth,
           printer.paperHeight);
  std::string lines;
  for (const SheetLine& line : linesOn(sheet, drawing)) {
    const char* command = "PU";
    for (const auto& [x, y] : line) {
      lines += command + std::to_string(x) + "," + std::to_string(y) + ";";
      command = "PD";
    }
  }
  return std::string("IN;") + (sheet.isPortrait ? "RO90;" : "") + paper + "SP1;PU0,0;PD" + right +
         ",0," + right + "," + top + ",0," + top + ",0,0;" + lines + "PU400,400;LB" + sheet.name +
         "\x03;PG;";
}

}  // namespace

void host::readPlotters(JsonObject& json) { plotters = json.get("plotters", plotters); }

namespace serve {

int ZemPrintPCFOptionsGet(const char16_t* plotter, ZemMdl model, ZemPrintPrinterOptions* printer,
                          ZemPrintMdlOptions* content, ZemPrintPlacementOptions* placement) {
  const std::string name = plat::ToUtf8(plotter);
  if (std::count(plotters.begin(), plotters.end(), name) == 0) return ZEM_TK_E_NOT_FOUND;
  ZemPrintMdlOptionsGet(model, content);
  ZemPrintPlacementOptionsGet(placement);
  ZemPrintPrinterOptionsGet(name.c_str(), printer);
  return copyText("plotted with " + name + ".plt", printer->fileName, ZEM_PATH_SIZE);
}

int ZemPrintPrinterOptionsGet(const char*, ZemPrintPrinterOptions* printer) {
  *printer = {};
  return ZEM_TK_NO_ERROR;
}

int ZemPrintMdlOptionsGet(ZemMdl model, ZemPrintMdlOptions* content) {
  *content = {};
  content->model = model;
  return ZEM_TK_NO_ERROR;
}

int ZemPrintPlacementOptionsGet(ZemPrintPlacementOptions* placement) {
  *placement = {};
  return ZEM_TK_NO_ERROR;
}

// Prints the drawing that a window shows into a file. The printer options can name a pen table, a
// file that describes the pens of a plotter. The session's option PLOT_PEN_FILE is then set to it.
int ZemPrintExecute(int window, const ZemPrintPrinterOptions* printer,
                    const ZemPrintMdlOptions* content, const ZemPrintPlacementOptions*) {
  ZemMdl model = nullptr;
  if (int status = ZemWindowMdlGet(window, &model)) return status;
  if (printer->penTable[0]) {
    ZemConfigoptSet(u"PLOT_PEN_FILE", plat::ToUtf16(printer->penTable).c_str());
  }
  const Drawing& drawing = modelOf(model)->record<Drawing>();
  const bool isWhole = content->sheets == ZEM_PRINT_ALL_SHEETS;
  const int first = isWhole ? 1 : content->firstSheet;
  const int last = isWhole ? static_cast<int>(drawing.sheets.size()) : content->lastSheet;
  std::string plots;
  for (int number = first; number <= last; number++) {
    const Sheet* sheet = drawing.find(number);
    if (!sheet) return ZEM_TK_BAD_INPUTS;
    plots += plotOf(*sheet, *modelOf(model), *printer);
  }
  return writeFile(session.directory + plat::ToUtf8(printer->fileName), plots);
}

}  // namespace serve
