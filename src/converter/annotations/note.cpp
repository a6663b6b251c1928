#include "converter/annotations/note.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "converter/annotations/host_drawing.h"
#include "converter/annotations/item.h"
#include "converter/annotations/leader.h"
#include "converter/annotations/note_text.h"
#include "converter/annotations/reference.h"
#include "converter/annotations/setup.h"
#include "converter/annotations/text_codes.h"
#include "converter/annotations/text_symbols.h"
#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/client/host_handle.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "driver/dvcon/progress.h"
#include "foundation/dpg/attributes.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/text.h"
#include "foundation/dpg/value.h"
#include "foundation/drcp/recipe.h"
#include "geometry/dmd/vec3.h"
#include "geometry/dmd/vector.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/shapes/coordinates.h"
#include "structure/dvf/shapes/shape_add.h"

namespace {

// The leaders of a note are lines from its text to items of the model. These are the items, and the
// types of the arrows that point at them.
struct Leaders {
  dtarnHostArray<int> arrows;
  ZemSelection* selections = nullptr;

  Leaders(const ZemModelitem* note, ZemNotePlacement placement) {
    const int status = ZemNoteAttachLeadersGet(placement, &arrows.data, &selections);
    if (status == 0 && arrows.measure()) return;
    arrows.count = 0;
    if (status != 0 && status != ZEM_TK_E_NOT_FOUND) {
      dpgWarning(1, "Leaders of Note %d are missing (err = %d)\n", note->id, status);
    }
  }
  Leaders(const Leaders&) = delete;
  Leaders& operator=(const Leaders&) = delete;
  ~Leaders() {
    if (selections) ZemSelectionarrayFree(&selections);
  }
};

// Returns whether the note's text contains another annotation, such as a dimension. The host draws
// such notes better than a text can show them.
bool hasTessellatedCallout(const ZemModelitem* note) {
  dtarnHostArray<ZemTextLine> lines;
  if (ZemAnnotationLinesCollect(note, &lines.data) != 0 || !lines.measure()) return false;
  for (int i = 0; i < lines.count; i++) {
    dtarnHostArray<ZemTextRun> runs;
    const int status = ZemAnnotationlineTextsCollect(lines.data[i], &runs.data);
    if (status != 0 || !runs.measure()) {
      dpgWarning(1, "ZemAnnotationlineTextsCollect failed for line %d of Note %d - error %d\n",
                 i + 1, note->id, status);
      return false;
    }
    for (int k = 0; k < runs.count; k++) {
      int kind = -1;
      ZemModelitem item = {};
      if (ZemAnnotationtextCalloutGet(runs.data[k], &kind, &item) != 0) continue;
      if (kind == ZEM_CALLOUT_DIMENSION || kind == ZEM_CALLOUT_REF_DIMENSION ||
          kind == ZEM_CALLOUT_GTOL || kind == ZEM_CALLOUT_SYMBOL || kind == ZEM_CALLOUT_FINISH) {
        return true;
      }
    }
  }
  return false;
}

// The four corners of the note's text, as the host lays it out.
struct Envelope {
  dmdVector topLeft, topRight, bottomLeft, bottomRight;
  int firstLine = 0;  // number of the first line that the host knows
};

class NoteConverter {
 public:
  NoteConverter(dtarnFile* job, const ZemModelitem* note)
      : job_(job), model_(job->model), note_(note) {}
  NoteConverter(const NoteConverter&) = delete;
  NoteConverter& operator=(const NoteConverter&) = delete;
  ~NoteConverter() {
    if (markup_) dvfMarkupDelete(markup_);
  }

  void convert() {
    if (ZemAnnotationSecuritymarkingGet(note_, &security_) != 0) security_ = 0;
    if (!dtarnAnnotationIsDue(job_, note_, "Note", security_ != 0)) return;
    dvconProgressUpdate();
    monitorDetail("dtarnFileConvertNote id %d, owner %d\n", note_->id, model_->runningFeatureId);
    if (!dtarnAnnotationElementFind(note_, "note", &element_)) return;
    if (ZemNotePlacementGet(note_, &placement_.data) != 0) {
      dpgWarning(1, "ZemNotePlacementGet failed in dtarnFileConvertNote\n");
      return;
    }
    usesSection_ = dtarnAnnotationUsesSection(note_, "dtarnFileConvertNote");
    if (!createMarkup() || !makeContent()) return;
    setAttributes();
    dvfAssemblyAddAnnotation(job_->file, model_->node, markup_);
    markup_ = nullptr;
  }

