#include "converter/annotations/gtol_text.h"

#include <algorithm>
#include <iterator>

#include "converter/annotations/note_text.h"
#include "converter/annotations/text_codes.h"
#include "converter/annotations/text_symbols.h"
#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/client/host_handle.h"
#include "foundation/dpg/error.h"

namespace {

// Geometric characteristics, such as flatness, in the order of their codes in the output. `symbol`
// is the character that shows the characteristic in an annotation's text.
constexpr struct {
  int type;
  char symbol;
} kCharacteristics[] = {
    {ZEM_GTOL_STRAIGHTNESS, 'u'},    {ZEM_GTOL_FLATNESS, 'c'},
    {ZEM_GTOL_CIRCULARITY, 'e'},     {ZEM_GTOL_CYLINDRICITY, 'g'},
    {ZEM_GTOL_LINE_PROFILE, 'k'},    {ZEM_GTOL_SURFACE_PROFILE, 'd'},
    {ZEM_GTOL_ANGULARITY, 'a'},      {ZEM_GTOL_PERPENDICULARITY, 'b'},
    {ZEM_GTOL_PARALLELISM, 'f'},     {ZEM_GTOL_POSITION, 'j'},
    {ZEM_GTOL_CONCENTRICITY, 'r'},   {ZEM_GTOL_SYMMETRY, 'i'},
    {ZEM_GTOL_CIRCULAR_RUNOUT, 'h'}, {ZEM_GTOL_TOTAL_RUNOUT, 't'},
};

constexpr char kCircle[] = "%1Se";
constexpr char kArrow[] =
    "%1S\x02"
    "2190";

// An array of texts from the host, some of which may be null.
struct Texts {
  char16_t** data = nullptr;  // what the host's function fills
  int count = 0;              // after measure()

  Texts() = default;
  Texts(const Texts&) = delete;
  Texts& operator=(const Texts&) = delete;
  ~Texts() {
    for (int i = 0; i < count; i++) {
      if (data[i]) ZemWstringFree(data[i]);
    }
    if (data) ZemArrayFree(&data);
  }
  void measure() {
    if (!data || ZemArraySizeGet(data, &count) != 0) count = 0;
  }
  const char16_t* at(int i) const { return i < count ? data[i] : nullptr; }
};

class GtolWriter {
 public:
  explicit GtolWriter(const ZemModelitem* gtol) : gtol_(gtol) {}

  dtarnGtolText write() {
    dtarnGtolText result;
    result.text = boxedText(ZEM_GTOL_TOP);
    if (!result.text.empty()) result.text += '\n';
    int type = 0;
    if (int status = ZemGtolTypeGet(gtol_, &type)) {
      dpgWarning(1, "ZemGtolTypeGet failed for gtol %d (error %d)\n", gtol_->id, status);
      return result;
    }
    writeFrame(type);
    result.text += text_;
    result.frame = text_;
    result.hasIndicators = hasIndicators_;

    int hasBoundary = 0;
    if (int status = ZemGtolBoundaryDisplayGet(gtol_, &hasBoundary)) {
      dpgWarning(1, "GTol %d: ZemGtoldataBoundaryGet failed (error %d)\n", gtol_->id, status);
    } else if (hasBoundary == 1) {
      result.text += "\nBOUNDARY";
    }
    const std::string below = boxedText(ZEM_GTOL_BOTTOM);
    if (!below.empty()) result.text += "\n" + below;
    return result;
  }

 private:
  // Returns the text above or below the frame, the boxes that show the tolerance, in a box of its
  // own. `side` chooses one of the two. Returns "" when there is no such text, or when it isn't a
  // part of the frame.
  std::string boxedText(int side) const {
    if (!dtarnGtolTextIsBoxed(gtol_, side)) return "";
    dtarnOwnedText text;
    const bool isTop = side == ZEM_GTOL_TOP;
    const int status =
        isTop ? ZemGtolTopTextGet(gtol_, &text.data) : ZemGtolBottomTextGet(gtol_, &text.data);
    if (status == 0) {
      const std::string shown = dtarnWstringConvertSymbols(text.data);
      return dtarnCodeBoxOpen(shown) + shown + kCodeBoxClose;
    }
    if (status != ZEM_TK_E_NOT_FOUND) {
      dpgWarning(1, "%s failed for gtol %d (error %d)\n",
                 isTop ? "ZemGtolTopTextGet" : "ZemGtolBottomTextGet", gtol_->id, status);
    }
    return "";
  }

  void writeFrame(int type) {
    Texts values, datums[3];
    if (int status = ZemGtolCompositeStringsGet(gtol_, 1, &values.data, &datums[0].data,
                                                &datums[1].data, &datums[2].data)) {
      dpgWarning(1, "GTol %d: ZemGtolCompositeStringsGet failed (error %d)\n", gtol_->id, status);
    }
    values.measure();
    for (Texts& list : datums) list.measure();

    writeSymbol(type, values.count);
    const bool hasRows = values.count > 1;
    if (hasRows) text_ += std::string(kCodeRowsOpen) + kCodeBoxOpen;
    for (int row = 0; row < values.count; row++) {
      if (row > 0) text_ += std::string(kCodeNewLine) + kCodeBoxOpen;
      text_ += dtarnWstringConvertSymbols(values.at(row));
      writeDatums(datums, row);
      // Closes the box of the row. After the first row, writeIndicators has already done that if
      // the tolerance has indicators (small boxes behind that row).
      if (row > 0 || !writeIndicators()) text_ += kCodeBoxClose;
    }
    if (hasRows) text_ += kCodeRowsClose;
    if (values.count == 0) text_ += kCodeBoxClose;
  }

