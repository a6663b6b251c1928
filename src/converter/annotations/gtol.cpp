#include "converter/annotations/gtol.h"

#include <cmath>
#include <numbers>
#include <string>
#include <utility>

#include "converter/annotations/gtol_attachment.h"
#include "converter/annotations/gtol_text.h"
#include "converter/annotations/host_drawing.h"
#include "converter/annotations/item.h"
#include "converter/annotations/leader.h"
#include "converter/annotations/reference.h"
#include "converter/annotations/setup.h"
#include "converter/annotations/text_codes.h"
#include "converter/annotations/text_symbols.h"
#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/client/host_handle.h"
#include "converter/client/visit_action.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/models/datum_label.h"
#include "converter/models/feature.h"
#include "driver/dvcon/progress.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/text.h"
#include "foundation/dpg/value.h"
#include "geometry/dmd/vector.h"
#include "mesh/dot/primitive.h"
#include "structure/dvf/file_attributes.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/shapes/shape_add.h"

namespace {

// A text beside the frame of a tolerance, and its position: the lower left end of its first line.
struct SideText {
  std::string text;  // "" for none
  dmdVector position = {0, 0, 0};
};

class GtolConverter {
 public:
  GtolConverter(dtarnFile* job, const ZemModelitem* gtol)
      : job_(job), model_(job->model), gtol_(gtol) {}
  GtolConverter(const GtolConverter&) = delete;
  GtolConverter& operator=(const GtolConverter&) = delete;
  ~GtolConverter() {
    if (markup_) dvfMarkupDelete(markup_);
  }

  void convert() {
    dvconProgressUpdate();
    if (!dtarnAnnotationIsReferenced(job_, gtol_, "GTol")) return;
    const dtarnGtolAttachment attachment(gtol_);
    if (!isForLabel(attachment) && dtarnFileAnnotationDefer(job_, gtol_)) return;
    if (dtarnGtolAttributesGet(gtol_) & DTARN_GTOL_DRAWING_ONLY) {
      dpgWarning(1, "Gtol [%d] is displayed only for Drawing, skipping conversion\n", gtol_->id);
      return;
    }
    attachType_ = attachment.type;
    if (attachType_ < 0) {
      if (attachment.handle.data) {
        warnOfCall("ZemGtolAttachTypeGet", attachment.status);
      } else if (attachment.status != ZEM_TK_E_NOT_FOUND) {
        warnOfCall("ZemGtolAttachGet", attachment.status);
      }
      return;
    }
    monitorDetail("GTol %d: Attach type %d \n", gtol_->id, attachType_);
    if (!dtarnGtolFindPlace(job_, gtol_, attachment, &place_)) return;
    if (attachType_ == ZEM_GTOL_ON_DATUM && place_.carrier.type != ZEM_ITEM_SET_DATUM_TAG) {
      leaveToDatum();
      return;
    }
    if (!createMarkup() || !makeContent()) return;
    dtarnMarkupSetIds(model_, markup_, "G", gtol_->id, element_);
    dtarnMarkupSetDesignation(markup_, element_, "gtol", gtol_->id);
    dvfAssemblyAddAnnotation(job_->file, model_->node, std::exchange(markup_, nullptr));
  }

 private:
  void warnOfCall(const char* function, int status) const {
    dpgWarning(1, "%s failed for gtol %d (error %d)\n", function, gtol_->id, status);
  }

  // Returns whether the tolerance is attached to a datum that has no datum tag, an annotation with
  // its letter. The label of such a datum shows the tolerance. All labels are made before the saved
  // views (combined states) are converted, so this tolerance can't be converted later with such a
  // view.
  static bool isForLabel(const dtarnGtolAttachment& attachment) {
    ZemModelitem datum = {};
    return attachment.type == ZEM_GTOL_ON_DATUM &&
           ZemGtolAttachOnDatumGet(attachment.handle.data, &datum) == 0 &&
           datum.type != ZEM_ITEM_SET_DATUM_TAG;
  }

