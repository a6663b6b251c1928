#include "converter/annotations/datum_tag.h"

#include <cmath>
#include <string>
#include <utility>
#include <vector>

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
#include "foundation/dpg/error.h"
#include "geometry/dmd/vector.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/vertex.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/shapes/shape_add.h"

namespace {

constexpr uint32_t kDimensions = DTARN_PLANAR_REF_DIMENSION | DTARN_PLANAR_DIMENSION |
                                 DTARN_FLOAT_REF_DIMENSION | DTARN_FLOAT_DIMENSION;

class TagConverter {
 public:
  TagConverter(dtarnFile* job, const ZemModelitem* tag)
      : job_(job), model_(job->model), tag_(tag) {}
  TagConverter(const TagConverter&) = delete;
  TagConverter& operator=(const TagConverter&) = delete;
  ~TagConverter() {
    if (markup_) dvfMarkupDelete(markup_);
  }

  void convert() {
    if (!dtarnAnnotationIsDue(job_, tag_, "Datum Tag")) return;
    monitorDetail("Got SetDatumTag %d\n", tag_->id);
    if (!readTag() || !dtarnAnnotationElementFind(tag_, "setDatumTag", &element_) ||
        !createMarkup()) {
      return;
    }
    followAttachment();
    const bool isDrawn = dvfMarkupDrawType(markup_) == DVF_MARKUP_PLANAR &&
                         job_->useTarnPlanarAnnotTess &&
                         dtarnFileAnnotationTessellate(job_, markup_, tag_) == 0;
    if (!isDrawn && dvfMarkupDrawType(markup_) == DVF_MARKUP_PLANAR) draw();
    dtarnMarkupSetIds(model_, markup_, "T", tag_->id, element_);
    if (datum_.id == -1) addReferences();
    dtarnMarkupSetDesignation(markup_, element_, "Datum Feature symbol", tag_->id);
    dvfAssemblyAddAnnotation(job_->file, model_->node, std::exchange(markup_, nullptr));
  }

 private:
  void warnOfCall(const char* function, int status) const {
    dpgWarning(1, "%s failed for SetDatumTag %d - error %d\n", function, tag_->id, status);
  }

  // A datum tag is an annotation with the letter of a datum, a plane or an axis from which others
  // are measured. Reads from the host to which datum the tag belongs, the text of its label, and
  // its position. Returns false after it has reported an error.
  bool readTag() {
    if (int status = ZemSetdatumtagReferenceGet(tag_, &datum_)) {
      if (status != ZEM_TK_E_NOT_FOUND) {
        warnOfCall("ZemSetdatumtagReferenceGet", status);
        return false;
      }
      datum_ = {-1, -1, nullptr};  // its component isn't loaded
    }
    usesSection_ = dtarnAnnotationUsesSection(tag_, "dtarnFileConvertSetDatumTag");
    if (int status = ZemSetdatumtagLabelGet(tag_, &label_.data)) {
      dpgWarning(1, "ZemSetdatumtagLabelGet failed for SetDatumTag %d reference %d - error %d\n",
                 tag_->id, datum_.id, status);
      return false;
    }
    double tip[3], offset[3];
    if (int status = ZemSetdatumtagLocationGet(tag_, tip, offset)) {
      warnOfCall("ZemSetdatumtagLocationGet", status);
      return false;
    }
    int hasElbow = 0;
    double length = 0, direction[3] = {};
    hasElbow_ = ZemSetdatumtagElbowGet(tag_, &hasElbow) == 0 && hasElbow &&
                ZemSetdatumtagElbowlengthGet(tag_, 0, 0, &length, direction) == 0;
    dtarnModelPlacePoint(model_, tip);
    dtarnModelPlaceDirection(model_, offset);
    dtarnModelPlaceDirection(model_, direction);
    tip_ = dmdVector(tip);
    offset_ = dmdVector(offset);
    if (hasElbow_) elbow_ = length * dmdVector(direction);
    return true;
  }

