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
  // A definition whose shape is needed to merge the shape of an instance.
  DVF_ASSEMBLY_MERGE_SOURCE = 0x4000,
};

enum dvfAssemblySecondFlag : uint32_t {
  DVF_ASSEMBLY_SELECT_SET = 0x1,  // see dvfAssemblySetSelectFlags
  DVF_ASSEMBLY_SELECTED = 0x2,
  DVF_ASSEMBLY_EXCLUDED = 0x100,
  DVF_ASSEMBLY_CHILDREN_MERGED = 0x200,
  // The node is no component any more: its shape was merged into others wherever it occurred.
  DVF_ASSEMBLY_ABSORBED = 0x400,
  DVF_ASSEMBLY_ORDER_RESTORED = 0x10000,  // dvfAssemblyRestoreOrder has treated the present shape
};

enum dvfDisplayFlag : uint8_t { DVF_HIDE_SELF = 0x1, DVF_HIDE_CHILDREN = 0x2 };

enum dvfAppearanceFlag : uint32_t {
  DVF_APPEARANCE_NOT_SELF = 0x1,
  DVF_APPEARANCE_NOT_CHILDREN = 0x2,
  DVF_APPEARANCE_IGNORED = 0x4,
};

// Value of `relation` for a component that only substitutes others. It is hidden together with its
// children.
constexpr uint8_t DVF_RELATION_SUBSTITUTE = 4;

// An empty box has this value as its minima and the negative value as its maxima.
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

// Unlinks the node and frees it with everything below it. The caller must take care of instances
// that refer to a deleted node.
void dvfAssemblyDelete(dvfAssembly* node);

// Frees a whole chain of siblings with everything below them, without unlinking anything.
void dvfAssemblyDeleteTree(dvfAssembly* firstSibling);

// Appends `child` to the children of `parent` and removes it from its former place.
void dvfAssemblyAddChild(dvfAssembly* parent, dvfAssembly* child);
void dvfAssemblyUnlink(dvfAssembly* node);
// Returns the first child of that name, or null.
dvfAssembly* dvfAssemblyFindChild(dvfAssembly* node, std::string_view name);

// These functions copy the text. Null clears the field.
void dvfAssemblySetName(dvfAssembly* node, const char* name);
void dvfAssemblySetId(dvfAssembly* node, const char* id);
void dvfAssemblySetShapeFileName(dvfAssembly* node, const char* name);

// Sets the node's transform. `matrix` is in the units and axes of the model and gets converted to
// those of the file.
void dvfAssemblySetTransform(const dvfFile* file, dvfAssembly* node, const double matrix[16]);

void dvfAssemblySetSource(dvfAssembly* node, dvfSource* source);

// Makes the node an instance of `definition`, which must be the child of a library node, or a
// library node without children. Returns 0 on success. For any other `definition` it reports an
// error, changes nothing and returns -1.
int dvfAssemblySetAssemblyInstance(dvfAssembly* node, dvfAssembly* definition);

// Sets DVF_ASSEMBLY_SELECT_SET. Sets DVF_ASSEMBLY_SELECTED if `value` is 1, else clears it.
void dvfAssemblySetSelectFlags(dvfAssembly* node, int32_t value);
bool dvfAssemblyIsInstanceType(const dvfAssembly* node);
uint8_t dvfAssemblyGetMergeFlag(const dvfAssembly* node);

// Merges the shapes below the node into the node's own shape, if its merge flag asks for that. When
// a component can't become part of a shape, a warning names it and nothing is merged. `mode` is
// passed to the shape reader.
void dvfAssemblyMergeChildShapes(dvfFile* file, dvfAssembly* node, int32_t mode);

// Inside the library: returns whether the node's shape will be merged into the shape of a node
// above, so it must not be written yet.
bool dvfAssemblyWaitsForMerge(const dvfAssembly* node);

// Inside the library: call it after `node` became an instance. If `node` waits for a merge, the
// shape of its definition is kept until then.
void dvfAssemblyKeepForMerge(const dvfAssembly* node);

// Extends the node's box by `box` if `mode` is 1, else replaces it.
void dvfRecordSetBox(dvfAssembly* node, const float box[6], int32_t mode);

// Measures the node's shape and sets the model size of the file, which determines the relative
// tolerance.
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

// Functions of the converter that free its data in dvfAssemblyDetails.
struct dvfReleaseHooks {
  void (*hostModelKey)(void* key);
  void (*hostHandle)(void* handle);
};
extern dvfReleaseHooks dvfRelease;
