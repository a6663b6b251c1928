// One author state (a saved presentation of the model): the components that it changes, its
// scripts, and the states below it. These can be the steps of an animated sequence, or the keys of
// a step, which say how it begins and ends.
#pragma once

#include <cstdint>

#include "structure/dvf/states/state_node.h"

struct dvfScript;
struct dvfStateGroup;

enum dvfStateType : uint8_t {
  DVF_STATE_TYPE_UNSET = 0,  // can't be written
  DVF_STATE_TYPE_SET = 1,
  DVF_STATE_TYPE_KEY = 2,
  DVF_STATE_TYPE_SHOT = 3,
  DVF_STATE_TYPE_TAKE = 4,
  DVF_STATE_TYPE_SCENE = 5,
  DVF_STATE_TYPE_MOVIE = 6,
};

enum dvfAuthorStateFlag : uint32_t {
  DVF_AUTHOR_STATE_PREFERRED = 0x1,
  DVF_AUTHOR_STATE_DISABLED = 0x2,
  DVF_AUTHOR_STATE_HAS_PARENT = 0x4,  // `parent` is set, else `group`
  DVF_AUTHOR_STATE_COST = 0x8,        // `cost` is set
  DVF_AUTHOR_STATE_TIME_MODE = 0x30,  // mask: PERCENT, ABSOLUTE or 0 for no time
  DVF_AUTHOR_STATE_TIME_PERCENT = 0x10,
  DVF_AUTHOR_STATE_TIME_ABSOLUTE = 0x30,
  DVF_AUTHOR_STATE_SECTION_FLIPPED = 0x40,
  DVF_AUTHOR_STATE_PMI_SET = 0x80,
  DVF_AUTHOR_STATE_PMI_VISIBLE = 0x100,
};

struct dvfState {
  dvfState* next;
  dvfState* previous;
  union {
    dvfStateGroup* group;
    dvfState* parent;
  };
  dvfState* firstChild;
  dvfStateNodeList nodes;  // searched by dvfStateFindByName
  dvfScript* scripts;
  char* id;
  char* name;
  char* useId;
  double time;  // time of a key, or duration of a shot
  double cost;
  uint32_t flags;  // DVF_AUTHOR_STATE_...
  uint8_t type;    // DVF_STATE_TYPE_...
};

dvfState* dvfStateCreate();
void dvfStateDelete(dvfState* state);  // deletes everything below it too
void dvfStateDetach(dvfState* state);
void dvfStateSetName(dvfState* state, const char* id);  // sets `id`, not `name`
void dvfStateSetLabel(dvfState* state, const char* name);
void dvfStateSetUseId(dvfState* state, const char* useId);
void dvfStateAddChild(dvfState* parent, dvfState* state);

// Returns the state below `parent` that is a key of an animation with this time. If there is none,
// returns a new one if `create` is true, else null. `timeMode` says what `time` means: with
// DVF_AUTHOR_STATE_TIME_PERCENT a percentage of the animation, with DVF_AUTHOR_STATE_TIME_ABSOLUTE
// seconds, with 0 nothing, for a key without a time.
dvfState* dvfStateFindKey(dvfState* parent, uint32_t timeMode, double time, bool create);

// For a loop over all states of a group and the states below them: returns the one after `state`,
// or null at the end. Parents come before their children.
dvfState* dvfStateNext(const dvfState* state);

// ---- Scripts: a text about the state, in one or several languages

struct dvfScriptBody {
  dvfScriptBody* next;
  dvfScriptBody* previous;
  dvfScript* owner;
  char* language;
  char* text;
  uint8_t preferred;
};

struct dvfScript {
  dvfScript* next;
  dvfScript* previous;
  dvfState* owner;
  char* name;
  dvfScriptBody* bodies;  // a script without bodies isn't written
};

dvfScript* dvfScriptCreate();
void dvfScriptDelete(dvfScript* script);
void dvfScriptDetach(dvfScript* script);
void dvfScriptSetName(dvfScript* script, const char* name);
void dvfStateAddScript(dvfState* state, dvfScript* script);

dvfScriptBody* dvfScriptBodyCreate();
void dvfScriptBodyDelete(dvfScriptBody* body);
void dvfScriptBodyDetach(dvfScriptBody* body);
void dvfScriptBodySetLanguage(dvfScriptBody* body, const char* language);
void dvfScriptBodySetText(dvfScriptBody* body, const char* text);
void dvfScriptAddBody(dvfScript* script, dvfScriptBody* body);
