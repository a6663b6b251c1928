#include "converter/annotations/host_drawing.h"

#include <algorithm>
#include <array>
#include <cassert>
#include <cstdio>
#include <string>
#include <vector>

#include "converter/annotations/item.h"
#include "converter/annotations/leader.h"
#include "converter/annotations/setup.h"
#include "converter/client/host.h"
#include "converter/entry/appearance.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/options.h"
#include "driver/dvcon/settings.h"
#include "foundation/dpg/error.h"
#include "geometry/dmd/matrix.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/vertex.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/shapes/shape.h"

namespace {

using Point = std::array<double, 3>;

// The host's drawing of an annotation, as arrays of lines and triangles. The destructor frees all
// of them.
class Drawing {
 public:
  ~Drawing() {
    for (const auto& part : parts) {
      for (const ZemGraphicentity entity : part) ZemGraphicentityFree(entity);
    }
    for (size_t i = 0; i < parts.size(); i++) {
      if (data[i]) ZemArrayFree(&data[i]);
    }
    if (data) ZemArrayFree(&data);
  }

  void measure() {
    for (int i = 0; i < sizeOf(data); i++) {
      parts.emplace_back(data[i], data[i] + sizeOf(data[i]));
    }
  }

  ZemGraphicentity** data = nullptr;                 // what the host's function fills
  std::vector<std::vector<ZemGraphicentity>> parts;  // after measure()

 private:
  static int sizeOf(const void* array) {
    int size = 0;
    return array && ZemArraySizeGet(array, &size) == 0 ? size : 0;
  }
};

// Returns the corners of one element of the drawing: two for a line, three for a triangle, and none
// for an element that can't be read.
std::vector<Point> pointsOf(ZemGraphicentity entity) {
  std::vector<Point> points;
  int type = 0;
  if (ZemGraphicentityTypeGet(entity, &type) != 0) return {};
  if (type == ZEM_ENTITY_LINE) {
    points.resize(2);
    if (ZemGraphicentityEndpointsGet(entity, points[0].data(), points[1].data()) != 0) return {};
  } else if (type == ZEM_ENTITY_TRIANGLE) {
    ZemPoint3d corners[3] = {};
    const int status = ZemGraphicentityVerticesGet(entity, corners);
    if (status != 0) {
      dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_DETAIL,
                 "ZemGraphicentityVerticesGet failed in dtarnGraphicsEntCreateTristrip (err = %d)",
                 status);
      return {};
    }
    for (const double* corner : corners) points.push_back({corner[0], corner[1], corner[2]});
  }
  return points;
}

// ---- The screen

// Converts points of the host's window to the coordinates of an annotation that keeps its place on
// the screen. The origin of these coordinates is the annotation's own point.
class ScreenFrame {
 public:
  // Reads the size and the matrices of the window that shows the model. Returns 0 on success, and
  // another value when the host can't tell them.
  int read(const dtarnFile* job) {
    int window = 0;
    int status = ZemMdlWindowGet(job->model->model, &window);
    if (status != 0 || window == 0) {
      dpgWarning(1, "ZemWindowCurrentGet Failed (err = %d\n", status);
      return status != 0 ? status : ZEM_TK_GENERAL_ERROR;
    }
    double current[16], back[16];
    std::copy_n(dmdIdentity, 16, matrix_);
    std::copy_n(dmdIdentity, 16, current);
    ZemWindowSLUMatrixGet(window, matrix_);
    ZemWindowCurrentMatrixGet(window, current);
    if (dmdMatrixInvertGeneral(back, current)) dmdMatrixMultiplyGeneral(matrix_, matrix_, back);

    double width = 0, height = 0;
    status = ZemWindowViewportSizeGet(window, &width, &height);
    if (status != 0) {
      dpgWarning(1, "ZemWindowViewportSizeGet Failed (err = %d, window id = %d).\n", status,
                 window);
      return 1;
    }
    status = ZemViewGetLogicalUnitsOutline(width, height, outline_);
    if (status != 0) return status;
    double base[2] = {width, height};
    if (!showsOwnWindow()) readBaseSize(base);
    for (int i = 0; i < 2; i++) scale_[i] = sizeOf(i) / base[i];
    return scale_[0] > 0 && scale_[1] > 0 ? 0 : ZEM_TK_BAD_CONTEXT;
  }