  bool createMarkup() {
    ZemAnnotationPlane plane = {};
    if (ZemSetdatumtagPlaneGet(tag_, &plane) != 0 || plane.id < 0) {
      dpgWarning(1, "Got SetDatumTag %d without annotation plane\n", tag_->id);
      return false;
    }
    if (int status = dtarnAnnotationPlaneGetFrame(model_, plane, &frame_)) {
      warnOfCall("ZemAnnotationplanePlaneGet", status);
      return false;
    }
    dtarnOwnedTextStyle style;
    if (ZemSetdatumtagTextstyleGet(tag_, &style.data) != 0) style.data = nullptr;
    markup_ = dtarnFileSetupAnnotation(job_, DVF_MARKUP_SET_DATUM, tag_, plane, element_,
                                       style.data, &setup_);
    return markup_ != nullptr;
  }

  // ---- What it stands on

  void followAttachment() {
    dtarnOwnedSelection selection;
    ZemModelitem item = {};
    if (int status = ZemSetdatumtagAttachmentGet(tag_, &selection.data)) {
      if (status != ZEM_TK_E_NOT_FOUND) warnOfCall("ZemSetdatumtagAttachmentGet", status);
      return;
    }
    if (int status = ZemSelectionModelitemGet(selection.data, &item)) {
      warnOfCall("ZemSelectionModelitemGet", status);
      return;
    }
    monitorDetail("Tag attach item: %d %d\n", item.type, item.id);
    double point[3];
    if (item.type == ZEM_ITEM_SURFACE && dtarnSelectionGetModelPoint(job_, selection.data, point)) {
      dtarnModelPlacePoint(model_, point);
      if (setup_.forcesToPlane) dtarnProjectToPlane(point, frame_.origin, frame_.normal);
      base_ = dmdVector(point);
      hasBase_ = true;
    } else if (item.type == ZEM_ITEM_DIMENSION && (job_->annotationFlags & kDimensions)) {
      // The datum tag (the letter of a datum) is attached to a dimension, and becomes a part of the
      // dimension's text. The type and id of the datum are stored in front of this part. They stand
      // between control characters and aren't shown.
      std::string& text = dtarnFileGetAnnotationRecord(job_, item.id)->setDatumTagText;
      text.insert(
          0, "\x01" + std::to_string(datum_.type) + "\x02" + std::to_string(datum_.id) + "\x03");
    }
    if (item.type != datum_.type || item.id != datum_.id) {
      dtarnFileMarkupAddReference(job_, markup_, selection.data, true, usesSection_);
    }
  }

  void addReferences() {
    int modelType = 0;
    if (ZemMdlTypeGet(tag_->owner, &modelType) != 0 || modelType == ZEM_MDL_DRAWING) return;
    dtarnHostArray<ZemAnnotationReference> references;
    const int status = ZemSetdatumtagReferencesGet(tag_, &references.data);
    if (status != 0 || !references.measure()) {
      dpgWarning(1,
                 "ZemSetdatumtagReferencesGet failed for SetDatumTag %d reference %d - error %d\n",
                 tag_->id, datum_.id, status);
      return;
    }
    dtarnMarkupAddSingleReferences(job_, markup_, references.data, references.count, "Datum tags",
                                   usesSection_);
  }

  // ---- Box, leader and triangle

  void draw() {
    constexpr double kTriangleHeight = 0.57735;  // relative to the text height
    if (!hasBase_) base_ = tip_ - kTriangleHeight * setup_.text.height * unit(offset_);
    dtarnMarkupSetNormal(markup_, frame_.normal);
    dtarnMarkupSetPoint(markup_, base_);
    drawLabel();
    drawTriangle();
  }

