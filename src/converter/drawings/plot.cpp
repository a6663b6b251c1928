#include "converter/drawings/plot.h"

#include <cmath>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "converter/client/host.h"
#include "converter/drawings/output.h"
#include "converter/drawings/print.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/entry/options.h"
#include "driver/dvcon/progress.h"
#include "foundation/dpg/error.h"
#include "foundation/drcp/recipe.h"
#include "platform/plat/file.h"
#include "structure/dvf/driver_hooks.h"
#include "structure/dvf/file.h"

namespace {

// Remembers the host's option "PLOT_PEN_FILE", the file with the colours and widths of the pens.
// Printing with our own options changes it, and the destructor restores it.
class PenFile {
 public:
  PenFile() : isKnown_(dtarnConfigoptGet(kOption, &before_) == 0) {}
  PenFile(const PenFile&) = delete;
  PenFile& operator=(const PenFile&) = delete;
  ~PenFile() {
    if (isKnown_ && dtarnConfigoptSet(kOption, before_.c_str()) != 0) {
      monitorDrawing("Problem in resetting pentable\n");
    }
  }

 private:
  static constexpr char kOption[] = "PLOT_PEN_FILE";
  std::string before_;
  bool isKnown_;
};

// ---- One sheet

class Plotter {
 public:
  explicit Plotter(const dtarnFile* job)
      : job_(job),
        drawing_(job->model->model),
        name_(drcpFileGetString(job->file->recipe->adapter, "plotter", "")) {
    if (name_.empty()) name_ = "GENERICHPGL";
  }

  // Plots one sheet into a file. `index` counts the sheets from 0. Sets `rotation` to the
  // orientation of the sheet in degrees, or to -1 if the recipe gives the size of the paper.
  // Returns false after it has reported an error.
  bool plot(int index, const std::string& fileName, int* rotation) const {
    const int number = index + 1;
    dvconStageReport(DVF_STAGE_LONG, ("Converting sheet " + std::to_string(number)).c_str());
    ZemDrawingCurrentSheetSet(drawing_, number);
    dtarnPrintOptions options;
    std::optional<PenFile> penFile;
    if (ZemPrintPCFOptionsGet(dtarnWide(name_.c_str()).c_str(), drawing_, &options.printer,
                              &options.content, &options.placement) == 0) {
      monitorDrawing("Using plotter: %s - configured via pcf\n", name_.c_str());
    } else {
      monitorDrawing("Using plotter: %s - no pcf found\n", name_.c_str());
      penFile.emplace();
      options = {};
      setDefaults(&options);
    }
    setPaper(number, &options.printer, rotation);
    options.printer.saveToFile = options.printer.keepFile = 1;
    dtarnPrintTextSet(options.printer.fileName, fileName);
    options.content.sheets = ZEM_PRINT_SHEET_RANGE;
    options.content.firstSheet = options.content.lastSheet = number;
    monitorDrawing("Calling ZemPrintExecute to create file [%s]\n", fileName.c_str());
    int window = 0;
    int status = ZemMdlWindowGet(drawing_, &window);
    if (status == 0) {
      status = ZemPrintExecute(window, &options.printer, &options.content, &options.placement);
    }
    if (status != 0) {
      dpgError(56219, 1, "Failed to plot %s sheet %d\n", job_->model->fileName.c_str(), number);
      return false;
    }
    dvconProgressComplete();
    return true;
  }

 private:
  void setDefaults(dtarnPrintOptions* options) const {
    ZemPrintPrinterOptionsGet(name_.c_str(), &options->printer);
    ZemPrintMdlOptionsGet(drawing_, &options->content);
    ZemPrintPlacementOptionsGet(&options->placement);
    dtarnPrintDefaultsSet(options);
  }

  void setRecipePaper(ZemPrintPrinterOptions* printer) const {
    printer->paperSize = ZEM_PAPER_VARIABLE;
    printer->paperWidth = job_->drawingSizeX;
    printer->paperHeight = job_->drawingSizeY;
  }

