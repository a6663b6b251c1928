// The product structure: nodes, their links, names and placement.
//
// A node is a child of another one, a library node of the structure file (its children define
// components), the file's top node, or detached. A component is defined once, below a library node;
// wherever it occurs stands a small node with `instanceOf`.
//
// Links, `source`, `instanceOf` and owned texts change through the functions below only. What few
// nodes have lies in assembly_details.h; overrides of appearances in overrides.h; definitions of
// models in library.h; shapes in shape.h.
#pragma once

#include <cstdint>
#include <string_view>

#include "foundation/dpg/attributes.h"

struct dappAppearance;
struct dvfAssemblyDetails;
struct dvfAttributeGroup;
struct dvfFile;
struct dvfShape;
struct dvfSource;

enum dvfAssemblyFlag : uint32_t {
  DVF_ASSEMBLY_CHILD = 0x2,    // `parent` is set
  DVF_ASSEMBLY_LIBRARY = 0x4,  // in its owner's list of libraries
  DVF_ASSEMBLY_LOAD = 0x8,     // loaded when the scene opens
  DVF_ASSEMBLY_CAMERA = 0x10,
  DVF_ASSEMBLY_ANNOTATION = 0x20,
  DVF_ASSEMBLY_REFERENCED = 0x40,      // a library node that is itself instantiated
  DVF_ASSEMBLY_UNPLACED = 0x100,       // while the libraries are ordered (library_order.h)
  DVF_ASSEMBLY_UNRESOLVED = 0x200,     // likewise
  DVF_ASSEMBLY_SHAPE_WRITTEN = 0x400,  // its shape is in its file and mostly freed
  DVF_ASSEMBLY_INPUT_FILE = 0x800,     // stands for one of several input files
  DVF_ASSEMBLY_NO_TRIANGLES = 0x1000,  // its shape was written, but is missing among .gbf files
  DVF_ASSEMBLY_SHAPE_SUPPRESSED = 0x2000,
  DVF_ASSEMBLY_MERGE_SOURCE = 0x4000,  // the shape of an instance becomes part of another one
};

enum dvfAssemblySecondFlag : uint32_t {
  DVF_ASSEMBLY_SELECT_SET = 0x1,  // see dvfAssemblySetSelectFlags
  DVF_ASSEMBLY_SELECTED = 0x2,
  DVF_ASSEMBLY_EXCLUDED = 0x100,
  DVF_ASSEMBLY_CHILDREN_MERGED = 0x200,
  DVF_ASSEMBLY_ABSORBED = 0x400,  // no component any more: wherever it was, a shape has taken it in
  DVF_ASSEMBLY_ORDER_RESTORED = 0x10000,  // by dvfAssemblyRestoreOrder, in the present shape
};

enum dvfDisplayFlag : uint8_t { DVF_HIDE_SELF = 0x1, DVF_HIDE_CHILDREN = 0x2 };

enum dvfAppearanceFlag : uint32_t {
  DVF_APPEARANCE_NOT_SELF = 0x1,
  DVF_APPEARANCE_NOT_CHILDREN = 0x2,
  DVF_APPEARANCE_IGNORED = 0x4,
};

// `relation` of a component that only stands in for others: it is hidden, with its children.
constexpr uint8_t DVF_RELATION_SUBSTITUTE = 4;

constexpr float DVF_BOX_LIMIT = 3.4028234663852886e38f;  // minima of an empty box; maxima negative

struct dvfAssembly {
  char* id;
  char* name;
  dvfSource* source;  // the model file that it stands for; not owned

  dvfAssembly* instanceOf;  // the definition; not owned
  dvfAssembly* firstChild;
  dvfAssembly* lastChild;
  dvfAssembly* nextSibling;
  dvfAssembly* previousSibling;
  dvfAssembly* parent;  // of children
  dvfFile* owner;       // of library nodes and the top node

  dpgAttrList attributes;
  dvfAttributeGroup* attributeGroups;  // in the order of addition
  dappAppearance* appearance;          // not owned
  dvfShape* shape;                     // owned; null without geometry and after it was written
  char* shapeFileName;                 // may end in ".???", which each writer replaces
  dvfAssemblyDetails* details;         // null for most nodes: read through dvfAssemblyDetailsGet

  double transform[16];  // into the parent's coordinates; translation in the fourth row
  float boundingBox[6];

