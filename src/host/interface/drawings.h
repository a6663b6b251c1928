// Drawings and their sheets.
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemDrawingSheetsCount, (ZemMdl, drawing), (int*, count))
ZEM_FUNCTION(ZemDrawingCurrentSheetSet, (ZemMdl, drawing), (int, sheet))
ZEM_FUNCTION(ZemDrawingSolidsCollect, (ZemMdl, drawing), (ZemMdl**, models))
ZEM_FUNCTION(ZemDwgDraftRegenerate, (ZemMdl, drawing))
ZEM_FUNCTION(ZemDwgSheetRegenerate, (ZemMdl, drawing), (int, sheet))

#endif
