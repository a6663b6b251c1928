// What a selection names, and what collections of references select.
//
// A selection goes back with ZemSelectionFree, an array of them as a whole. Those that a placement,
// an attachment or a leader names stay with it.
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemSelectionModelitemGet, (ZemSelection, selection), (ZemModelitem*, item))
// Works without the item's model in session.
ZEM_FUNCTION(ZemSelectionIdTypeGet, (ZemSelection, selection), (int*, id), (int*, type))
ZEM_FUNCTION(ZemSelectionAsmcomppathGet, (ZemSelection, selection), (ZemAsmcomppath*, path))
// In the coordinates of the model that holds the item.
ZEM_FUNCTION(ZemSelectionPoint3dGet, (ZemSelection, selection), (double*, point))
ZEM_FUNCTION(ZemSelectionDimWitnessLineGet, (ZemSelection, selection), (ZemModelitem*, dimension),
             (int*, witnessLine))
ZEM_FUNCTION(ZemSelectionVerify, (ZemSelection, selection))  // ZEM_TK_INVALID_TYPE: not to be used
ZEM_FUNCTION(ZemSelectionFree, (ZemSelection*, selection))
ZEM_FUNCTION(ZemSelectionarrayFree, (ZemSelection**, selections))

ZEM_FUNCTION(ZemReferenceToSelection, (ZemReference, reference), (ZemSelection*, selection))
ZEM_FUNCTION(ZemCrvcollectionRegenerate, (ZemReference, collection), (ZemSelection**, selections))
ZEM_FUNCTION(ZemSrfcollectionRegenerate, (ZemReference, collection), (ZemSelection**, selections))

#endif
