// A selection names an item of a model, the component that contains it, and a point on it.
//
// The caller frees a selection with ZemSelectionFree, and an array of selections with
// ZemSelectionarrayFree. Exceptions are the selections that functions for placements, attachments
// and leaders give; these stay the CAD program's own and aren't freed.
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemSelectionModelitemGet, (ZemSelection, selection), (ZemModelitem*, item))
// Gives the id and the type of the selected item, even when its model isn't in memory.
ZEM_FUNCTION(ZemSelectionIdTypeGet, (ZemSelection, selection), (int*, id), (int*, type))
ZEM_FUNCTION(ZemSelectionAsmcomppathGet, (ZemSelection, selection), (ZemAsmcomppath*, path))
// Gives the selected point in the coordinates of the model that holds the item.
ZEM_FUNCTION(ZemSelectionPoint3dGet, (ZemSelection, selection), (double*, point))
ZEM_FUNCTION(ZemSelectionDimWitnessLineGet, (ZemSelection, selection), (ZemModelitem*, dimension),
             (int*, witnessLine))
ZEM_FUNCTION(ZemSelectionVerify, (ZemSelection, selection))  // ZEM_TK_INVALID_TYPE: unusable
ZEM_FUNCTION(ZemSelectionFree, (ZemSelection*, selection))
ZEM_FUNCTION(ZemSelectionarrayFree, (ZemSelection**, selections))

ZEM_FUNCTION(ZemReferenceToSelection, (ZemReference, reference), (ZemSelection*, selection))
ZEM_FUNCTION(ZemCrvcollectionRegenerate, (ZemReference, collection), (ZemSelection**, selections))
ZEM_FUNCTION(ZemSrfcollectionRegenerate, (ZemReference, collection), (ZemSelection**, selections))

#endif