  void leaveToDatum() {
    if (!dtarnAnnotationIsActive(gtol_, "dtarnFileVisitGtol")) return;
    text_ = dtarnGtolBuildText(gtol_);
    if (!text_.text.empty()) {
      model_->record<dtarnDatumGtols>().list.push_back({wholeText(), place_.carrier.id});
    }
  }

  // ---- The markup

  bool createMarkup() {
    if (place_.plane.id < 0) {
      if (!(job_->annotationFlags & DTARN_FLOAT_GTOL)) return false;
      markup_ = dvfAnnotationCreate();
      markup_->kind |= DVF_MARKUP_TOLERANCE;
      dvfFileDeleteAttributeValue(job_->file, job_->attributes[DTARN_ATTR_LAYER]);
      setup_.text.height = model_->textHeight;
      setup_.text.width = kTextWidth * setup_.text.height;
    } else {
      monitorDetail("Annotation Plane ID [%d] \n", place_.plane.id);
      if (!dtarnAnnotationElementFind(gtol_, "gtol", &element_)) return false;
      dtarnOwnedTextStyle style;
      if (ZemGtolTextstyleGet(gtol_, &style.data) != 0) style.data = nullptr;
      markup_ = dtarnFileSetupAnnotation(job_, DVF_MARKUP_TOLERANCE, gtol_, place_.plane, element_,
                                         style.data, &setup_);
      if (!markup_) return false;
    }
    setup_.text.horizontal = 'l';
    usesSection_ = dtarnAnnotationUsesSection(gtol_, "dtarnFileVisitGtol");
    addReferences();
    return true;
  }

  void addReferences() {
    dtarnHostArray<ZemAnnotationReference> references;
    const int status = ZemGtolReferencesGet(gtol_, &references.data);
    if (status != 0 && status != ZEM_TK_E_NOT_FOUND) {
      warnOfCall("ZemGtolReferencesGet", status);
    } else if (references.measure()) {
      dtarnMarkUpAddAnnotationRef(job_, markup_, references.data, references.count, false,
                                  usesSection_);
    }
  }

  bool isPlanar() const { return dvfMarkupDrawType(markup_) == DVF_MARKUP_PLANAR; }

  bool makeContent() {
    const bool isDrawn = isPlanar() && job_->useTarnPlanarAnnotTess &&
                         dtarnFileAnnotationTessellate(job_, markup_, gtol_) == 0;
    if (!isDrawn) {
      text_ = dtarnGtolBuildText(gtol_);
      if (text_.text.empty()) return false;
      giveToDimension();
    }
    if (isPlanar() && job_->convPMISemantic) setCode();
    double point[3];
    std::copy_n(place_.point, 3, point);
    dtarnModelPlacePoint(model_, point);
    point_ = dmdVector(point);

    if (isPlanar()) {
      const int status = dtarnAnnotationPlaneGetFrame(model_, place_.plane, &frame_);
      if (status != 0) {
        dpgWarning(1, "ZemAnnotationplanePlaneGet failed in dtarnFileVisitGtol (err %d)\n", status);
        if (isDrawn) return true;
        markup_ = dtarnMarkupMakeFloating(markup_);
      }
    }
    if (!isPlanar()) return writeFloating();
    dtarnMarkupSetNormal(markup_, frame_.normal);
    if (setup_.forcesToPlane && !isDrawn) {
      dtarnProjectToPlane(point, frame_.origin, frame_.normal);
      point_ = dmdVector(point);
    }
    if (attachType_ == ZEM_GTOL_ON_LEADERS) {
      readElbow();
      addLeaders(!isDrawn || dtarnFileHasLeaderRecords(job_));
      if (!isDrawn && place_.leaders.count > 0) addCircles();
      if (hasElbow_) point_ = elbow_;
    }
    if (!dtarnGtolHangsOn(attachType_)) dtarnMarkupSetPoint(markup_, point_);
    return isDrawn || writePlanar();
  }