  // Sets the size of the paper: that of the sheet or, if the recipe asks for it, the one in the
  // recipe. `number` counts the sheets from 1. Sets `rotation` to the orientation of the sheet in
  // degrees, or to -1 if its own size isn't used.
  void setPaper(int number, ZemPrintPrinterOptions* printer, int* rotation) const {
    *rotation = -1;
    if (!job_->drawingKeepSize) {
      monitorDrawing("Using drawing sheet size of %dx%d\n", job_->drawingSizeX, job_->drawingSizeY);
      return setRecipePaper(printer);
    }
    constexpr int kUnknownUnit = -1;
    int size = 0;
    double width = 0, height = 0;
    ZemSheetInfo info = {};
    if (ZemDrawingSheetInfoGet(drawing_, number, &info) != 0 ||
        ZemDrawingSheetSizeGet(drawing_, number, &size, &width, &height) != 0) {
      info.unit = kUnknownUnit;
    }
    const double factor = factorOf(info.unit);
    if (factor == 0) {
      dpgWarning(1, "Unknown drawing unit %d.  Using drawing sheet size of %dX%d\n", info.unit,
                 job_->drawingSizeX, job_->drawingSizeY);
      return setRecipePaper(printer);
    }
    const bool isImperial = info.unit == ZEM_SHEET_INCH || info.unit == ZEM_SHEET_FOOT;
    printer->paperSize = isImperial ? ZEM_PAPER_VARIABLE : ZEM_PAPER_VARIABLE_MM;
    printer->paperWidth = width * factor;
    printer->paperHeight = height * factor;
    constexpr int kUpright = 270;
    *rotation = info.width < info.height ? kUpright : 0;
    monitorDrawing("Keeping original sheet size - type %d (%d), orien %d size %dx%d (%.2fx%.2f)\n",
                   size, info.unit, *rotation, info.width, info.height, printer->paperWidth,
                   printer->paperHeight);
  }

  // Returns the factor that converts a length of the sheet to millimetres or, for feet and inches,
  // to inches. Returns 0 for an unknown unit.
  static double factorOf(int unit) {
    switch (unit) {
      case ZEM_SHEET_MICROMETRE:
        return 0.001;
      case ZEM_SHEET_MILLIMETRE:
      case ZEM_SHEET_INCH:
        return 1;
      case ZEM_SHEET_CENTIMETRE:
        return 10;
      case ZEM_SHEET_METRE:
        return 1000;
      case ZEM_SHEET_FOOT:
        return 12;
      default:
        return 0;
    }
  }

  const dtarnFile* job_;
  ZemMdl drawing_;
  std::string name_;
};

// ---- All sheets

std::string readPlot(const std::string& path) {
  const std::unique_ptr<FILE, int (*)(FILE*)> file(plat::Fopen(path.c_str(), "rb"), fclose);
  std::string text;
  char block[4096];
  for (size_t count; file && (count = fread(block, 1, sizeof block, file.get())) > 0;) {
    text.append(block, count);
  }
  return text;
}

// Removes the command for rotating the sheet, which stands at the start of a plot. The sheet
// already has the right orientation.
void removeRotation(std::string* plot) {
  constexpr size_t kHead = 80;
  const std::string head = plot->substr(0, kHead);
  const size_t start = head.find("RO");
  if (start != std::string::npos) {
    const size_t end = head.find(';', start);
    if (end != std::string::npos) plot->erase(start, end + 1 - start);
  } else if (head.find("IN;") == std::string::npos && head.find(";IP") == std::string::npos) {
    dpgWarning(1, "Failed to find IN command in HPGL file - rotation may be wrong\n");
  }
}

}  // namespace

bool dtarnDrawingPlot(dtarnFile* job, int sheetCount) {
  const dtarnDrawingFolder folder;
  if (!folder.isReady()) return false;
  const bool removesRotation =
      drcpFileGetInteger(job->file->recipe->adapter, "rotateHPGLDrawing", 0) != 0;
  const Plotter plotter(job);
  std::optional<dtarnDrawingOutput> output;
  std::vector<int> plotted;
  for (int i = 0; i < sheetCount; i++) {
    const std::string name = "tarn2ksd" + std::to_string(i) + ".plt";
    int rotation = -1;
    if (!plotter.plot(i, name, &rotation)) continue;
    std::string plot = readPlot(folder.pathOf(name));
    if (plot.empty()) {
      dpgWarning(1, "Unable to open sheet plot file \"%s\"\n", name.c_str());
      continue;
    }
    if (removesRotation && rotation >= 0) removeRotation(&plot);
    if (!output) output.emplace(job, "plt", job->file->outputFlags & DVF_OUTPUT_GZIP_HPGL);
    if (!output->write(plot)) return false;
    folder.clear();
    plotted.push_back(i);
  }
  return output && output->finish(plotted);
}
