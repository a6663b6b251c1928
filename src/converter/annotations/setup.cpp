#include "converter/annotations/setup.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "converter/annotations/element_parameters.h"
#include "converter/annotations/gtol_attachment.h"
#include "converter/annotations/item.h"
#include "converter/annotations/reference.h"
#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/client/host_handle.h"
#include "converter/entry/appearance.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/models/attributes.h"
#include "converter/models/feature.h"
#include "converter/models/inheritance.h"
#include "converter/models/item_id.h"
#include "converter/models/passes.h"
#include "driver/dvcon/command.h"
#include "foundation/dpg/attributes.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/text.h"
#include "foundation/dpg/value.h"
#include "foundation/drcp/recipe.h"
#include "geometry/dmd/matrix.h"
#include "geometry/dmd/vec3.h"
#include "geometry/dmd/vector.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/vertex.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/file_attributes.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/shapes/shape_add.h"

namespace {

// ---- Is it converted?

bool isFloating(int planeType) {
  return planeType == ZEM_PLANE_FLOATING || planeType == ZEM_PLANE_FLOATING_2;
}

// Returns the flag with which the recipe asks for annotations of this type in a plane, or 0 when
// annotations don't have this type. The flag for floating annotations, which always face the
// viewer, is the same, shifted by 8 bits. That for annotations on the screen is shifted by 16 bits.
uint32_t classOf(uint32_t markupType) {
  switch (markupType) {
    case DVF_MARKUP_NOTE:
      return DTARN_PLANAR_NOTE;
    case DVF_MARKUP_SET_DATUM:
      return DTARN_PLANAR_SET_DATUM;
    case DVF_MARKUP_SYMBOL:
      return DTARN_PLANAR_SYMBOL;
    case DVF_MARKUP_SURFACE_FINISH:
    case DVF_MARKUP_MACHINED_FINISH:
    case DVF_MARKUP_UNMACHINED_FINISH:
      return DTARN_PLANAR_SURFACE_FINISH;
    case DVF_MARKUP_TOLERANCE:
      return DTARN_PLANAR_GTOL;
    case DVF_MARKUP_DIMENSION:
    case DVF_MARKUP_DATUM_TARGET:
      return DTARN_PLANAR_REF_DIMENSION | DTARN_PLANAR_DIMENSION;
    default:
      return 0;
  }
}

// Returns the flags with which the recipe asks for annotations of this type and place. Without any,
// such annotations can't be converted.
uint32_t flagsOf(uint32_t markupType, int planeType) {
  constexpr int kFloating = 8, kScreen = 16;  // shifts of the flags
  constexpr uint32_t kScreenKinds =
      DTARN_SCREEN_NOTE | DTARN_SCREEN_SURFACE_FINISH | DTARN_SCREEN_SYMBOL;
  constexpr uint32_t kFloatingKinds = DTARN_FLOAT_GTOL | DTARN_FLOAT_NOTE |
                                      DTARN_FLOAT_SURFACE_FINISH | DTARN_FLOAT_REF_DIMENSION |
                                      DTARN_FLOAT_DIMENSION;
  const uint32_t planar = classOf(markupType);
  if (planar == 0) {
    dpgError(1, 1, "Unexpected annotation type %d in dtarnFileSetupAnnotation\n", markupType);
  }
  if (isFloating(planeType)) return planar << kFloating & kFloatingKinds;
  return planeType == ZEM_PLANE_SCREEN ? planar << kScreen & kScreenKinds : planar;
}

int planeTypeOf(const ZemAnnotationPlane& plane) {
  int type = ZEM_PLANE_FIXED;
  const int status = ZemAnnotationplaneTypeGet(&plane, &type);
  if (status == 0) return type;
  dpgWarning(1, "ZemAnnotationplaneTypeGet failed in dtarnFileConvertNote (err %d)\n", status);
  return ZEM_PLANE_FIXED;
}

void warnOfPlace(const ZemModelitem* annotation, int planeType) {
  std::string id, owner;
  dtarnAnnotationGetIdString(annotation, &id, &owner);
  dpgWarning(1,
             "Annotation %s of %s is missing: the output has no annotations of its kind that %s\n",
             id.c_str(), owner.c_str(),
             planeType == ZEM_PLANE_SCREEN ? "stay on the screen" : "face the viewer");
}

// Returns whether the annotation is active. One that refers to a cross section always counts as
// active, because the section can show it.
bool isActive(const ZemModelitem* annotation, const dtarnAnnotationElement& element,
              uint32_t markupType, bool usesSection) {
  if (usesSection || dtarnAnnotationIsActive(annotation, "dtarnFileSetupAnnotation") ||
      dtarnAnnotationUsesXsecReference(annotation, markupType)) {
    return true;
  }
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_DETAIL,
             "In dtarnFileSetupAnnotation, item %d type %d, element %d - Owner Not Active\n",
             annotation->id, annotation->type, element.item.id);
  return false;
}