  // The frame of a tolerance consists of rows of boxes. Writes the symbol of the characteristic,
  // such as flatness. If there is a single row, the symbol is in the box of that row. Several rows
  // share one symbol, which has a box of its own beside them, at half their height.
  void writeSymbol(int type, int rowCount) {
    const auto* found = std::find_if(std::begin(kCharacteristics), std::end(kCharacteristics),
                                     [type](const auto& known) { return known.type == type; });
    const bool isKnown = found != std::end(kCharacteristics);
    if (rowCount < 2) {
      text_ += kCodeBoxOpen;
      if (isKnown) text_ += std::string(kCodeSymbol) + found->symbol + kCodeBar;
      return;
    }
    if (!isKnown) return;
    // The box of the symbol must be as high as all rows together. So for each row but the first,
    // half a line is added above the symbol and half a line below it.
    const int halves = rowCount - 1;
    const std::string number =
        halves == 1 ? ".5" : (std::to_string(halves / 2) + (halves % 2 ? ".5" : ".0"));
    const std::string size = "%" + std::to_string(number.size()) + "C" + number;
    text_ += kCodeBoxOpen + size + " %n%c" + kCodeSymbol + found->symbol + size + "%n %c" +
             kCodeBoxClose;
  }

  // The frame of a tolerance consists of rows of boxes. Writes the datums in one of these rows,
  // which has up to three columns for them. If datums before the last one are missing, their boxes
  // stay empty, so that each datum keeps its column. A null text in the first two columns also
  // leaves an empty box, but an empty text leaves none.
  void writeDatums(const Texts (&datums)[3], int row) {
    int bars = 0;
    for (int column = 0; column < 3; column++) {
      if (row >= datums[column].count) continue;
      const char16_t* datum = datums[column].at(row);
      const bool hasText = datum && *datum;
      const int needed = hasText ? column + 1 : !datum && column < 2 ? bars + 1 : bars;
      for (; bars < needed; bars++) text_ += kCodeBar;
      if (hasText) text_ += dtarnWstringConvertSymbols(datum);
    }
  }

  // Writes the indicators of the tolerance, which are small boxes behind the first row of the
  // frame. Returns false when there are none.
  bool writeIndicators() {
    dtarnHostArray<int> kinds;
    Texts symbols, datums;
    if (int status = ZemGtolIndicatorsGet(gtol_, &kinds.data, &symbols.data, &datums.data)) {
      dpgWarning(1, "GTol %d: ZemGtolIndicatorsGet failed (error %d)\n", gtol_->id, status);
    }
    symbols.measure();
    datums.measure();
    if (!kinds.measure() || kinds.count == 0) return false;
    hasIndicators_ = true;
    text_ += kCodeBoxClose;
    for (int i = 0; i < kinds.count; i++) {
      const int kind = kinds.data[i];
      text_ += " " + openingOf(kind) + dtarnWstringConvertSymbols(symbols.at(i)) + kCodeBar +
               dtarnWstringConvertSymbols(datums.at(i));
      text_ += kind == ZEM_GTOL_ORIENTATION_PLANE ? "%>|" : kCodeBoxClose;
    }
    return true;
  }

  static std::string openingOf(int kind) {
    switch (kind) {
      case ZEM_GTOL_DIRECTION_FEATURE:
        return std::string(kArrow) + "%[<";
      case ZEM_GTOL_COLLECTION_PLANE:
        return std::string(kCircle) + "%[(";
      case ZEM_GTOL_INTERSECTION_PLANE:
      case ZEM_GTOL_ORIENTATION_PLANE:
        return "%<|";
      default:
        return kCodeBoxOpen;
    }
  }

  const ZemModelitem* const gtol_;
  std::string text_;
  bool hasIndicators_ = false;
};

}  // namespace

dtarnGtolText dtarnGtolBuildText(const ZemModelitem* gtol) { return GtolWriter(gtol).write(); }

bool dtarnGtolGetText(const ZemModelitem* gtol, std::string* text) {
  const dtarnGtolText built = dtarnGtolBuildText(gtol);
  *text = built.text;
  return !built.frame.empty();
}

bool dtarnGtolTextIsBoxed(const ZemModelitem* gtol, int side) {
  int flag = 0;
  return ZemGtolAddlTextBoxedGet(gtol, side, &flag) == 0 && flag == 1;
}

int dtarnGtolGetCode(int type) {
  const auto* found = std::find_if(std::begin(kCharacteristics), std::end(kCharacteristics),
                                   [type](const auto& known) { return known.type == type; });
  return found == std::end(kCharacteristics)
             ? -1
             : static_cast<int>(found - std::begin(kCharacteristics));
}