  // From now on, points are given relative to the annotation's own point, `anchor`. That one is in
  // the units of the screen (kScreenWidth, kScreenHeight).
  void setOrigin(const Point& anchor) {
    constexpr double kMetresPerInch = 0.0254;
    double origin[3] = {sizeOf(0) * anchor[0] / kScreenWidth, sizeOf(1) * anchor[1] / kScreenHeight,
                        anchor[2]};
    dmdMatrixTransformPoint(origin, origin, matrix_);
    for (int i = 0; i < 2; i++) matrix_[12 + i] -= origin[i];
    dmdMatrixScale(matrix_, kMetresPerInch);
  }

  Point map(const Point& point) const {
    Point result = {point[0] - outline_[0][0], point[1] - outline_[0][1], point[2]};
    dmdMatrixTransformPoint(result.data(), result.data(), matrix_);
    for (int i = 0; i < 2; i++) result[i] /= scale_[i];
    return result;
  }

 private:
  // Returns whether a user sees the model in this window. If not, the size of the window has no
  // meaning, because a worker process opens windows of any size.
  static bool showsOwnWindow() {
    return dvconRunModeGet() == DVF_RUN_NONE || dvconRunModeGet() == DVF_RUN_INTERACTIVE ||
           dtarnState.saveAs;
  }

  static void readBaseSize(double size[2]) {
    size[0] = 1000;
    size[1] = 750;
    std::string option;
    double width = 0, height = 0;
    if (dtarnConfigoptGet("fixed_text_size", &option) == 0 &&
        sscanf(option.c_str(), "%lf %lf", &width, &height) == 2 && width > 0 && height > 0) {
      size[0] = width;
      size[1] = height;
    }
  }

  double sizeOf(int axis) const { return outline_[1][axis] - outline_[0][axis]; }

  double matrix_[16];
  ZemPoint3d outline_[2] = {};
  double scale_[2] = {1, 1};
};

// Finds a point for an annotation that has none. This is the first point in the last part of the
// drawing; parts without any points are skipped. Returns false if the whole drawing has no points.
bool findAnchor(const Drawing& drawing, Point* anchor) {
  for (auto part = drawing.parts.rbegin(); part != drawing.parts.rend(); part++) {
    for (const ZemGraphicentity entity : *part) {
      const std::vector<Point> points = pointsOf(entity);
      if (points.empty()) continue;
      *anchor = points[0];
      return true;
    }
  }
  return false;
}

// ---- Into the markup

class Copier {
 public:
  Copier(dtarnFile* job, dvfMarkup* markup, int32_t id)
      : job_(job), lod_(dvfMarkupGetLod(markup, DVF_MARKUP_LOD_TEXT, true)), id_(id) {}

  // Adds a line or a triangle of the drawing to the annotation. `frame` converts the points of an
  // annotation on the screen; it is null for all others. Returns false if the element can't be
  // read.
  bool add(ZemGraphicentity entity, const ScreenFrame* frame) {
    ZemColor color = {};
    if (ZemGraphicentityColorGet(entity, &color) == 0) dtarnColorToAppearance(job_, &color, -1);
    std::vector<dotVertex*> vertices;
    for (const Point& point : pointsOf(entity)) {
      dotVertex* vertex = addVertex(point, frame);
      if (!vertex) {
        dpgWarning(2, "Invalid Point for annotation %d \n", id_);
        return false;
      }
      vertices.push_back(vertex);
    }
    dotOctree* octree = job_->model->node->shape->octree;
    dotGroup* group = dotLodGetGroup(lod_, job_->file->context.appearance, DOT_VERTEX_PLAIN);
    if (vertices.size() == 2) {
      dotGroupAddPolyline(octree, group, 2, vertices.data());
    } else if (vertices.size() == 3) {
      dotGroupAddTriangle(octree, group, vertices[0], vertices[1], vertices[2]);
    }
    return !vertices.empty();
  }