// ---- How does it look?

bool planarNoteAsText(const dtarnFile* job) {
  return drcpFileGetInteger(job->file->recipe->adapter, "PlanarNoteAsText", 1) != 0;
}

void readStyle(const dtarnFile* job, ZemTextStyle style, int planeType, dtarnTextProps* text) {
  int code = 0;
  double number = 0;
  if (ZemTextStyleJustificationGet(style, &code) == 0 && code >= ZEM_JUSTIFY_LEFT &&
      code <= ZEM_JUSTIFY_RIGHT) {
    text->horizontal = "lcr"[code - ZEM_JUSTIFY_LEFT];
  }
  if (ZemTextStyleLineSpacingGet(style, &number) == 0) text->lineSpacing = number;
  if (ZemTextStyleVerticalJustificationGet(style, &code) == 0 && code >= ZEM_JUSTIFY_TOP &&
      code <= ZEM_JUSTIFY_BOTTOM) {
    text->vertical = "tcb"[code - ZEM_JUSTIFY_TOP];
  }
  if (ZemTextStyleHeightGet(style, &number) == 0 && number > 0) text->height = number;
  if (ZemTextStyleAngleGet(style, &number) == 0) text->angle = number;

  const bool asLines =
      job->outputTextAsLines || (planeType != ZEM_PLANE_SCREEN && !planarNoteAsText(job));
  if (asLines && ZemTextStyleUnderlineGet(style, &code) == 0 && code) text->styleCodes += "%U";
  if (ZemTextStyleSlantAngleGet(style, &number) == 0 && std::fabs(number) < 90) {
    const std::string angle = std::to_string(static_cast<int>(std::floor(number + 0.5)));
    if (angle != "0") text->styleCodes += "%" + std::to_string(angle.size()) + "I" + angle;
  }
  if (ZemTextStyleMirrorGet(style, &code) == 0 && code > 0) {
    text->isMirrored = true;
    if (text->horizontal != 'c') text->horizontal = text->horizontal == 'r' ? 'l' : 'r';
  }
}

// ---- Layers

// Adds the layers on which an item lies to the "Layer" attribute that the next annotation will get.
// Returns false when these layers hide the item, unless the job also converts hidden items.
bool addLayers(dtarnFile* job, const ZemModelitem& item) {
  return dtarnFileLayerAttrAddItem(job, &item, item.id, item.type) || job->convInvisibleLayer;
}

// An annotation element is the host's object that links an annotation with the items to which it
// refers. Adds its layers, and those of the feature to which it belongs, to the annotation's
// "Layer" attribute. Returns false when one of these layers hides the annotation, unless the job
// also converts hidden items.
bool addLayersOfOwners(dtarnFile* job, const ZemAnnotationElement& element) {
  ZemFeature feature = {};
  return addLayers(job, element) &&
         (ZemAnnotationelemFeatureGet(&element, &feature) != 0 || addLayers(job, feature));
}

// Writes a log line if a host function has failed. Returns true if it has succeeded. Such a failure
// doesn't keep the annotation from being converted.
bool tellFailure(const char* function, int status) {
  if (status != 0) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_DETAIL, "%s Failed (err = %d)\n", function,
               status);
  }
  return status == 0;
}

