// Copies the parameters of annotation elements into the properties of the converted annotations.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;
struct dvfMarkup;

void dtarnMarkupAddParameters(dtarnFile* job, dvfMarkup* markup,
                              const ZemAnnotationElement* element);