  // Draws the letter of the datum in its box: beside the end of the leader (the line to the datum),
  // or above or below it.
  void drawLabel() {
    const std::string label = dtarnWstringConvertSymbols(label_.data);
    const std::string text =
        dtarnTextPropsFormatCodes(setup_.text, dtarnCodeBoxOpen(label) + label + kCodeBoxClose);
    double axes[2][3], corner[3];
    dtarnTextPropsGetAxes(setup_.text, frame_, axes[0], axes[1]);
    const dmdVector along(axes[0]), up(axes[1]);
    const dtarnTextSize size = dtarnTextMeasure(text, setup_.text.width, setup_.text.height);
    const dmdVector& direction = hasElbow_ ? elbow_ : offset_;
    const double right = dot(along, direction), above = dot(up, direction);
    double x = -size.width / 2, y = above < 0 ? 0 : size.height;
    if (std::fabs(right) > std::fabs(above)) {
      x = right > 0 ? 0 : -size.width;
      y = size.height / 2;
    }
    (tip_ + offset_ + elbow_ + x * along + y * up).store(corner);
    (setup_.text.width * along).store(axes[0]);
    (setup_.text.height * up).store(axes[1]);
    monitorDetail("Creating SetDatumTag: %d %d (%g %g %g) [%s]\n", tag_->id, element_.item.id,
                  corner[0], corner[1], corner[2], text.c_str());
    dtarnMarkupDrawText(job_, markup_, text, corner, axes[0], axes[1]);
  }

  // A datum tag shows the letter of a datum, and points at the datum with a triangle at the end of
  // a line, the leader. Draws the leader and the equilateral triangle in the annotation plane.
  // Draws neither of them when two of their points coincide.
  void drawTriangle() {
    constexpr double kHalfBase = 0.577350269;  // relative to its height
    const dmdVector side =
        kHalfBase * length(tip_ - base_) * unit(cross(offset_, dmdVector(frame_.normal)));
    std::vector<dotVertex*> line;
    for (const dmdVector& place : {tip_ + offset_, tip_, base_ + side, base_ - side}) {
      dotVertex* vertex = addVertex(place);
      if (!vertex || (!line.empty() && vertex == line.back())) return;
      line.push_back(vertex);
    }
    dotVertex* const corners[] = {line[1], line[2], line[3]};
    line.push_back(corners[0]);
    if (hasElbow_) {
      dotVertex* end = addVertex(tip_ + offset_ + elbow_);
      if (end) line.insert(line.begin(), end);
    }
    dotLod* lod = dvfMarkupGetLod(markup_, DVF_MARKUP_LOD_TEXT, true);
    dotGroup* group = dotLodGetGroup(lod, job_->file->context.appearance, DOT_VERTEX_PLAIN);
    dotOctree* octree = model_->node->shape->octree;
    dotGroupAddPolyline(octree, group, static_cast<int32_t>(line.size()), line.data());
    dotGroupAddTriangle(octree, group, corners[0], corners[1], corners[2]);
  }

  dotVertex* addVertex(const dmdVector& place) const {
    double point[3];
    place.store(point);
    return dtarnFileAddMarkupVertex(job_, point);
  }

  dtarnFile* const job_;
  dtarnModel* const model_;
  const ZemModelitem* const tag_;

  ZemModelitem datum_ = {};  // the labelled item; the id is -1 for several or one that isn't loaded
  dtarnOwnedText label_;
  dtarnAnnotationElement element_;
  bool usesSection_ = false;
  dtarnAnnotationSetup setup_;
  ZemPlaneFrame frame_ = {};
  dvfMarkup* markup_ = nullptr;  // null once the node owns it

  dmdVector tip_ = {0, 0, 0};     // of the triangle
  dmdVector offset_ = {0, 0, 0};  // from the tip to the label, or to the elbow
  bool hasElbow_ = false;
  dmdVector elbow_ = {0, 0, 0};  // from the elbow to the label
  bool hasBase_ = false;         // whether the host gives base_
  dmdVector base_ = {0, 0, 0};   // the middle of the triangle's side opposite the tip
};

}  // namespace

int dtarnFileConvertSetDatumTag(const ZemModelitem* tag, int, void* job) {
  return dtarnVisitAnswer([=] { TagConverter(static_cast<dtarnFile*>(job), tag).convert(); });
}
