// Harnesses, cables and connectors.
#ifndef ZEM_CABLES_H
#define ZEM_CABLES_H

#include "host/interface/common.h"
#include "host/interface/parameters.h"

struct ZemConnectorParameter {
  char16_t name[ZEM_NAME_SIZE];
  int32_t kind;  // 0: `value`; 1: `table`
  union {
    ZemParamvalue value;
    ZemNamedParamvalue* table;  // an array: ZemArraySizeGet tells its size
  };
};

static_assert(sizeof(ZemConnectorParameter) == 248);

#endif
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemHarnessCheck, (ZemMdl, model), (int*, flag))
ZEM_FUNCTION(ZemCablingIsHarness, (ZemMdl, model), (int*, flag))
ZEM_FUNCTION(ZemAssemblyHarnessesCollect, (ZemMdl, assembly), (ZemMdl**, harnesses))
// Gives the cables of a harness, a model for cables that belong together. Each cable is a feature
// of this model.
ZEM_FUNCTION(ZemHarnessCablesCollect, (ZemMdl, harness), (ZemFeature**, cables))
ZEM_FUNCTION(ZemCableNameGet, (const ZemFeature*, cable), (char16_t*, name))
ZEM_FUNCTION(ZemCableTypeGet, (const ZemFeature*, cable), (int*, type))  // type 0: a bundle
ZEM_FUNCTION(ZemCableLengthGet, (const ZemFeature*, cable), (double*, length))
ZEM_FUNCTION(ZemCableColorGet, (const ZemFeature*, cable), (ZemColor*, color))
ZEM_FUNCTION(ZemCableParametersCollect, (ZemMdl, harness), (const ZemFeature*, cable),
             (ZemConnectorParameter**, parameters))
ZEM_FUNCTION(ZemFeatureIsCableCosmetic, (const ZemFeature*, feature), (int*, flag))
// These functions give the triangles and the colours of the surfaces of a cable or a cable segment.
// Both list the surfaces in the same order.
ZEM_FUNCTION(ZemCableSurfacesTessellationsGet, (const ZemFeature*, cable),
             (ZemTessellationInput, input), (ZemSurface**, surfaces),
             (ZemTessellation**, tessellations))
ZEM_FUNCTION(ZemCableSurfacesColorsGet, (const ZemFeature*, cable), (ZemSurface**, surfaces),
             (ZemColor**, colors))
ZEM_FUNCTION(ZemAssemblyConnectorsGet, (ZemMdl, assembly), (ZemAsmcomppath**, paths))
ZEM_FUNCTION(ZemConnectorParamsCollect, (const ZemAsmcomppath*, path),
             (ZemConnectorParameter**, parameters))

#endif
