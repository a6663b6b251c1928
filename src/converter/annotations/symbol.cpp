/*
 * Turns a symbol instance of the host into an annotation record of the output. The visit callback
 * filters the symbols and creates a markup, and a SymbolConverter made for this one symbol fills
 * it. The converter first reads the anchor, then derives one matrix for the lines and one for the
 * notes, then has the symbol drawn by the host or by dtarnSymbolDraw, and finally adds the
 * leaders. These steps share the anchor and the plane's frame, so their order matters. The markup
 * is added to the structure node last, and a markup that can't be completed is deleted instead.
 */
#include "converter/annotations/symbol.h"

#include <algorithm>

#include "converter/annotations/host_drawing.h"
#include "converter/annotations/item.h"
#include "converter/annotations/leader.h"
#include "converter/annotations/reference.h"
#include "converter/annotations/setup.h"
#include "converter/annotations/symbol_drawing.h"
#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/client/host_handle.h"
#include "converter/client/visit_action.h"
#include "converter/entry/appearance.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "foundation/dpg/error.h"
#include "geometry/dmd/matrix.h"
#include "geometry/dmd/vec3.h"
#include "geometry/dmd/vector.h"
#include "structure/dvf/file.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/shapes/shape_add.h"

namespace {

constexpr double kInch = 0.0254;  // metres

void monitorMatrix(const char* title, const double m[16]) {
  monitorColour("%s: (%g %g %g %g) (%g %g %g %g) (%g %g %g %g) (%g %g %g %g)\n", title, m[0], m[1],
                m[2], m[3], m[4], m[5], m[6], m[7], m[8], m[9], m[10], m[11], m[12], m[13], m[14],
                m[15]);
}

// Scales the three axis rows and leaves row 3, the translation, as it is. The symbol thus changes
// its size but stays at its place.
void scaleRows(double matrix[16], double factor) {
  for (int row = 0; row < 3; row++) vec3::scale(matrix + 4 * row, factor);
}

// ---- The curve of a definition at which leaders end

struct Rim {
  int entity;          // number of entities that are visited before it
  double radius = -1;  // -1: not known yet
};

// Counts down to the wanted entity and reads its radius. With `entity` 2, the first two calls only
// lower the counter to 0, and the third finds 0 and reads the curve. The counter is then negative,
// so later entities of the same visit don't match again.
int dtarnSymbolAttachRadiusAction(const ZemModelitem* definition, const ZemModelitem* entity, int,
                                  void* data) {
  Rim* rim = static_cast<Rim*>(data);
  if (rim->entity-- != 0) return 0;
  ZemDtlentitydata entityData = nullptr;
  if (int status = ZemDtlentityDataGet(entity, definition, &entityData)) {
    dpgWarning(2, "Failed to retrieve entity data (error %d)\n", status);
    return status;
  }
  ZemCurvedata* curve = nullptr;
  if (ZemDtlentitydataCurveGet(entityData, &curve) == 0 && curve) {
    ZemArcdataGet(curve, nullptr, nullptr, nullptr, nullptr, nullptr, &rim->radius);
  }
  return 0;
}

// Leaders are lines from the symbol to items of the model. Returns the radius of the symbol's
// outline if its leaders end there. Returns a negative value if they end at the symbol's point.
double findRadius(const dtarnFile* job, const ZemModelitem* definition,
                  ZemDtlsymdefdata definitionData, ZemDtlsyminstdata data) {
  int attachType = 0;
  dtarnHostArray<ZemDtlsymdefattach> attachments;
  if (ZemDtlsyminstdataAttachtypeGet(data, &attachType) != 0 || attachType != ZEM_ATTACH_ON_CURVE ||
      ZemDtlsymdefdataAttachGet(definitionData, &attachments.data) != 0 || !attachments.measure()) {
    return -1;
  }
  for (int i = 0; i < attachments.count; i++) {
    int type = 0;
    // Only `entity` is given here. The radius keeps its initial -1, which the visit overwrites if
    // it finds an arc.
    Rim rim = {0};
    if (ZemDtlsymdefattachGet(attachments.data[i], &type, &rim.entity) != 0 ||
        type != ZEM_ATTACH_ON_CURVE) {
      continue;
    }
    ZemSolidDtlsymdefEntityVisit(job->model->model, definition,
                                 dtarnGuarded<dtarnSymbolAttachRadiusAction>, nullptr, &rim);
    return rim.radius;
  }
  return -1;
}

// One positive answer is enough. The flag is only looked at after a call that has succeeded, so a
// failed query counts as a no.
bool isDatumTarget(const ZemModelitem* symbol) {
  int flag = 0;
  return (ZemDatumTargetIsLegacy(symbol, &flag) == 0 && flag) ||
         (ZemDtlsyminstIsDatumTarget(symbol, &flag) == 0 && flag);
}

// ---- One symbol

class SymbolConverter {
 public:
  SymbolConverter(dtarnFile* job, dvfMarkup* markup, const ZemModelitem* symbol,
                  ZemDtlsyminstdata data, const dtarnAnnotationSetup& setup)
      : job_(job),
        model_(job->model),
        markup_(markup),
        symbol_(symbol),
        data_(data),
        textHeight_(setup.text.height),
        isOnScreen_(dvfMarkupDrawType(markup) == DVF_MARKUP_SCREEN),
        forcesToPlane_(setup.forcesToPlane && !isOnScreen_) {}

