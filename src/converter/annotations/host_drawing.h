// Copies the host's own drawing of an annotation, which consists of lines and filled triangles. It
// can replace the annotation's text.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;
struct dvfMarkup;

// Copies the host's drawing of an annotation into `markup`, in place of a text. Returns 0 if it was
// copied. After any other result, the caller must write the text itself.
// `markup` must be planar or keep its place on the screen. On the screen it should already have its
// point, in the units kScreenWidth and kScreenHeight. Without one, it gets the first point of the
// drawing.
int dtarnFileAnnotationTessellate(dtarnFile* job, dvfMarkup* markup,
                                  const ZemModelitem* annotation);