 private:
  uint32_t drawType() const { return dvfMarkupDrawType(markup_); }

  // ---- The markup

  bool createMarkup() {
    int status = ZemNoteAttachPlaneGet(placement_.data, &plane_);
    hasPlane_ = status == 0 && plane_.id >= 0;
    if (status != 0 && status != ZEM_TK_E_NOT_FOUND) {
      dpgWarning(1, "The plane of Note %d isn't known, so the note counts as floating (err = %d)\n",
                 note_->id, status);
    }
    if (!hasPlane_) {
      if (!(job_->annotationFlags & DTARN_FLOAT_NOTE)) return false;
      char16_t name[ZEM_NAME_SIZE] = {};
      markup_ = dvfAnnotationCreate();
      if (ZemModelitemNameGet(note_, name) == 0) {
        dpgAttrListSetName(&markup_->attributes, dtarnNarrow(name).c_str());
      }
      element_ = {};
      setup_.text.height = model_->textHeight;
      setup_.text.width = kTextWidth * setup_.text.height;
      return true;
    }
    dtarnOwnedTextStyle style;
    status = ZemNoteTextStyleGet(note_, &style.data);
    if (status != 0) {
      style.data = nullptr;
      if (status != ZEM_TK_E_NOT_FOUND) {
        dpgWarning(1, "ZemNoteTextStyleGet failed in dtarnFileConvertNote (err %d)\n", status);
      }
    }
    markup_ = dtarnFileSetupAnnotation(job_, DVF_MARKUP_NOTE, note_, plane_, element_, style.data,
                                       &setup_);
    return markup_ != nullptr;
  }

  bool makeContent() {
    readPlane();  // without a plane, the note can't take the host's drawing
    const bool isOnScreen = drawType() == DVF_MARKUP_SCREEN;
    if (isOnScreen) readScreenPosition();
    const bool isDrawn = isDrawnByHost();
    if (!isDrawn || job_->convPMISemantic) {
      if (!dtarnNoteGetText(job_, note_, markup_, &setup_.text, &text_) || text_.lineCount == 0) {
        return false;
      }
      if (job_->convPMISemantic) {
        dpgValueListSet(&markup_->properties, "value", dpgValueCreateString(text_.text.c_str()));
      }
    }
    if (!isOnScreen) readPosition();
    if (hasPlane_) {
      addLeaders(isDrawn);
    } else {
      addFloatingLeaders();
    }
    if (!isDrawn) {
      writeText();
    } else if (!isOnScreen && (!hasLeaders_ || dtarnFileHasLeaderRecords(job_))) {
      dtarnMarkupSetPoint(markup_, position_);  // on the screen the drawing has set it
    }
    return true;
  }

  bool isDrawnByHost() {
    if (drawType() == DVF_MARKUP_FLOATING) return false;
    const bool isOnScreen = drawType() == DVF_MARKUP_SCREEN;
    const bool isWanted = isOnScreen ? job_->useTarnScreenNoteTess : job_->useTarnPlanarNoteTess;
    if (!isWanted && !(drcpFileGetInteger(job_->file->recipe->adapter, "ForceNoteLumoTess", 1) &&
                       hasTessellatedCallout(note_))) {
      return false;
    }
    if (isOnScreen && hasScreenPosition_) {  // in the units of the screen
      markup_->kind |= DVF_MARKUP_HAS_POINT;
      markup_->point[0] = position_.x * kScreenWidth;
      markup_->point[1] = position_.y * kScreenHeight;
    }
    return dtarnFileAnnotationTessellate(job_, markup_, note_) == 0;
  }

  // ---- Where it stands

  void readScreenPosition() {
    double x = 0, y = 0, z = 0;
    const int status = ZemNoteAttachFreeGet(placement_.data, &x, &y, &z);
    hasScreenPosition_ = status == 0;
    if (status != 0) {
      x = y = 0;
      dpgWarning(1, "ZemNoteAttachFreeGet failed for screen note %d (err %d)\n", note_->id, status);
    }
    position_ = {x / kScreenWidth, y / kScreenHeight, 0};
  }