  // Returns false as soon as something indispensable is missing. The markup can then already hold
  // a reference, a normal or other parts, so the caller must throw it away rather than add it.
  bool convert() {
    // The rest of the method knows just two cases, a place on the screen and a place in a plane.
    if (dvfMarkupDrawType(markup_) == DVF_MARKUP_FLOATING) {
      dpgWarning(1, "Symbol %d floats, which can't be converted\n", symbol_->id);
      return false;
    }
    ZemModelitem definition = {};
    ZemDtlsymdefdata definitionData = nullptr;
    if (int status = ZemDtlsyminstdataDefGet(data_, &definition)) {
      dtarnSymbolWarn("ZemDtlsyminstdataDefGet", status);
      return false;
    }
    // Has to be set before readAnchor, which already passes it on with the reference to the
    // anchor's item. addLeader uses it later in the same way.
    usesSection_ = dtarnAnnotationUsesSection(symbol_, "dtarnFileConvertDtlsyminst");
    monitorColour("Got Symbol Def, id: %d type: %d owner: %x\n", definition.id, definition.type,
                  static_cast<unsigned>(reinterpret_cast<uintptr_t>(definition.owner)));
    if (int status = ZemDtlsymdefDataGet(&definition, &definitionData)) {
      dpgWarning(3, "ZemDtlsymdefDataGet failed (error %d)\n", status);
      return false;
    }
    if (!readAnchor()) return false;
    // If the host draws the symbol here, the conversion is finished, and no leaders are added
    // separately. Otherwise the code goes on, and the point that is set here is replaced below by
    // the one that placeOnScreen calculates.
    if (isOnScreen_ && job_->useTarnScreenAnnotTess) {
      dtarnMarkupSetPoint(markup_, anchor_);
      if (dtarnFileAnnotationTessellate(job_, markup_, symbol_) == 0) return true;
    }
    // takeColor runs while this record is filled, so the symbol's colour is current before
    // anything is drawn. Its result tells the drawing code whether lines and notes may still set
    // their own colours.
    dtarnSymbolData drawing = {job_, markup_, {}, {}, takeColor(), {}};
    if (isOnScreen_) {
      placeOnScreen(&drawing);
    } else if (!placeOnPlane(definitionData, &drawing)) {
      return false;
    }
    // Must follow the placement, because both placing methods change the anchor: one to a fraction
    // of the screen, the other to the coordinates of the converted model.
    dtarnMarkupSetPoint(markup_, anchor_);

    // Symbols on the screen had their attempt above, so only planar ones ask the host here. If the
    // host's drawing fails, the symbol is drawn from its definition.
    const bool isDrawn = dvfMarkupDrawType(markup_) == DVF_MARKUP_PLANAR &&
                         job_->useTarnPlanarAnnotTess &&
                         dtarnFileAnnotationTessellate(job_, markup_, symbol_) == 0;
    if (!isDrawn) {
      monitorPlace(definitionData, drawing);
      // Only this way of drawing needs the texts. They must be there before dtarnSymbolDraw
      // starts, since it looks up the placeholders of the notes in them.
      dtarnSymbolReadTexts(data_, &drawing.texts);
      dtarnSymbolDraw(drawing, symbol_, &definition);
      // Without a colour of the symbol, each line and note has set its own, and the last one is
      // still current. It is reset so that the leaders don't take it over.
      if (!drawing.hasColor) dtarnColorToAppearance(job_, nullptr, 0);
    }
    const double radius = findRadius(job_, &definition, definitionData, data_);
    // The radius comes in units of the definition and is brought to the drawn size by the scale of
    // the line matrix: a radius of 5 and axes of length 2 give an offset of 10. For datum targets
    // the radius is taken as it is. Without a positive radius the offset stays 0, and leaders
    // start at the anchor itself.
    if (radius > 0) startOffset_ = radius * (isDatumTarget(symbol_) ? 1 : scaleOf(drawing.lines));
    // If the host has drawn the symbol, its drawing already contains the lines of the leaders. Then
    // the leaders are only added if the output also needs them as records, which name the items at
    // which they point.
    addLeaders(!isDrawn || dtarnFileHasLeaderRecords(job_));
    return true;
  }

