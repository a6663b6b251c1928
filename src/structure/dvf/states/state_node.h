// The entries of a state: what it changes about each component.
//
// Entries form a tree like the product's, keyed by the components' ids. A component is reached from
// the state's root entry, which has no id, through the ids above it:
//
//   dvfStateNode* root = dvfStateFindByName(state, nullptr, true);
//   dvfStateNode* entry = dvfStateNodeFindPath(root, ids, count, true);
//
// A state of a large assembly has an entry for every component, so what few of them need lies in
// records of its own: read it through the ...Get functions, which never allocate.
#pragma once

#include <cstdint>

struct dvfAppearanceState;
struct dvfLayer;
struct dvfPmiState;
struct dvfSection;
struct dvfState;
struct dvfStateNode;
struct dvfStateNodeIndex;
struct dvfStateObject;
struct dvfStateView;

enum dvfStateNodeFlag : uint32_t {
  DVF_STATE_NODE_HAS_PARENT = 0x1,  // `parent` is set, else `state`
  DVF_STATE_NODE_DEFAULT_POSITION = 0x2,
  DVF_STATE_NODE_POSITION = 0x4,
  DVF_STATE_NODE_DEFAULT_SCALE = 0x8,
  DVF_STATE_NODE_SCALE = 0x10,
  DVF_STATE_NODE_DEFAULT_ORIENTATION = 0x20,
  DVF_STATE_NODE_ORIENTATION = 0x40,
  DVF_STATE_NODE_SELF_SET = 0x80,
  DVF_STATE_NODE_SELF_VISIBLE = 0x100,
  DVF_STATE_NODE_CHILDREN_SET = 0x200,
  DVF_STATE_NODE_CHILDREN_VISIBLE = 0x400,
  DVF_STATE_NODE_POST_STEP = 0x800,
  DVF_STATE_NODE_SELF_MODE = 0x7000,  // dvfRenderMode, see the shifts
  DVF_STATE_NODE_CHILD_MODE = 0x70000,
  DVF_STATE_NODE_SECTION_SET = 0x100000,
  DVF_STATE_NODE_SECTION_SELF = 0x200000,
  DVF_STATE_NODE_SECTION_CHILDREN = 0x400000,
};
constexpr int DVF_STATE_NODE_SELF_MODE_SHIFT = 12;
constexpr int DVF_STATE_NODE_CHILD_MODE_SHIFT = 16;

enum dvfRenderMode : uint32_t {
  DVF_RENDER_UNSET = 0,
  DVF_RENDER_SHADED = 1,
  DVF_RENDER_TRANSPARENT = 2,
  DVF_RENDER_WIREFRAME = 3,
  DVF_RENDER_HIDDEN_REMOVED = 4,  // wireframe without the lines behind
  DVF_RENDER_HIDDEN_GREY = 5,
};

enum dvfSubstituteType : int32_t {
  DVF_SUBSTITUTE_UNSET = 0,
  DVF_SUBSTITUTE_PART_REPRESENTATION = 1,
  DVF_SUBSTITUTE_ASSEMBLY_REPRESENTATION = 2,
  DVF_SUBSTITUTE_INTERCHANGE = 3,
  DVF_SUBSTITUTE_FAMILY_TABLE = 4,
  DVF_SUBSTITUTE_ENVELOPE = 5,
  DVF_SUBSTITUTE_NONE = 6,
};

enum dvfStateIdKind : uint8_t {
  DVF_STATE_ID_NONE = 0,
  DVF_STATE_ID_NUMBER = 1,  // `id`
  DVF_STATE_ID_TEXT = 2,    // any other, such as "A_0" and "007": `details->id`
};

struct dvfStateNodeList {
  dvfStateNode* first;
  dvfStateNodeIndex* index;  // of many siblings, or null
};

// In the units and axes of the structure file. Each value holds when its flag is set.
struct dvfStatePlacement {
  double position[3];
  double scale[3];
  double orientation[4];  // quaternion
};

