// Writes the datums of a shell: points, axes and coordinate systems.
#include "structure/dvf/shapes/datum.h"

#include <algorithm>

#include "foundation/dpg/monitor.h"
#include "structure/dapp/appearance.h"
#include "structure/dvf/dump.h"
#include "structure/dvf/module.h"
#include "structure/dvf/shapes/body.h"
#include "writers/ol/context.h"
#include "writers/ol/records/datums.h"
#include "writers/ol/records/tables.h"

namespace ol {
namespace {

DatumLook lookOf(const dappAppearance* appearance, uint32_t flags) {
  DatumLook look;
  if (appearance && appearance->material) {
    look.flags |= DatumLook::COLOUR;
    std::transform(std::begin(appearance->material->ambient),
                   std::end(appearance->material->ambient), look.colour.begin(), [](float part) {
                     // Clamping comes first, since converting a float outside the range of uint8_t
                     // is undefined. The fraction is cut off: 0.5 gives 127, and 1 or more gives
                     // 255.
                     return static_cast<uint8_t>(std::clamp(part, 0.f, 1.f) * 255);
                   });
  }
  if (flags & DVF_DATUM_HAS_LENGTH) look.flags |= DatumLook::HAS_LENGTH;
  return look;
}

template <class Datum>
void showRecord(const char* what, const Datum* datum, void (*dump)(const Datum*, int32_t)) {
  if (!dpgMonitorIsOn(dvfModule, DVF_MONITOR_SHAPE_RECORDS)) return;
  dpgMonitor(dvfModule, DVF_MONITOR_SHAPE_RECORDS, "Writing %s\n", what);
  dump(datum, 2);
}

// Before MODE_V8 a point is stored with its position and attributes but without a look. Both
// branches leave their record open, so that the attributes and the closing are the same for both.
void writePoint(Context* context, const dvfPoint* point) {
  showRecord(context->mode < MODE_V8 ? "geom point" : "datumPoint:", point, dglDatumPointDump);
  if (context->mode < MODE_V8) {
    GeomPointRecord record;
    std::copy_n(point->point, 3, record.point.begin());
    open(&context->output, record);
  } else {
    open(&context->output,
         DatumPointRecord{.tag = context->doubles ? Tag::datumPointDouble : Tag::datumPoint,
                          .point = std::to_array(point->point),
                          .look = lookOf(point->appearance, 0)});
  }
  // This must stand between open() and close(), so that the uses belong to the point. They refer
  // to the table that prepareDatums() has filled.
  context->attributes.writeUses(&context->output, point->attributes);
  close(&context->output);
}

void writeAxis(Context* context, const dvfDatumAxis* axis) {
  showRecord("datumAxis:", axis, dglDatumAxisDump);
  open(&context->output,
       DatumAxisRecord{.tag = context->doubles ? Tag::datumAxisDouble : Tag::datumAxis,
                       .point = std::to_array(axis->point),
                       .axis = std::to_array(axis->axis),
                       .look = lookOf(axis->appearance, axis->flags)});
  writeLineStyleUse(context, axis->lineStyle);
  context->attributes.writeUses(&context->output, axis->attributes);
  close(&context->output);
}

void writeCsys(Context* context, const dvfDatumCsys* csys) {
  showRecord("datumCsys:", csys, dglDatumCsysDump);
  open(&context->output,
       DatumCsysRecord{.tag = context->doubles ? Tag::datumCsysDouble : Tag::datumCsys,
                       .point = std::to_array(csys->point),
                       .axisX = std::to_array(csys->axisX),
                       .axisZ = std::to_array(csys->axisZ),
                       .look = lookOf(csys->appearance, csys->flags)});
  context->attributes.writeUses(&context->output, csys->attributes);
  close(&context->output);
}

}  // namespace

// Goes through the same three lists as writeDatums(). Whatever the records there refer to by
// number must be entered here, before the tables are written. Appearances aren't entered, because
// lookOf() puts the colour itself into the record.
void prepareDatums(Context* context, const dvfContainer* container) {
  for (const dvfPoint* point = container->points; point; point = point->next) {
    context->attributes.merge(point->attributes);
  }
  for (const dvfDatumAxis* axis = container->datumAxes; axis; axis = axis->next) {
    context->attributes.merge(axis->attributes);
    // Axes that share a style share one entry, since emplace() leaves an existing one as it is.
    if (axis->lineStyle) context->lineStyles.emplace(axis->lineStyle, -1);
  }
  for (const dvfDatumCsys* csys = container->datumCsyses; csys; csys = csys->next) {
    context->attributes.merge(csys->attributes);
  }
}

void writeDatums(Context* context, const dvfContainer* container) {
  // The comparison relies on the order of the modes: MODE_V6 and MODE_V7 get no datums at all.
  // MODE_V7A and MODE_V7B get all three kinds, but with the older record for points.
  // MODE_THUMBNAIL is the highest value and so counts as newer than MODE_V9 here.
  if (context->mode < MODE_V7A) return;
  for (const dvfPoint* point = container->points; point; point = point->next) {
    writePoint(context, point);
  }
  for (const dvfDatumAxis* axis = container->datumAxes; axis; axis = axis->next) {
    writeAxis(context, axis);
  }
  for (const dvfDatumCsys* csys = container->datumCsyses; csys; csys = csys->next) {
    writeCsys(context, csys);
  }
}

}  // namespace ol