 private:
  // ---- Where it stands

  bool readAnchor() {
    dtarnOwnedAttachment attachment;
    if (int status = ZemDtlsyminstdataAttachmentGet(data_, &attachment.data)) {
      dtarnSymbolWarn("ZemDtlsyminstdataAttachmentGet", status);
      return false;
    }
    int type = 0;
    ZemView view = nullptr;
    double point[3] = {};
    ZemSelection selection = nullptr;
    if (int status = ZemDtlattachGet(attachment.data, &type, &view, point, &selection)) {
      dtarnSymbolWarn("ZemDtlattachGet", status);
      return false;
    }
    // The selected item determines the point, which replaces the one from the attachment. A
    // parametric attachment without a selection falls through to the second branch and is rejected
    // there, as its type isn't among the accepted ones.
    if (type == ZEM_ATTACH_PARAMETRIC && selection) {
      if (!dtarnSelectionGetModelPoint(job_, selection, point)) return false;
      dtarnFileMarkupAddReference(job_, markup_, selection, true, usesSection_);
    } else if (type != ZEM_ATTACH_FREE && type != ZEM_ATTACH_ON_CURVE &&
               type != ZEM_ATTACH_OFFSET) {
      dpgWarning(1, "Got symbol with attach type %d (%p)\n", type, static_cast<void*>(selection));
      return false;
    }
    monitorColour("Got symbol: %s (%g,%g,%g)\n",
                  type == ZEM_ATTACH_PARAMETRIC ? "Parametric" : "Free", point[0], point[1],
                  point[2]);
    anchor_ = dmdVector(point);
    return true;
  }

  // Makes the symbol's colour the current one. Returns false when the symbol has no colour, so each
  // of its lines and texts keeps its own.
  bool takeColor() {
    ZemColor color = {};
    if (ZemDtlsyminstdataColorGet(data_, &color) != 0 || (color.method != 1 && color.method != 2)) {
      return false;
    }
    dtarnColorToAppearance(job_, &color, 2);
    return true;
  }

