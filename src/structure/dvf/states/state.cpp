#include "structure/dvf/states/state.h"

#include <cassert>

#include "foundation/dpg/memory.h"
#include "foundation/dpg/pool.h"
#include "structure/dvf/chain.h"
#include "structure/dvf/states/state_item.h"

dvfState* dvfStateCreate() { return dpgPoolNew<dvfState>(); }

void dvfStateDelete(dvfState* state) {
  if (!state) return;
  dvfStateDetach(state);
  dvfChainFree(state, [](dvfState* state) {
    while (state->scripts) dvfScriptDelete(state->scripts);
    dvfStateNodeFreeList(state->nodes.first);
    free(state->id);
    free(state->name);
    free(state->useId);
    dvfState* child = state->firstChild;
    dpgPoolDelete(state);
    return child;
  });
}

void dvfStateDetach(dvfState* state) {
  if (state->flags & DVF_AUTHOR_STATE_HAS_PARENT) {
    dvfChainRemove(&state->parent->firstChild, state);
  } else if (state->group) {
    dvfChainRemove(&state->group->states, state);
  }
  state->flags &= ~DVF_AUTHOR_STATE_HAS_PARENT;
  state->group = nullptr;
}

void dvfStateSetName(dvfState* state, const char* id) { dpgReplaceText(&state->id, id); }

void dvfStateSetLabel(dvfState* state, const char* name) { dpgReplaceText(&state->name, name); }

void dvfStateSetUseId(dvfState* state, const char* useId) { dpgReplaceText(&state->useId, useId); }

void dvfStateAddChild(dvfState* parent, dvfState* state) {
  assert(parent != state);
  dvfStateDetach(state);
  dvfChainAppend(&parent->firstChild, state);
  state->parent = parent;
  state->flags |= DVF_AUTHOR_STATE_HAS_PARENT;
}

dvfState* dvfStateFindKey(dvfState* parent, uint32_t timeMode, double time, bool create) {
  assert(!(timeMode & ~DVF_AUTHOR_STATE_TIME_MODE));
  for (dvfState* state = parent->firstChild; state; state = state->next) {
    if (state->type == DVF_STATE_TYPE_KEY &&
        (state->flags & DVF_AUTHOR_STATE_TIME_MODE) == timeMode &&
        (!timeMode || state->time == time)) {
      return state;
    }
  }
  if (!create) return nullptr;
  dvfState* key = dvfStateCreate();
  key->type = DVF_STATE_TYPE_KEY;
  key->flags = timeMode;
  key->time = time;
  dvfStateAddChild(parent, key);
  return key;
}

dvfState* dvfStateNext(const dvfState* state) {
  if (state->firstChild) return state->firstChild;
  while (!state->next && state->flags & DVF_AUTHOR_STATE_HAS_PARENT) state = state->parent;
  return state->next;
}

// ---- Scripts

dvfScript* dvfScriptCreate() { return dpgPoolNew<dvfScript>(); }

void dvfScriptDelete(dvfScript* script) {
  if (!script) return;
  dvfScriptDetach(script);
  while (script->bodies) dvfScriptBodyDelete(script->bodies);
  free(script->name);
  dpgPoolDelete(script);
}

void dvfScriptDetach(dvfScript* script) { dvfChainLeave(script, &dvfState::scripts); }

void dvfScriptSetName(dvfScript* script, const char* name) { dpgReplaceText(&script->name, name); }

void dvfStateAddScript(dvfState* state, dvfScript* script) {
  dvfScriptDetach(script);
  dvfChainJoin(state, &state->scripts, script);
}

dvfScriptBody* dvfScriptBodyCreate() { return dpgPoolNew<dvfScriptBody>(); }

void dvfScriptBodyDelete(dvfScriptBody* body) {
  if (!body) return;
  dvfScriptBodyDetach(body);
  free(body->language);
  free(body->text);
  dpgPoolDelete(body);
}

void dvfScriptBodyDetach(dvfScriptBody* body) { dvfChainLeave(body, &dvfScript::bodies); }

void dvfScriptBodySetLanguage(dvfScriptBody* body, const char* language) {
  dpgReplaceText(&body->language, language);
}

void dvfScriptBodySetText(dvfScriptBody* body, const char* text) {
  dpgReplaceText(&body->text, text);
}

void dvfScriptAddBody(dvfScript* script, dvfScriptBody* body) {
  dvfScriptBodyDetach(body);
  dvfChainJoin(script, &script->bodies, body);
}
