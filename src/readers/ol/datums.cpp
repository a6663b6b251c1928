/*
 * Reads points, datum axes and datum coordinate systems into a shell. Each object is created from
 * its record, then gets its nested attributes, and only then does isPlaced() decide whether the
 * shell takes it or it is deleted. The nested records must be consumed up to their end tag even
 * for an object that is dropped, or reading would go on in the middle of it. When the record
 * itself can't be read, nothing is created.
 */
#include "structure/dvf/shapes/datum.h"

#include <algorithm>

#include "foundation/dpg/error.h"
#include "readers/ol/shell.h"
#include "structure/dapp/file.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/finite.h"
#include "writers/ol/records/datums.h"

namespace ol {
namespace {

dappAppearance* appearanceOf(const Reader* reader, const DatumLook& look) {
  // Without a colour in the record the datum gets a null appearance. Otherwise each part is scaled
  // from 0..255 to 0..1, so 51 becomes 0.2.
  if (!(look.flags & DatumLook::COLOUR)) return nullptr;
  float colour[3];
  std::transform(look.colour.begin(), look.colour.end(), colour,
                 [](uint8_t part) { return part / 255.f; });
  return dappFileGetColourAppearance(reader->file->appearances, colour);
}

// Reads the attributes and the line style that are nested in the record of a datum point, axis or
// coordinate system. Returns the line style, or null when there is none.
template <class Datum>
dglEdgeLineStyle* readWithin(Reader* reader, Datum* datum) {
  Input& input = reader->input;
  dglEdgeLineStyle* style = nullptr;
  while (input.next() != Tag::end) {
    if (input.tag() == Tag::attributeUse) {
      readAttributeUse(reader, &datum->attributes);
    } else if (input.tag() == Tag::edgelinestyle) {
      // With several line styles, the last one counts.
      style = readLineStyleRef(reader);
    } else {
      input.skipUnexpected();
    }
  }
  return style;
}

// Takes one vector for a point and up to three for a coordinate system; a bad number in one of
// them rejects the whole datum.
template <class... Vectors>
bool isPlaced(const Vectors&... vectors) {
  if (dvfAreFinite(vectors...)) return true;
  dpgWarning(1, "A datum without a finite position - ignored\n");
  return false;
}

void addPoint(Reader* reader, dvfContainer* shell, const std::array<double, 3>& position,
              dappAppearance* appearance) {
  dvfPoint* point = dvfPointCreate(position.data());
  point->appearance = appearance;
  readWithin(reader, point);
  // The point goes either to the shell or to its delete function, so it has an owner on both
  // paths.
  isPlaced(position) ? dvfContainerAddPoint(shell, point) : dvfPointDelete(point);
}

}  // namespace

void readGeomPoint(Reader* reader, dvfContainer* shell) {
  GeomPointRecord record;
  if (!reader->input.read(&record)) return;
  addPoint(reader, shell, {record.point[0], record.point[1], record.point[2]}, nullptr);
}

void readDatumPoint(Reader* reader, dvfContainer* shell) {
  DatumPointRecord record{.tag = reader->input.tag(), .look = {}};
  if (!reader->input.read(&record)) return;
  addPoint(reader, shell, record.point, appearanceOf(reader, record.look));
}

void readDatumAxis(Reader* reader, dvfContainer* shell) {
  DatumAxisRecord record{.tag = reader->input.tag(), .look = {}};
  if (!reader->input.read(&record)) return;
  dvfDatumAxis* axis = dvfDatumAxisCreate(record.point.data(), record.axis.data(),
                                          record.look.flags & DatumLook::HAS_LENGTH);
  axis->appearance = appearanceOf(reader, record.look);
  // Of the datums here, only an axis keeps the line style that readWithin() returns.
  dvfDatumAxisSetStyle(axis, readWithin(reader, axis));
  isPlaced(record.point, record.axis) ? dvfContainerAddDatumAxis(shell, axis)
                                      : dvfDatumAxisDelete(axis);
}

void readDatumCsys(Reader* reader, dvfContainer* shell) {
  DatumCsysRecord record{.tag = reader->input.tag(), .look = {}};
  if (!reader->input.read(&record)) return;
  // The record has just an X and a Z axis. Null is passed between them, and the test of the
  // position below covers these two.
  dvfDatumCsys* csys =
      dvfDatumCsysCreate(record.point.data(), record.axisX.data(), nullptr, record.axisZ.data(),
                         record.look.flags & DatumLook::HAS_LENGTH);
  csys->appearance = appearanceOf(reader, record.look);
  readWithin(reader, csys);
  isPlaced(record.point, record.axisX, record.axisZ) ? dvfContainerAddDatumCsys(shell, csys)
                                                     : dvfDatumCsysDelete(csys);
}

}  // namespace ol
