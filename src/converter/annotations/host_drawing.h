// Copies the host's own drawing of an annotation, which consists of lines and filled triangles. It
// can replace the annotation's text.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;
struct dvfMarkup;

// Copies the host's drawing of an annotation into `markup`, in place of a text. Returns 0 on
// success. Any other result is a status of the host, and the caller must then write the text
// itself. Annotations that face the viewer (floating ones) never get a drawing.
// If the annotation keeps its place on the screen, `markup` should already have its point, in the
// units kScreenWidth and kScreenHeight. Without a point, it gets the first point of the drawing.
int dtarnFileAnnotationTessellate(dtarnFile* job, dvfMarkup* markup,
                                  const ZemModelitem* annotation);
