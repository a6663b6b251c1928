// Dimensions.
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemDimensionSymbolGet, (const ZemModelitem*, dimension), (char16_t*, symbol))

#endif
