// The entries of a state: what it changes about each component.
//
// The entries form a tree like that of the product, with the components' ids as keys. A component
// is reached from the state's root entry, which has no id, through the ids above it:
//
//   dvfStateNode* root = dvfStateFindByName(state, nullptr, true);
//   dvfStateNode* entry = dvfStateNodeFindPath(root, ids, count, true);
//
// A state of a large assembly has an entry for every component, so data that only few entries have
// is in separate records. Read these through the ...Get functions, which never allocate.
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
  DVF_STATE_NODE_SELF_MODE = 0x7000,  // a dvfRenderMode, shifted by ..._SHIFT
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
  DVF_RENDER_HIDDEN_REMOVED = 4,  // wireframe without hidden lines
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
  DVF_STATE_ID_NUMBER = 1,  // a number, in dvfStateNode::id
  DVF_STATE_ID_TEXT = 2,    // any other text, such as "A_0" or "007", in `details->id`
};

struct dvfStateNodeList {
  dvfStateNode* first;
  dvfStateNodeIndex* index;  // index of the siblings if there are many, else null
};

// How a state places a component, in the units and axes of the structure file. Each value is valid
// only if its flag is set in dvfStateNode::flags.
struct dvfStatePlacement {
  double position[3];
  double scale[3];
  double orientation[4];  // quaternion
};

// The entry owns everything here. The lists are in the order of addition.
struct dvfStateNodeDetails {
  char* id;     // see dvfStateIdKind
  char* label;  // an entry with a label isn't found by its id
  dvfLayer* layers;
  dvfStateView* views;
  dvfSection* sections;
  dvfPmiState* annotations;
  dvfStateObject* objects;
  dvfAppearanceState* appearances;
  char* shapeSource;  // file of the component's shape in this state
  char* substitutePath;
  char* representationId;  // has priority over `substitutePath`
  // Only used if `representationId` and `substitutePath` are null.
  char* alternateShapeSource;
  char* secondLabel;
  int32_t substituteType;  // DVF_SUBSTITUTE_...
};

// Change ids, labels and links only through the functions below.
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
  uint32_t place;  // increases from sibling to sibling
  dvfStateIdKind idKind;
};

dvfStateNode* dvfStateNodeCreate();
void dvfStateNodeDelete(dvfStateNode* node);  // deletes everything below it too
void dvfStateNodeDetach(dvfStateNode* node);
void dvfStateNodeFreeList(dvfStateNode* first);  // frees a node and the siblings after it

// These functions add a node at the end, even if there is one with the same id.
void dvfStateAddNode(dvfState* state, dvfStateNode* node);
void dvfStateNodeAddChild(dvfStateNode* parent, dvfStateNode* node);

// These functions return the first node with this id that has no label. If there is none, they
// return null, or a new node at the end if `create` is true. `name` is the component's id; null
// finds the node without an id.
dvfStateNode* dvfStateFindByName(dvfState* state, const char* name, bool create);
dvfStateNode* dvfStateFindChild(dvfStateNode* node, const char* name, bool create);

// Does the same as dvfStateFindChild for a number as the host gives it: 7 finds "7", but not "007".
dvfStateNode* dvfStateFindChildById(dvfStateNode* node, int32_t id, bool create);
// Follows a path of ids from child to child. Returns `root` itself for an empty path.
dvfStateNode* dvfStateNodeFindPath(dvfStateNode* root, const int32_t* ids, int32_t count,
                                   bool create);

// dvfStateNodeGetName returns the component's id as text, or null if there is none. It writes a
// number into `buffer`, which must have this size.
constexpr int DVF_STATE_ID_SIZE = 12;
const char* dvfStateNodeGetName(const dvfStateNode* node, char (&buffer)[DVF_STATE_ID_SIZE]);
void dvfStateNodeSetName(dvfStateNode* node, const char* name);
void dvfStateNodeSetLabel(dvfStateNode* node, const char* label);

// Returns the next node in the state's tree, or null at the end. Parents come before their
// children.
dvfStateNode* dvfStateNodeNext(const dvfStateNode* node);

// ---- Data that only few nodes have

const dvfStateNodeDetails& dvfStateNodeDetailsGet(const dvfStateNode* node);
dvfStateNodeDetails* dvfStateNodeDetailsMake(dvfStateNode* node);

void dvfStateNodeSetShapeSource(dvfStateNode* node, const char* fileName);
void dvfStateNodeSetSubstitutePath(dvfStateNode* node, const char* path);
void dvfStateNodeSetRepresentationId(dvfStateNode* node, const char* id);
void dvfStateNodeSetAltShapeSource(dvfStateNode* node, const char* source);
void dvfStateNodeSetSecondLabel(dvfStateNode* node, const char* label);

// Each of the setters below sets a value with its flag and clears the flag for the default value.
const dvfStatePlacement& dvfStateNodePlacementGet(const dvfStateNode* node);
void dvfStateNodeSetPosition(dvfStateNode* node, const double position[3]);
void dvfStateNodeSetScale(dvfStateNode* node, const double scale[3]);
void dvfStateNodeSetOrientation(dvfStateNode* node, const double quaternion[4]);
