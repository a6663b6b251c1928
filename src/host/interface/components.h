// Components of an assembly. Each is a feature of type ZEM_FEAT_COMPONENT or ZEM_FEAT_COMPONENT_2.
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemAsmcompMdlGet, (const ZemFeature*, component), (ZemMdl*, model))
ZEM_FUNCTION(ZemAsmcompMdlMdlnameGet, (const ZemFeature*, component), (int*, fileType),
             (char16_t*, mdlname))
ZEM_FUNCTION(ZemAsmcompIsBulkitem, (const ZemFeature*, component), (int*, flag))
ZEM_FUNCTION(ZemAsmcompIsPlaced, (const ZemFeature*, component), (int*, flag))
ZEM_FUNCTION(ZemAsmcompIsFlexible, (const ZemFeature*, component), (int*, flag))
ZEM_FUNCTION(ZemAsmcompIsSubstitute, (const ZemFeature*, component), (int*, flag))
ZEM_FUNCTION(ZemAsmcompIsThingMark, (const ZemFeature*, component), (int*, flag))
ZEM_FUNCTION(ZemAsmcompIsEmbedded, (const ZemFeature*, component), (int*, flag))
ZEM_FUNCTION(ZemAsmcompIsConnector, (const ZemAsmcomppath*, path), (int*, flag))
ZEM_FUNCTION(ZemAsmcompVisibilityGet, (const ZemAsmcomppath*, path), (const ZemSimprep*, simprep),
             (int*, visible))
ZEM_FUNCTION(ZemAsmcomppathInit, (ZemMdl, model), (const int*, ids), (int, count),
             (ZemAsmcomppath*, path))
ZEM_FUNCTION(ZemAsmcomppathMdlGet, (const ZemAsmcomppath*, path), (ZemMdl*, model))
ZEM_FUNCTION(ZemAsmcomppathTrfGet, (const ZemAsmcomppath*, path), (int, bottomUp),
             (double*, matrix))
ZEM_FUNCTION(ZemAsmcompInternalTrfGet, (const ZemAsmcomppath*, path), (double*, matrix))
ZEM_FUNCTION(ZemAssemblyIsExploded, (ZemMdl, assembly), (int*, flag))
ZEM_FUNCTION(ZemAssemblyExplode, (ZemMdl, assembly))
ZEM_FUNCTION(ZemAssemblyUnexplode, (ZemMdl, assembly))

#endif