  // If the tolerance is attached to a dimension, stores its text with the data of that dimension.
  // The dimension is drawn later and leaves room for this text.
  void giveToDimension() {
    const ZemModelitem& carrier = place_.carrier;
    if (!dtarnGtolHangsOn(attachType_) || text_.frame.empty() ||
        (carrier.type != ZEM_ITEM_DIMENSION && carrier.type != ZEM_ITEM_REF_DIMENSION)) {
      return;
    }
    constexpr double kFrameHeight = 1.3;
    dtarnAnnotationRecord* record = dtarnFileGetAnnotationRecord(
        job_, carrier.type == ZEM_ITEM_DIMENSION ? carrier.id : ~carrier.id);
    if (!record->gtolText.empty()) record->gtolText += '\n';
    record->gtolText += text_.text;
    record->gtolTextHeight = kFrameHeight * setup_.text.height;
    record->gtolTextWidth = setup_.text.width;
    monitorDetail("Dim: id %d, Gtol text [%s]\n", carrier.id, record->gtolText.c_str());
  }

  void setCode() {
    int type = 0;
    const int code = ZemGtolTypeGet(gtol_, &type) == 0 ? dtarnGtolGetCode(type) : -1;
    if (code >= 0) {
      dpgValueListSet(&markup_->properties, "type", dpgValueCreateByte(static_cast<uint8_t>(code)));
    }
  }

  // ---- Leaders

  void readElbow() {
    double length = 0, direction[3] = {};
    if (ZemGtolElbowlengthGet(gtol_, &length, direction) != 0 || length == 0) return;
    dtarnModelPlaceDirection(model_, direction);
    elbow_ = point_ - length * dmdVector(direction);
    hasElbow_ = true;
  }

  // Adds the leaders of the tolerance, and references to the items at which they point. Without
  // `isWhole` only the references are added, because the host has drawn the lines.
  void addLeaders(bool isWhole) {
    for (int i = 0; i < place_.leaders.count; i++) {
      dtarnLeader leader = {{}, hasElbow_, nullptr, 0};
      if (!readLeader(i, &leader)) continue;
      if (!isWhole) {
        dtarnFileMarkupAddReference(job_, markup_, leader.selection, false, usesSection_);
        continue;
      }
      if (!readLeaderPoint(leader.selection, leader.points[0])) continue;
      point_.store(leader.points[1]);
      elbow_.store(leader.points[2]);
      dtarnMarkupAddPlanarLeader(job_, markup_, leader, frame_, setup_.forcesToPlane,
                                 setup_.text.height);
    }
  }

  bool readLeader(int i, dtarnLeader* leader) {
    const int status =
        ZemGtolleaderGet(place_.leaders.data[i], &leader->hostArrow, &leader->selection);
    if (status == 0 && leader->selection) return true;
    dpgWarning(1, "Call to ZemGtolleaderGet failed for gtol %d - %d\n", gtol_->id, status);
    return false;
  }

  bool readLeaderPoint(ZemSelection selection, double point[3]) {
    if (!dtarnSelectionGetModelPoint(job_, selection, point)) return false;
    dtarnModelPlacePoint(model_, point);
    monitorDetail("Leader-line %d: (%g %g %g)\n", gtol_->id, point[0], point[1], point[2]);
    return true;
  }

  // Draws a circle at the end of the leaders, the lines to the model, if the tolerance applies all
  // around the profile. If it applies all over the part, draws two circles.
  void addCircles() {
    // Radius of the inner circle relative to the text height, and of the outer circle relative to
    // the inner one.
    constexpr double kRadius = 0.3, kOuter = 1.5;
    const bool isAllOver = readFlag(ZemGtolAllOverGet, "ZemGtoldataAlloverGet");
    if (!readFlag(ZemGtolAllAroundGet, "ZemGtoldataAllAroundGet") && !isAllOver) return;
    const double radius = kRadius * setup_.text.height;
    addCircle(radius);
    if (isAllOver) addCircle(kOuter * radius);
  }

