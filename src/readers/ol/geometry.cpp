// Reads exact surfaces, curves, and the loops that bound faces. They are in section 3 or, in double
// precision, in section 4.
#include "writers/ol/records/geometry.h"

#include "geometry/dgl/edge.h"
#include "geometry/dgl/loop.h"
#include "readers/ol/context.h"

namespace ol {
namespace {

// Reads a loop, a closed border of a face, with its edges in the order of the file.
void readLoop(Reader* reader) {
  Input& input = reader->input;
  LoopRecord record;
  if (!input.read(&record)) return;
  dglEdge *first = nullptr, **link = &first;
  while (input.next() != Tag::end) {
    if (input.tag() != Tag::coedge) {
      input.skipUnexpected();
      continue;
    }
    CoedgeRecord coedge;
    input.read(&coedge);
    dglEdge* edge = *link = dglEdgeAlloc();
    link = &edge->next;
    edge->edgeSense = coedge.edge < 0 || coedge.edgeSense;
    reader->uses.coedges.push_back(
        {edge, coedge.edge, coedge.primaryPSCurve, coedge.secondaryPSCurve});
  }
  dglLoop* loop = dglLoopCreateFromEdges(first);
  if (record.outerLoop == LoopRecord::OUTER) loop->type = DGL_LOOP_OUTER;
  if (record.outerLoop >= 0) reader->uses.outerLoops.push_back({loop, record.outerLoop});
  reader->elements.loops.push_back(loop);
}

// Reads a surface. When its record is damaged, an empty one is stored, so that the following
// surfaces keep their numbers.
void readSurface(Reader* reader) {
  SurfaceRecord record;
  const bool sound = reader->input.readIfSound(&record);
  reader->elements.surfaces.push_back(sound ? std::move(record) : SurfaceRecord());
}

void readCurve(Reader* reader, std::vector<CurveForm>* curves) {
  CurveRecord record{.tag = reader->input.tag(), .primary = {}, .secondary = {}};
  const bool sound = reader->input.readIfSound(&record);
  curves->push_back(sound ? std::move(record.primary) : CurveForm());
}

}  // namespace

void readGeometrySection(Reader* reader) {
  Input& input = reader->input;
  while (input.next() != Tag::end) {
    switch (input.tag()) {
      case Tag::loop:
        readLoop(reader);
        break;
      case Tag::edge:
        readEdge(reader);
        break;
      case Tag::surface:
        readSurface(reader);
        break;
      case Tag::curve:
        readCurve(reader, &reader->elements.curves);
        break;
      case Tag::pscurve:
        readCurve(reader, &reader->elements.trims);
        break;
      default:
        input.skipUnexpected();
    }
  }
}

}  // namespace ol