// A datum, such as a plane or an axis, can be on a layer by itself or with its feature. Layers list
// it under another type than `item` has. Adds these layers to the next annotation's "Layer"
// attribute. Returns false when one of them hides the datum, unless the job also converts hidden
// items. For an item that is no datum, does nothing and returns true.
bool addLayersOfDatum(dtarnFile* job, const ZemModelitem& item) {
  const bool isSurface = item.type == ZEM_ITEM_SURFACE;
  if (!isSurface && item.type != ZEM_ITEM_AXIS && item.type != ZEM_ITEM_CSYS) return true;
  ZemFeature feature = {};
  int featureType = 0;
  if (ZemGeomitemFeatureGet(&item, &feature) != 0 ||
      ZemFeatureTypeGet(&feature, &featureType) != 0 ||
      (isSurface && featureType != ZEM_FEAT_DATUM_PLANE)) {
    return true;
  }
  const int type = isSurface ? ZEM_ITEM_DATUM : ZEM_ITEM_CURVE;
  return addLayers(job, feature) &&
         (dtarnFileLayerAttrAddItem(job, &item, item.id, type) || job->convInvisibleLayer);
}

// A datum tag, the letter of a datum, can be attached to an item. The tag is hidden together with
// this item, so this function adds the layers of the item to the tag's "Layer" attribute. Returns
// false when one of these layers hides the tag, unless the job also converts hidden items.
bool addLayersOfTagged(dtarnFile* job, const ZemModelitem* tag) {
  dtarnOwnedSelection selection;
  ZemModelitem item = {};
  ZemAnnotationElement element = {};
  const int status = ZemSetdatumtagAttachmentGet(tag, &selection.data);
  if (status == 0) {
    if (!tellFailure("ZemSelectionModelitemGet", ZemSelectionModelitemGet(selection.data, &item))) {
      return true;
    }
    if (!addLayers(job, item) || !addLayersOfDatum(job, item)) return false;
    if (item.type == ZEM_ITEM_SURFACE || item.type == ZEM_ITEM_EDGE ||
        !tellFailure("ZemAnnotationElementGet",
                     ZemAnnotationElementOrSAElementGet(&item, &element))) {
      return true;
    }
    return addLayersOfOwners(job, element);
  }
  if (status != ZEM_TK_E_NOT_FOUND) {
    dpgWarning(1, "ZemSetdatumtagAttachmentGet failed for SetDatumTag %d - error %d\n", tag->id,
               status);
    return true;
  }
  ZemFeature feature = {};
  return !tellFailure("ZemSetdatumtagReferenceGet", ZemSetdatumtagReferenceGet(tag, &item)) ||
         !tellFailure("ZemGeomitemFeatureGet", ZemGeomitemFeatureGet(&item, &feature)) ||
         (addLayers(job, feature) && addLayersOfDatum(job, item));
}

// ---- Names

std::string nameOf(const ZemModelitem& item) {
  char16_t name[ZEM_NAME_SIZE] = {};
  return ZemModelitemNameGet(&item, name) == 0 ? dtarnNarrow(name) : "";
}

std::string ownNameOf(const ZemModelitem* annotation) {
  const std::string name = nameOf(*annotation), id = std::to_string(annotation->id);
  if (!name.empty()) return name;
  ZemModelitem datum = {};
  char16_t symbol[ZEM_NAME_SIZE] = {};
  switch (annotation->type) {
    case ZEM_ITEM_SYMBOL_INSTANCE:
      return "symbol_" + id;
    case ZEM_ITEM_SURFACE_FINISH:
      return "sf" + id;
    case ZEM_ITEM_GTOL:
      return "gp" + id;
    case ZEM_ITEM_SET_DATUM_TAG:
      if (ZemSetdatumtagReferenceGet(annotation, &datum) == 0 && !nameOf(datum).empty()) {
        return "Datum_Tag_" + nameOf(datum);
      }
      break;
    case ZEM_ITEM_DIMENSION:
    case ZEM_ITEM_REF_DIMENSION:
      if (ZemDimensionSymbolGet(annotation, symbol) == 0 && symbol[0]) return dtarnNarrow(symbol);
      break;
  }
  return "Standalone Annotation " + id;
}

