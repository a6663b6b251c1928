// Functions for model items of any type.
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemGeomitemFeatureGet, (const ZemModelitem*, item), (ZemFeature*, feature))
ZEM_FUNCTION(ZemGeomitemIsInactive, (const ZemModelitem*, item), (int*, flag))
ZEM_FUNCTION(ZemModelitemInit, (ZemMdl, model), (int, id), (int, type), (ZemModelitem*, item))
ZEM_FUNCTION(ZemModelitemNameGet, (const ZemModelitem*, item), (char16_t*, name))
ZEM_FUNCTION(ZemModelitemDefaultnameGet, (const ZemModelitem*, item), (char16_t*, name))
// Gives an id that is still the same when the item's model is reused in another model.
ZEM_FUNCTION(ZemModelitemUniqueIdGet, (const ZemModelitem*, item), (int*, id))
ZEM_FUNCTION(ZemModelitemMdlGet, (const ZemModelitem*, item), (ZemMdl*, model))
ZEM_FUNCTION(ZemModelitemIsHidden, (const ZemModelitem*, item), (int*, flag))
ZEM_FUNCTION(ZemModelitemIsShown, (const ZemModelitem*, item), (int*, flag))

#endif
