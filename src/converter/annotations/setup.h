// The first step for annotations of all kinds: is it converted, and how does it look?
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
// Who converts to the units and axes of the file: dtarnFileAddMarkupVertex for points of meshes, the
// converter for the axes of texts in meshes (dvfFileScaleVector) and for all of a dvfMarkupText,
// dvfAssemblyAddAnnotation for anchor, normal and leader records. Nobody for what is on the screen.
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

// The host's screen. Anchors on it are parts of these.
constexpr double kScreenWidth = 1000, kScreenHeight = 843.75;

struct dtarnAnnotationSetup {
  dtarnTextProps text;
  bool forcesToPlane = false;  // what it points at is projected into its plane first
};

// A new markup with its name, its layers, its feature's id and references to what its element speaks
// of; the caller's until it is added. Null when the annotation isn't converted. `style` may be null.
// A placement markup is made for kinds that the recipe switches off, too; it has no texts.
dvfMarkup* dtarnFileSetupAnnotation(dtarnFile* job, uint32_t markupType,
                                    const ZemModelitem* annotation, const ZemAnnotationPlane& plane,
                                    const dtarnAnnotationElement& element, ZemTextStyle style,
                                    dtarnAnnotationSetup* setup, bool isPlacement = false);

// A floating annotation in the place of a markup whose plane the host doesn't know, with all that the
// set-up gave it.
dvfMarkup* dtarnMarkupMakeFloating(dvfMarkup* markup);

// Texts of the kind that the recipe wants as lines.
bool dtarnMarkupHasTextAsLines(const dtarnFile* job, const dvfMarkup* markup);

// From an inherited model into the one that is converted. Does nothing for any other.
void dtarnModelPlacePoint(const dtarnModel* model, double point[3]);
void dtarnModelPlaceDirection(const dtarnModel* model, double direction[3]);

// The plane's frame there, with axes of length 1. A status of the host.
int dtarnAnnotationPlaneGetFrame(const dtarnModel* model, const ZemAnnotationPlane& plane,
                                 ZemPlaneFrame* frame);

// Vertices for the meshes of markups: of a point in the units and axes of the model, and of one that
// has those of the file or of the screen. Null for a point that isn't finite.
dotVertex* dtarnFileAddMarkupVertex(const dtarnFile* job, const double point[3]);
dotVertex* dtarnFileAddMarkupVertexAsIs(const dtarnFile* job, const double point[3]);

// Where the markup stands.
void dtarnMarkupSetPoint(dvfMarkup* markup, const dmdVector& point);

// Gives the markup's leaders the normal of its plane, by which their heads are drawn.
void dtarnMarkupSetNormal(dvfMarkup* markup, const double normal[3]);
