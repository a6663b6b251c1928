// Prints features, datums and annotations to the console and the log, in the same form as
// geometry/dgl/dump.h.
#pragma once

#include <cstdint>

struct dvfDatumAxis;
struct dvfDatumCsys;
struct dvfFeature;
struct dvfMarkup;
struct dvfPoint;

// Prints a feature (a step in the construction of the model) and the features below it. Each line
// begins with `indent` blanks or more.
void dglFeatureDump(const dvfFeature* feature, int32_t indent);
void dglDatumAxisDump(const dvfDatumAxis* axis, int32_t indent);
void dglDatumCsysDump(const dvfDatumCsys* csys, int32_t indent);
void dglDatumPointDump(const dvfPoint* point, int32_t indent);
void dglMarkupDump(const dvfMarkup* markup, int32_t indent);