  void readPosition() {
    double length = 0, direction[3] = {};
    if (ZemNoteAttachNormtanleaderGet(placement_.data, &length, direction) == 0) {
      dtarnModelPlaceDirection(model_, direction);
      normalLeader_ = length * dmdVector(direction);
      hasNormalLeader_ = squaredLength(normalLeader_) > 0;
      monitorDetail("Normal Leader-line %d: %g (%g %g %g)\n", note_->id, length, direction[0],
                    direction[1], direction[2]);
    }
    double point[3];
    isOnItem_ = ZemNoteAttachOnitemGet(placement_.data, &carrier_) == 0 &&
                dtarnSelectionGetModelPoint(job_, carrier_, point);
    if (!isOnItem_) readFreePosition(point);
    dtarnModelPlacePoint(model_, point);
    position_ = dmdVector(point);
  }

  // Reads the position of a note that isn't attached to any item. The host gives this position
  // relative to the bounding box of everything that the model shows.
  void readFreePosition(double point[3]) {
    if (!model_->noteFlag) {
      ZemPoint3d corners[2] = {};
      if (ZemSolidDispoutlineGet(model_->model, corners) != 0) {
        dpgWarning(1, "ZemSolidDispoutlineGet failed in dtarnFileConvertNote\n");
      } else {
        std::copy_n(corners[0], 3, model_->outline);
        std::copy_n(corners[1], 3, model_->outline + 3);
        model_->noteFlag = 1;
        monitorDetail("Got outline (%g %g %g) (%g %g %g)\n", corners[0][0], corners[0][1],
                      corners[0][2], corners[1][0], corners[1][1], corners[1][2]);
      }
    }
    double parts[3] = {};
    const int status = ZemNoteAttachFreeGet(placement_.data, &parts[0], &parts[1], &parts[2]);
    if (status != 0) {
      std::fill_n(parts, 3, 0);
      dpgWarning(1, status == ZEM_TK_E_NOT_FOUND
                        ? "ZemNoteAttachFreeGet : The note attachment does not contain a free "
                          "attachment\n"
                        : "ZemNoteAttachFreeGet failed in dtarnFileConvertNote\n");
    }
    for (int i = 0; i < 3; i++) {
      point[i] = model_->outline[i] + parts[i] * (model_->outline[3 + i] - model_->outline[i]);
    }
  }

  // Reads the plane of a note that lies in one. If the host doesn't know the plane, the note
  // becomes a floating one, which always faces the viewer.
  void readPlane() {
    if (drawType() != DVF_MARKUP_PLANAR) return;
    const int status = dtarnAnnotationPlaneGetFrame(model_, plane_, &frame_);
    if (status == 0) {
      dtarnMarkupSetNormal(markup_, frame_.normal);
      return;
    }
    dpgWarning(1, "ZemAnnotationplanePlaneGet failed in dtarnFileConvertNote (err %d)\n", status);
    markup_ = dtarnMarkupMakeFloating(markup_);
  }

  // ---- Leaders

  // A leader is a line from the note to an item of the model. Gives the point on the model at which
  // it ends. Returns false when the host can't tell.
  bool getLeaderPoint(ZemSelection selection, double point[3]) {
    if (!dtarnSelectionGetModelPoint(job_, selection, point)) return false;
    dtarnModelPlacePoint(model_, point);
    return true;
  }

  void addFloatingLeaders() {
    const Leaders leaders(note_, placement_.data);
    for (int i = 0; i < leaders.arrows.count; i++) {
      const ZemSelection selection = leaders.selections[i];
      double ends[2][3];
      if (!getLeaderPoint(selection, ends[0])) {
        dtarnFileMarkupAddReference(job_, markup_, selection, true, usesSection_);
        continue;
      }
      monitorDetail("Leader-line %d: %d (%g %g %g)\n", note_->id, leaders.arrows.data[i],
                    ends[0][0], ends[0][1], ends[0][2]);
      if (hasNormalLeader_) position_ = dmdVector(ends[0]) + normalLeader_;
      position_.store(ends[1]);
      dtarnMarkupAddFloatingLeader(job_, markup_, selection, leaders.arrows.data[i], ends,
                                   usesSection_);
    }
  }

  void addLeaders(bool isDrawn) {
    const Leaders leaders(note_, placement_.data);
    hasLeaders_ = leaders.arrows.count > 0;
    if (hasLeaders_) readElbow();
    for (int i = 0; i < leaders.arrows.count; i++) {
      const ZemSelection selection = leaders.selections[i];
      if (isDrawn && !dtarnFileHasLeaderRecords(job_)) {  // the host has drawn the leaders, too
        dtarnFileMarkupAddReference(job_, markup_, selection, true, usesSection_);
      } else {
        addLeader(selection, leaders.arrows.data[i]);
      }
    }
    if (!hasElbow_) return;
    position_ = elbow_;
    if (!setup_.text.horizontal) setup_.text.horizontal = elbowSide();
  }

