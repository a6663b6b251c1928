// The geometry of one node of the product structure: a vertex tree that all its meshes share, and
// bodies (body.h) that hold faces, curves and datums.
//
// A shape is created with the first geometry of its node and freed when it has been written
// (output.h). The converter adds geometry through shape_add.h.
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

// A copyright notice, which is written to the shape's file.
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
  dvfLookup<dvfMarkup>* annotationsById;  // index by id if there are many, else null
  int32_t idCounter;
};

// Creates an empty shape for a node and returns it. The node must have no shape yet, because the
// old one would be lost.
dvfShape* dvfAssemblyCreateShape(dvfAssembly* node);
void dvfAssemblyDeleteShape(dvfAssembly* node);  // if it has one

dvfShape* dvfShapeCreate();
void dvfShapeDelete(dvfShape* shape);

bool dvfShapeHasMassProperties(const dvfShape* shape);

// Returns the body with this `kind` (dvfBodyKind), id and attributes. If there is none, creates it.
dvfBody* dvfShapeFindBody(dvfShape* shape, uint8_t kind, int32_t id, const dpgAttrList* attributes);
void dvfShapeAddBody(dvfShape* shape, dvfBody* body);

// Returns the first body of the node's shape with this `kind` (dvfBodyKind) and id, or null if
// there is none. If the node has no shape, it gets an empty one.
dvfBody* dvfAssemblyFindBody(dvfAssembly* node, uint8_t kind, int32_t id);

// Adds a copy of everything in the shape `source` to the shape `target`. `transform` places the
// copy and `appearance` replaces the appearances in it; both may be null. If `merge` is true, the
// content of each body goes into the body of `target` with the same kind, id and attributes.
// Otherwise the copied bodies are added as new ones.
void dvfShapeCopy(dvfShape* target, const dvfShape* source, const double transform[16],
                  dappAppearance* appearance, bool merge);

// Returns the id (the attribute "!ksId") that a list of attributes contains. If it contains none,
// adds a new one: "!_1", "!_2" and so on.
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

// ---- Owned texts of any record
//
// Replaces the text `*field` by a copy of `text` and frees the old one.
void dvfContainerSetName(char** field, const char* text);
