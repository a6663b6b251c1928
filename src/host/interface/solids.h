// The size and accuracy of a whole solid.
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemSolidOutlineGet, (ZemMdl, model), (ZemPoint3d*, corners))
ZEM_FUNCTION(ZemSolidDispoutlineGet, (ZemMdl, model), (ZemPoint3d*, corners))
ZEM_FUNCTION(ZemSolidAccuracyGet, (ZemMdl, model), (int*, type), (double*, value))

#endif
