// Author states: the saved presentations of a model, such as explode states, sections, and combined
// states, which contain several others. Each says which components it shows, hides, moves or
// replaces.
//
//   dvfStateItem     one document of a node, written to its own file
//   dvfStateGroup    content of the document: a list of states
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
// Every record has one owner, which frees it. Adding a record removes it from its former owner.
#pragma once

#include <cstdint>

struct dvfAssembly;
struct dvfState;
struct dvfStateGroup;

// Kinds of author states, which are saved presentations of the model: for example, one that shows a
// section or moves the components apart. OLD_REPRESENTATION and OLD_SEQUENCE are older forms, which
// programs that read the files support less well.
enum dvfStateKind : uint8_t {
  DVF_STATE_KIND_UNSET = 0,  // not written; combined states are made from these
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
  char* fileName;        // null until the writer chooses one
  char* name;            // null: the group's name, else that of the file
  char* label;           // written as the document's id
  uint16_t index;        // in a package
  uint8_t kind;          // DVF_STATE_KIND_...
  uint8_t isDefault;     // the model opens with this state
};

struct dvfStateGroup {
  dvfState* states;  // owned
  char* name;
  uint8_t kind;  // DVF_STATE_KIND_...
};

dvfStateItem* dvfStateItemCreate();
void dvfStateItemDelete(dvfStateItem* item);  // deletes its group too
void dvfStateItemDetach(dvfStateItem* item);
void dvfStateItemSetName(dvfStateItem* item, const char* name);
void dvfStateItemSetLabel(dvfStateItem* item, const char* label);
void dvfStateItemSetFileName(dvfStateItem* item, const char* fileName);
void dvfStateAddItem(dvfAssembly* node, dvfStateItem* item);

dvfStateGroup* dvfStateGroupCreate();
// Frees a group with all its states. No document (dvfStateItem) may refer to the group any more.
void dvfStateGroupDelete(dvfStateGroup* group);
void dvfStateGroupSetName(dvfStateGroup* group, const char* name);
void dvfStateListAppend(dvfStateGroup* group, dvfState* state);