std::string annotationName(const ZemModelitem* annotation, const ZemAnnotationElement& element) {
  if (element.id < 0) return ownNameOf(annotation);
  const std::string name = nameOf(element);
  return name.empty() ? "Annotation Element " + std::to_string(element.id) : name;
}

// Returns the name of a feature's layer. This is the feature's own name, or else its default name
// in readable form, such as "Round edge" for "ROUND_EDGE".
std::string featureLayerName(const ZemFeature& feature) {
  std::string name = nameOf(feature);
  if (!name.empty()) return name;
  char16_t wide[ZEM_NAME_SIZE] = {};
  if (ZemModelitemDefaultnameGet(&feature, wide) != 0 || !wide[0]) {
    return "Annotation Feature " + std::to_string(feature.id);
  }
  name = dtarnNarrow(wide);
  dpgStrlwr(name.data() + 1);
  const size_t last = name.rfind('_');
  if (last != std::string::npos) name[last] = ' ';
  return name;
}

// Each annotation gets a layer of its own. Returns the beginning of the name of this layer, such as
// "ksAnnotation_".
std::string layerPrefix(const dtarnModel* model) {
  constexpr size_t kMaxFeatures = 11;
  std::string prefix = "ksAnnotation_";
  if (dvconLevelGet() != 1) prefix += model->modelName + " ";
  std::vector<int32_t> features;  // innermost first
  for (const dtarnInheritance* at = model->variant; at && features.size() < kMaxFeatures;
       at = at->enclosing) {
    features.push_back(at->feature.id);
  }
  if (features.empty()) return prefix;
  prefix += "INHERITANCE_";
  for (size_t i = features.size(); i-- > 0;) {
    prefix += std::to_string(features[i]) + (i == 0 ? "_" : ":");
  }
  return prefix;
}

// ---- The markup

dvfMarkup* createMarkup(dvfAssembly* node, int planeType, bool isPlacement, dtarnTextProps* text) {
  if (isPlacement) return dvfMarkupCreatePlacement();
  if (isFloating(planeType)) return dvfAnnotationCreate();
  dvfShape* shape = node->shape ? node->shape : dvfAssemblyCreateShape(node);
  if (planeType == ZEM_PLANE_SCREEN) {
    text->height *= kScreenTextFactor;
    return dvfMarkupCreateScreen(shape);
  }
  text->height *= kPlanarTextFactor;
  return dvfMarkupCreatePlanar(shape);
}

void addReferences(dtarnFile* job, dvfMarkup* markup, const ZemAnnotationElement& element,
                   bool usesSection) {
  dtarnHostArray<ZemAnnotationReference> references;
  const int status =
      ZemAnnotationelemReferencesCollect(&element, nullptr, nullptr, &references.data);
  if (status != 0) {
    if (status != ZEM_TK_E_NOT_FOUND && status != ZEM_TK_INVALID_TYPE) {
      dpgWarning(1, "Call to ZemAnnotationelemReferencesCollect failed - %d\n", status);
    }
    return;
  }
  if (!references.measure()) return;
  dtarnMarkUpAddAnnotationRef(job, markup, references.data, references.count, false, usesSection);
}

// Adds a reference to the item to which the annotation plane is attached, if there is one.
void addPlaneReference(dtarnFile* job, dvfMarkup* markup, const ZemAnnotationPlane& plane,
                       bool usesSection) {
  int isFrozen = 0;
  dtarnOwnedSelection selection;
  if (ZemAnnotationplaneFrozenGet(&plane, &isFrozen) != 0 || isFrozen ||
      ZemAnnotationplaneReferenceGet(&plane, &selection.data) != 0) {
    return;
  }
  dtarnFileMarkupAddReference(job, markup, selection.data, false, usesSection);
}

