/*
 * Builds a drawing of a solid model from a template chosen by the model's size, and cleans up the
 * helper models afterwards. Control runs through create(): the model is measured in its own unit,
 * the size in inches selects a template index and scale, and the retrieved template gets that
 * scale and has its notes filled in. The model is then placed in a new assembly, and the drawing
 * is renamed after the component and displayed. Each step needs the ones before it, and the first
 * failure ends the sequence. The destructor relies on the drawing and assembly handles that
 * create() has stored up to that point.
 */
#include "converter/products/template_drawing.h"

#include <algorithm>
#include <cmath>

#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/entry/names.h"
#include "converter/entry/session.h"
#include "converter/entry/work_folder.h"
#include "foundation/dpg/directory.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/system.h"
#include "foundation/dpg/text.h"

namespace {

constexpr double kIdentity[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

// The result becomes part of the template name and the text of the unit note. Null marks an
// unknown unit; measure() rejects those, so later callers can build strings from the result
// without a check.
const char* unitName(int unit) {
  switch (unit) {
    case ZEM_LENGTH_INCH:
      return "inch";
    case ZEM_LENGTH_FOOT:
      return "foot";
    case ZEM_LENGTH_MILLIMETRE:
      return "mm";
    case ZEM_LENGTH_CENTIMETRE:
      return "cm";
    case ZEM_LENGTH_METRE:
      return "m";
    case ZEM_LENGTH_MICROMETRE:
      return "mcm";
    default:
      return nullptr;
  }
}

// Estimates the size of the model: its greatest extent along the x, y or z axis, in the model's own
// unit. For a model that lies away from the origin, the result is too large. Returns false after it
// has reported an error.
bool measure(ZemMdl model, double* size, int* unit) {
  ZemPoint3d corners[2] = {};
  if (ZemSolidOutlineGet(model, corners) != 0) {
    dpgError(56166, 1, "Failed to get outline of solid component\n");
    return false;
  }
  *size = 0;
  // Adding the absolute values gives the true extent only if the origin lies between the corners:
  // -3 to 5 gives 8, but 10 to 12 gives 22 instead of 2.
  for (int i = 0; i < 3; i++) {
    *size = std::max(*size, std::abs(corners[0][i]) + std::abs(corners[1][i]));
  }
  // The negated comparison also catches NaN, for which every ordered comparison is false.
  if (!(*size >= 1e-10) || std::isinf(*size)) {
    dpgError(56167, 1, "Error in max dimension [%f] of solid component\n", *size);
    return false;
  }
  int unused1 = 0, unused2 = 0;
  // Here 0 means failure, whereas the Zem calls in this code return 0 on success.
  if (zemdb_get_model_units(model, 0, unit, &unused1, &unused2) == 0) {
    dpgError(56168, 1, "Failed to get length unit of solid component\n");
    return false;
  }
  if (unitName(*unit)) return true;
  dpgError(56169, 1, "Unkown length unit [%d] of solid component\n", *unit);
  return false;
}

// Expects a unit that measure() has accepted and that is neither inch nor millimetre, so the
// default case is left with metre and micrometre.
void reportUnit(int unit) {
  switch (unit) {
    case ZEM_LENGTH_FOOT:
      dpgError(56170, 1, "DRAWING creation does not support length unit in FOOT\n");
      break;
    case ZEM_LENGTH_CENTIMETRE:
      dpgError(56171, 1, "DRAWING creation does not support length unit in CM\n");
      break;
    default:
      dpgError(56172, 1, "DRAWING creation does not support length unit in %s\n",
               unit == ZEM_LENGTH_METRE ? "M" : "MCM");
  }
}

// The environment variable takes precedence over the folder below the root directory. An empty
// result means that there is no root directory either, and create() stops on it.
std::string templateFolder() {
  if (const char* given = dpgGetenv("KSTEL_TARN2KS_TEMPLATE_PATH")) {
    const dpgOwned<char> path(dpgFileNameCorrect(given));
    return path.get();
  }
  const dpgOwned<char> root(dpgRootDirectoryGet());
  return root ? std::string(root.get()) + "/etc/tarntools/templates" : "";
}

ZemMdl retrieve(const std::string& folder, const std::string& name) {
  // The model is retrieved by its bare name, so the directory has to be changed first and the
  // scope object has to live until the retrieval is done.
  const dtarnDirectoryScope directory(folder);
  if (!directory.isReady()) {
    dpgError(56174, 1, "Failed to change to directory [%s]\n", folder.c_str());
    return nullptr;
  }
  ZemMdl drawing = nullptr;
  if (ZemMdlnameRetrieve(dtarnWide(name.c_str()).c_str(), ZEM_MDL_DRAWING, &drawing) == 0) {
    return drawing;
  }
  dpgError(56175, 1, "Failed to retrieve model [%s]\n", name.c_str());
  return nullptr;
}

// ---- Scales

// Rounds the scale of a drawing to a ratio of whole numbers, as people write it: 117:1 for 116.8,
// 1:25 for 0.047. A scale below 1 is first cut down to two decimals, or to more if it would be 0
// otherwise.
double rounded(double scale) {
  // The scale must be above 0, or the loop below would not end.
  if (scale >= 1) return std::round(scale);
  double unit = 100;
  while (scale * unit < 1) unit *= 10;
  // For 0.047, floor gives 4 hundredths and 100 / 4 gives 1:25. For 0.094, 100 / 9 is 11.1, which
  // ceil turns into 1:12. Both steps round down, so a reduced drawing does not outgrow its target
  // size.
  return 1 / std::ceil(unit / std::floor(scale * unit));
}

// Returns a scale that was rounded as above in the form "1:25".
std::string ratioOf(double scale) {
  // Rounding to the nearest number matters for 1 / scale, which may come out slightly beside the
  // whole number.
  const auto whole = [](double number) { return std::to_string(std::lround(number)); };
  return scale >= 1 ? whole(scale) + ":1" : "1:" + whole(1 / scale);
}

// ---- Notes of the drawing

// Each line of a note consists of one or more texts. Returns the first text of the first line, and
// copies its characters to `text`. Returns null after it has reported an error.
ZemDtlnotetext firstText(ZemDtlnotedata data, std::string* text) {
  dtarnHostArray<ZemDtlnoteline> lines;
  if (ZemDtlnotedataLinesCollect(data, &lines.data) != 0 || !lines.measure() || lines.count == 0) {
    dpgError(56178, 1, "Failed to get note line\n");
    return nullptr;
  }
  dtarnHostArray<ZemDtlnotetext> texts;
  if (ZemDtlnotelineTextsCollect(lines.data[0], &texts.data) != 0 || !texts.measure() ||
      texts.count == 0) {
    dpgError(56178, 1, "Failed to get note text\n");
    return nullptr;
  }
  char16_t line[ZEM_LINE_SIZE] = {};
  if (ZemDtlnotetextStringGet(texts.data[0], line) != 0) {
    dpgError(56178, 1, "Failed to get note string\n");
    return nullptr;
  }
  *text = dtarnNarrow(line);
  return texts.data[0];
}

// If a note of the drawing begins with "SCALE:" or "UNIT:", writes the scale or the unit into it.
// Leaves all other notes unchanged. Returns false after it has reported an error.
bool fillNote(const ZemModelitem& note, const std::string& scale, const std::string& unit) {
  ZemDtlnotedata data = nullptr;
  std::string text;
  if (ZemDtlnoteDataGet(&note, nullptr, 0, &data) != 0) {
    dpgError(56178, 1, "Failed to get note description\n");
    return false;
  }
  const ZemDtlnotetext place = firstText(data, &text);
  if (!place) return false;
  const bool isScale = dpgStrnicmp(text.c_str(), "SCALE:", 6) == 0;
  // Success, so that the caller goes on to the next note.
  if (!isScale && dpgStrnicmp(text.c_str(), "UNIT:", 5) != 0) return true;
  const std::string filled = isScale ? "SCALE: " + scale : "UNIT: " + unit;
  // The note is erased before its text changes and shown again afterwards, even if the change
  // failed. Setting the text alters only the description in `data`; the modify call then applies
  // that to the note.
  ZemDtlnoteErase(&note);
  const bool isChanged = ZemDtlnotetextStringSet(place, dtarnWide(filled.c_str()).c_str()) == 0 &&
                         ZemDtlnoteModify(&note, nullptr, data) == 0;
  ZemDtlnoteShow(&note);
  return isChanged;
}

bool dtarnDplDrawingNotesSet(ZemMdl drawing, double scale, int unit) {
  dtarnHostArray<ZemModelitem> notes;
  if (ZemDrawingDtlnotesCollect(drawing, &notes.data) != 0 || !notes.measure()) {
    dpgError(56177, 1, "Failed to get drawing note\n");
    return false;
  }
  // Stops at the first note that fails, leaving earlier ones changed. A drawing without notes
  // counts as success.
  return std::all_of(notes.data, notes.data + notes.count, [&](const ZemModelitem& note) {
    return fillNote(note, ratioOf(scale), unitName(unit));
  });
}

// Visitor for the destructor's walk over the assembly's features. It returns 0 in every case, and
// a failed deletion gives just a warning.
int deleteComponent(const ZemModelitem* feature, int, void*) {
  int type = 0;
  if (ZemFeatureTypeGet(feature, &type) != 0 || type != ZEM_FEAT_COMPONENT) return 0;
  if (ZemFeatureDelete(feature->owner, &feature->id, 1, nullptr, 0) != 0) {
    dpgWarning(2, "Failed to delete sub-component %d of drawing asm\n", feature->id);
  }
  return 0;
}

}  // namespace

// The index is the position of the first limit that is not below the size: 5 inches gives index 6
// (limit 6.6) at scale 1. Sizes outside the table are scaled towards the limit of a fixed
// template: 0.05 gives index 3 at 46:1, and 100 gives index 7 at 1:12.
dtarnTemplateChoice dtarnDplDrawingTemplateChoose(double inches) {
  // The lower bound is a little under 0.1, so a size of 0.1 with a small conversion error still
  // counts as unscaled.
  constexpr double kSmallest = 0.0999999999, kSmallTarget = 2.3, kLargeTarget = 9.4;
  constexpr int kSmallIndex = 3, kLargeIndex = 7;
  constexpr double limits[] = {0.28, 0.6, 1.2,  2.3,  3.3, 4.7, 6.6,  9.4,
                               14.2, 19,  24.0, 28.8, 30,  38,  42.6, 47.5};
  if (inches < kSmallest) return {kSmallIndex, rounded(kSmallTarget / inches)};
  const auto limit = std::find_if(std::begin(limits), std::end(limits),
                                  [inches](double most) { return inches <= most; });
  if (limit == std::end(limits)) return {kLargeIndex, rounded(kLargeTarget / inches)};
  return {static_cast<int>(limit - std::begin(limits)), 1};
}

// create() stores into drawing_ and assembly_ while isReady_ is being initialized, so the class
// must declare those two before isReady_. A failed create() still leaves a complete object, whose
// destructor then cleans up.
dtarnTemplateDrawing::dtarnTemplateDrawing(ZemMdl model, const std::string& name)
    : isReady_(create(model, name)) {}

bool dtarnTemplateDrawing::create(ZemMdl model, const std::string& name) {
  const char* component = name.c_str();
  // Each message must hold exactly one %s, for the component name. It follows the more specific
  // error that a helper may have reported.
  const auto fail = [component](int code, const char* message) {
    dpgError(code, 1, message, component);
    return false;
  };
  double size = 0;
  int unit = 0;
  if (!measure(model, &size, &unit)) {
    return fail(56180, "Failed to get size of component [%s]\n");
  }
  if (unit != ZEM_LENGTH_INCH && unit != ZEM_LENGTH_MILLIMETRE) {
    reportUnit(unit);
    return fail(56181, "Failed to get drawing template for component [%s]\n");
  }
  // The limits are in inches: 254 mm becomes 10 inches, which selects index 8 and thus the
  // template drwtemplate_mm_8.
  const dtarnTemplateChoice choice =
      dtarnDplDrawingTemplateChoose(unit == ZEM_LENGTH_MILLIMETRE ? size / 25.4 : size);
  const std::string folder = templateFolder();
  if (folder.empty()) {
    dpgError(56182, 1, "Location of drawing templates not set\n");
    return false;
  }
  drawing_ = retrieve(
      folder, std::string("drwtemplate_") + unitName(unit) + "_" + std::to_string(choice.index));
  if (!drawing_) return fail(56183, "Failed to load drawing template for component [%s]\n");
  if (ZemMdlnameInit(u"asmtemplate", ZEM_MDL_ASSEMBLY, &assembly_) != 0) {
    // Keeps the destructor from visiting an assembly that was not created.
    assembly_ = nullptr;
    return fail(56184, "Failed to initialize assembly template for component [%s]\n");
  }
  if (zemdb_set_model_units(assembly_, 0, unit, 0, 0) == 0) {
    return fail(56185, "Failed to set unit of assembly template for component [%s]\n");
  }
  // An exact comparison is enough: unscaled choices carry a literal 1, and scaled ones are at
  // least 23 or at most 1/6.
  if (choice.scale != 1 && ZemDrawingScaleSet(drawing_, assembly_, choice.scale) != 0) {
    dpgError(56176, 1, "Failed to set drawing scale\n");
    return fail(56186, "Failed to set drawing scale for component [%s]\n");
  }
  if (!dtarnDplDrawingNotesSet(drawing_, choice.scale, unit)) {
    return fail(56187, "Failed to set drawing note for component [%s]\n");
  }
  ZemFeature placed = {};
  // The identity matrix places the model without moving or turning it.
  if (ZemAsmcompAssemble(assembly_, model, kIdentity, &placed) != 0) {
    return fail(56188, "Failed transform component [%s] to asembly template\n");
  }
  const dtarnWorkFolder temporary;  // the host may write files for the new name
  if (!temporary.isReady()) return false;
  if (ZemMdlnameRename(drawing_, dtarnWide(component).c_str()) != 0) {
    return fail(56189, "ZemMdlnameRename failed renaming drawing to [%s]\n");
  }
  return ZemMdlDisplay(drawing_) == 0 ||
         fail(56190, "ZemMdlDisplay failed displaying drawing [%s]\n");
}

dtarnTemplateDrawing::~dtarnTemplateDrawing() {
  // Either handle may be null if create() stopped early. Only the component features are removed
  // from the assembly; the model passed in by the caller is not closed here.
  if (assembly_) ZemSolidFeatVisit(assembly_, deleteComponent, nullptr, nullptr);
  if (drawing_) dtarnModelClose(drawing_, true);
}
