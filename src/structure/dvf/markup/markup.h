// Annotations of a shape: notes, dimensions, tolerances, datum tags, surface finishes, symbols.
//
// One record in two roles, by its draw type. A floating annotation (dvfAnnotationCreate) is a text
// at a point. A markup (dvfMarkupCreate...) has meshes of its own in levels of detail: leader
// lines, texts and arrow heads.
//
// Whoever makes a record fills it and adds it to a node (dvfAssemblyAddAnnotation, shape_add.h),
// which owns it then and converts anchor, normal and leaders to the units and axes of the file.
// Strokes for leaders: markup_stroke.h.
#pragma once

#include <cstdint>
#include <string>

#include "foundation/dpg/attributes.h"

struct dappAppearance;
struct dglCurve;
struct dotGroup;
struct dotLod;
struct dotLodSet;
struct dotOctree;
struct dpgValueNode;
struct dvfContainer;
struct dvfMarkup;
struct dvfReferenceIndex;
struct dvfShape;

// `kind` holds a type, a draw type and flags (DGL_PASS_UNITS is one, too).
enum dvfMarkupKind : uint32_t {
  DVF_MARKUP_TYPE = 0xff,
  DVF_MARKUP_NOTE = 0,
  DVF_MARKUP_BALLOON = 1,
  DVF_MARKUP_SET_DATUM = 2,
  DVF_MARKUP_SYMBOL = 3,
  DVF_MARKUP_SURFACE_FINISH = 4,
  DVF_MARKUP_TOLERANCE = 5,
  DVF_MARKUP_DIMENSION = 6,
  DVF_MARKUP_PLANE_LABEL = 7,
  DVF_MARKUP_CURVE_LABEL = 8,
  DVF_MARKUP_POINT_LABEL = 9,
  DVF_MARKUP_AXIS_LABEL = 10,
  DVF_MARKUP_CSYS_LABEL = 11,
  DVF_MARKUP_COSMETIC_LABEL = 12,
  DVF_MARKUP_MACHINED_FINISH = 13,
  DVF_MARKUP_UNMACHINED_FINISH = 14,
  DVF_MARKUP_DATUM_TARGET = 15,

  DVF_MARKUP_DRAW_TYPE = 0xf00,
  DVF_MARKUP_FLOATING = 0,
  DVF_MARKUP_PLANAR = 0x100,
  DVF_MARKUP_PLACEMENT = 0x200,
  DVF_MARKUP_SCREEN = 0x300,

  DVF_MARKUP_SECURITY = 0x1000,
  DVF_MARKUP_HAS_POINT = 0x8000,         // `point` is set
  DVF_MARKUP_ANCHOR = 0xf0000,           // of a floating text: as in dvfMarkupText
  DVF_MARKUP_LEADER_RECORDS = 0x100000,  // leaders go into the file as they are
};
constexpr int DVF_MARKUP_ANCHOR_SHIFT = 16;

enum dvfMarkupLodType : uint8_t {
  DVF_MARKUP_LOD_LEADERS = 0,  // its centre is the normal of the markup's plane
  DVF_MARKUP_LOD_TEXT = 1,
  DVF_MARKUP_LOD_ARROWS = 2,
};

enum dvfLeaderFlag : uint8_t {
  DVF_LEADER_PATH = 0x2,
  DVF_LEADER_ID = 0x4,
  DVF_LEADER_PROJECTED = 0x8,    // `attachPoint` and `secondAppearance` are set
  DVF_LEADER_APPEARANCE = 0x10,  // written with its appearance
  DVF_LEADER_ARROWS = 0x40,      // a group of its arrow heads is set
};

enum dvfLeaderGeometry : uint8_t { DVF_LEADER_POINTS = 0, DVF_LEADER_CURVE = 1 };

struct dvfMarkupLeader {
  uint8_t flags;  // DVF_LEADER_...
  uint8_t geometryKind;
  uint8_t startArrow;  // types of mesh/dot/text/leader_arrow.h; 0 for none
  uint8_t endArrow;
  uint8_t arrowRatio;  // length = ratio * size / 64
  float arrowSize;     // width; 0 while not set
  int32_t pointCount;
  union {
    double (*points)[3];  // owned
    dglCurve* curve;      // holds a reference
  };
  dappAppearance* appearance;  // of the line and its heads
  const char* path;            // what the leader points at: shared strings
  const char* id;
  dappAppearance* secondAppearance;  // of the line from `attachPoint` to the first point
  double attachPoint[3];
  dotGroup* startArrowGroup;  // in the markup's LODs
  dotGroup* endArrowGroup;
};

enum dvfReferenceFlag : uint8_t {
  DVF_REFERENCE_MARKED = 0x1,  // by a leader
  DVF_REFERENCE_PATH = 0x2,
  DVF_REFERENCE_IDS = 0x4,
};

