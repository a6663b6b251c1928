#include "structure/dvf/states/pmi_state.h"

#include <algorithm>

#include "foundation/dpg/memory.h"
#include "foundation/dpg/pool.h"
#include "structure/dvf/chain.h"
#include "structure/dvf/states/state_node.h"

namespace {

void detach(dvfPmiState* pmi) { dvfChainLeave(pmi, &dvfStateNodeDetails::annotations); }

}  // namespace

dvfPmiState* dvfPmiStateCreate() { return dpgPoolNew<dvfPmiState>(); }

void dvfPmiStateDelete(dvfPmiState* pmi) {
  if (!pmi) return;
  detach(pmi);
  free(pmi->name);
  free(pmi->transform);
  dpgPoolDelete(pmi);
}

void dvfPmiStateSetName(dvfPmiState* pmi, const char* name) { dpgReplaceText(&pmi->name, name); }

void dvfPmiStateSetKind(dvfPmiState* pmi, uint8_t kind) { pmi->kind = kind; }

void dvfPmiStateSetTransform(dvfPmiState* pmi, const double transform[16]) {
  if (!pmi) return;
  if (!pmi->transform) {
    pmi->transform = static_cast<double*>(dpgMalloc(16 * sizeof *pmi->transform));
  }
  std::copy_n(transform, 16, pmi->transform);
  pmi->flags |= DVF_PMI_STATE_TRANSFORM;
}

void dvfStateNodeAddPmi(dvfStateNode* node, dvfPmiState* pmi) {
  detach(pmi);
  dvfChainJoin(node, &dvfStateNodeDetailsMake(node)->annotations, pmi);
}
