// Assigns layers to datums and annotations. Programs that read the shape recognise datums by the
// names of these layers.
#include <iterator>

#include "foundation/dpg/driver_hooks.h"
#include "foundation/dpg/string_table.h"
#include "structure/dvf/file.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/markup/markup_stroke.h"
#include "structure/dvf/output/output_selection.h"
#include "structure/dvf/shapes/datum.h"
#include "structure/dvf/shapes/shape_optimise.h"
#include "structure/dvf/shapes/shape_walk.h"

namespace {

// Adds the layer to those the record may have already. The name is shared because other code
// compares layer names by pointer, as dvfShapeJoin does.
void tag(dpgAttrList* attributes, const char* layer) {
  dpgAttrListAddValue(attributes, dpgLayerKey, dpgStringShare(layer));
}

void tagDatums(const dvfBody* body, dvfContainer* container) {
  // Curve arrays have no kind of their own, so the kind of the body decides whether they are
  // datums. Faces carry their kind and are therefore examined in every body.
  if (body->kind == DVF_BODY_DATUM) {
    for (dvfCurveArray* array = container->curveArrays; array; array = array->next) {
      tag(&array->attributes, array->cosmetic ? "ksDatumCosmetic" : "ksDatumCurve");
    }
  }
  for (dglFace* face = container->faces; face; face = face->next) {
    if (face->kind == DVF_FACE_DATUM) tag(&face->attributes, "ksDatumFace");
    if (face->kind == DVF_FACE_COSMETIC) tag(&face->attributes, "ksDatumCosmetic");
  }
  // Datum points, datum axes and coordinate systems are all put on the layer "ksDatumPoint".
  const auto tagAll = [](auto* record) {
    for (; record; record = record->next) tag(&record->attributes, "ksDatumPoint");
  };
  tagAll(container->points);
  tagAll(container->datumAxes);
  tagAll(container->datumCsyses);
}

// ---- Annotations

const char* annotationLayer(const dvfMarkup* markup) {
  // Indexed by the type bits of dvfMarkup::kind, so the order of the names must follow the numbers
  // of the types.
  static const char* const layers[] = {"ksDatumNote",
                                       "ksDatumBalloon",
                                       "ksDatumSetDatum",
                                       "ksDatumSymbol",
                                       "ksDatumSurfaceFinish",
                                       "ksDatumTolerance",
                                       "ksDatumDimension",
                                       "ksDatumFace",
                                       "ksDatumCurve",
                                       "ksDatumPoint",
                                       "ksDatumAxis",
                                       "ksDatumCsys",
                                       "ksDatumCosmetic",
                                       "ksDatumMachinedSurfaceFinish",
                                       "ksDatumUnmachinedSurfaceFinish",
                                       "ksDatumTarget"};
  const uint32_t type = markup->kind & DVF_MARKUP_TYPE;
  // The way an annotation is drawn comes before its type: planar and screen annotations have one
  // layer each, whatever they show.
  switch (dvfMarkupDrawType(markup)) {
    case DVF_MARKUP_PLANAR:
      return "ksDatumAnnotation";
    case DVF_MARKUP_SCREEN:
      return "ksDatumScreen";
    default:
      // The table has 16 names, so type 15 gives "ksDatumTarget", while 16 and above fall back to
      // the layer of notes instead of reading past the end.
      return type < std::size(layers) ? layers[type] : layers[DVF_MARKUP_NOTE];
  }
}

// Assigns layers to the annotations of a container, and makes the meshes of their leaders.
// Annotations that are security marks get no layer, because a layer can be hidden.
void prepareAnnotations(dvfFile* file, dvfContainer* container) {
  for (dvfMarkup* markup = container->annotations; markup; markup = markup->next) {
    const uint32_t drawType = dvfMarkupDrawType(markup);
    // The mark only prevents the layer. The leaders below are still made, so a security mark is
    // drawn in full.
    if (!(markup->kind & DVF_MARKUP_SECURITY)) {
      tag(&markup->attributes, annotationLayer(markup));
      if (drawType == DVF_MARKUP_SCREEN) dvfFileSetSkipName(file, annotationLayer(markup), false);
    }
    // Leader meshes are made here for planar annotations only.
    if (drawType != DVF_MARKUP_PLANAR) continue;
    // With leader records in a format from DVF_SHAPE_OL_V9 on, only the arrow heads become meshes.
    // In all other cases the whole leaders are stroked, within the limits of the file.
    if (file->shapeFormat >= DVF_SHAPE_OL_V9 && markup->kind & DVF_MARKUP_LEADER_RECORDS) {
      dvfMarkupStrokeArrows(markup);
    } else {
      dvfMarkupStrokeLeaders(markup, file->limits);
    }
  }
}

}  // namespace

void dvfShapeTagDatums(dvfFile* file, dvfShape* shape) {
  for (dvfBody* body = shape->bodies; body; body = body->next) {
    dvfForEachContainer(body, [=](dvfContainer* container) {
      // The flag governs the layers of datums only. Annotations are prepared in any case, because
      // their leaders need meshes even if no datum layers are wanted.
      if (file->outputFlags & DVF_OUTPUT_KS_DATUM_LAYER) tagDatums(body, container);
      dpgDriver.progressUpdate();
      prepareAnnotations(file, container);
    });
  }
}
