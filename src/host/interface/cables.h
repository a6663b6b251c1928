// Harnesses, cables and connectors.
#ifndef ZEM_CABLES_H
#define ZEM_CABLES_H

#include "host/interface/common.h"
#include "host/interface/parameters.h"

struct ZemConnectorParameter {
  char16_t name[ZEM_NAME_SIZE];
  int32_t kind;  // 0 `value`, 1 `table`
  union {
    ZemParamvalue value;
    ZemNamedParamvalue* table;  // host array
  };
};

static_assert(sizeof(ZemConnectorParameter) == 248);

#endif
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemHarnessCheck, (ZemMdl, model), (int*, flag))
ZEM_FUNCTION(ZemCablingIsHarness, (ZemMdl, model), (int*, flag))
ZEM_FUNCTION(ZemAssemblyConnectorsGet, (ZemMdl, assembly), (ZemAsmcomppath**, paths))
ZEM_FUNCTION(ZemConnectorParamsCollect, (const ZemAsmcomppath*, path),
             (ZemConnectorParameter**, parameters))

#endif