  bool readFlag(int (*get)(const ZemModelitem*, int*), const char* name) {
    int flag = 0;
    if (int status = get(gtol_, &flag)) {
      dpgWarning(1, "GTol %d: %s failed (error %d)\n", gtol_->id, name, status);
    }
    return flag == 1;
  }

  void addCircle(double radius) {
    constexpr int kSides = 24;
    double points[kSides + 1][3];
    for (int i = 0; i <= kSides; i++) {
      const double angle = 2 * std::numbers::pi * (i % kSides) / kSides;
      (point_ + radius * std::cos(angle) * dmdVector(frame_.xAxis) +
       radius * std::sin(angle) * dmdVector(frame_.yAxis))
          .store(points[i]);
    }
    dtarnFileMarkupAddLeader(job_, markup_, 0, 0, kSides + 1, points, frame_.normal,
                             setup_.text.height);
  }

  // ---- In a plane

  bool writePlanar() {
    double axes[2][3];
    dtarnTextPropsGetAxes(setup_.text, frame_, axes[0], axes[1]);
    along_ = dmdVector(axes[0]);
    up_ = dmdVector(axes[1]);
    dmdVector start = point_;
    if (!readEnvelope(&start)) return false;

    const SideText left = readLeft(), right = readRight();
    const bool hasFirst = !(isFlipped_ ? right : left).text.empty();
    // Our letters can be narrower than the host's, so our frame can be shorter by `slack_` than the
    // host's. These shifts decide on which side of the frame the gap appears.
    const dmdVector slack = slack_ * along_;
    const dmdVector none = {0, 0, 0};
    const dmdVector towardsFrame = hasFirst ? none : isFlipped_ ? slack : -1 * slack;
    drawSide(left, 'r', isFlipped_ ? towardsFrame : none);
    drawSide(right, 'l', isFlipped_ ? none : towardsFrame);
    const std::string frameText = coded(text_.text, 'l');
    const dmdVector corner = start + (hasFirst || isFlipped_ ? slack : none);
    monitorDetail("Creating Gtol: %d %d %d (%g %g %g) [%s]\n", gtol_->id, element_.item.id,
                  place_.plane.id, corner.x, corner.y, corner.z, frameText.c_str());
    dotText* frame = draw(frameText, corner);
    constexpr uint32_t kFrameStyle = 5;
    if (frame) frame->style = kFrameStyle;

    drawTextAt(ZEM_GTOL_TOP);
    drawTextAt(ZEM_GTOL_BOTTOM);
    return true;
  }

  // The frame is the boxes that show the tolerance. Reads where it begins, and how much wider the
  // host draws it than we do (`slack_`). Returns false after a warning when the tolerance has no
  // known position.
  bool readEnvelope(dmdVector* start) {
    double ends[2][3];
    if (int status = ZemGtolLineEnvelopeGet(gtol_, 0, ends[0], ends[1])) {
      warnOfCall("ZemGtolLineEnvelopeGet", status);
      return place_.hasPoint;
    }
    for (double* end : ends) dtarnModelPlacePoint(model_, end);
    monitorDetail("Envelope: (%g %g %g) (%g %g %g)\n", ends[0][0], ends[0][1], ends[0][2],
                  ends[1][0], ends[1][1], ends[1][2]);
    const dmdVector first(ends[0]), last(ends[1]);
    isFlipped_ = place_.hasPoint && squaredLength(point_ - last) < squaredLength(point_ - first);
    if (!text_.hasIndicators) slack_ = length(last - first) - widthOf(coded(text_.frame, 'l'));
    *start = first;
    return true;
  }