  // Reads whether the note has an elbow, a short line between the leaders and the text, and where
  // it is.
  void readElbow() {
    double length = 0, direction[3] = {};
    if (ZemNoteElbowlengthGet(note_, &length, direction) != 0 || !(length > 0)) return;
    dtarnModelPlaceDirection(model_, direction);
    elbowDirection_ = dmdVector(direction);
    elbow_ = position_ - length * elbowDirection_;
    hasElbow_ = true;
    monitorDetail("Got elbow %g (%g %g %g) : (%g %g %g) -> (%g %g %g)\n", length, direction[0],
                  direction[1], direction[2], position_.x, position_.y, position_.z, elbow_.x,
                  elbow_.y, elbow_.z);
  }

  // An elbow is a short line between the text and its leaders. Returns how a text with an elbow is
  // justified: 'l' if the elbow meets its left side, 'r' if it meets its right side.
  char elbowSide() const {
    const bool isBehind = dot(dmdVector(frame_.xAxis), elbowDirection_) > 0;
    return isBehind != setup_.text.isMirrored ? 'r' : 'l';
  }

  void addLeader(ZemSelection selection, int hostArrow) {
    dtarnLeader leader = {{}, hasElbow_, selection, hostArrow};
    if (!getLeaderPoint(selection, leader.points[0])) return;
    position_.store(leader.points[1]);
    elbow_.store(leader.points[2]);
    monitorDetail("Leader-line %d: %d (%g %g %g)\n", note_->id, hostArrow, leader.points[0][0],
                  leader.points[0][1], leader.points[0][2]);
    const bool projects = setup_.forcesToPlane && drawType() == DVF_MARKUP_PLANAR;
    if (hostArrow == 0) {
      double end[3];
      vec3::copy(end, leader.points[0]);
      if (projects) dtarnProjectToPlane(end, frame_.origin, frame_.normal);
      if (isSame(end, leader.points[1])) leader.hostArrow = kNoHostArrow;
    }
    dtarnMarkupAddPlanarLeader(job_, markup_, leader, frame_, projects, setup_.text.height);
  }

  static bool isSame(const double a[3], const double b[3]) {
    constexpr double kRounding = 8.881784197001252e-16;  // four units in the last place of 1
    for (int i = 0; i < 3; i++) {
      if (std::fabs(a[i] - b[i]) > kRounding) return false;
    }
    return true;
  }

  // ---- Text

  void writeText() {
    const std::string coded = dtarnTextPropsFormatCodes(setup_.text, text_.text);
    monitorDetail("%s Note %d AE %d Size %g x %g (%g,%g,%g) [%s]\n",
                  drawType() == DVF_MARKUP_PLANAR ? "Pln" : "Flt", note_->id, element_.item.id,
                  setup_.text.height, setup_.text.width, position_.x, position_.y, position_.z,
                  coded.c_str());
    if (drawType() == DVF_MARKUP_FLOATING) {
      setFloatingText(hasPlane_ ? coded : kCodeStart + text_.text);
    } else if (drawType() == DVF_MARKUP_SCREEN) {
      writeScreenText(coded);
    } else {
      writePlanarText(coded);
    }
  }

  void setFloatingText(const std::string& text) {
    constexpr uint32_t kMiddleLeft = 2, kTopLeft = 1, kMiddleRight = 8, kTopRight = 7;
    constexpr uint32_t kAtNormalLeader = 11;
    const bool isOneLine = text_.lineCount == 1;
    uint32_t anchor = isOneLine ? kMiddleLeft : kTopLeft;
    if (hasPlane_ && setup_.text.horizontal == 'r') anchor = isOneLine ? kMiddleRight : kTopRight;
    if (!hasPlane_ && hasNormalLeader_) anchor = kAtNormalLeader;
    markup_->kind = (markup_->kind & ~DVF_MARKUP_ANCHOR) | anchor << DVF_MARKUP_ANCHOR_SHIFT;
    dvfAnnotationSetName(markup_, text.c_str());
    dtarnMarkupSetPoint(markup_, position_);
  }