 private:
  dotVertex* addVertex(Point point, const ScreenFrame* frame) {
    if (frame) return dtarnFileAddMarkupVertexAsIs(job_, frame->map(point).data());
    dtarnModelPlacePoint(job_->model, point.data());
    return dtarnFileAddMarkupVertex(job_, point.data());
  }

  dtarnFile* job_;
  dotLod* lod_;
  int32_t id_;
};

// Warns that the host's drawing of an annotation can't be used, and returns `status`.
int refuse(const ZemModelitem* annotation, int status) {
  std::string id, owner;
  dtarnAnnotationGetIdString(annotation, &id, &owner);
  dpgWarning(1, "The host failed to draw annotation %s of %s (error %d). It gets plain texts\n",
             id.c_str(), owner.c_str(), status);
  return status;
}

// Reads the host's drawing of an annotation. Returns 0 if it has any lines or triangles.
int readDrawing(const dtarnFile* job, const ZemModelitem* annotation, Drawing* drawing) {
  constexpr int kOptions = 0x24, kLeadersApart = 0x8;
  const int options = kOptions | (dtarnFileHasLeaderRecords(job) ? kLeadersApart : 0);
  const int status = ZemAnnotationGraphiceEntitiesArrayCollect(annotation, options, &drawing->data);
  if (status == ZEM_TK_E_AMBIGUOUS) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_DETAIL,
               "Dependent Annotation[%d], will be conveted through its parent\n", annotation->id);
    return -1;
  }
  drawing->measure();
  if (status == 0 && !drawing->parts.empty()) return 0;
  if (status != 0 && status != ZEM_TK_E_NOT_FOUND) return refuse(annotation, status);
  std::string id, owner;
  dtarnAnnotationGetIdString(annotation, &id, &owner);
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_DETAIL, "The host doesn't draw %s of %s\n",
             id.c_str(), owner.c_str());
  return ZEM_TK_E_NOT_FOUND;
}

// Prepares an annotation that keeps its place on the screen: sets its point, and the frame that
// converts the points of its drawing. Returns 0 on success.
int placeOnScreen(dtarnFile* job, const Drawing& drawing, dvfMarkup* markup, ScreenFrame* frame) {
  if (const int failure = frame->read(job)) return failure;
  Point anchor = {markup->point[0], markup->point[1], markup->point[2]};
  if (!(markup->kind & DVF_MARKUP_HAS_POINT) && !findAnchor(drawing, &anchor)) {
    dpgWarning(1, "Reference Markup Point could not be set \n");
    return -1;
  }
  markup->kind |= DVF_MARKUP_HAS_POINT;
  markup->point[0] = anchor[0] / kScreenWidth;
  markup->point[1] = anchor[1] / kScreenHeight;
  markup->point[2] = 0;
  frame->setOrigin(anchor);
  return 0;
}

}  // namespace

int dtarnFileAnnotationTessellate(dtarnFile* job, dvfMarkup* markup,
                                  const ZemModelitem* annotation) {
  const bool isOnScreen = dvfMarkupDrawType(markup) == DVF_MARKUP_SCREEN;
  assert(isOnScreen || dvfMarkupDrawType(markup) == DVF_MARKUP_PLANAR);
  Drawing drawing;
  if (const int failure = readDrawing(job, annotation, &drawing)) return failure;
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_DETAIL,
             "Converting text using Tarn text Tessellator\n");
  ScreenFrame frame;
  if (isOnScreen) {
    if (const int failure = placeOnScreen(job, drawing, markup, &frame)) return failure;
  }
  // Copying the drawing changes the current colour. The former one is restored at the end, because
  // the annotation's leaders use it.
  dappAppearance* before = job->file->context.appearance;
  Copier copier(job, markup, annotation->id);
  bool isDrawn = false;
  for (const auto& part : drawing.parts) {
    for (const ZemGraphicentity entity : part) {
      isDrawn |= copier.add(entity, isOnScreen ? &frame : nullptr);
    }
  }
  job->file->context.appearance = before;
  return isDrawn ? 0 : refuse(annotation, ZEM_TK_GENERAL_ERROR);
}
