// Selections: the items that they name, and how to get them from references and collections.
//
// The caller frees a selection with ZemSelectionFree, and an array of selections with
// ZemSelectionarrayFree. A selection that a placement, an attachment or a leader gives belongs to
// it and isn't freed.
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemSelectionModelitemGet, (ZemSelection, selection), (ZemModelitem*, item))
// Works even when the item's model isn't in session.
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
