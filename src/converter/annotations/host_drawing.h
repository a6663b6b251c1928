// The host's own drawing of an annotation, in place of text: lines and filled triangles.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;
struct dvfMarkup;

// Into the markup's text level. 0 when it was taken; any other value (a status of the host, mostly
// reported) leaves the text to the caller. Only planar markups and those on the screen take
// anything; the latter at their point, in the screen's units, or where the drawing begins.
int dtarnFileAnnotationTessellate(dtarnFile* job, dvfMarkup* markup,
                                  const ZemModelitem* annotation);
