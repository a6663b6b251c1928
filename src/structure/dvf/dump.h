// Prints features, datums and annotations to the console and the log, in the same form as
// geometry/dgl/dump.h.
#pragma once

#include <cstdint>

struct dvfDatumAxis;
struct dvfDatumCsys;
struct dvfFeature;
struct dvfMarkup;
struct dvfPoint;

// Prints a feature and everything below it.
void dglFeatureDump(const dvfFeature* feature, int32_t indent);
void dglDatumAxisDump(const dvfDatumAxis* axis, int32_t indent);
void dglDatumCsysDump(const dvfDatumCsys* csys, int32_t indent);
void dglDatumPointDump(const dvfPoint* point, int32_t indent);
void dglMarkupDump(const dvfMarkup* markup, int32_t indent);
