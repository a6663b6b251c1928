#include "host/standin/drawings.h"

#include <memory>

#include "host/standin/serve.h"
#include "platform/plat/text.h"

using namespace host;

const Sheet* Drawing::find(int number) const {
  const bool isThere = number >= 1 && number <= static_cast<int>(sheets.size());
  return isThere ? &sheets[number - 1] : nullptr;
}

double host::sheetUnit(int unit) {
  switch (unit) {
    case ZEM_SHEET_MICROMETRE:
      return 0.001;
    case ZEM_SHEET_MILLIMETRE:
      return 1;
    case ZEM_SHEET_CENTIMETRE:
      return 10;
    case ZEM_SHEET_METRE:
      return 1000;
    case ZEM_SHEET_INCH:
      return 25.4;
    case ZEM_SHEET_FOOT:
      return 12 * 25.4;
    default:
      return 0;
  }
}

namespace {

// Returns PDF commands that choose a font and write `text` with it. F is an ordinary font with the
// letters of western languages. G stands for a font of the reader's that has the other letters; its
// characters are those of UTF-16.
std::string pdfText(const std::string& text) {
  constexpr char kDigits[] = "0123456789ABCDEF";
  std::string bytes, shown;
  if (plat::ToCodePage("CP1252", text, &bytes)) {
    for (const char byte : bytes) {
      if (byte == '(' || byte == ')' || byte == '\\') shown += '\\';
      shown += byte;
    }
    return "/F 24 Tf 30 30 Td (" + shown + ") Tj";
  }
  plat::ToCodePage("UTF-16BE", text, &bytes);
  for (const char byte : bytes) shown += {kDigits[byte >> 4 & 15], kDigits[byte & 15]};
  return "/G 24 Tf 30 30 Td <" + shown + "> Tj";
}

// Tells readers which letters the characters of font G are, so that they can find and copy a text.
constexpr char kLettersOfG[] =
    "/CIDInit /ProcSet findresource begin 12 dict begin begincmap\n"
    "/CMapName /Letters def /CMapType 2 def\n"
    "1 begincodespacerange <0000> <FFFF> endcodespacerange\n"
    "1 beginbfrange <0000> <FFFF> <0000> endbfrange\n"
    "endcmap end end";

std::string pdfStream(const std::string& content) {
  return "<< /Length " + std::to_string(content.size()) + " >>\nstream\n" + content + "\nendstream";
}

}  // namespace

std::string host::pdfOf(Model* model, const std::string& comment) {
  const Drawing& drawing = model->record<Drawing>();
  // Objects: catalogue, pages, font F, three for font G, then a page and its content.
  constexpr int kFirstPage = 7;
  constexpr double kPoint = 25.4 / 72;
  std::string text = "%PDF-1.4\n" + comment, pages;
  std::vector<size_t> places;
  const auto add = [&](const std::string& object) {
    places.push_back(text.size());
    text += std::to_string(places.size()) + " 0 obj\n" + object + "\nendobj\n";
  };
  const std::string count = std::to_string(drawing.sheets.size());
  for (size_t i = 0; i < drawing.sheets.size(); i++) {
    pages += std::to_string(kFirstPage + 2 * i) + " 0 R ";
  }
  add("<< /Type /Catalog /Pages 2 0 R >>");
  add("<< /Type /Pages /Count " + count + " /Kids [" + pages + "] >>");
  add("<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>");
  add("<< /Type /Font /Subtype /Type0 /BaseFont /Letters /Encoding /Identity-H"
      " /DescendantFonts [5 0 R] /ToUnicode 6 0 R >>");
  // W and DW are widths in thousandths of the height: of a blank, of the letters of alphabets, and of
  // all other characters.
  add("<< /Type /Font /Subtype /CIDFontType2 /BaseFont /Letters"
      " /CIDSystemInfo << /Registry (Adobe) /Ordering (Identity) /Supplement 0 >>"
      " /W [32 [278] 33 1535 600] /DW 1000 >>");
  add(pdfStream(kLettersOfG));
  for (const Sheet& sheet : drawing.sheets) {
    const double unit = sheetUnit(sheet.unit) / kPoint;
    std::string content = "BT " + pdfText(sheet.name) + " ET";
    content += "\n0.0708661 0 0 0.0708661 0 0 cm 10 w";  // 40 units are a millimetre from here on
    for (const SheetLine& line : linesOn(sheet, *model)) {
      const char* command = " m";
      for (const auto& [x, y] : line) {
        content += "\n" + std::to_string(x) + " " + std::to_string(y) + command;
        command = " l";
      }
      content += " S";
    }
    add("<< /Type /Page /Parent 2 0 R /Resources << /Font << /F 3 0 R /G 4 0 R >> >>"
        " /MediaBox [0 0 " +
        std::to_string(sheet.width * unit) + " " + std::to_string(sheet.height * unit) +
        "] /Contents " + std::to_string(places.size() + 2) + " 0 R >>");
    add(pdfStream(content));
  }
  const std::string size = std::to_string(places.size() + 1), table = std::to_string(text.size());
  text += "xref\n0 " + size + "\n0000000000 65535 f \n";
  for (const size_t place : places) {
    const std::string digits = std::to_string(place);
    text += std::string(10 - digits.size(), '0') + digits + " 00000 n \n";
  }
  return text + "trailer\n<< /Size " + size + " /Root 1 0 R >>\nstartxref\n" + table + "\n%%EOF\n";
}

