// The lines that the sheets of drawings show.

#include <algorithm>
#include <cmath>
#include <iterator>

#include "host/standin/drawings.h"
#include "host/standin/edges.h"
#include "host/standin/faces.h"
#include "host/standin/geometry/vector.h"
#include "host/standin/units.h"

using namespace host;

namespace {

using Lines = std::vector<std::vector<Point>>;

// Returns whether the edge belongs to a face of a solid that isn't suppressed.
bool isShown(const Edge& edge) {
  return std::any_of(std::begin(edge.uses), std::end(edge.uses), [&edge](const Edge::Use& use) {
    if (use.face < 0) return false;
    const Face& face = edge.model->faces[use.face];
    return face.body == 0 && isPresent(*edge.model, ZEM_ITEM_SURFACE, face.id);
  });
}

// Adds the edges of the model's solids and of all components in it that are in memory. `placement`
// leads from the model to the lines.
void addEdges(Model* model, const Matrix& placement, Lines* lines) {
  constexpr int kSteps = 24;  // of a curved edge
  for (const Edge& edge : model->record<Edges>().all) {
    if (!isShown(edge)) continue;
    lines->push_back(pointsOn(edge, edge.curve.type == ZEM_CURVE_LINE ? 1 : kSteps));
    for (Point& point : lines->back()) point = transform(placement, point);
  }
  for (const Feature& feature : model->features) {
    const Component* part = feature.component.get();
    if (!part || !part->model || !part->isPlaced) continue;
    if (feature.status == ZEM_FEAT_SUPPRESSED) continue;
    addEdges(part->model, multiply(withUnits(part->placement, part->model, model), placement),
             lines);
  }
}

}  // namespace

std::vector<SheetLine> host::linesOn(const Sheet& sheet, const Model& drawing) {
  constexpr double kShare = 0.7;  // the rest of the sheet is a margin, and has room for its name
  const double unit = 40 * sheetUnit(sheet.unit);
  const double size[] = {sheet.width * unit / std::max<size_t>(drawing.features.size(), 1),
                         sheet.height * unit};
  std::vector<SheetLine> drawn;
  double left = 0;
  for (const Feature& shown : drawing.features) {
    Lines lines;
    if (shown.component->model) addEdges(shown.component->model, identity(), &lines);
    Box box;
    for (const auto& line : lines) {
      for (const Point& point : line) box.add(point);
    }
    double scale = HUGE_VAL;
    for (int i = 0; i < 2; i++) {
      scale = std::min(scale, kShare * size[i] / std::max(box.high[i] - box.low[i], kSame));
    }
    const double middle[] = {left + size[0] / 2, size[1] / 2};
    const auto place = [&](const Point& point, int i) {
      const double fromMiddle = point[i] - (box.low[i] + box.high[i]) / 2;
      return static_cast<int>(std::lround(middle[i] + scale * fromMiddle));
    };
    for (const auto& line : lines) {
      SheetLine& flat = drawn.emplace_back();
      for (const Point& point : line) flat.push_back({place(point, 0), place(point, 1)});
    }
    left += size[0];
  }
  return drawn;
}
