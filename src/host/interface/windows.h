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
// A further window, for a model that none shows; else ZEM_TK_E_IN_USE.
ZEM_FUNCTION(ZemAccessorywindowWithTreeMdlnameCreate, (const char16_t*, name), (int, type),
             (int, unused), (int*, window))

// From the model to the window, and to the window's logical units, in which texts on the screen are.
ZEM_FUNCTION(ZemWindowCurrentMatrixGet, (int, window), (double*, matrix))
ZEM_FUNCTION(ZemWindowSLUMatrixGet, (int, window), (double*, matrix))
ZEM_FUNCTION(ZemWindowViewportSizeGet, (int, window), (double*, width), (double*, height))
ZEM_FUNCTION(ZemViewGetLogicalUnitsOutline, (double, width), (double, height),
             (ZemPoint3d*, corners))

#endif
