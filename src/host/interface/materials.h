// Mass properties and materials.
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemSolidMassPropertyGet_int, (ZemMdl, model), (const void*, unused), (int, flags),
             (double*, properties))
ZEM_FUNCTION(ZemPartMaterialNameGet, (ZemMdl, part), (char16_t*, name))
ZEM_FUNCTION(ZemPartMaterialdataGet, (ZemMdl, part), (const char16_t*, material), (double*, data))

#endif
