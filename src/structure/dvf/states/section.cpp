#include "structure/dvf/states/section.h"

#include <algorithm>

#include "foundation/dpg/memory.h"
#include "foundation/dpg/pool.h"
#include "structure/dvf/chain.h"
#include "structure/dvf/states/state_node.h"

namespace {

void addPoint(dvfSectionPolyline* polyline, const double point[2]) {
  const int32_t count = polyline->count;
  // The array has room for one point at first, and its size is doubled when it is full. So it is
  // full when `count` is a power of two.
  if ((count & (count - 1)) == 0) {
    const size_t room = count ? size_t{2} * count : 1;
    polyline->points =
        static_cast<double(*)[2]>(dpgRealloc(polyline->points, room * sizeof *polyline->points));
  }
  std::copy_n(point, 2, polyline->points[polyline->count++]);
}

dvfSectionPolyline* addPolyline(dvfSection* section) {
  dvfSectionPolyline* polyline = dpgPoolNew<dvfSectionPolyline>();
  dvfChainAppend(&section->sketch, polyline);
  return polyline;
}

void freeSketch(dvfSection* section) {
  while (dvfSectionPolyline* polyline = section->sketch) {
    dvfChainRemove(&section->sketch, polyline);
    free(polyline->points);
    dpgPoolDelete(polyline);
  }
}

}  // namespace

dvfSection* dvfSectionCreate() {
  dvfSection* section = dpgPoolNew<dvfSection>();
  section->flags = DVF_SECTION_SELF | DVF_SECTION_CHILDREN;
  return section;
}

void dvfSectionDelete(dvfSection* section) {
  if (!section) return;
  dvfSectionDetach(section);
  freeSketch(section);
  free(section->name);
  dpgPoolDelete(section);
}

void dvfSectionDetach(dvfSection* section) {
  dvfChainLeave(section, &dvfStateNodeDetails::sections);
}

void dvfSectionSetName(dvfSection* section, const char* name) {
  dpgReplaceText(&section->name, name);
}

void dvfStateNodeAddSection(dvfStateNode* node, dvfSection* section) {
  dvfSectionDetach(section);
  dvfChainJoin(node, &dvfStateNodeDetailsMake(node)->sections, section);
}

void dvfSectionCopy(const dvfSection* source, dvfSection* target) {
  if (source == target) return;
  dvfSectionSetName(target, source->name);
  target->type = source->type;
  target->flags = source->flags;
  std::copy_n(source->point, 3, target->point);
  std::copy_n(source->xAxis, 3, target->xAxis);
  std::copy_n(source->yAxis, 3, target->yAxis);
  freeSketch(target);
  if (source->type != DVF_SECTION_OFFSET) return;
  for (const dvfSectionPolyline* from = source->sketch; from; from = from->next) {
    dvfSectionPolyline* to = addPolyline(target);
    for (int32_t i = 0; i < from->count; i++) addPoint(to, from->points[i]);
  }
}

void dvfSectionAddSegment(dvfSection* section, const double from[2], const double to[2]) {
  dvfSectionPolyline* last = section->sketch ? section->sketch->previous : nullptr;
  if (!last || !std::equal(from, from + 2, last->points[last->count - 1])) {
    last = addPolyline(section);
    addPoint(last, from);
  }
  addPoint(last, to);
}
