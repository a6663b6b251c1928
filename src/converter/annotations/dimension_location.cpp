/*
 * Asks the host where it draws a dimension and stores the answer as a `dtarnDimensionLocation` in
 * the coordinates of the converted model. `dtarnDimensionGetLocation` gets a location handle, and
 * `Reader` queries it step by step, passing the points through `Placement` before it stores them.
 * The position of the text is indispensable; if other queries fail, reading goes on with what is
 * known. The witness lines must be read before the arrows, because that step decides whether the
 * dimension has arrows at all.
 */
#include "converter/annotations/dimension_location.h"

#include "converter/annotations/dimension_names.h"
#include "converter/annotations/setup.h"
#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/client/host_handle.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "foundation/dpg/error.h"
#include "geometry/dmd/matrix.h"

namespace {

// Converts points from the host's coordinates to those of the converted model.
class Placement {
 public:
  // Decides once, for all points of a dimension, whether they need the matrix. If the host doesn't
  // supply it, points are used as if they were already in the model's coordinates.
  explicit Placement(const dtarnFile* job) : model_(job->model) {
    if (model_->defaultView || model_->path.count < 1) return;
    // If the model has no default view, the host gives points in the coordinates of the top
    // assembly. This matrix converts them to those of the model.
    if (ZemAsmcomppathTrfGet(&model_->path, 0, fromTop_) == 0) {
      // `fromTop_` has no valid content unless this flag is set.
      isInTop_ = true;
    } else {
      dpgWarning(3, "Failed to get transformation matrix part\n");
    }
  }

  dmdVector operator()(const double point[3]) const {
    double placed[3] = {point[0], point[1], point[2]};
    // The order matters: `dtarnModelPlacePoint` expects coordinates of the model, so the step from
    // the top assembly comes first.
    if (isInTop_) dmdMatrixTransformPoint(placed, placed, fromTop_);
    dtarnModelPlacePoint(model_, placed);
    return dmdVector(placed);
  }

 private:
  const dtarnModel* model_;
  bool isInTop_ = false;
  double fromTop_[16];
};

// Fills one location from one host handle. It uses the handle but doesn't free it, so the caller
// must keep it alive during `read`.
class Reader {
 public:
  Reader(const dtarnFile* job, const ZemModelitem* dimension, ZemDimlocation handle,
         dtarnDimensionLocation* location)
      : dimension_(dimension), handle_(handle), location_(location), place_(job) {}

  // Reads where the host draws the text, the arrows, and the witness lines, which lead from the
  // model to the arrows. Returns false when the host doesn't give the position of the text.
  bool read() {
    double point[3] = {}, length = 0;
    int hasElbow = 0;
    // This query comes first, so that a failure returns before anything is written to `location_`.
    if (int status = ZemDimlocationTextGet(handle_, point, &hasElbow, &length)) {
      warn("ZemDimlocationTextGet", status);
      return false;
    }
    location_->text = place_(point);
    // The sign counts: the drawing code adds this length along the text's x axis, so a negative
    // elbow runs backwards. Without an elbow the optional stays empty.
    if (hasElbow) location_->elbow = length;
    readWitnessLines();
    readDepth();
    readArrows();
    return true;
  }

 private:
  void warn(const char* function, int status) const {
    dpgWarning(1, "%s failed in dtarnFileConvertDimension (err %d)\n", function, status);
  }

  void readWitnessLines() {
    double ends[2][3] = {};
    const int status = ZemDimlocationWitnesslinesGet(handle_, ends[0], ends[1]);
    location_->hasWitnessLines = status == 0;
    // `ZEM_TK_INVALID_TYPE` isn't worth a warning: the dimension is then simply treated as one
    // without witness lines.
    if (status != 0 && status != ZEM_TK_INVALID_TYPE) warn("ZemDimlocationWitnesslinesGet", status);
    for (int i = 0; i < 2; i++) location_->ends[i].witness = place_(ends[i]);

    int isOrdinate = 0;
    ZemModelitem baseline = {};
    if (int failure = ZemDimensionIsOrdinate(dimension_, &isOrdinate, &baseline)) {
      dpgWarning(3, "Failed in ordinate checking for dimension %d (err = %d)\n", dimension_->id,
                 failure);
    }
    location_->isOrdinate = isOrdinate;
    // A default for both kinds. An ordinate dimension gets arrows only if `readStandard` grants
    // them, so it has none if it lacks witness lines or the standard can't be read.
    location_->hasArrows = !isOrdinate;
    if (!location_->hasWitnessLines) return;
    readPath(0);
    // An ordinate dimension has only one witness line to read, so the path of its second end stays
    // empty.
    if (isOrdinate) {
      readStandard(baseline);
    } else {
      readPath(1);
    }
  }

