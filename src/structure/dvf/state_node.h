// The entry of one component in an author state: what the state changes about it.
#pragma once

#include <cstdint>

struct dvfAppearanceState;
struct dvfLayer;
struct dvfPmiState;
struct dvfSection;
struct dvfState;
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
  DVF_STATE_NODE_SELF_MODE = 0x7000,  // render modes, see their shifts
  DVF_STATE_NODE_CHILD_MODE = 0x70000,
  DVF_STATE_NODE_SECTION_SET = 0x100000,
  DVF_STATE_NODE_SECTION_SELF = 0x200000,
  DVF_STATE_NODE_SECTION_CHILDREN = 0x400000,
};
constexpr int DVF_STATE_NODE_SELF_MODE_SHIFT = 12;
constexpr int DVF_STATE_NODE_CHILD_MODE_SHIFT = 16;

struct dvfStateNode {
  dvfStateNode* next;
  dvfStateNode* firstChild;
  dvfStateNode* lastChild;
  union {
    dvfStateNode* parent;
    dvfState* state;
  };
  char* name;   // the component's id: the key of look-ups
  char* label;  // a node with one isn't found by name
  dvfStateView* views;
  dvfLayer* layers;
  dvfSection* sections;
  dvfPmiState* annotations;
  dvfStateObject* objects;
  char* shapeSource;
  double position[3];
  double scale[3];
  double orientation[4];  // quaternion
  dvfAppearanceState* appearances;
  int32_t substituteType;
  char* substitutePath;
  char* secondLabel;
  char* representationId;
  char* alternateShapeSource;
  uint32_t flags;  // DVF_STATE_NODE_...
};
