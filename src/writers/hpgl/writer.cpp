/*
 * Draws a shape as a flat HP-GL/2 plot and attaches the file to the node as a drawing.
 * dvfHpglShapeWrite picks a view from the bounding box, and Drawing walks the mesh twice: first to
 * collect pens, then to write strokes and filled triangles with them. Points pass through the
 * placement of their body, then through the two axes of the view, which turn them into whole
 * drawing units. The viewable is added after the file has been saved.
 */
#include "writers/hpgl/writer.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <string>

#include "foundation/dpg/driver_hooks.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/monitor.h"
#include "foundation/drcp/recipe.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/primitive.h"
#include "mesh/dot/vertex.h"
#include "structure/dapp/appearance.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/viewable.h"
#include "structure/dvf/file.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/module.h"
#include "structure/dvf/names/naming.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/shapes/shape_box.h"
#include "structure/dvf/shapes/shape_walk.h"
#include "writers/hpgl/pens.h"
#include "writers/shared/meshes.h"
#include "writers/shared/output_file.h"

namespace {

enum : int32_t { CANT_OPEN = 11104, CANT_WRITE = 11106 };

// ---- The view

struct Axis {
  int index;
  float factor, origin;  // drawn at (position - origin) * factor
};

struct View {
  float scale;  // drawing units for one unit of the shape
  Axis x, y;
};

// Chooses the direction from which the shape is drawn; `box` is its bounding box. The setting
// "outputShapeDrawingAxis" can choose it by a number: bits 0 and 1 are the axis that points up,
// bits 4 and 5 the axis that points to the right (0 is x, 1 is y, 2 is z). Bits 2 and 6 reverse
// these axes. Otherwise the shape is drawn along its shortest side.
View chooseView(const dvfFile* file, const float box[6]) {
  // Codes in the format of the setting: 18 is binary 01 0010, so y points to the right and z up.
  enum { X_AGAINST_Y = 1, X_AGAINST_Z = 2, Y_AGAINST_Z = 18 };
  const float x = box[3] - box[0], y = box[4] - box[1], z = box[5] - box[2];
  int code = drcpFileGetInteger(file->recipe->adapter, "outputShapeDrawingAxis", -1);
  // Leaves out the shortest side. For sides of 4, 1 and 2 the first test fails because y is less
  // than z; x is at least y, so x is drawn against z.
  if (code < 0) { code = x >= z && y >= z ? X_AGAINST_Y : x >= y ? X_AGAINST_Z : Y_AGAINST_Z; }
  // Two bits can also hold 3, which counts as z.
  const int across = std::min(code >> 4 & 3, 2), up = std::min(code & 3, 2);
  const float extents[] = {x, y, z};
  const float largest = std::max(extents[across], extents[up]);
  const int accuracy =
      std::max(drcpFileGetInteger(file->recipe->adapter, "shapeDrawingHpglAcc", 1000000), 1000);
  // The longer drawn side fills the whole range: with the default accuracy and a side of 2, the
  // scale is 500000. A box without extent gets 1, as there is nothing to divide by.
  const float scale = largest > 0 ? static_cast<float>(accuracy) / largest : 1;
  // A reversed axis measures from the far end of the box with a negative factor, so results stay
  // at or above 0. In a box from 0 to 2 with scale 500000, position 0.5 lands at 750000 instead of
  // 250000.
  const auto axis = [&](int index, bool isReversed) {
    return Axis{index, isReversed ? -scale : scale, box[isReversed ? 3 + index : index]};
  };
  return {scale, axis(across, code & 0x40), axis(up, code & 0x4)};
}

// ---- The drawing

using Place = std::array<int, 2>;

std::string text(const Place& place) {
  return std::to_string(place[0]) + "," + std::to_string(place[1]);
}

class Drawing {
 public:
  Drawing(const View& view, const dvfShape* shape) : view_(view), shape_(shape) {}

  // Can be called once for a Drawing, since it moves `out_` away and leaves `pens_` with the last
  // stroke.
  std::string make() {
    // The number of pens and their definitions stand at the start of the file, so all groups must
    // be seen before the first command is written.
    forEachGroup([this](const dvfBody*, const dotGroup* group) { pens_.collect(group); });
    const std::string escape = "\x1b";
    // Width 0.25 and the solid line set here are what Pens assumes as its initial stroke; change()
    // would leave out needed commands if they differed.
    out_ = escape + "E;" + escape + "%0B;IN;IP;QL66;NP" + std::to_string(pens_.count()) +
           ";CR0,255,0,255,0,255;" + pens_.header() + ";LT;SP0;PW0.25;PA;SC";
    // Writes the offset and factor of both axes for the SC command; the closing 2 selects scaling
    // by a point and factors. Scale 500000 and origin 1 give -500000 and 0.08.
    for (const Axis& axis : {view_.x, view_.y}) {
      out_ += writers::decimal(-(view_.scale * axis.origin), 6) + "," +
              writers::decimal(40000 / view_.scale, 8) + ",";
    }
    out_ += "2;\n";
    forEachGroup([this](const dvfBody* body, const dotGroup* group) { draw(body, group); });
    return std::move(out_) + ";\nSP0;EC;PG;" + escape;
  }