  std::string coded(const std::string& text, char side) const {
    dtarnTextProps props = setup_.text;
    props.horizontal = side;
    return dtarnTextPropsFormatCodes(props, text);
  }

  double widthOf(const std::string& text) const {
    return dtarnTextMeasure(text, setup_.text.width, setup_.text.height).width;
  }

  // Draws a text in the annotation plane. `corner` is its top left corner.
  dotText* draw(const std::string& text, const dmdVector& corner) {
    double point[3], axes[2][3];
    corner.store(point);
    (setup_.text.width * along_).store(axes[0]);
    (setup_.text.height * up_).store(axes[1]);
    return dtarnMarkupDrawText(job_, markup_, text, point, axes[0], axes[1]);
  }

  // ---- Texts around the frame

  using Get = int (*)(const ZemModelitem*, char16_t**, double*);

  // Reads a text beside the frame, the boxes that show the tolerance, and the position of this
  // text. `get` is the host's function for this side, and `name` is its name for messages.
  SideText readSide(Get get, const char* name) {
    dtarnOwnedText wide;
    double point[3] = {};
    const int status = get(gtol_, &wide.data, point);
    if (status != 0) {
      if (status != ZEM_TK_E_NOT_FOUND) warnOfCall(name, status);
      return {};
    }
    dtarnModelPlacePoint(model_, point);
    return {dtarnWstringConvertSymbols(wide.data), dmdVector(point)};
  }

  // Returns how much narrower the first line of a text is than its widest line.
  double indentOf(const std::string& text) const {
    const size_t end = text.find(kCodeNewLine);
    return end == std::string::npos ? 0 : widthOf(text) - widthOf(text.substr(0, end));
  }

  void drawSide(const SideText& side, char justification, const dmdVector& shift) {
    if (side.text.empty()) return;
    const std::string text = coded(side.text, justification);
    const double indent = justification == 'r' ? indentOf(text) : 0;
    const dmdVector corner = side.position + shift - indent * along_ + setup_.text.height * up_;
    monitorDetail("Creating Right Text: [%s] , [%g,%g,%g] \n", text.c_str(), corner.x, corner.y,
                  corner.z);
    draw(text, corner);
  }

  SideText readLeft() {
    return readSide(ZemGtolLeftTextAndPositionGet, "ZemGtolLeftTextAndPositionGet");
  }
  SideText readRight() {
    return readSide(ZemGtolRightTextAndPositionGet, "ZemGtolRightTextAndPositionGet");
  }
  // Reads the text above or below the frame, the boxes that show the tolerance. A text that stands
  // in a box itself is a part of the frame and isn't read.
  SideText readTextAt(ZemGtolSide where) {
    if (dtarnGtolTextIsBoxed(gtol_, where)) return {};
    return where == ZEM_GTOL_TOP
               ? readSide(ZemGtolTopTextAndPositionGet, "ZemGtolTopTextAndPositionGet")
               : readSide(ZemGtolBottomTextAndPositionGet, "ZemGtolBottomTextAndPositionGet");
  }

  // Returns the frame together with the texts around it, for a tolerance that faces the viewer.
  std::string wholeText() {
    const auto block = [](const SideText& side) {
      const bool hasLines = side.text.find(kCodeNewLine) != std::string::npos;
      return hasLines ? kCodeRowsOpen + side.text + kCodeRowsClose : side.text;
    };
    std::string whole = text_.text;
    const size_t frame = whole.find(text_.frame);
    if (const std::string right = block(readRight()); !right.empty()) {
      whole.insert(frame + text_.frame.size(), " " + right);
    }
    if (const std::string left = block(readLeft()); !left.empty()) whole.insert(frame, left + " ");
    const std::string top = readTextAt(ZEM_GTOL_TOP).text;
    const std::string bottom = readTextAt(ZEM_GTOL_BOTTOM).text;
    return (top.empty() ? "" : top + "\n") + whole + (bottom.empty() ? "" : "\n" + bottom);
  }