bool forcesToPlane(const ZemAnnotationPlane& plane) {
  int flag = 0;
  const int status = ZemAnnotationplaneForcetoplaneflagGet(&plane, &flag);
  if (status != 0 && status != ZEM_TK_BAD_CONTEXT) {
    dpgWarning(
        1, "ZemAnnotationplaneForcetoplaneflagGet failed in dtarnFileSetupAnnotation (err %d)\n",
        status);
  }
  return status == 0 && flag;
}

}  // namespace

dvfMarkup* dtarnFileSetupAnnotation(dtarnFile* job, uint32_t markupType,
                                    const ZemModelitem* annotation, const ZemAnnotationPlane& plane,
                                    const dtarnAnnotationElement& element, ZemTextStyle style,
                                    dtarnAnnotationSetup* setup, bool isPlacement) {
  dtarnModel* model = job->model;
  dvfFile* file = job->file;
  dtarnTextProps* text = &setup->text;
  *setup = {};
  const bool usesSection = dtarnAnnotationUsesSection(annotation, "dtarnFileSetupAnnotation");
  if (!isActive(annotation, element, markupType, usesSection)) return nullptr;
  const int planeType = planeTypeOf(plane);
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_DETAIL,
             "In dtarnFileSetupAnnotation, item %d type %d : %d, element %d\n", annotation->id,
             annotation->type, planeType, element.item.id);
  const uint32_t flags = flagsOf(markupType, planeType);
  if (!isPlacement && flags != 0 && !(job->annotationFlags & flags)) return nullptr;

  file->context.bodyKind = DVF_BODY_DATUM;
  text->height = model->textHeight;
  ZemColor color = {};
  bool hasColor = false;
  if (style && !isPlacement) {
    hasColor = ZemTextStyleColorGet(style, &color) == 0;
    readStyle(job, style, planeType, text);
  }
  dtarnColorToAppearance(job, hasColor ? &color : nullptr, 0);

  const int32_t layer = job->attributes[DTARN_ATTR_LAYER];
  dvfFileDeleteAttributeValue(file, layer);
  if (!dtarnAnnotationTakeLayers(job, markupType, annotation, element)) return nullptr;
  if (!isPlacement && flags == 0) {
    warnOfPlace(annotation, planeType);
    return nullptr;
  }

  const std::string name = annotationName(annotation, element.item);
  std::string layerName = name;
  dvfMarkup* markup = createMarkup(model->node, planeType, isPlacement, text);
  text->width = kTextWidth * text->height;
  markup->kind = (markup->kind & ~DVF_MARKUP_TYPE) | markupType;
  dpgAttrListSetName(&markup->attributes, name.c_str());
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_DETAIL,
             "Annotation [%s]: %x color %x Ang %g Size %g x %g [%s]\n", name.c_str(), markup->kind,
             hasColor ? color.index : 0, text->angle, text->height, text->width,
             text->styleCodes.c_str());

  ZemFeature feature = {};
  if (element.item.id >= 0 && ZemAnnotationelemFeatureGet(&element.item, &feature) == 0) {
    dpgAttrListSetFId(&markup->attributes, dtarnModelItemId(model, "F", feature.id).c_str());
    if (job->annotationFlags & DTARN_PLANAR_FEATURE_LAYERS) layerName = featureLayerName(feature);
    addReferences(job, markup, element.item, usesSection);
  }
  dvfFileAddAttributeValue(file, layer, (layerPrefix(model) + layerName).c_str());
  if (planeType == ZEM_PLANE_FIXED) addPlaneReference(job, markup, plane, usesSection);
  setup->forcesToPlane = forcesToPlane(plane);

  double angle = 0;
  if (dvfMarkupDrawType(markup) == DVF_MARKUP_SCREEN &&
      ZemAnnotationplaneAngleGet(&plane, &angle) == 0) {
    text->angle += angle;
  }
  if (element.item.id >= 0 && dtarnAttributeIsOn(job, DTARN_ATTR_ANNOTATION_PARAMETERS)) {
    dtarnMarkupAddParameters(job, markup, &element.item);
  }
  return markup;
}

