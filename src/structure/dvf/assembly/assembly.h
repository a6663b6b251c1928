// The product structure: nodes, their links, names and placement.
//
// A node is either a child of another node, a library node of the structure file, the file's top
// node, or detached. A component is defined once, as a child of a library node. Each occurrence of
// the component is a small node whose `instanceOf` points to the definition.
//
// Change links, `source`, `instanceOf` and owned texts only through the functions below. Data that
// only few nodes have is in assembly_details.h, overrides of appearances are in overrides.h,
// definitions of models in output/library.h, shapes in shapes/shape.h.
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
  DVF_ASSEMBLY_LIBRARY = 0x4,  // is in the file's list of libraries
  DVF_ASSEMBLY_LOAD = 0x8,     // loaded when the scene opens
  DVF_ASSEMBLY_CAMERA = 0x10,
  DVF_ASSEMBLY_ANNOTATION = 0x20,
  DVF_ASSEMBLY_REFERENCED = 0x40,      // a library node to which instances refer directly
  DVF_ASSEMBLY_UNPLACED = 0x100,       // used while the libraries are ordered (library_order.h)
  DVF_ASSEMBLY_UNRESOLVED = 0x200,     // used while the libraries are ordered, too
  DVF_ASSEMBLY_SHAPE_WRITTEN = 0x400,  // the shape is in its file, and mostly freed
  DVF_ASSEMBLY_INPUT_FILE = 0x800,     // stands for one of several input files
  DVF_ASSEMBLY_NO_TRIANGLES = 0x1000,  // no triangles, so there is no .gbf file
  DVF_ASSEMBLY_SHAPE_SUPPRESSED = 0x2000,
  // The node defines a component, and its shape is still needed: it will be merged into the shape
  // of an assembly that contains the component.
  DVF_ASSEMBLY_MERGE_SOURCE = 0x4000,
};

enum dvfAssemblySecondFlag : uint32_t {
  DVF_ASSEMBLY_SELECT_SET = 0x1,  // see dvfAssemblySetSelectFlags
  DVF_ASSEMBLY_SELECTED = 0x2,
  DVF_ASSEMBLY_EXCLUDED = 0x100,
  DVF_ASSEMBLY_CHILDREN_MERGED = 0x200,
  // The node's shape was merged into other shapes wherever the component occurred, so the node
  // isn't written as a component any more.
  DVF_ASSEMBLY_ABSORBED = 0x400,
  DVF_ASSEMBLY_ORDER_RESTORED = 0x10000,  // dvfAssemblyRestoreOrder has treated the present shape
};

enum dvfDisplayFlag : uint8_t { DVF_HIDE_SELF = 0x1, DVF_HIDE_CHILDREN = 0x2 };

enum dvfAppearanceFlag : uint32_t {
  DVF_APPEARANCE_NOT_SELF = 0x1,
  DVF_APPEARANCE_NOT_CHILDREN = 0x2,
  DVF_APPEARANCE_IGNORED = 0x4,
};

// Value of dvfAssembly::relation for a component that only some author states (saved presentations
// of the model) show, in place of others. Otherwise it is hidden together with its children.
constexpr uint8_t DVF_RELATION_SUBSTITUTE = 4;

// Largest float. A bounding box that contains nothing has this value as its minima and the negative
// value as its maxima.
constexpr float DVF_BOX_LIMIT = 3.4028234663852886e38f;

struct dvfAssembly {
  char* id;
  char* name;
  dvfSource* source;  // model file that the node represents; not owned

  dvfAssembly* instanceOf;  // definition of the component; not owned
  dvfAssembly* firstChild;
  dvfAssembly* lastChild;
  dvfAssembly* nextSibling;
  dvfAssembly* previousSibling;
  dvfAssembly* parent;  // set for children only
  dvfFile* owner;       // set for library nodes and the top node only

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
  int32_t refCount;          // instances made by dvfAssemblySetAssemblyInstance
  int32_t index;             // assigned by the structure writer
  int32_t componentType;     // 2 and 3: see dvfAssemblyIsInstanceType
  uint16_t shapeIndex;       // index in a package of shapes
  uint8_t phantom;
  uint8_t displayFlags;  // DVF_HIDE_...
  uint8_t relation;      // DVF_RELATION_SUBSTITUTE, else 0
  uint8_t iconCode;
  uint8_t lengthUnit;  // unit codes, also in the next three: see units.h
  uint8_t displayLengthUnit;
  uint8_t massUnit;
  uint8_t displayMassUnit;
  uint8_t mergeChildren;  // 1: merge the shapes of the children into this node's shape
};

