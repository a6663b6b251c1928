// The first step for annotations of all kinds: decides whether the annotation is converted, and how
// it looks.
//
//   dtarnAnnotationElement element;
//   if (!dtarnAnnotationIsDue(job, tag, "Datum Tag")) return 0;
//   if (!dtarnAnnotationElementFind(tag, "setDatumTag", &element)) return 0;
//   ...
//   dtarnAnnotationSetup setup;
//   dvfMarkup* markup = dtarnFileSetupAnnotation(job, DVF_MARKUP_SET_DATUM, tag, plane, element,
//                                                style, &setup);
//   if (!markup) return 0;
//   ... texts (text_props.h), leaders (leader.h), references (reference.h) ...
//   dtarnMarkupSetIds(job->model, markup, "T", tag->id, element);  // before it is added
//   dvfAssemblyAddAnnotation(job->file, job->model->node, markup);
//
// Points and directions have to be converted to the units and axes of the file.
// dtarnFileAddMarkupVertex does that for points of meshes, and dvfAssemblyAddAnnotation for the
// markup's point and normal and for leader records. The converters do it themselves for the axes of
// texts in meshes (dvfFileScaleVector) and for all of a dvfMarkupText. Nothing on the screen is
// converted.
#pragma once

#include <cstdint>

#include "converter/annotations/text_props.h"
#include "host/interface/zem.h"

struct dmdVector;
struct dotVertex;
struct dtarnAnnotationElement;
struct dtarnFile;
struct dtarnModel;
struct dvfMarkup;

// The size of the host's screen. The point of a markup on the screen is relative to it.
constexpr double kScreenWidth = 1000, kScreenHeight = 843.75;

struct dtarnAnnotationSetup {
  dtarnTextProps text;
  // Project the points at which leaders point into the annotation plane.
  bool forcesToPlane = false;
};

// Makes the markup of an annotation, with its name, its layers, the id of its feature and
// references to the items of its element. The caller owns it until it is added to the node. Returns
// null when the annotation isn't converted. `style` may be null. A placement markup is made even
// when the recipe doesn't want annotations of the kind, and has no texts.
dvfMarkup* dtarnFileSetupAnnotation(dtarnFile* job, uint32_t markupType,
                                    const ZemModelitem* annotation, const ZemAnnotationPlane& plane,
                                    const dtarnAnnotationElement& element, ZemTextStyle style,
                                    dtarnAnnotationSetup* setup, bool isPlacement = false);

// Replaces a markup whose plane the host doesn't know by a floating one, which takes over all that
// dtarnFileSetupAnnotation has set.
dvfMarkup* dtarnMarkupMakeFloating(dvfMarkup* markup);

// Whether the recipe wants the texts of this markup as lines.
bool dtarnMarkupHasTextAsLines(const dtarnFile* job, const dvfMarkup* markup);

// Converts a point or a direction from an inherited model to the model that is being converted.
// Does nothing for any other model.
void dtarnModelPlacePoint(const dtarnModel* model, double point[3]);
void dtarnModelPlaceDirection(const dtarnModel* model, double direction[3]);

// Gives the plane in the coordinates of the model that is being converted, with unit vectors as
// axes. Returns a status of the host.
int dtarnAnnotationPlaneGetFrame(const dtarnModel* model, const ZemAnnotationPlane& plane,
                                 ZemPlaneFrame* frame);

// Adds a vertex for the mesh of a markup. dtarnFileAddMarkupVertex takes a point in the units and
// axes of the model, dtarnFileAddMarkupVertexAsIs one in those of the file or the screen. Returns
// null for a point that isn't finite.
dotVertex* dtarnFileAddMarkupVertex(const dtarnFile* job, const double point[3]);
dotVertex* dtarnFileAddMarkupVertexAsIs(const dtarnFile* job, const double point[3]);

// Sets the point at which the markup stands.
void dtarnMarkupSetPoint(dvfMarkup* markup, const dmdVector& point);

// Gives the markup's leaders the normal of its plane, by which their heads are drawn.
void dtarnMarkupSetNormal(dvfMarkup* markup, const double normal[3]);