 private:
  // Calls `action` for all groups of triangles and lines in full detail, including those of
  // annotations that lie in a plane.
  template <class Action>
  void forEachGroup(Action action) const {
    // Both passes of make() come through here, so every group that is drawn has had its pen
    // collected.
    for (const dvfBody* body = shape_->bodies; body; body = body->next) {
      const auto take = [&](const dotLodSet* set) {
        writers::forEachFullGroup(set, [&](const dotGroup* group) { action(body, group); });
      };
      // Curve arrays and edge lists are different types with the same members, so one generic
      // function serves both.
      const auto takeCurves = [&](const auto* list) {
        for (; list; list = list->next) {
          for (int32_t i = 0; i < list->count; i++) take(list->curves[i]->tessellation);
        }
      };
      take(body->lodSet);
      dvfForEachContainer(body, [&](const dvfContainer* container) {
        for (const dglFace* face = container->faces; face; face = face->next) {
          take(face->tessellation);
        }
        takeCurves(container->curveArrays);
        takeCurves(container->edgeLists);
        for (const dvfMarkup* m = container->annotations; m; m = m->next) {
          // Annotations of other draw types are left out of the plot.
          if (dvfMarkupDrawType(m) == DVF_MARKUP_PLANAR) take(m->lodSet);
        }
      });
    }
  }

  void draw(const dvfBody* body, const dotGroup* group) {
    const writers::Placement placement(body);
    const auto at = [&](const dotVertex* vertex) {
      float point[3];
      // Works on a copy, because movePoint changes the point in place.
      std::copy_n(vertex->coord->pos, 3, point);
      placement.movePoint(point);
      const auto place = [&](const Axis& axis) {
        // The cast cuts off the fraction, so neighbouring vertices can fall on the same place.
        return static_cast<int>((point[axis.index] - axis.origin) * axis.factor);
      };
      return Place{place(view_.x), place(view_.y)};
    };
    const dappAppearance* look = pens_.lookOf(group);
    const hpgl::Stroke stroke = pens_.strokeOf(look);
    if (group->points) {
      // Points take their width from the appearance's `parameter` and are always solid, whatever
      // pattern the lines of the group have.
      out_ += pens_.change({stroke.pen, look ? look->parameter : stroke.width, 0, 0});
      for (const dotPoint* point = group->points; point; point = point->next) {
        const Place place = at(point->vertex);
        // A point has no length, so it is drawn as a line of one unit to the right.
        drawLine(place, {place[0] + 1, place[1]});
      }
    }
    const std::vector<std::vector<dotVertex*>> lines = writers::linesOf(group);
    // Selecting a stroke just before something is drawn avoids commands for groups without lines.
    if (!lines.empty()) out_ += pens_.change(stroke);
    for (const std::vector<dotVertex*>& line : lines) {
      if (line.size() == 2) {
        drawLine(at(line[0]), at(line[1]));
      } else {
        drawPolyline(line, at);
      }
    }
    if (!pens_.drawsTriangles()) return;
    const std::vector<dotVertex*> corners = writers::trianglesOf(group);
    if (!corners.empty()) out_ += pens_.change(stroke);
    for (size_t i = 0; i < corners.size(); i += 3) {
      const std::string first = text(at(corners[i]));
      // The pen goes to the first corner before PM0 starts the polygon; PM2 closes it, EP draws
      // its edge and FP fills it. An example is "PA0,0PDPM0PA5,0,5,5,0,0PM2EPFPPU".
      out_ += "PA" + first + "PDPM0PA" + text(at(corners[i + 1])) + "," + text(at(corners[i + 2])) +
              "," + first + "PM2EPFPPU";
    }
  }

  void drawLine(const Place& from, const Place& to) {
    out_ += "PA" + text(from) + "PDPA" + text(to) + "PU";
  }

  template <class At>
  void drawPolyline(const std::vector<dotVertex*>& vertices, const At& at) {
    if (vertices.size() < 2) return;
    Place last = at(vertices[0]);
    out_ += "PA" + text(last) + "PDPA";
    bool isFirst = true;
    for (size_t i = 1; i < vertices.size(); i++) {
      const Place next = at(vertices[i]);
      // Vertices that fall on the same place add nothing and are skipped: 0,0 then 0,0 then 5,0
      // gives "PA0,0PDPA5,0PU". The comma depends on `isFirst` rather than on `i`, as the first
      // vertices may be the skipped ones.
      if (next == last) continue;
      if (!isFirst) out_ += ',';
      out_ += text(next);
      last = next;
      isFirst = false;
    }
    out_ += "PU";
  }

  const View view_;
  const dvfShape* shape_;
  hpgl::Pens pens_;
  std::string out_;
};

}  // namespace

int dvfHpglShapeWrite(dvfFile* file, dvfAssembly* node) {
  // A node without a shape fails without a message.
  if (!node->shape) return -1;
  float box[6];
  dvfShapeGetMeshBox(node->shape, box);
  const View view = chooseView(file, box);
  dpgDriver.progressUpdate();
  const dpgOwned<char> name(dvfFileNameOutputShape(file, 1, "plt"));
  const std::string path = dvfFileOutputPath(file, name.get(), nullptr);
  dpgMonitor(dvfModule, DVF_MONITOR_SHAPE_SECTIONS, "Writing HPGL file -> [%s]\n", path.c_str());
  // On failure the function returns before the viewable is made, so the node doesn't refer to a
  // drawing that wasn't saved.
  if (!writers::saveFile(file, DVF_OUTPUT_FILE_SHAPE, path, Drawing(view, node->shape).make(),
                         CANT_OPEN, CANT_WRITE, file->outputFlags & DVF_OUTPUT_GZIP_HPGL)) {
    return -1;
  }
  dvfViewable* drawing = dvfViewableCreate(DVF_VIEWABLE_DRAWING);
  dvfViewableSetFileName(drawing, name.get());
  dvfAssemblyAddViewable(node, drawing);
  dpgMonitor(dvfModule, DVF_MONITOR_SHAPE_SECTIONS, "Writing complete\n");
  return 0;
}