  // Sets the matrices `lines` and `notes` for a symbol that keeps its place on the screen. They
  // convert points of the symbol's definition to metres from its anchor point.
  void placeOnScreen(dtarnSymbolData* drawing) {
    // The host's transform includes the anchor's position. Its x and y are subtracted, so that the
    // translation is relative to the anchor. An example: x 110 with the anchor at 100 leaves 10,
    // which becomes 10 * 0.8 * 0.0254 = 0.2032 metres.
    constexpr double kScale = 0.8;
    double* notes = drawing->notes;
    if (int status = ZemDtlsyminstdataTransformGet(data_, notes)) {
      dtarnSymbolWarn("ZemDtlsyminstdataTransformGet", status);
      // The substitute has the anchor as its translation, so the subtraction below gives 0 and the
      // symbol stands exactly at its anchor, unrotated.
      std::copy_n(dmdIdentity, 16, notes);
      anchor_.store(notes + 12);
    }
    monitorMatrix("Item Transform1", notes);
    monitorMatrix("Text Transform1", notes);
    notes[12] -= anchor_.x;
    notes[13] -= anchor_.y;
    double* lines = drawing->lines;
    std::copy_n(notes, 16, lines);
    // The axes of the lines are scaled by the model's unit, those of the notes by the inch. The
    // translation is in the host's screen units for both, so here it gets the inch factor
    // separately.
    scaleRows(lines, kScale * model_->unitScale);
    for (int i = 12; i < 14; i++) lines[i] *= kScale * kInch;
    dmdMatrixScale(notes, kScale * kInch);
    // Comes last because the steps above need the anchor in the host's screen units. A point at
    // (500, 421.875) becomes (0.5, 0.5, 0), the middle of the screen.
    anchor_ = {anchor_.x / kScreenWidth, anchor_.y / kScreenHeight, 0};
  }

  // Reads the plane, converts the anchor to the coordinates of the converted model and builds both
  // matrices there. Rows 0 to 2 of a matrix are the axes, and row 3 is the origin.
  bool placeOnPlane(ZemDtlsymdefdata definition, dtarnSymbolData* drawing) {
    ZemAnnotationPlane plane = {};
    if (int status = ZemDtlsyminstdataPlaneGet(data_, &plane)) {
      dtarnSymbolWarn("ZemDtlsyminstdataPlaneGet", status);
      return false;
    }
    if (int status = dtarnAnnotationPlaneGetFrame(model_, plane, &frame_)) {
      dtarnSymbolWarn("ZemAnnotationplanePlaneGet", status);
      return false;
    }
    dtarnMarkupSetNormal(markup_, frame_.normal);
    double point[3];
    anchor_.store(point);
    dtarnModelPlacePoint(model_, point);
    anchor_ = dmdVector(point);

    double* notes = drawing->notes;
    if (int status = ZemDtlsyminstdataTransformGet(data_, notes)) {
      dtarnSymbolWarn("ZemDtlsyminstdataTransformGet", status);
      std::copy_n(dmdIdentity, 16, notes);
      // The frame and the point are already in the coordinates of the converted model, so this
      // substitute needs no placement. Only the host's own transform has to be multiplied by it,
      // in the other branch. Each copy fills three numbers of a row, and the fourth column stays
      // that of the identity.
      const double* rows[] = {frame_.xAxis, frame_.yAxis, frame_.normal, point};
      for (int row = 0; row < 4; row++) vec3::copy(notes + 4 * row, rows[row]);
    } else if (model_->placed) {
      dmdMatrixMultiply(notes, notes, model_->placement);
    }
    int heightType = ZEM_SYMBOL_HEIGHT_VARIABLE;
    if (int status = ZemDtlsymdefdataHeighttypeGet(definition, &heightType)) {
      dpgWarning(3, "ZemDtlsymdefdataHeighttypeGet failed (error %d)\n", status);
      heightType = ZEM_SYMBOL_HEIGHT_VARIABLE;
    }
    double* lines = drawing->lines;
    std::copy_n(notes, 16, lines);
    // The notes keep the matrix as it is; only the lines are adapted. For a fixed height the axes
    // get length 1, so a unit of the definition becomes a unit of the model. Otherwise they are
    // scaled by the model's unit relative to an inch: the factor is 1 for a unitScale of 0.0254
    // and about 0.039 for 0.001.
    if (heightType == ZEM_SYMBOL_HEIGHT_FIXED) {
      for (int row = 0; row < 3; row++) vec3::normalise(lines + 4 * row);
    } else {
      scaleRows(lines, model_->unitScale / kInch);
    }
    return true;
  }

