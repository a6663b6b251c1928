// Welds, which are features of an assembly or a part.
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemWeldSequenceIdGet, (const ZemFeature*, weld), (int*, id))
ZEM_FUNCTION(ZemWeldTypeGet, (const ZemFeature*, weld), (int*, type), (int*, grooveType))
ZEM_FUNCTION(ZemWeldRodGet, (const ZemFeature*, weld), (ZemFeature*, rod))
ZEM_FUNCTION(ZemWeldRodNameGet, (const ZemFeature*, rod), (char16_t*, name))
// Gives seven values: size, cross-section area, length, volume, mass, time and length of rod.
ZEM_FUNCTION(ZemWeldInfoGet, (const ZemFeature*, weld), (double*, values))
ZEM_FUNCTION(ZemWeldGeomTypeGet, (const ZemFeature*, weld), (int*, type))

#endif
