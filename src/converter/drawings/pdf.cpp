/*
 * Exports a whole drawing through the host into a single PDF file. The host's options come first:
 * Options translates the recipe's settings into the host's numbered properties. The host then
 * writes to a temporary folder, and the result is appended to the job's output file, which is
 * finished with the indices of all sheets. Each step runs only if the one before it succeeded, and
 * the temporary folder has to exist until the append is done.
 */
#include "converter/drawings/pdf.h"

#include <numeric>
#include <string>
#include <vector>

#include "converter/client/host.h"
#include "converter/client/host_handle.h"
#include "converter/drawings/output.h"
#include "converter/entry/file.h"
#include "converter/entry/names.h"
#include "driver/dvcon/progress.h"
#include "foundation/dpg/error.h"
#include "foundation/drcp/recipe.h"
#include "structure/dvf/driver_hooks.h"
#include "structure/dvf/file.h"

namespace {

// Sets the host's options for PDF files to the values in the recipe. The host knows its options by
// numbers.
class Options {
 public:
  Options(const dtarnFile* job, ZemPDFoptions options)
      : recipe_(job->file->recipe->adapter), options_(options) {}

  void setAll() const {
    // Only the value 1 touches property 45. With any other value the host keeps its own setting.
    if (read("pdfSaveControl", 0) == 1) setNumber(45, 0);
    setFonts();
    setNumber(1, choice("pdfColorControl"));
    // The meaning is reversed here: 1 in the recipe becomes 0 for the host, and any other value or
    // none becomes 1.
    setNumber(2, read("pdfHiddenLines", 0) == 1 ? 0 : 1);
    setNumber(4, read("pdfShadedViewRes", 300));
    // The flags read with a missing value of 1 are on unless the recipe has a 0 for them.
    setFlag(8, read("pdfActiveHyperlinks", 1));
    setNumber(6, choice("pdfLayerControl"));
    setNumber(7, choice("pdfParameterControl"));
    setFlag(9, read("pdfBookmarksZones", 1));
    setFlag(11, read("pdfBookmarksSheets", 1));
    setFlag(10, read("pdfBookmarksViews", 1));
    setFlag(12, read("pdfBookmarksFlagNotes", 1));
    setNumber(26, form("pdfLineCap"));
    setNumber(27, form("pdfLineJoin"));
    setFlag(25, read("pdfUsePenTable", 1));
  }

 private:
  int read(const drcpKey& key, int missing) const {
    return drcpFileGetInteger(recipe_, key, missing);
  }
  // Reads a setting with the values 0, 1 and 2 from the recipe. Returns 0 if the recipe has another
  // value or none.
  int choice(const drcpKey& key) const {
    // Values outside the range fall back to 0, so 3 gives 0, whereas form() turns 3 into 2.
    const int value = read(key, 0);
    return value == 1 || value == 2 ? value : 0;
  }
  // Reads from the recipe how lines end or meet in corners: 0, 1 or 2, which are also the host's
  // numbers. Returns 0 if the recipe has no value, and 2 for any other value.
  int form(const drcpKey& key) const {
    const int value = read(key, 0);
    return value == 0 || value == 1 ? value : 2;
  }

  void setFonts() const {
    // The recipe's value is the index in this table, which yields two properties at once. The
    // value 3 picks {2, true}, so property 0 becomes 2 and property 3 is set. A value outside 0 to
    // 4, such as 7, picks the first entry, {1, false}.
    static constexpr struct {
      int fonts;
      bool flag;
    } kChoices[] = {{1, false}, {0, true}, {0, false}, {2, true}, {2, false}};
    const int value = read("pdfFontControl", 0);
    const auto& choice = kChoices[value >= 0 && value <= 4 ? value : 0];
    setNumber(0, choice.fonts);
    setFlag(3, choice.flag);
  }

  void setNumber(int property, int value) const {
    ZemPDFoptionsIntpropertySet(options_, property, value);
  }
  void setFlag(int property, int value) const {
    ZemPDFoptionsBoolpropertySet(options_, property, value != 0);
  }

  // Neither member is released here: the recipe belongs to the job, and the caller keeps the
  // handle of the options.
  const dregNode* recipe_;
  ZemPDFoptions options_;
};

}  // namespace

void dtarnPdfOptionsSet(const dtarnFile* job, ZemPDFoptions options) {
  Options(job, options).setAll();
}

bool dtarnDrawingExportPdf(dtarnFile* job, int sheetCount) {
  dtarnHostHandle<ZemPDFoptions, ZemPDFoptionsFree> options;
  int status = ZemPDFoptionsAlloc(&options.data);
  // Property 5 isn't among those that the recipe controls, so it keeps this value. Both calls
  // share one error message, in which the status is that of the call that failed.
  if (status == 0) status = ZemPDFoptionsBoolpropertySet(options.data, 5, 0);
  if (status != 0) {
    dpgError(56298, 1, "Call to ZemTK function ZemPDFoptionsAlloc failed (%d)\n", status);
    return false;
  }
  dvconStageReport(DVF_STAGE_LONG, "Generating PDF output");
  dtarnPdfOptionsSet(job, options.data);

  dtarnDrawingOutput output(job, "pdf", false);
  // The length is counted in wide characters, as the host takes them. Since kHostPathSize includes
  // the terminating zero, 259 characters pass and 260 are refused. The output file hasn't been
  // opened yet, so returning here leaves nothing behind.
  if (dtarnWide(output.path().c_str()).size() >= kHostPathSize) {
    dpgError(56300, 1, "Length of output PDF file name \"%s\" is too long - max is 259\n",
             output.path().c_str());
    return false;
  }
  const dtarnDrawingFolder folder;
  if (!folder.isReady()) return false;
  const std::string file = folder.pathOf("tarn2ksdr.pdf");
  status = ZemPDFExport(job->model->model, dtarnWide(file.c_str()).c_str(), options.data);
  if (status != 0) {
    dpgError(56299, 1, "Failed to export drawing to PDF (%d)\n", status);
    return false;
  }
  std::vector<int> sheets(sheetCount);
  // For three sheets this gives 0, 1, 2. As one file holds them all, finish() can use its defaults
  // for first and last.
  std::iota(sheets.begin(), sheets.end(), 0);
  if (!output.append(file) || !output.finish(sheets)) return false;
  dvconProgressComplete();
  return true;
}
