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

// The size of the host's screen, in the units in which the host gives points on it. The output
// stores such a point as a fraction of this size.
constexpr double kScreenWidth = 1000, kScreenHeight = 843.75;

struct dtarnAnnotationSetup {
  dtarnTextProps text;
  // Whether the leaders of the annotation, its lines to items of the model, must end in the
  // annotation plane. The points on the model at which they end are then moved into this plane.
  bool forcesToPlane = false;
};

// Creates the output record (markup) of an annotation, with its name, its layers, the id of its
// feature and references to items of the model. `element` is the host's object that lists these
// items. The caller owns the markup until it is added to the structure node. Returns null when the
// annotation isn't to be converted. `style` is the host's text style or null. With `isPlacement`,
// the markup has a position but no texts or lines, and is created even when the recipe doesn't ask
// for such annotations.
dvfMarkup* dtarnFileSetupAnnotation(dtarnFile* job, uint32_t markupType,
                                    const ZemModelitem* annotation, const ZemAnnotationPlane& plane,
                                    const dtarnAnnotationElement& element, ZemTextStyle style,
                                    dtarnAnnotationSetup* setup, bool isPlacement = false);

// Adds the layers of all items that decide whether the annotation is shown to the "Layer" attribute
// that the next annotation will get. Returns false when one of them is hidden, unless the job also
// converts hidden items. dtarnFileSetupAnnotation does this itself.
bool dtarnAnnotationTakeLayers(dtarnFile* job, uint32_t markupType, const ZemModelitem* annotation,
                               const dtarnAnnotationElement& element);

// Returns whether annotations with this annotation plane face the viewer instead of lying in it.
bool dtarnAnnotationPlaneFloats(const ZemAnnotationPlane& plane);

// Replaces the markup of an annotation whose plane is unknown by a floating one, which faces the
// viewer. The new markup takes over everything that dtarnFileSetupAnnotation has set.
dvfMarkup* dtarnMarkupMakeFloating(dvfMarkup* markup);

// Returns whether the recipe wants the texts of this annotation as lines instead of characters.
bool dtarnMarkupHasTextAsLines(const dtarnFile* job, const dvfMarkup* markup);

// An inherited model is a model that a feature inserts into the converted one. dtarnModelPlacePoint
// and dtarnModelPlaceDirection convert from its coordinates to those of the converted model. They
// do nothing if `model` isn't inherited.
void dtarnModelPlacePoint(const dtarnModel* model, double point[3]);
void dtarnModelPlaceDirection(const dtarnModel* model, double direction[3]);

// Gives the origin and the axes of an annotation plane, in the coordinates of the model that is
// being converted. The axes are unit vectors. Returns 0 or the host's status.
int dtarnAnnotationPlaneGetFrame(const dtarnModel* model, const ZemAnnotationPlane& plane,
                                 ZemPlaneFrame* frame);

// A markup is an annotation in the output. These functions add a vertex for its mesh.
// dtarnFileAddMarkupVertex takes a point in the units and axes of the model,
// dtarnFileAddMarkupVertexAsIs one in those of the file or the screen. Both return null for a point
// that isn't finite.
dotVertex* dtarnFileAddMarkupVertex(const dtarnFile* job, const double point[3]);
dotVertex* dtarnFileAddMarkupVertexAsIs(const dtarnFile* job, const double point[3]);

// Sets the point at which an annotation stands, in the coordinates of the model. For an annotation
// that keeps its place on the screen, the point is a fraction of the screen's size.
void dtarnMarkupSetPoint(dvfMarkup* markup, const dmdVector& point);

// Stores the normal of the annotation plane in the markup, the annotation in the output. The
// arrowheads of its leaders (lines to items of the model) are drawn in this plane.
void dtarnMarkupSetNormal(dvfMarkup* markup, const double normal[3]);