namespace {

Sheet readSheet(JsonObject& json) {
  static constexpr std::pair<const char*, int> kUnits[] = {
      {"um", ZEM_SHEET_MICROMETRE}, {"mm", ZEM_SHEET_MILLIMETRE}, {"cm", ZEM_SHEET_CENTIMETRE},
      {"m", ZEM_SHEET_METRE},       {"in", ZEM_SHEET_INCH},       {"ft", ZEM_SHEET_FOOT}};
  Sheet sheet;
  sheet.name = json.get<std::string>("name");
  sheet.size = json.get<int>("size");
  sheet.width = json.get<double>("width");
  sheet.height = json.get<double>("height");
  sheet.unit = json.has("unit") ? readCode(json, "unit", kUnits) : ZEM_SHEET_MILLIMETRE;
  sheet.isPortrait = json.get("portrait", sheet.width < sheet.height);
  return sheet;
}

}  // namespace

void host::readDrawing(JsonObject& json, Model* model) {
  if (model->type != ZEM_MDL_DRAWING) return;
  Drawing& drawing = model->record<Drawing>();
  json.forEach("sheets", [&](JsonObject& item) { drawing.sheets.push_back(readSheet(item)); });
  for (const std::string& file : json.get<std::vector<std::string>>("models", {})) {
    Feature& shown = model->features.emplace_back();
    shown.id = static_cast<int>(model->features.size());
    shown.type = ZEM_FEAT_COMPONENT;
    shown.component = std::make_unique<Component>();
    shown.component->file = file;
  }
}

// ---- Host functions

namespace {

Drawing& drawingOf(ZemMdl model) { return modelOf(model)->record<Drawing>(); }

}  // namespace

namespace serve {

int ZemDrawingSheetsCount(ZemMdl model, int* count) {
  return answer(static_cast<int>(drawingOf(model).sheets.size()), count);
}

int ZemDrawingCurrentSheetGet(ZemMdl model, int* number) {
  return answer(drawingOf(model).current, number);
}

int ZemDrawingCurrentSheetSet(ZemMdl model, int number) {
  if (!drawingOf(model).find(number)) return ZEM_TK_BAD_INPUTS;
  drawingOf(model).current = number;
  return ZEM_TK_NO_ERROR;
}

// Accepts any scale above 0, but doesn't store it, since the models always fill their sheet.
int ZemDrawingScaleSet(ZemMdl, ZemMdl, double scale) {
  return scale > 0 ? ZEM_TK_NO_ERROR : ZEM_TK_BAD_INPUTS;
}

int ZemDrawingSheetInfoGet(ZemMdl model, int number, ZemSheetInfo* info) {
  const Sheet* sheet = drawingOf(model).find(number);
  if (!sheet) return ZEM_TK_BAD_INPUTS;
  *info = {sheet->unit, static_cast<int>(sheet->width), static_cast<int>(sheet->height)};
  return ZEM_TK_NO_ERROR;
}

int ZemDrawingSheetSizeGet(ZemMdl model, int number, int* size, double* width, double* height) {
  const Sheet* sheet = drawingOf(model).find(number);
  if (!sheet) return ZEM_TK_BAD_INPUTS;
  *width = sheet->width;
  *height = sheet->height;
  return answer(sheet->size, size);
}

int ZemDrawingSheetOrientationGet(ZemMdl model, int number, int* orientation) {
  const Sheet* sheet = drawingOf(model).find(number);
  return sheet ? answer(sheet->isPortrait, orientation) : ZEM_TK_BAD_INPUTS;
}

int ZemDrawingSheetNameGet(ZemMdl model, int number, char16_t* name) {
  const Sheet* sheet = drawingOf(model).find(number);
  return sheet ? copyText(sheet->name, name, ZEM_NAME_SIZE) : ZEM_TK_BAD_INPUTS;
}

int ZemDrawingSolidsCollect(ZemMdl model, ZemMdl** models) {
  std::vector<ZemMdl> shown;
  for (const Feature& feature : modelOf(model)->features) {
    if (feature.component->model) shown.push_back(handleOf(feature.component->model));
  }
  if (shown.empty()) return ZEM_TK_E_NOT_FOUND;
  *models = handOut(shown);
  return ZEM_TK_NO_ERROR;
}

// Does nothing, since the sheets always show the present state of the models.
int ZemDwgDraftRegenerate(ZemMdl) { return ZEM_TK_NO_ERROR; }

int ZemDwgSheetRegenerate(ZemMdl model, int number) {
  return drawingOf(model).find(number) ? ZEM_TK_NO_ERROR : ZEM_TK_BAD_INPUTS;
}

}  // namespace serve