bool dtarnAnnotationTakeLayers(dtarnFile* job, uint32_t markupType, const ZemModelitem* annotation,
                               const dtarnAnnotationElement& element) {
  return addLayers(job, *annotation) &&
         (markupType != DVF_MARKUP_SET_DATUM || addLayersOfTagged(job, annotation)) &&
         (element.item.id < 0 || addLayersOfOwners(job, element.item));
}

bool dtarnAnnotationPlaneFloats(const ZemAnnotationPlane& plane) {
  return isFloating(planeTypeOf(plane));
}

dvfMarkup* dtarnMarkupMakeFloating(dvfMarkup* markup) {
  dvfMarkup* floating = dvfAnnotationCreate();
  floating->kind |= markup->kind & DVF_MARKUP_TYPE;
  dpgAttrListCopy(&floating->attributes, &markup->attributes);
  dpgValueListCopy(&floating->properties, markup->properties);
  dvfMarkupCopyReferences(floating, markup);
  dvfMarkupDelete(markup);
  return floating;
}

bool dtarnMarkupHasTextAsLines(const dtarnFile* job, const dvfMarkup* markup) {
  return job->outputTextAsLines ||
         (dvfMarkupDrawType(markup) == DVF_MARKUP_PLANAR && !planarNoteAsText(job));
}

void dtarnModelPlacePoint(const dtarnModel* model, double point[3]) {
  if (model->placed) dmdMatrixTransformPoint(point, point, model->placement);
}

void dtarnModelPlaceDirection(const dtarnModel* model, double direction[3]) {
  if (model->placed) dmdMatrixTransformDirection(direction, direction, model->placement);
}

int dtarnAnnotationPlaneGetFrame(const dtarnModel* model, const ZemAnnotationPlane& plane,
                                 ZemPlaneFrame* frame) {
  const int status = ZemAnnotationplanePlaneGet(&plane, frame);
  if (status != 0) return status;
  for (double* axis : {frame->xAxis, frame->yAxis, frame->normal}) {
    dtarnModelPlaceDirection(model, axis);
    vec3::normalise(axis);
  }
  dtarnModelPlacePoint(model, frame->origin);
  return 0;
}

dotVertex* dtarnFileAddMarkupVertex(const dtarnFile* job, const double point[3]) {
  float position[3];
  std::copy_n(point, 3, position);
  return dvfAssemblyAddVertex(job->file, job->model->node, DOT_VERTEX_PLAIN, position, nullptr,
                              nullptr, nullptr);
}

dotVertex* dtarnFileAddMarkupVertexAsIs(const dtarnFile* job, const double point[3]) {
  float position[3];
  std::copy_n(point, 3, position);
  return dotOctreeInsertVertex(job->model->node->shape->octree, DOT_VERTEX_PLAIN, position, nullptr,
                               nullptr, nullptr, nullptr);
}

void dtarnMarkupSetPoint(dvfMarkup* markup, const dmdVector& point) {
  point.store(markup->point);
  markup->kind |= DVF_MARKUP_HAS_POINT;
}

void dtarnMarkupSetNormal(dvfMarkup* markup, const double normal[3]) {
  dotLod* lod = dvfMarkupGetLod(markup, DVF_MARKUP_LOD_LEADERS, true);
  if (!lod) return;
  std::copy_n(normal, 3, lod->centre);
  lod->hasCentre = true;
}

// Reads the model's default text height, for texts that have no height of their own. Always returns
// 0.
int dtarnModelReadTextHeight(dtarnFile* job) {
  if (job->annotationFlags == 0) return 0;
  double& height = job->model->textHeight;
  if (ZemSolidDefaulttextheightGet(job->model->model, &height) != 0 || !(height > 0)) {
    dpgWarning(1, "ZemSolidDefaulttextheightGet failed in dtarnFileConvertPart\n");
    height = 1;
  }
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_DETAIL, "Default text height: %g\n", height);
  return 0;
}
