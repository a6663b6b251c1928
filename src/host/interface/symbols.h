// Symbols and surface finishes.
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemSolidDtlsyminstVisit, (ZemMdl, model), (ZemItemAction, action),
             (ZemItemFilter, filter), (void*, data))
ZEM_FUNCTION(ZemSolidSurffinishVisit, (ZemMdl, model), (ZemItemAction, action),
             (ZemItemFilter, filter), (void*, data))

#endif