// Returns a node with an identity transform and an empty box. All other fields are zero.
dvfAssembly* dvfAssemblyCreate();

// Removes the node from the product structure and frees it with everything below it. Other nodes
// may still point to a deleted node through `instanceOf`; the caller must take care of them.
void dvfAssemblyDelete(dvfAssembly* node);

// Frees a node, all siblings after it and everything below them, without updating the parent. For
// product structures that are deleted as a whole.
void dvfAssemblyDeleteTree(dvfAssembly* firstSibling);

// Appends `child` to the children of `parent` and removes it from its former place.
void dvfAssemblyAddChild(dvfAssembly* parent, dvfAssembly* child);
void dvfAssemblyUnlink(dvfAssembly* node);
// Returns the first child of the node that has this name, or null if there is none.
dvfAssembly* dvfAssemblyFindChild(dvfAssembly* node, std::string_view name);

// These functions replace a text of the node by a copy of the given one. Null clears the text.
void dvfAssemblySetName(dvfAssembly* node, const char* name);
void dvfAssemblySetId(dvfAssembly* node, const char* id);
void dvfAssemblySetShapeFileName(dvfAssembly* node, const char* name);

// Sets the node's transform. `matrix` is in the units and axes of the model and gets converted to
// those of the file.
void dvfAssemblySetTransform(const dvfFile* file, dvfAssembly* node, const double matrix[16]);

void dvfAssemblySetSource(dvfAssembly* node, dvfSource* source);

// Makes the node an instance of `definition`. That must be the child of a library node (the node
// that contains a model's definition), or a library node without children. Returns 0 on success.
// For any other `definition` it reports an error, changes nothing and returns -1.
int dvfAssemblySetAssemblyInstance(dvfAssembly* node, dvfAssembly* definition);

// Marks the node as selected if `value` is 1, and as not selected for any other value. A node for
// which this function was never called has neither mark: it lacks the flag DVF_ASSEMBLY_SELECT_SET.
void dvfAssemblySetSelectFlags(dvfAssembly* node, int32_t value);
bool dvfAssemblyIsInstanceType(const dvfAssembly* node);
uint8_t dvfAssemblyGetMergeFlag(const dvfAssembly* node);

// Merges the shapes of all components below the node into the node's own shape, if its merge flag
// asks for that. If one of the components can't be merged, a warning names it and nothing is
// merged. Shapes that were written to files are read back first; `mode` combines values of
// dvfLoadOption (readers/load/load.h) for that.
void dvfAssemblyMergeChildShapes(dvfFile* file, dvfAssembly* node, int32_t mode);

// Only for code in structure/dvf: returns whether the node's shape will be merged with that of an
// assembly above it, or with those below it. Such a shape must not be written yet.
bool dvfAssemblyWaitsForMerge(const dvfAssembly* node);

// Only for code in structure/dvf: call it after `node` became an instance of a definition. If the
// shape of `node` will be merged into that of an assembly above it, the shape of the definition is
// kept until then.
void dvfAssemblyKeepForMerge(const dvfAssembly* node);

// Extends the node's bounding box by `box` if `mode` is 1. For any other `mode`, replaces it by
// `box`. A box consists of the minimum x, y and z, then the maximum x, y and z.
void dvfRecordSetBox(dvfAssembly* node, const float box[6], int32_t mode);

// Measures the node's shape and stores the result as the model's size in `file`. If the recipe
// gives the tolerance in percent, it is computed from this size.
void dvfAssemblyComputeModelSize(dvfFile* file, dvfAssembly* node);

// Visits `start`, the siblings after it, and all nodes below them. Parents come before their
// children:
//
//   dvfAssemblyIter iter;
//   dvfAssemblyIterInit(&iter, start);
//   for (dvfAssembly* node = start; node; node = dvfAssemblyIterNext(&iter)) ...
struct dvfAssemblyIter {
  dvfAssembly* node;
  dvfAssembly* stop;  // parent of the start node, where the walk ends
};
void dvfAssemblyIterInit(dvfAssemblyIter* iter, dvfAssembly* start);
dvfAssembly* dvfAssemblyIterNext(dvfAssemblyIter* iter);

// Functions that free the fields hostModelKey and hostHandle of dvfAssemblyDetails, which hold data
// of the converter. The converter sets these functions.
struct dvfReleaseHooks {
  void (*hostModelKey)(void* key);
  void (*hostHandle)(void* handle);
};
extern dvfReleaseHooks dvfRelease;
