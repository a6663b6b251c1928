// What a selection names.
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemSelectionModelitemGet, (ZemSelection, selection), (ZemModelitem*, item))
ZEM_FUNCTION(ZemSelectionDimWitnessLineGet, (ZemSelection, selection), (ZemModelitem*, dimension),
             (int*, witnessLine))

#endif
