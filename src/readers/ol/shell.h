// Inside the library: reads datums and annotations of a shell. Each function reads the current
// record and adds the object that it describes to the shell.
#pragma once

#include <vector>

#include "readers/ol/context.h"
#include "writers/ol/records/markup.h"

namespace ol {

// ---- Datums

void readGeomPoint(Reader* reader, dvfContainer* shell);
void readDatumPoint(Reader* reader, dvfContainer* shell);
void readDatumAxis(Reader* reader, dvfContainer* shell);
void readDatumCsys(Reader* reader, dvfContainer* shell);

// ---- Annotations

void readAnnotation(Reader* reader, dvfContainer* shell);

// The records within an annotation: a floating one, or one that the file stores as a face.
struct MarkupParts {
  std::vector<LeaderLineRecord> leaders;
  std::vector<ReferenceRecord> references;
  std::vector<MarkupTextRecord> texts;
  dpgValueNode* properties = nullptr;

  MarkupParts() = default;
  MarkupParts(const MarkupParts&) = delete;
  ~MarkupParts();
};

// Reads a record if it belongs to an annotation. Returns false, without reading anything, for other
// records.
bool readMarkupPart(Reader* reader, MarkupParts* parts);

// Replaces a face that stands for an annotation. Returns false, without any change, for other
// faces.
bool becomeMarkup(Reader* reader, dvfContainer* shell, dglFace* face, MarkupParts* parts);

}  // namespace ol