  void writeScreenText(const std::string& text) {
    dtarnMarkupSetPoint(markup_, position_);
    ZemPlaneFrame screen = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {}};
    if (!dtarnMarkupHasTextAsLines(job_, markup_)) {
      addTextRecord(text, position_, screen.xAxis, screen.yAxis, setup_.text.angle,
                    dtarnTextPropsGetAnchor(setup_.text));
      return;
    }
    constexpr double kUnit = 1 / kScreenWidth;
    double along[3], up[3];
    dtarnTextPropsGetAxes(setup_.text, screen, along, up);
    vec3::scale(along, setup_.text.width * kUnit);
    vec3::scale(up, setup_.text.height * kUnit);
    const double width =
        dtarnTextMeasure(text, setup_.text.width * kUnit, setup_.text.height * kUnit).width;
    const double left = setup_.text.horizontal == 'c'   ? -width / 2
                        : setup_.text.horizontal == 'r' ? -width
                                                        : 0;
    const double start[3] = {left, up[1] / 2, 0};
    dtarnMarkupDrawText(job_, markup_, text, start, along, up);
  }

  void writePlanarText(const std::string& text) {
    dtarnMarkupSetPoint(markup_, position_);
    double along[3], up[3];
    dtarnTextPropsGetAxes(setup_.text, frame_, along, up);
    Envelope envelope = {position_, position_, position_, position_};
    const bool hasEnvelope = readEnvelope(&envelope);
    if (!dtarnMarkupHasTextAsLines(job_, markup_)) {
      if (hasElbow_) setup_.text.horizontal = elbowSide();
      constexpr uint32_t kBottomLeft = 3;
      const uint32_t anchor = isOnItem_ ? kBottomLeft : dtarnTextPropsGetAnchor(setup_.text);
      addTextRecord(text, anchorPoint(envelope, anchor), along, up, 0, anchor);
      return;
    }
    dmdVector start = hasEnvelope ? startPoint(envelope, text, along, up)
                                  : position_ + 0.5 * setup_.text.height * dmdVector(up);
    vec3::scale(along, setup_.text.width);
    vec3::scale(up, setup_.text.height);
    constexpr double kAboveLetters = 0.2;  // relative to the height of a cell
    start = start + kAboveLetters * dmdVector(up);
    double corner[3];
    start.store(corner);
    dtarnMarkupDrawText(job_, markup_, text, corner, along, up);
  }

  // Adds the text to the annotation as characters, not as lines. `along` and `up` are the text's
  // directions, unit vectors in the model or on the screen.
  void addTextRecord(const std::string& text, const dmdVector& at, const double along[3],
                     const double up[3], double angle, uint32_t anchor) {
    double point[3], axes[2][3], height = setup_.text.height;
    at.store(point);
    vec3::copy(axes[0], along);
    vec3::copy(axes[1], up);
    if (drawType() != DVF_MARKUP_SCREEN) {
      height *= job_->file->scale;
      dvfFileScalePoint(job_->file, point);
      for (double* axis : axes) dvfFileConvertDirection(job_->file, axis);
    }
    dvfMarkupText* record = dvfMarkupTextCreate();
    dvfMarkupTextSetString(record, text.c_str());
    std::copy_n(point, 3, record->point);
    std::copy_n(axes[0], 3, record->axisX);
    std::copy_n(axes[1], 3, record->axisY);
    record->height = static_cast<float>(height);
    record->rotation = static_cast<float>(angle);
    record->anchor = anchor;
    record->appearance = job_->file->context.appearance;
    dvfMarkupAddText(markup_, record);
  }

  // ---- The host's layout of the text

  bool readLine(int line, dmdVector corners[4]) const {
    ZemPoint3d points[4] = {};
    if (ZemNoteLineEnvelopeGet(note_, line, points) != 0) return false;
    for (int i = 0; i < 4; i++) {
      dtarnModelPlacePoint(model_, points[i]);
      corners[i] = dmdVector(points[i]);
    }
    return true;
  }

  // Reads the four corners of the note's text. Lines at its beginning or end are left out if the
  // host can't tell their position. Returns false after a warning when the host can't tell the
  // position of any line.
  bool readEnvelope(Envelope* envelope) const {
    dmdVector corners[4];
    int first = 0, last = text_.lineCount - 1;
    while (first <= last && !readLine(first, corners)) first++;
    if (first > last) {
      dpgWarning(1, "Call to ZemNoteLineEnvelopeGet failed for note %d - %d\n", note_->id,
                 text_.lineCount);
      return false;
    }
    *envelope = {corners[0], corners[1], corners[2], corners[3], first};
    monitorDetail("Envelope: %d (%g %g %g) (%g %g %g) : loc (%g %g %g)\n", first, corners[0].x,
                  corners[0].y, corners[0].z, corners[1].x, corners[1].y, corners[1].z, position_.x,
                  position_.y, position_.z);
    while (last > first && !readLine(last, corners)) last--;
    if (last > first) {
      envelope->bottomLeft = corners[2];
      envelope->bottomRight = corners[3];
    }
    return true;
  }

