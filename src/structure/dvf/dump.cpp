#include "structure/dvf/dump.h"

#include "foundation/dpg/message.h"
#include "geometry/dgl/dump.h"
#include "structure/dvf/shapes/datum.h"
#include "structure/dvf/shapes/feature.h"

namespace {

void dumpVector(const char* name, const double v[3], int32_t indent) {
  dpgPrint("%*c%-11s: %0.16g, %0.16g, %0.16g\n", indent, ' ', name, v[0], v[1], v[2]);
}

template <class Datum>
void dumpRest(const Datum* datum, int32_t indent) {
  dglColourDump(datum->appearance, "color      ", indent + 2);
  dglAttrListDump(&datum->attributes, indent + 2);
  dpgPrint("%*c}\n", indent, ' ');
}

}  // namespace

void dglFeatureDump(const dvfFeature* feature, int32_t indent) {
  dpgPrint("\n%*cfeature {\n", indent, ' ');
  dpgPrint("%*ctype       : \"%d\"\n", indent + 2, ' ', feature->marker);
  if (feature->id) dpgPrint("%*cid         : \"%s\"\n", indent + 2, ' ', feature->id);
  if (feature->name) dpgPrint("%*cname       : \"%s\"\n", indent + 2, ' ', feature->name);
  dglAttrListDump(&feature->attributes, indent + 2);
  for (const dvfFeature* child = feature->firstChild; child; child = child->next) {
    dglFeatureDump(child, indent + 2);
  }
  dpgPrint("%*c}\n", indent, ' ');
}

void dglDatumAxisDump(const dvfDatumAxis* axis, int32_t indent) {
  dpgPrint("\n%*cdatumAxis {\n", indent, ' ');
  dumpVector("point", axis->point, indent + 2);
  dumpVector("axis", axis->axis, indent + 2);
  dumpRest(axis, indent);
}

void dglDatumCsysDump(const dvfDatumCsys* csys, int32_t indent) {
  dpgPrint("\n%*cdatumCsys {\n", indent, ' ');
  dumpVector("point", csys->point, indent + 2);
  dumpVector("axisX", csys->axisX, indent + 2);
  dumpVector("axisZ", csys->axisZ, indent + 2);
  dumpRest(csys, indent);
}

void dglDatumPointDump(const dvfPoint* point, int32_t indent) {
  dpgPrint("\n%*cdatumPoint {\n", indent, ' ');
  dumpVector("point", point->point, indent + 2);
  dumpRest(point, indent);
}