  // Reads whether an ordinate dimension, which shows the distance from a common baseline, has a
  // dimension line with arrows. In the drawing standard ANSI, none has one. In the others all have
  // one except `baseline`, the dimension from which the others are measured.
  void readStandard(const ZemModelitem& baseline) {
    int standard = 0;
    if (int status = ZemDimensionOrdinatestandardGet(dimension_, &standard)) {
      warn("ZemDimensionOrdinatestandardGet", status);
      return;
    }
    monitorDetail("Ord Standard  : %s\n", dtarnOrdinateStandardName(standard));
    location_->hasArrows = standard != ZEM_ORDINATE_ANSI && dimension_->id != baseline.id;
  }

  // Reads the points of witness line `line`, 0 or 1, which the host numbers 1 and 2. The path
  // stays empty if the query fails or if points and types don't match in number.
  void readPath(int line) {
    dtarnDimensionEnd& end = location_->ends[line];
    dtarnHostArray<ZemPoint3d> points;
    dtarnHostArray<int> types;
    const int status =
        ZemDimlocationWitnesslinepointsGet(handle_, line + 1, &points.data, &types.data);
    // Must be set before the return below, because an erased line comes with a failure status. The
    // drawing code uses it to leave out lines or to change arrowheads.
    end.isErased = status == ZEM_TK_BAD_CONTEXT;
    if (status != 0 || !points.measure() || !types.measure() || points.count != types.count) return;
    monitorDetail("Witnessline%d  : %d Points\n", line + 1, points.count);
    for (int i = 0; i < points.count; i++) {
      const double* point = points.data[i];
      monitorDetail("[%d] ( %g %g %g ) : %s\n", i, point[0], point[1], point[2],
                    dtarnWitnessPointTypeName(types.data[i]));
      end.path.push_back({place_(points.data[i]), types.data[i]});
    }
    constexpr double kSame = 1e-6;  // model units: nothing that anybody could see
    const size_t count = end.path.size();
    // With end points (5 0 0) and (5 0 0) the distance is 0, so the line counts as clipped. Its
    // last piece then has no usable direction, and `dtarnDimensionFindArc` takes the one from
    // witness point to arrow instead. Testing `count` first keeps `count - 2` from wrapping round.
    end.isClipped =
        count >= 2 && length(end.path[count - 1].point - end.path[count - 2].point) < kSame;
    if (end.isClipped)
      monitorDetail("Dimension witness line_%d is auto_clipped erased\n", line + 1);
  }

  void readDepth() {
    int flags[2] = {};
    double ends[2][3] = {};
    if (int status =
            ZemDimlocationZExtensionlinesGet(handle_, &flags[0], ends[0], &flags[1], ends[1])) {
      warn("ZemDimlocationZExtensionlinesGet", status);
      return;
    }
    for (int i = 0; i < 2; i++) {
      // `depth` is set only for an end that the host flags; the drawing code skips ends without
      // it.
      if (flags[i]) location_->ends[i].depth = place_(ends[i]);
    }
  }

  // Relies on `hasArrows` from `readWitnessLines` and clears it if the host can't give the points.
  // Arrow types and state are optional: if a query fails, the old values stay, without a warning.
  void readArrows() {
    double ends[2][3] = {};
    if (location_->hasArrows) {
      if (int status = ZemDimlocationArrowsGet(handle_, ends[0], ends[1])) {
        warn("ZemDimlocationArrowsGet", status);
        location_->hasArrows = false;
      }
    }
    int types[2];
    const bool hasTypes = ZemDimlocationArrowtypesGet(handle_, &types[0], &types[1]) == 0;
    for (int i = 0; i < 2; i++) {
      location_->ends[i].arrow = place_(ends[i]);
      if (hasTypes) location_->ends[i].hostArrow = types[i];
    }
    int state = 0;
    if (ZemDimensionArrowstateGet(dimension_, 0, &state) == 0) location_->arrowState = state;
  }

  const ZemModelitem* const dimension_;
  const ZemDimlocation handle_;
  dtarnDimensionLocation* const location_;
  const Placement place_;
};

}  // namespace

bool dtarnDimensionGetLocation(const dtarnFile* job, const ZemModelitem* dimension,
                               dtarnDimensionLocation* location) {
  dtarnHostHandle<ZemDimlocation, ZemDimlocationFree> handle;
  const int status = ZemDimensionLocationGet(dimension, job->model->defaultView, 0, &handle.data);
  if (status != 0) {
    dpgWarning(1, "Failed to get location data for dimension %d (err = %d)\n", dimension->id,
               status);
    return false;
  }
  // `handle` outlives this temporary `Reader`, which holds just a copy of the handle's value.
  if (!Reader(job, dimension, handle.data, location).read()) return false;
  monitorDetail(
      "Dimension Info:\n  Ordinate %d, text (%g %g %g), witness lines %d, arrows %d (%d)\n",
      location->isOrdinate, location->text.x, location->text.y, location->text.z,
      location->hasWitnessLines, location->hasArrows, location->arrowState);
  return true;
}