  void monitorPlace(ZemDtlsymdefdata definition, const dtarnSymbolData& drawing) const {
    if (!dpgMonitorIsOn(DPG_MONITOR_APPLICATION, monitorColour.bit)) return;
    int heightType = ZEM_SYMBOL_HEIGHT_VARIABLE;
    ZemDtlsymdefdataHeighttypeGet(definition, &heightType);
    const auto& [x, y, z, origin] = frame_;
    monitorColour("Symbol height: %d %g Plane: (%g, %g, %g) (%g, %g, %g) (%g, %g, %g)\n",
                  heightType, model_->unitScale, x[0], x[1], x[2], y[0], y[1], y[2], z[0], z[1],
                  z[2]);
    monitorMatrix("Item Transform", drawing.lines);
    monitorMatrix("Text Transform", drawing.notes);
  }

  // Returns the factor by which a matrix scales, as the mean of the three axes. Mirroring doesn't
  // change it.
  static double scaleOf(const double matrix[16]) {
    return (vec3::length(matrix) + vec3::length(matrix + 4) + vec3::length(matrix + 8)) / 3;
  }

  // ---- Leaders

  // Adds the leaders of the symbol, and references to the items at which they point. If `isWhole`
  // is false, only adds the references, because the host's drawing of the symbol already contains
  // the lines.
  void addLeaders(bool isWhole) {
    dtarnHostArray<ZemDtlattach> leaders;
    const int status = ZemDtlsyminstdataLeadersCollect(data_, &leaders.data);
    if (status != 0 || !leaders.measure()) {
      if (status != ZEM_TK_E_NOT_FOUND) dtarnSymbolWarn("ZemDtlsyminstdataLeadersCollect", status);
      return;
    }
    // A missing elbow length isn't fatal. The leaders are then drawn without an elbow.
    double elbow = 0;
    if (int failure = ZemDtlsyminstdataElbowlengthGet(data_, &elbow)) {
      dtarnSymbolWarn("ZemDtlsyminstdataElbowlengthGet", failure);
      elbow = 0;
    }
    for (int i = 0; i < leaders.count; i++) {
      // Each attachment gets an owner of its own within the loop, so addLeader can return early
      // without any cleanup.
      dtarnOwnedAttachment leader;
      leader.data = leaders.data[i];
      addLeader(i, leader.data, elbow, isWhole);
    }
  }

