// Author states: the saved presentations of a model, such as explode states, sections and combined
// states, each with what it shows, hides, moves or replaces.
//
//   dvfStateItem     one document of a node, written to a file of its own
//   dvfStateGroup    what the document holds: a list of states
//   dvfState         one state, with its steps or keys below it (state.h)
//   dvfStateNode     what a state changes about one component (state_node.h)
//
//   dvfState* state = dvfStateCreate();
//   state->type = DVF_STATE_TYPE_SET;
//   dvfStateNode* root = dvfStateFindByName(state, nullptr, true);
//   dvfStateFindChildById(root, 40, true)->flags |= DVF_STATE_NODE_SELF_SET;  // hidden
//   dvfStateItem* item = dvfStateItemCreate();
//   item->group = dvfStateGroupCreate();
//   dvfStateListAppend(item->group, state);
//   dvfStateAddItem(node, item);
//
// Every record has one owner, which frees it. Adding a record takes it out of where it was.
#pragma once

#include <cstdint>

struct dvfAssembly;
struct dvfState;
struct dvfStateGroup;

// Of documents and their groups. The first two are older forms, of which readers know less.
enum dvfStateKind : uint8_t {
  DVF_STATE_KIND_UNSET = 0,  // not written: material for combined states
  DVF_STATE_KIND_OLD_REPRESENTATION = 1,
  DVF_STATE_KIND_OLD_SEQUENCE = 2,
  DVF_STATE_KIND_COMBINED = 3,
  DVF_STATE_KIND_EXPLODE = 4,
  DVF_STATE_KIND_REPRESENTATION = 5,
  DVF_STATE_KIND_SECTION = 6,
  DVF_STATE_KIND_SEQUENCE = 7,
  DVF_STATE_KIND_THUMBNAIL = 8,  // documents only; isn't written as a state
};

struct dvfStateItem {
  dvfStateItem* next;
  dvfStateItem* previous;
  dvfAssembly* owner;    // null while it is in no list
  dvfStateGroup* group;  // owned
  char* fileName;        // null until the writer makes one up
  char* name;            // null: the group's name, else that of the file
  char* label;           // written as its id
  uint16_t index;        // within a package
  uint8_t kind;          // DVF_STATE_KIND_...
  uint8_t isDefault;     // what the model opens with
};

struct dvfStateGroup {
  dvfState* states;  // owned
  char* name;
  uint8_t kind;  // DVF_STATE_KIND_...
};

dvfStateItem* dvfStateItemCreate();
void dvfStateItemDelete(dvfStateItem* item);  // with its group
void dvfStateItemDetach(dvfStateItem* item);
void dvfStateItemSetName(dvfStateItem* item, const char* name);
void dvfStateItemSetLabel(dvfStateItem* item, const char* label);
void dvfStateItemSetFileName(dvfStateItem* item, const char* fileName);
void dvfStateAddItem(dvfAssembly* node, dvfStateItem* item);

dvfStateGroup* dvfStateGroupCreate();
void dvfStateGroupDelete(dvfStateGroup* group);  // with its states; must be no item's any more
void dvfStateGroupSetName(dvfStateGroup* group, const char* name);
void dvfStateListAppend(dvfStateGroup* group, dvfState* state);