// Everything is owned. Entries of the lists stand in the order of addition.
struct dvfStateNodeDetails {
  char* id;     // see dvfStateIdKind
  char* label;  // a node with one isn't found by its id
  dvfLayer* layers;
  dvfStateView* views;
  dvfSection* sections;
  dvfPmiState* annotations;
  dvfStateObject* objects;
  dvfAppearanceState* appearances;
  char* shapeSource;  // file of the component's shape in this state
  char* substitutePath;
  char* representationId;      // goes before `substitutePath`
  char* alternateShapeSource;  // only without the two before
  char* secondLabel;
  int32_t substituteType;  // DVF_SUBSTITUTE_...
};

// Ids, labels and links change through the functions below only.
struct dvfStateNode {
  dvfStateNode* next;
  dvfStateNode* previous;
  union {
    dvfStateNode* parent;
    dvfState* state;
  };
  dvfStateNodeList children;
  dvfStateNodeDetails* details;
  dvfStatePlacement* placement;
  int32_t id;
  uint32_t flags;  // DVF_STATE_NODE_...
  uint32_t place;  // grows from sibling to sibling
  dvfStateIdKind idKind;
};

dvfStateNode* dvfStateNodeCreate();
void dvfStateNodeDelete(dvfStateNode* node);  // with everything below it
void dvfStateNodeDetach(dvfStateNode* node);
void dvfStateNodeFreeList(dvfStateNode* first);  // a node and the siblings that follow

// At the end, without a look at the ids there.
void dvfStateAddNode(dvfState* state, dvfStateNode* node);
void dvfStateNodeAddChild(dvfStateNode* parent, dvfStateNode* node);

// The first node of this id that has no label. Null when there is none, or with `create` a new one at
// the end. `name` is the component's id; null stands for the node without any.
dvfStateNode* dvfStateFindByName(dvfState* state, const char* name, bool create);
dvfStateNode* dvfStateFindChild(dvfStateNode* node, const char* name, bool create);

// The same with ids as the host gives them: 7 is "7", but not "007".
dvfStateNode* dvfStateFindChildById(dvfStateNode* node, int32_t id, bool create);
// From child to child; `root` itself for an empty path.
dvfStateNode* dvfStateNodeFindPath(dvfStateNode* root, const int32_t* ids, int32_t count,
                                   bool create);

// The component's id as text, null when there is none. A number is written into `buffer`.
constexpr int DVF_STATE_ID_SIZE = 12;
const char* dvfStateNodeGetName(const dvfStateNode* node, char (&buffer)[DVF_STATE_ID_SIZE]);
void dvfStateNodeSetName(dvfStateNode* node, const char* name);
void dvfStateNodeSetLabel(dvfStateNode* node, const char* label);

// The node that follows in the state's tree, each before its children; null at the end.
dvfStateNode* dvfStateNodeNext(const dvfStateNode* node);

// ---- What few nodes have

const dvfStateNodeDetails& dvfStateNodeDetailsGet(const dvfStateNode* node);
dvfStateNodeDetails* dvfStateNodeDetailsMake(dvfStateNode* node);

void dvfStateNodeSetShapeSource(dvfStateNode* node, const char* fileName);
void dvfStateNodeSetSubstitutePath(dvfStateNode* node, const char* path);
void dvfStateNodeSetRepresentationId(dvfStateNode* node, const char* id);
void dvfStateNodeSetAltShapeSource(dvfStateNode* node, const char* source);
void dvfStateNodeSetSecondLabel(dvfStateNode* node, const char* label);

// Each sets its flag and clears that of the default.
const dvfStatePlacement& dvfStateNodePlacementGet(const dvfStateNode* node);
void dvfStateNodeSetPosition(dvfStateNode* node, const double position[3]);
void dvfStateNodeSetScale(dvfStateNode* node, const double scale[3]);
void dvfStateNodeSetOrientation(dvfStateNode* node, const double quaternion[4]);