  // Fills the three points of a leader: 0 is its end at the model, 1 its start at the symbol and 2
  // its elbow. The bound names refer to the members of `line`, so writing to them fills the record
  // that is passed on at the end.
  void addLeader(int index, ZemDtlattach leader, double elbow, bool isWhole) {
    int type = 0;
    ZemView view = nullptr;
    dtarnLeader line = {};
    auto& [points, hasElbow, selection, hostArrow] = line;
    if (int status = ZemDtlattachGet(leader, &type, &view, points[0], &selection)) {
      dtarnSymbolWarn("ZemDtlattachGet", status);
      return;
    }
    const bool isForced = forcesToPlane_ || type == ZEM_ATTACH_OFFSET;
    if (type == ZEM_ATTACH_PARAMETRIC && selection) {
      if (!isWhole) {
        dtarnFileMarkupAddReference(job_, markup_, selection, true, usesSection_);
        return;
      }
      if (!dtarnSelectionGetModelPoint(job_, selection, points[0])) {
        dpgWarning(1, "Failed to get location of selection returned by ZemDtlattachGet\n");
        return;
      }
    } else if (type != ZEM_ATTACH_FREE && type != ZEM_ATTACH_ON_CURVE && isForced) {
      dpgWarning(1, "ZemDtlattachGet returned unsupported type %d\n", type);
      return;
    }
    // In a plane, the anchor has gone through the same conversion in placeOnPlane. Both must be in
    // the same coordinates before a direction between them is calculated.
    dtarnModelPlacePoint(model_, points[0]);
    monitorColour("Got leader %d: %d (%g,%g,%g) (%d,%g)\n", index, type, points[0][0], points[0][1],
                  points[0][2], elbow != 0, elbow);
    // The start is moved from the anchor towards the end, up to the symbol's outline. With the
    // anchor at (0, 0, 0), the end at (10, 0, 0) and an offset of 2 it is at (2, 0, 0). The elbow
    // lies along the x axis of the plane, and a negative length puts it on the opposite side.
    const dmdVector end(points[0]);
    (anchor_ + startOffset_ * unit(end - anchor_)).store(points[1]);
    (anchor_ + elbow * dmdVector(frame_.xAxis)).store(points[2]);
    hasElbow = elbow != 0;
    // This is the value for files without leader records. With such records, the host is asked for
    // the arrow type of this leader.
    hostArrow = isForced ? kNoHostArrow : 0;
    if (dtarnFileHasLeaderRecords(job_)) ZemDtlattachArrowtypeGet(leader, &hostArrow);
    dtarnMarkupAddPlanarLeader(job_, markup_, line, frame_, forcesToPlane_, textHeight_);
  }

  dtarnFile* const job_;
  const dtarnModel* const model_;
  dvfMarkup* const markup_;
  const ZemModelitem* const symbol_;
  const ZemDtlsyminstdata data_;
  const double textHeight_;
  // Must be declared before forcesToPlane_, whose initialiser reads it: members are initialised in
  // the order of their declaration.
  const bool isOnScreen_;
  const bool forcesToPlane_;

  bool usesSection_ = false;
  // The point at which the symbol stands. For a symbol on the screen, placeOnScreen makes it
  // relative to the size of the screen.
  dmdVector anchor_ = {0, 0, 0};
  // Symbols on the screen keep these default axes, since only placeOnPlane reads a frame.
  ZemPlaneFrame frame_ = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, 0}};
  double startOffset_ = 0;  // distance of the leaders' ends from the anchor
};