  // Returns one of nine points of the text's outline: its corners, the middles of its sides or its
  // centre. `anchor` is 1 to 9 and counts these points in columns, from the top left.
  static dmdVector anchorPoint(const Envelope& e, uint32_t anchor) {
    const double right = 0.5 * ((anchor - 1) / 3), down = 0.5 * ((anchor - 1) % 3);
    const dmdVector top = e.topLeft + right * (e.topRight - e.topLeft);
    const dmdVector bottom = e.bottomLeft + right * (e.bottomRight - e.bottomLeft);
    return top + down * (bottom - top);
  }

  // Returns the top left corner for a text that is drawn in our own font, which isn't as wide as
  // the host's. So one side of the text must move. A justified text keeps its position on the side
  // to which it is justified. Any other text keeps it on the side of its leaders, the lines from
  // the text to items of the model.
  dmdVector startPoint(const Envelope& e, const std::string& text, const double along[3],
                       const double up[3]) const {
    const char side = setup_.text.horizontal;
    const bool isNearRight =
        squaredLength(e.topRight - position_) < squaredLength(e.topLeft - position_);
    const double share = side == 'c' ? 0.5 : side == 'r' || (!side && isNearRight) ? 1 : 0;
    constexpr double kLineHeight = 0.8;  // of the lines that the host doesn't know
    const double width = dtarnTextMeasure(text, setup_.text.width, setup_.text.height).width;
    return e.topLeft + share * (e.topRight - e.topLeft) - share * width * dmdVector(along) +
           kLineHeight * e.firstLine * setup_.text.height * dmdVector(up);
  }

  // ---- What it carries

  void setAttributes() {
    dtarnMarkupSetIds(model_, markup_, "N", note_->id, element_);
    if (model_->featureIdString && !dpgAttrListGetFId(&markup_->attributes)) {
      dpgAttrListSetFId(&markup_->attributes, model_->featureIdString);
    }
    if (isOnItem_) dtarnFileMarkupAddReference(job_, markup_, carrier_, true, usesSection_);
    dtarnMarkupSetDesignation(markup_, element_, "Note", note_->id);
    constexpr int kSecurityNote = 1;
    if (drawType() == DVF_MARKUP_SCREEN && element_.item.id < 0 && security_ == kSecurityNote) {
      markup_->kind |= DVF_MARKUP_SECURITY;
      monitorDetail("Got Security Note: %d\n", note_->id);
    }
    addUrl();
  }

  void addUrl() {
    char16_t* wide = nullptr;
    const int status = ZemNoteURLWstringGet(note_, &wide);
    if (status != 0) {
      dpgWarning(1, "Call to ZemNoteURLWstringGet failed - error %d\n", status);
      return;
    }
    const std::string url = dtarnTextNarrow(wide);
    if (wide) ZemWstringFree(wide);
    if (url.empty()) return;
    monitorDetail("Note URL [%s]\n", url.c_str());
    dpgAttrListAddUrl(&markup_->attributes, url.c_str());
  }

  dtarnFile* const job_;
  dtarnModel* const model_;
  const ZemModelitem* const note_;

  int security_ = 0;
  bool usesSection_ = false;
  dtarnAnnotationElement element_;
  dtarnOwnedPlacement placement_;
  ZemAnnotationPlane plane_ = {};
  bool hasPlane_ = false;
  ZemPlaneFrame frame_ = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, 0}};
  dtarnAnnotationSetup setup_;
  dvfMarkup* markup_ = nullptr;  // null once the node owns it
  dtarnNoteText text_;

  dmdVector position_ = {0, 0, 0};  // for a note on the screen: relative to the screen's size
  bool hasScreenPosition_ = false;
  bool isOnItem_ = false;
  ZemSelection carrier_ = nullptr;
  bool hasNormalLeader_ = false;
  dmdVector normalLeader_ = {0, 0, 0};
  bool hasLeaders_ = false;
  bool hasElbow_ = false;
  dmdVector elbow_ = {0, 0, 0};  // the end of the elbow at the text
  dmdVector elbowDirection_ = {0, 0, 0};
};

}  // namespace

void dtarnFileConvertNote(dtarnFile* job, const ZemModelitem* note) {
  NoteConverter(job, note).convert();
}
