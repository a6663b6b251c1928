// Text of features, datums and annotations on the console and in the log, in the form of
// geometry/dgl/dump.h.
#pragma once

#include <cstdint>

struct dvfDatumAxis;
struct dvfDatumCsys;
struct dvfFeature;
struct dvfMarkup;
struct dvfPoint;

void dglFeatureDump(const dvfFeature* feature, int32_t indent);  // with all below it
void dglDatumAxisDump(const dvfDatumAxis* axis, int32_t indent);
void dglDatumCsysDump(const dvfDatumCsys* csys, int32_t indent);
void dglDatumPointDump(const dvfPoint* point, int32_t indent);
void dglMarkupDump(const dvfMarkup* markup, int32_t indent);
