// Notes and their texts.
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemMdlNoteVisit, (ZemMdl, model), (ZemItemAction, action), (ZemItemFilter, filter),
             (void*, data))
ZEM_FUNCTION(ZemSolidDefaulttextheightGet, (ZemMdl, model), (double*, height))

#endif
