#include "structure/dvf/states/appearance_state.h"

#include "foundation/dpg/memory.h"
#include "foundation/dpg/pool.h"
#include "structure/dvf/chain.h"
#include "structure/dvf/states/state_node.h"

dvfAppearanceState* dvfAppearanceStateCreate() { return dpgPoolNew<dvfAppearanceState>(); }

void dvfAppearanceStateDelete(dvfAppearanceState* state) {
  if (!state) return;
  dvfAppearanceStateDetach(state);
  free(state->faces);
  dpgPoolDelete(state);
}

void dvfAppearanceStateDetach(dvfAppearanceState* state) {
  dvfChainLeave(state, &dvfStateNodeDetails::appearances);
}

void dvfAppearanceStateSetFaces(dvfAppearanceState* state, const char* faces) {
  dpgReplaceText(&state->faces, faces);
}

const char* dvfAppearanceStateGetFaces(const dvfAppearanceState* state) { return state->faces; }

int32_t dvfAppearanceStateGetIndex(const dvfAppearanceState* state) { return state->index; }

void dvfRecordSetIndex(dvfAppearanceState* state, int32_t index) { state->index = index; }

void dvfStateNodeAddAppearance(dvfStateNode* node, dvfAppearanceState* state) {
  dvfAppearanceStateDetach(state);
  dvfChainJoin(node, &dvfStateNodeDetailsMake(node)->appearances, state);
}