// Something of the model that the annotation speaks of.
struct dvfMarkupReference {
  dvfMarkupReference* next;
  const char* path;  // to the component; shared, like the ids
  const char** ids;  // each once, in the order of addition
  int32_t idCount;
  uint8_t flags;  // DVF_REFERENCE_...
};

// A text that goes into the file as text. In units and axes of the file already.
struct dvfMarkupText {
  dvfMarkupText* next;
  char* string;
  dappAppearance* appearance;
  float point[3];
  float axisX[3];  // direction of the line
  float axisY[3];  // up
  float height;
  float rotation;
  uint32_t anchor;  // where `point` is: 1 to 9, columns from the left, each from the top down
};

struct dvfMarkup {
  dvfMarkup* next;
  dvfMarkup* previous;
  dvfContainer* owner;
  dvfMarkupLeader* leaders;
  dpgAttrList attributes;
  dpgValueNode* properties;
  double point[3];  // anchor
  uint32_t kind;    // DVF_MARKUP_...
  int32_t leaderCount;
  dvfMarkupReference* references;     // newest first, like `texts`
  dvfReferenceIndex* referenceIndex;  // of many references and ids, or null
  union {
    char* name;         // floating: the text
    dotLodSet* lodSet;  // else; null for a placement
  };
  dvfMarkupText* texts;
};

inline uint32_t dvfMarkupDrawType(const dvfMarkup* markup) {
  return markup->kind & DVF_MARKUP_DRAW_TYPE;
}

dvfMarkup* dvfAnnotationCreate();
void dvfAnnotationSetName(dvfMarkup* annotation, const char* text);

// The meshes belong to the shape.
dvfMarkup* dvfMarkupCreatePlanar(dvfShape* shape);
dvfMarkup* dvfMarkupCreateScreen(dvfShape* shape);
dvfMarkup* dvfMarkupCreatePlacement();

// The level of full detail with this content. Null when there is none and `create` is false, and
// always for records without meshes.
dotLod* dvfMarkupGetLod(const dvfMarkup* markup, dvfMarkupLodType type, bool create);

// ---- Leaders. The pointers are good until the next one is added.

dvfMarkupLeader* dvfMarkupAddLeader(dvfMarkup* markup, uint8_t startArrow, uint8_t endArrow,
                                    dappAppearance* appearance, int32_t pointCount,
                                    const double (*points)[3]);
dvfMarkupLeader* dvfMarkupAddCurveLeader(dvfMarkup* markup, uint8_t startArrow, uint8_t endArrow,
                                         dappAppearance* appearance, dglCurve* curve);
// Copies of leaders from elsewhere. Only heads that are among this markup's meshes come with them.
void dvfMarkupAddLeaders(dvfMarkup* markup, const dvfMarkupLeader* leaders, int32_t count);
void dvfMarkupFreeLeaders(dvfMarkupLeader* leaders, int32_t count);

// Heads longer than four times their width are cut to that. A width of 0 takes the size away.
void dvfMarkupLeaderSetArrowSize(dvfMarkupLeader* leader, double length, double width);
double dvfMarkupLeaderArrowLength(const dvfMarkupLeader* leader);

// Both texts may be null.
void dvfMarkupLeaderSetReference(dvfMarkupLeader* leader, const char* path, const char* id);

// ---- References and texts

// References with the same path share a record, which lists each id once. `ids` is one id or several
// as in a file: "F12,F13". Both texts may be null.
void dvfAnnotationAddReference(dvfMarkup* markup, const char* path, const char* ids, bool mark);
std::string dvfMarkupReferenceGetIds(const dvfMarkupReference* reference);  // "F12,F13"
void dvfMarkupCopyReferences(dvfMarkup* copy, const dvfMarkup* markup);     // newest last
void dvfMarkupFreeReferences(dvfMarkup* markup);

dvfMarkupText* dvfMarkupTextCreate();  // along x, upright along y
void dvfMarkupTextSetString(dvfMarkupText* text, const char* string);
void dvfMarkupAddText(dvfMarkup* markup, dvfMarkupText* text);
void dvfMarkupFreeTexts(dvfMarkupText* first);

// ---- The record as a whole

dvfMarkup* dvfContainerFindMarkup(const dvfContainer* container, const char* id);
void dvfMarkupUnlink(dvfMarkup* markup);
void dvfMarkupDelete(dvfMarkup* markup);

// A copy in no container, whose meshes go into `octree`. `matrix` may be null.
dvfMarkup* dvfMarkupCopy(dotOctree* octree, const dvfMarkup* markup, const double matrix[16]);

// Passes of geometry/dgl/transform.h over anchor, normal and leaders. Meshes and texts stay, and so
// do screen markups in the pass of units and axes.
void dglMarkupScale(dvfMarkup* markup, double scale, uint32_t mask);
void dglMarkupTransform(dvfMarkup* markup, const double matrix[16], uint32_t mask);

// Extends the box; 0 when something contributed, else -1.
int dglMarkupAddToBox(const dvfMarkup* markup, double box[6]);
