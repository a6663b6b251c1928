// Combined states.
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemMdlCombstatesGet, (ZemMdl, model), (ZemModelitem**, states))
ZEM_FUNCTION(ZemCombstateIsPublished, (const ZemModelitem*, state), (int*, flag))
ZEM_FUNCTION(ZemCombstateIsDefault, (const ZemModelitem*, state), (int*, flag))
ZEM_FUNCTION(ZemCombstateActiveGet, (ZemMdl, model), (ZemModelitem*, state))
ZEM_FUNCTION(ZemCombstateAnnotationsGet, (const ZemModelitem*, state),
             (ZemModelitem**, annotations), (int**, annotationStates))
ZEM_FUNCTION(ZemCombstateAnnotationsStateGet, (const ZemModelitem*, state), (int*, controlled))

#endif
