// Describes a sheet of a drawing for viewers.
#include <iterator>

#include "converter/client/host.h"
#include "converter/drawings/output.h"
#include "converter/entry/file.h"
#include "converter/entry/names.h"
#include "foundation/dpg/error.h"
#include "structure/dvf/assembly/viewable.h"

namespace {

// The codes for paper sizes in structure files. 0 means that the size is unknown, and kAnyPaper
// that it isn't a standard size.
constexpr uint8_t kAnyPaper = 1;
// The index is the host's code, from 0 to 10: code 0 becomes 2, code 5 becomes 13 and code 10
// becomes 8. The order of the entries must therefore follow the host's codes.
constexpr uint8_t kPapers[] = {2, 4, 5, 6, 7, 13, 12, 11, 10, 9, 8};  // by the host's code

uint8_t codeOfUnit(int unit) {
  switch (unit) {
    case ZEM_SHEET_MICROMETRE:
      return 8;
    case ZEM_SHEET_MILLIMETRE:
      return 7;
    case ZEM_SHEET_CENTIMETRE:
      return 6;
    case ZEM_SHEET_METRE:
      return 4;
    case ZEM_SHEET_INCH:
      return 13;
    case ZEM_SHEET_FOOT:
      return 12;
    default:
      return 0;
  }
}

}  // namespace

// Only a missing size is an error, and it leaves the sheet untouched. Orientation and name are
// optional.
bool dtarnDrawingSheetFill(const dtarnFile* job, int index, dvfSheet* sheet) {
  const ZemMdl drawing = job->model->model;
  const int number = index + 1;
  int size = 0;
  double width = 0, height = 0;
  if (ZemDrawingSheetSizeGet(drawing, number, &size, &width, &height) != 0) {
    dpgError(56324, 1, "Failed to extract sheet size for sheet %d\n", number);
    return false;
  }
  if (size == ZEM_SHEET_ANY_METRIC || size == ZEM_SHEET_ANY_IMPERIAL) {
    constexpr int kUnknownUnit = -1;
    ZemSheetInfo info = {};
    // An unknown unit ends in the default case of codeOfUnit() and is stored as 0, while width and
    // height are still kept.
    if (ZemDrawingSheetInfoGet(drawing, number, &info) != 0) info.unit = kUnknownUnit;
    // Only sheets without a standard size get a unit and measurements. A sheet of 11 by 17 inches
    // is stored as paper 1, unit 13, width 11 and height 17.
    sheet->paperSize = kAnyPaper;
    sheet->unit = codeOfUnit(info.unit);
    sheet->width = static_cast<float>(width);
    sheet->height = static_cast<float>(height);
  } else if (size >= 0 && size < static_cast<int>(std::size(kPapers))) {
    // A code beyond the table leaves the paper size as it was.
    sheet->paperSize = kPapers[size];
  }
  int orientation = -1;
  if (ZemDrawingSheetOrientationGet(drawing, number, &orientation) == 0 &&
      (orientation == 0 || orientation == 1)) {
    // The stored value is one higher than the host's: 0 becomes 1 and 1 becomes 2. For any other
    // answer the field isn't changed.
    sheet->orientation = static_cast<uint8_t>(orientation + 1);
  }
  char16_t name[ZEM_NAME_SIZE] = {};
  if (ZemDrawingSheetNameGet(drawing, number, name) == 0) {
    dvfSheetSetName(sheet, dtarnNarrow(name).c_str());
  } else {
    dpgWarning(1, "Failed to extract sheet name for sheetNo=%d\n", number);
  }
  return true;
}