  uint32_t flags;            // DVF_ASSEMBLY_...
  uint32_t secondFlags;      // dvfAssemblySecondFlag
  uint32_t appearanceFlags;  // DVF_APPEARANCE_...
  int32_t refCount;          // dvfAssemblySetAssemblyInstance links to this node
  int32_t index;             // given by the structure writer
  int32_t idCounter;         // while ids are made unique
  int32_t componentType;     // 2 and 3: see dvfAssemblyIsInstanceType
  uint16_t shapeIndex;       // within a package of shapes
  uint8_t phantom;
  uint8_t displayFlags;  // DVF_HIDE_...
  uint8_t relation;      // DVF_RELATION_SUBSTITUTE, else 0
  uint8_t iconCode;
  uint8_t lengthUnit;  // codes of units.h
  uint8_t displayLengthUnit;
  uint8_t massUnit;
  uint8_t displayMassUnit;
  uint8_t mergeChildren;  // 1: their shapes become part of this node's
};

// Identity transform, empty box, nothing else.
dvfAssembly* dvfAssemblyCreate();

// Takes the node out of its place and frees it with all that is below it. Instances of a deleted
// node are the caller's concern.
void dvfAssemblyDelete(dvfAssembly* node);

// The same for a whole chain of siblings, without unlinking anything.
void dvfAssemblyDeleteTree(dvfAssembly* firstSibling);

// Appends `child`, which leaves the place where it was.
void dvfAssemblyAddChild(dvfAssembly* parent, dvfAssembly* child);
void dvfAssemblyUnlink(dvfAssembly* node);
dvfAssembly* dvfAssemblyFindChild(dvfAssembly* node, std::string_view name);  // the first one

// Texts are copied; null clears.
void dvfAssemblySetName(dvfAssembly* node, const char* name);
void dvfAssemblySetId(dvfAssembly* node, const char* id);
void dvfAssemblySetShapeFileName(dvfAssembly* node, const char* name);

// `matrix` is in the model's units and axes; the node gets it in those of the file.
void dvfAssemblySetTransform(const dvfFile* file, dvfAssembly* node, const double matrix[16]);

void dvfAssemblySetSource(dvfAssembly* node, dvfSource* source);

// `definition` must be the child of a library node, or a library node without children; anything
// else is reported (-1) and changes nothing. 0 when done.
int dvfAssemblySetAssemblyInstance(dvfAssembly* node, dvfAssembly* definition);

// Bit 0 is set always, bit 1 follows `value` == 1.
void dvfAssemblySetSelectFlags(dvfAssembly* node, int32_t value);
bool dvfAssemblyIsInstanceType(const dvfAssembly* node);
uint8_t dvfAssemblyGetMergeFlag(const dvfAssembly* node);

// Moves the shapes below the node into its own, if its merge flag asks for it: all of them, or none
// when a component can't become part of a shape (a warning names it). `mode` goes to the shape reader.
void dvfAssemblyMergeChildShapes(dvfFile* file, dvfAssembly* node, int32_t mode);

// Inside the library: whether the node's shape is to become part of one above it. It isn't written
// before.
bool dvfAssemblyWaitsForMerge(const dvfAssembly* node);

// Inside the library: after `node` became an instance, so that what it shows waits as well.
void dvfAssemblyKeepForMerge(const dvfAssembly* node);

// With `mode` 1 the node's box grows by `box`, else it becomes `box`.
void dvfRecordSetBox(dvfAssembly* node, const float box[6], int32_t mode);

// Tells the file how big the model is, from the node's shape. Sets the relative tolerance.
void dvfAssemblyComputeModelSize(dvfFile* file, dvfAssembly* node);

// Every node below `start`, its siblings and what is below them, each before its children:
//
//   dvfAssemblyIter iter;
//   dvfAssemblyIterInit(&iter, start);
//   for (dvfAssembly* node = start; node; node = dvfAssemblyIterNext(&iter)) ...
struct dvfAssemblyIter {
  dvfAssembly* node;
  dvfAssembly* stop;  // the parent of the start
};
void dvfAssemblyIterInit(dvfAssemblyIter* iter, dvfAssembly* start);
dvfAssembly* dvfAssemblyIterNext(dvfAssemblyIter* iter);

// The converter's release of what dvfAssemblyDetails holds for it.
struct dvfReleaseHooks {
  void (*hostModelKey)(void* key);
  void (*hostHandle)(void* handle);
};
extern dvfReleaseHooks dvfRelease;
