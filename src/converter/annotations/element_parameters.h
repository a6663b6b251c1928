// Parameters of annotation elements, as properties of their markups.
#pragma once

#include "host/interface/zem.h"

struct dvfMarkup;

void dtarnMarkupAddParameters(dvfMarkup* markup, const ZemAnnotationElement* element);
