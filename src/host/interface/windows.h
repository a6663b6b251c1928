// Windows and the models that they show. A window is an id above 0.
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemMdlDisplay, (ZemMdl, model))
ZEM_FUNCTION(ZemMdlWindowGet, (ZemMdl, model), (int*, window))
ZEM_FUNCTION(ZemWindowMdlGet, (int, window), (ZemMdl*, model))
ZEM_FUNCTION(ZemWindowCurrentGet, (int*, window))
ZEM_FUNCTION(ZemWindowCurrentSet, (int, window))
ZEM_FUNCTION(ZemWindowRepaint, (int, window))
ZEM_FUNCTION(ZemWindowDelete, (int, window))
ZEM_FUNCTION(ZemObjectwindowMdlnameCreate, (const char16_t*, name), (int, type), (int*, window))

#endif
