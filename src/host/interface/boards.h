// Boards with electronic circuits.
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemBoardSurfacetypeGet, (ZemMdl, board), (ZemSurface, surface), (int*, type))
ZEM_FUNCTION(ZemBoardEcadmcadidparamsFromBendsrfGet, (ZemMdl, board), (ZemSurface, surface),
             (ZemNamedParamvalue*, parameterA), (ZemNamedParamvalue*, parameterB))

#endif
