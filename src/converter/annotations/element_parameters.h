// Parameters of annotation elements, as properties of their markups.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;
struct dvfMarkup;

void dtarnMarkupAddParameters(dtarnFile* job, dvfMarkup* markup,
                              const ZemAnnotationElement* element);
