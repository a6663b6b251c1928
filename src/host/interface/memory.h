// Arrays and texts that the CAD program hands out.
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemArrayAlloc, (int, count), (int, elementSize), (int, growthStep), (void**, array))
ZEM_FUNCTION(ZemArrayObjectAdd, (void**, array), (int, count), (const void*, elements))
ZEM_FUNCTION(ZemArraySizeGet, (const void*, array), (int*, count))
ZEM_FUNCTION(ZemArrayFree, (void**, array))
ZEM_FUNCTION(ZemStringFree, (char*, text))
ZEM_FUNCTION(ZemWstringFree, (const char16_t*, text))

#endif
