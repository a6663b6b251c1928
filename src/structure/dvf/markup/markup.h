// Annotations of a shape: notes, dimensions, tolerances, datum tags, surface finishes, symbols.
//
// There are two sorts. A floating annotation (dvfAnnotationCreate) is only a text at a point. All
// others (dvfMarkupCreate...) are called markups and can have meshes of their own: leader lines,
// texts and arrow heads.
//
// Fill a new annotation and then add it to a node (dvfAssemblyAddAnnotation, shape_add.h). The node
// owns it from then on and converts anchor, normal and leaders to the units and axes of the file.
// Functions that make meshes of leaders are in markup_stroke.h.
#pragma once

#include <cstdint>
#include <functional>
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

// Values that are combined in dvfMarkup::kind: the type of the annotation (such as
// DVF_MARKUP_NOTE), how it is drawn (such as DVF_MARKUP_PLANAR), and flags. DGL_PASS_UNITS is
// another flag: the annotation already has the units and axes of the file.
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
  DVF_MARKUP_ANCHOR = 0xf0000,           // anchor of a floating text, numbered as in dvfMarkupText
  DVF_MARKUP_LEADER_RECORDS = 0x100000,  // leaders are written as records, not as lines
};
constexpr int DVF_MARKUP_ANCHOR_SHIFT = 16;

enum dvfMarkupLodType : uint8_t {
  DVF_MARKUP_LOD_LEADERS = 0,  // `centre` of this level holds the normal of the markup's plane
  DVF_MARKUP_LOD_TEXT = 1,
  DVF_MARKUP_LOD_ARROWS = 2,
};

enum dvfLeaderFlag : uint8_t {
  DVF_LEADER_PATH = 0x2,
  DVF_LEADER_ID = 0x4,
  DVF_LEADER_PROJECTED = 0x8,    // `attachPoint` and `secondAppearance` are set
  DVF_LEADER_APPEARANCE = 0x10,  // the appearance is written with the leader
  DVF_LEADER_ARROWS = 0x40,      // `startArrowGroup` or `endArrowGroup` is set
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
  const char* path;            // component and id at which the leader points: shared strings
  const char* id;
  dappAppearance* secondAppearance;  // of the line from `attachPoint` to the first point
  double attachPoint[3];
  dotGroup* startArrowGroup;  // meshes of the arrow heads, in the markup's LODs
  dotGroup* endArrowGroup;
};

enum dvfReferenceFlag : uint8_t {
  DVF_REFERENCE_MARKED = 0x1,  // a leader points at it
  DVF_REFERENCE_PATH = 0x2,
  DVF_REFERENCE_IDS = 0x4,
};

// A reference from an annotation to a component, or to faces and edges in it.
struct dvfMarkupReference {
  dvfMarkupReference* next;
  const char* path;  // ids down to the component; shared strings, like `ids`
  const char** ids;  // each id once, in the order of addition
  int32_t idCount;
  uint8_t flags;  // DVF_REFERENCE_...
};

// A text of an annotation that is stored as characters, not as lines. All fields are in the units
// and axes of the file.
struct dvfMarkupText {
  dvfMarkupText* next;
  char* string;
  dappAppearance* appearance;
  float point[3];
  float axisX[3];  // direction of the line
  float axisY[3];  // upward direction
  float height;
  float rotation;
  // Which point of the text is placed at `point`. 1, 2 and 3 are top, middle and bottom of its left
  // side, 4 to 6 those of its centre, 7 to 9 those of its right side.
  uint32_t anchor;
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
  dvfReferenceIndex* referenceIndex;  // index of the references if there are many, else null
  union {
    char* name;         // text of a floating annotation
    dotLodSet* lodSet;  // meshes of other draw types; null for a placement
  };
  dvfMarkupText* texts;
};

inline uint32_t dvfMarkupDrawType(const dvfMarkup* markup) {
  return markup->kind & DVF_MARKUP_DRAW_TYPE;
}

dvfMarkup* dvfAnnotationCreate();
void dvfAnnotationSetName(dvfMarkup* annotation, const char* text);

// These functions create annotations. Planar annotations lie in a plane of the model, screen
// annotations have their place on the screen. The meshes of both are stored in `shape`, so they
// must be added to the same shape. The third kind, a placement, has neither texts nor meshes, and
// only its attributes are written to files.
dvfMarkup* dvfMarkupCreatePlanar(dvfShape* shape);
dvfMarkup* dvfMarkupCreateScreen(dvfShape* shape);
dvfMarkup* dvfMarkupCreatePlacement();