// Each early return skips just this symbol. Everything up to the setup only reads from the host,
// so there is nothing to release until the markup exists.
void convert(dtarnFile* job, const ZemModelitem* symbol) {
  const bool isTarget = isDatumTarget(symbol);
  int security = 0;
  if (ZemAnnotationSecuritymarkingGet(symbol, &security) != 0) security = 0;
  if (!dtarnAnnotationIsDue(job, symbol, "Symbol", security != 0)) return;
  monitorColour("Got Symbol %d\n", symbol->id);
  dtarnAnnotationElement element;
  if (!dtarnAnnotationElementFind(symbol, "Symbol instance", &element)) return;
  ZemDtlsyminstdata data = nullptr;
  if (ZemDtlsyminstDataGet(symbol, 0, &data) != 0) {
    dpgWarning(1, "ZemDtlsyminstDataGet failed for Symbol %d\n", symbol->id);
    return;
  }
  ZemAnnotationPlane plane = {};
  if (int status = ZemDtlsyminstdataPlaneGet(data, &plane)) {
    dpgWarning(1, "ZemDtlsyminstdataPlaneGet failed for Symbol %d (error %d)\n", symbol->id,
               status);
    return;
  }
  if (plane.id < 0) {
    dpgWarning(1, "Got Symbol without annotation plane: Symbol %d is missing\n", symbol->id);
    return;
  }
  dtarnAnnotationSetup setup;
  dvfMarkup* markup =
      dtarnFileSetupAnnotation(job, isTarget ? DVF_MARKUP_DATUM_TARGET : DVF_MARKUP_SYMBOL, symbol,
                               plane, element, nullptr, &setup);
  if (!markup) return;
  // Replaces the height that the setup has chosen. This must happen before the conversion, because
  // the SymbolConverter copies the height when it is created.
  setup.text.height = dtarnSymbolGetTextHeight(job, data, 1);
  if (!dtarnFileConvertDtlsyminst(job, markup, symbol, data, setup)) {
    // The markup hasn't been added to the structure node yet, so it still belongs to this
    // function.
    dvfMarkupDelete(markup);
    monitorColour("dtarnFileConvertDtlsyminst failed convert symbol instance %d\n", symbol->id);
    dpgWarning(1, "Symbol %d is missing, as it can't be converted\n", symbol->id);
    return;
  }
  dtarnMarkupSetIds(job->model, markup, "B", symbol->id, element);
  dtarnMarkupSetDesignation(markup, element, "Symbol", symbol->id);
  constexpr int kSecuritySymbol = 1;
  if (dvfMarkupDrawType(markup) == DVF_MARKUP_SCREEN && element.item.id < 0 &&
      security == kSecuritySymbol) {
    // Adds a flag and keeps the bits of the kind that are already set.
    markup->kind |= DVF_MARKUP_SECURITY;
    monitorColour("Got Security Symbol: %d\n", symbol->id);
  }
  dvfAssemblyAddAnnotation(job->file, job->model->node, markup);
}

}  // namespace

// Leaves the markup with the caller, whatever the result. A converter serves one symbol only,
// because its anchor and offset change during the conversion.
bool dtarnFileConvertDtlsyminst(dtarnFile* job, dvfMarkup* markup, const ZemModelitem* symbol,
                                ZemDtlsyminstdata data, const dtarnAnnotationSetup& setup) {
  return SymbolConverter(job, markup, symbol, data, setup).convert();
}

// Take a standard height of 10. A fixed symbol gets 0.6 * 10 = 6, as does one whose definition
// can't be read. A relative one of height 20 gets 12, and a variable one of height 5, below the
// standard, gets 3. A variable one of height 20 whose definition has height 4 gets 0.6 * 10 / 4 *
// 20 = 30.
double dtarnSymbolGetTextHeight(const dtarnFile* job, ZemDtlsyminstdata data, double smallest) {
  constexpr double kFactor = 0.6;
  const double standard = job->model->textHeight;
  ZemModelitem definition = {};
  ZemDtlsymdefdata definitionData = nullptr;
  int type = ZEM_SYMBOL_HEIGHT_FIXED;
  if (ZemDtlsyminstdataDefGet(data, &definition) != 0 ||
      ZemDtlsymdefDataGet(&definition, &definitionData) != 0 ||
      ZemDtlsymdefdataHeighttypeGet(definitionData, &type) != 0 ||
      type == ZEM_SYMBOL_HEIGHT_FIXED) {
    return kFactor * standard;
  }
  double height = 0;
  if (ZemDtlsyminstdataScaledheightGet(data, &height) != 0) height = standard;
  if (type == ZEM_SYMBOL_HEIGHT_RELATIVE || standard > height) return kFactor * height;
  double ofDefinition = 0;
  // The negated comparison also rejects a height that isn't a number. With a `smallest` of 0 or
  // more, it keeps the division below from dividing by 0.
  if (ZemDtlsymdefdataScaledheightGet(definitionData, &ofDefinition) != 0 ||
      !(ofDefinition > smallest)) {
    return height;
  }
  return kFactor * standard / ofDefinition * height;
}

int dtarnFileConvertSymbol(const ZemModelitem* symbol, int, void* job) {
  return dtarnVisitAnswer([=] { convert(static_cast<dtarnFile*>(job), symbol); });
}