  void drawTextAt(ZemGtolSide where) {
    const bool isTop = where == ZEM_GTOL_TOP;
    const SideText side = readTextAt(where);
    if (side.text.empty()) return;
    if (isTop) monitorDetail("GTol top text [%s]\n", side.text.c_str());
    int code = ZEM_JUSTIFY_RIGHT;
    const int status = isTop ? ZemGtolTopTextHorizJustificationGet(gtol_, &code)
                             : ZemGtolBottomTextHorizJustificationGet(gtol_, &code);
    if (status != 0) code = ZEM_JUSTIFY_RIGHT;
    const char justification = code == ZEM_JUSTIFY_CENTRE  ? 'c'
                               : code == ZEM_JUSTIFY_RIGHT ? 'r'
                                                           : 'l';
    const std::string text = coded(side.text, justification);
    double shift = slack_;
    if (justification != 'l' && text.find(kCodeNewLine) != std::string::npos) {
      shift = -indentOf(text) * (justification == 'c' ? 0.5 : 1);
    }
    const dmdVector corner = side.position + shift * along_ + setup_.text.height * up_;
    monitorDetail(isTop ? "Creating Top Text: [%s] , [%g,%g,%g] \n"
                        : "Creating Bottom Text: [%s] , [%g,%g,%g] \n",
                  text.c_str(), corner.x, corner.y, corner.z);
    draw(text, corner);
  }

  // ---- Facing the viewer

  bool writeFloating() {
    if (!place_.hasPoint && !readEnvelope(&point_)) return false;
    ZemFeature feature = {};
    const bool hasFeature =
        place_.carrier.id >= 0 && ZemGeomitemFeatureGet(&place_.carrier, &feature) == 0;
    dtarnFileSetLayerAttribute(job_, hasFeature ? &feature : nullptr, false);
    if (!dtarnFileLayerAttrAddItem(job_, gtol_, gtol_->id, ZEM_ITEM_GTOL) &&
        !job_->convInvisibleLayer) {
      return true;  // the annotation has no text then
    }
    dvfAnnotationSetName(markup_, ("%f" + wholeText()).c_str());
    dtarnMarkupSetPoint(markup_, point_);
    for (int i = 0; i < place_.leaders.count; i++) {
      dtarnLeader leader = {};
      if (!readLeader(i, &leader) || !readLeaderPoint(leader.selection, leader.points[0])) continue;
      point_.store(leader.points[1]);
      dtarnMarkupAddFloatingLeader(job_, markup_, leader.selection, leader.hostArrow, leader.points,
                                   usesSection_);
    }
    return true;
  }

  dtarnFile* const job_;
  dtarnModel* const model_;
  const ZemModelitem* const gtol_;

  int attachType_ = -1;  // ZEM_GTOL_...
  dtarnGtolPlace place_;
  dtarnAnnotationElement element_;
  bool usesSection_ = false;
  dtarnAnnotationSetup setup_;
  dvfMarkup* markup_ = nullptr;  // null once the node owns it
  dtarnGtolText text_;           // empty when the host has drawn the tolerance

  ZemPlaneFrame frame_ = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, 0}};
  dmdVector point_ = {0, 0, 0};  // where the leaders end, or later the end of the elbow
  bool hasElbow_ = false;
  dmdVector elbow_ = {0, 0, 0};
  dmdVector along_ = {1, 0, 0}, up_ = {0, 1, 0};  // directions of the text, of length 1
  bool isFlipped_ = false;                        // the leaders are at the right end of the frame
  double slack_ = 0;                              // how much wider the host draws the frame
};

}  // namespace

int dtarnFileVisitGtol(const ZemModelitem* gtol, int, void* job) {
  return dtarnVisitAnswer([=] { GtolConverter(static_cast<dtarnFile*>(job), gtol).convert(); });
}
