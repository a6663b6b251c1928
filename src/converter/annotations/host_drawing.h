// The host's own drawing of an annotation, lines and filled triangles, which can replace the text.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;
struct dvfMarkup;

// Adds the host's drawing of an annotation to the text level of the markup. Returns 0 on success.
// Any other result is a status of the host, which is mostly reported; the caller then writes the
// text itself. A floating markup gets no drawing. A markup on the screen must have its point in the
// units of the screen; without a point, it gets the one where the drawing begins.
int dtarnFileAnnotationTessellate(dtarnFile* job, dvfMarkup* markup,
                                  const ZemModelitem* annotation);
