// The entries of an author state (a saved presentation of the model): what it changes about each
// component.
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
  // A simplified representation of the product has a rule for the component. It takes precedence
  // over what representations of assemblies in the product say.
  DVF_STATE_NODE_HAS_RULE = 0x800000,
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

// Where an author state (a saved presentation of the model) places a component, in the units and
// axes of the structure file. Each of the three values is valid only if its flag is set in
// dvfStateNode::flags.
struct dvfStatePlacement {
  double position[3];
  double scale[3];
  double orientation[4];  // quaternion
};

// Data that only few entries of a state have. The entry owns everything here. Each list is in the
// order of addition.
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
  // File of a shape that replaces the component's own. Only used if `representationId` and
  // `substitutePath` are null.
  char* alternateShapeSource;
  char* secondLabel;
  int32_t substituteType;  // DVF_SUBSTITUTE_...
};

// What an author state (a saved presentation of the model) changes about one component. Change ids,
// labels and links only through the functions below.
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

// An author state (a saved presentation of the model) has an entry for each component that it
// changes. These functions add `node` as the last entry of the state or below another entry, even
// if there is one with the same id.
void dvfStateAddNode(dvfState* state, dvfStateNode* node);
void dvfStateNodeAddChild(dvfStateNode* parent, dvfStateNode* node);

// These functions search an author state (a saved presentation of the model) for what it says about
// the component with the id `name`. A null `name` means the entry without an id. Entries with a
// label (dvfStateNodeSetLabel) aren't found. If there is no such entry, they return a new one if
// `create` is true, else null.
dvfStateNode* dvfStateFindByName(dvfState* state, const char* name, bool create);
dvfStateNode* dvfStateFindChild(dvfStateNode* node, const char* name, bool create);

// An author state (a saved presentation of the model) has an entry for each component that it
// changes. Returns the entry below `node` for the component with this id: 7 finds the id "7", but
// not "007". If there is no such entry, returns a new one if `create` is true, else null.
dvfStateNode* dvfStateFindChildById(dvfStateNode* node, int32_t id, bool create);
// Returns what an author state (a saved presentation of the model) says about a component. `ids`
// has the ids of the components above it and its own, from the top down. Returns `root` if `count`
// is 0. If the state has no entry for the component, returns a new one if `create` is true, else
// null.
dvfStateNode* dvfStateNodeFindPath(dvfStateNode* root, const int32_t* ids, int32_t count,
                                   bool create);

// Size of the buffer for dvfStateNodeGetName. That function returns the id of the component as
// text, or null if the entry has none. If the id is stored as a number, the text is written into
// the buffer.
constexpr int DVF_STATE_ID_SIZE = 12;
const char* dvfStateNodeGetName(const dvfStateNode* node, char (&buffer)[DVF_STATE_ID_SIZE]);
void dvfStateNodeSetName(dvfStateNode* node, const char* name);
void dvfStateNodeSetLabel(dvfStateNode* node, const char* label);

// For a loop over all entries of an author state (a saved presentation of the model): returns the
// one after `node`, or null at the end. Parents come before their children.
dvfStateNode* dvfStateNodeNext(const dvfStateNode* node);

// ---- Data that only few nodes have

const dvfStateNodeDetails& dvfStateNodeDetailsGet(const dvfStateNode* node);
dvfStateNodeDetails* dvfStateNodeDetailsMake(dvfStateNode* node);

void dvfStateNodeSetShapeSource(dvfStateNode* node, const char* fileName);
void dvfStateNodeSetSubstitutePath(dvfStateNode* node, const char* path);
void dvfStateNodeSetRepresentationId(dvfStateNode* node, const char* id);
void dvfStateNodeSetAltShapeSource(dvfStateNode* node, const char* source);
void dvfStateNodeSetSecondLabel(dvfStateNode* node, const char* label);

// dvfStateNodePlacementGet returns the position, scale and orientation that an author state (a
// saved presentation of the model) gives to a component. Each function after it sets one of these
// values, and a flag that says that the value is valid. The default value clears the flag.
const dvfStatePlacement& dvfStateNodePlacementGet(const dvfStateNode* node);
void dvfStateNodeSetPosition(dvfStateNode* node, const double position[3]);
void dvfStateNodeSetScale(dvfStateNode* node, const double scale[3]);
void dvfStateNodeSetOrientation(dvfStateNode* node, const double quaternion[4]);