// Returns the markup's meshes of one type: leader lines, texts or arrow heads. If there are none
// yet, returns a new, empty level of detail if `create` is true, else null. Always returns null for
// annotations that can't have meshes.
dotLod* dvfMarkupGetLod(const dvfMarkup* markup, dvfMarkupLodType type, bool create);

// ---- Leaders
//
// dvfMarkupAddLeader and dvfMarkupAddCurveLeader return the new leader. Don't use this pointer any
// more after the markup got another leader.

dvfMarkupLeader* dvfMarkupAddLeader(dvfMarkup* markup, uint8_t startArrow, uint8_t endArrow,
                                    dappAppearance* appearance, int32_t pointCount,
                                    const double (*points)[3]);
dvfMarkupLeader* dvfMarkupAddCurveLeader(dvfMarkup* markup, uint8_t startArrow, uint8_t endArrow,
                                         dappAppearance* appearance, dglCurve* curve);
// Appends copies of the given leaders, which may belong to another markup. A copied leader keeps
// pointers to arrow heads only if these heads are among the meshes of `markup`.
void dvfMarkupAddLeaders(dvfMarkup* markup, const dvfMarkupLeader* leaders, int32_t count);
void dvfMarkupFreeLeaders(dvfMarkupLeader* leaders, int32_t count);

// Sets the size of the leader's arrow heads. A length of more than four times the width is reduced
// to that. A width of 0 means that no size is set.
void dvfMarkupLeaderSetArrowSize(dvfMarkupLeader* leader, double length, double width);
double dvfMarkupLeaderArrowLength(const dvfMarkupLeader* leader);

// Sets what the leader points at: the component at `path`, such as "5:7:12", and the id of a face
// or edge in it. If one of the texts is null, the old one is kept.
void dvfMarkupLeaderSetReference(dvfMarkupLeader* leader, const char* path, const char* id);

// ---- References and texts

// Makes the annotation refer to the component at `path`, or to faces and edges in it if `ids` is
// given: one id or several, such as "F12,F13". Ids that were added before aren't repeated. Both
// texts may be null. Pass true for `mark` if a leader (a line from the annotation) points at what
// is referred to.
void dvfAnnotationAddReference(dvfMarkup* markup, const char* path, const char* ids, bool mark);
std::string dvfMarkupReferenceGetIds(const dvfMarkupReference* reference);  // such as "F12,F13"
// Copies the references of `markup` to `copy`. The list of the copies is in reverse order.
void dvfMarkupCopyReferences(dvfMarkup* copy, const dvfMarkup* markup);
void dvfMarkupFreeReferences(dvfMarkup* markup);

// Returns whether the markup or one of its leaders refers to a component.
bool dvfMarkupRefersToComponent(const dvfMarkup* markup);
// Replaces the paths to components to which the markup and its leaders refer. `rename` returns the
// new path for an old one, which it may be, or null to remove the reference.
void dvfMarkupRenamePaths(dvfMarkup* markup, const std::function<const char*(const char*)>& rename);

dvfMarkupText* dvfMarkupTextCreate();  // the text runs along x and stands upright along y
void dvfMarkupTextSetString(dvfMarkupText* text, const char* string);
void dvfMarkupAddText(dvfMarkup* markup, dvfMarkupText* text);
void dvfMarkupFreeTexts(dvfMarkupText* first);

// ---- The record as a whole

dvfMarkup* dvfContainerFindMarkup(const dvfContainer* container, const char* id);
void dvfMarkupUnlink(dvfMarkup* markup);
void dvfMarkupDelete(dvfMarkup* markup);

// Returns a copy of the markup that isn't part of a shape yet. Its meshes are added to `octree`,
// the vertex tree of the shape to which it will belong. `matrix` transforms the copy, unless that
// has its place on the screen. It may be null.
dvfMarkup* dvfMarkupCopy(dotOctree* octree, const dvfMarkup* markup, const double matrix[16]);

// These functions scale or transform the point at which a markup is placed, the normal of its plane
// and its leaders (lines to the model). Meshes and texts don't change. `mask` is the flag of the
// current conversion, such as DGL_PASS_UNITS for that of units and axes. It is stored in the
// markup, so a second call with the same `mask` does nothing. With a `mask` of 0, the markup is
// always changed. DGL_PASS_UNITS never changes markups that have their place on the screen.
void dglMarkupScale(dvfMarkup* markup, double scale, uint32_t mask);
void dglMarkupTransform(dvfMarkup* markup, const double matrix[16], uint32_t mask);

// Extends the box by all points of the markup. Returns 0 if it has any, else -1.
int dglMarkupAddToBox(const dvfMarkup* markup, double box[6]);
