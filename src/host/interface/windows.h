// Windows and the models that they show. Windows have numbers from 1.
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemMdlDisplay, (ZemMdl, model))
ZEM_FUNCTION(ZemMdlWindowGet, (ZemMdl, model), (int*, window))
ZEM_FUNCTION(ZemWindowMdlGet, (int, window), (ZemMdl*, model))
ZEM_FUNCTION(ZemWindowCurrentGet, (int*, window))
ZEM_FUNCTION(ZemWindowCurrentSet, (int, window))
ZEM_FUNCTION(ZemWindowRepaint, (int, window))
ZEM_FUNCTION(ZemWindowDelete, (int, window))
ZEM_FUNCTION(ZemObjectwindowMdlnameCreate, (const char16_t*, name), (int, type), (int*, window))
// Opens another window for the model with this name and type, which isn't displayed yet. `window`
// gets the window's number. Returns ZEM_TK_E_IN_USE when a window shows the model already.
ZEM_FUNCTION(ZemAccessorywindowWithTreeMdlnameCreate, (const char16_t*, name), (int, type),
             (int, unused), (int*, window))

// These functions give matrices that convert model coordinates: ZemWindowCurrentMatrixGet to those
// of the window, ZemWindowSLUMatrixGet to the window's logical units, in which texts on the screen
// are measured.
ZEM_FUNCTION(ZemWindowCurrentMatrixGet, (int, window), (double*, matrix))
ZEM_FUNCTION(ZemWindowSLUMatrixGet, (int, window), (double*, matrix))
ZEM_FUNCTION(ZemWindowViewportSizeGet, (int, window), (double*, width), (double*, height))
ZEM_FUNCTION(ZemViewGetLogicalUnitsOutline, (double, width), (double, height),
             (ZemPoint3d*, corners))

#endif
