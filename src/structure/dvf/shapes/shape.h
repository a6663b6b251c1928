// The geometry of one node of the product structure: a vertex tree shared by all its meshes, and
// bodies (body.h) that hold faces, curves and datums.
//
// A shape exists from the first geometry of its node until it is written (output.h), and dies with
// it. The converter adds geometry through shape_add.h.
#pragma once

#include <cstdint>

#include "foundation/dpg/attributes.h"

template <class T>
struct dvfLookup;
struct dappAppearance;
struct dotOctree;
struct dvfAssembly;
struct dvfBody;
struct dvfFeature;
struct dvfMarkup;
struct dvfShape;

// A text that goes into the shape's file.
struct dvfCopyright {
  dvfCopyright* next;
  dvfShape* owner;
  char* text;
};

enum dvfMassFlag : uint8_t {
  DVF_MASS_AREA = 0x1,
  DVF_MASS_VOLUME = 0x2,
  DVF_MASS_MASS = 0x4,
  DVF_MASS_DENSITY = 0x8,
  DVF_MASS_CENTRE = 0x10,
  DVF_MASS_INERTIA = 0x20,
};

struct dvfMassProperties {
  char* materialName;
  double area;
  double volume;
  double mass;
  double density;
  double centre[3];
  double inertia[9];
  uint8_t valid;  // DVF_MASS_...
};

struct dvfShape {
  dvfBody* bodies;  // newest first
  dotOctree* octree;
  dvfCopyright* copyrights;  // newest first
  dvfFeature* features;      // feature.h
  dvfMassProperties massProperties;
  dvfLookup<dvfMarkup>* annotationsById;  // of many annotations, or null
  int32_t idCounter;
};

// The node's new shape. Not for a node that has one: that would be lost.
dvfShape* dvfAssemblyCreateShape(dvfAssembly* node);
void dvfAssemblyDeleteShape(dvfAssembly* node);  // if it has one

dvfShape* dvfShapeCreate();
void dvfShapeDelete(dvfShape* shape);

bool dvfShapeHasMassProperties(const dvfShape* shape);

// The body with this key, made when there is none.
dvfBody* dvfShapeFindBody(dvfShape* shape, uint8_t kind, int32_t id, const dpgAttrList* attributes);
void dvfShapeAddBody(dvfShape* shape, dvfBody* body);

// The first body with this kind and id, or null. Makes the node's shape when there is none.
dvfBody* dvfAssemblyFindBody(dvfAssembly* node, uint8_t kind, int32_t id);

// Adds a copy of everything in `source`, placed by `transform` and painted with `appearance` (both
// may be null). With `merge` the content goes into bodies of the same key.
void dvfShapeCopy(dvfShape* target, const dvfShape* source, const double transform[16],
                  dappAppearance* appearance, bool merge);

// The list's id; a list without one gets "!_1", "!_2" ...
const char* dvfShapeMakeAttrId(dvfShape* shape, dpgAttrList* attributes);

void dvfShapeReplaceAppearance(dvfShape* shape, const dappAppearance* from, dappAppearance* to);
void dvfShapeSetAppearance(dvfShape* shape, dappAppearance* appearance);

// ---- Copyright notices

dvfCopyright* dvfCopyrightCreate();
dvfCopyright* dvfCopyrightCopy(const dvfCopyright* notice);
void dvfCopyrightSetText(dvfCopyright* notice, const char* text);
void dvfCopyrightDetach(dvfCopyright* notice);
void dvfCopyrightDelete(dvfCopyright* notice);
void dvfShapeAddCopyright(dvfShape* shape, dvfCopyright* notice);
dvfCopyright* dvfShapeFindCopyright(const dvfShape* shape, const char* text);

// ---- Owned texts of any record: as dpgReplaceText does it
void dvfContainerSetName(char** field, const char* text);
