// Inside the library: what stands in a shell beside faces and lists of curves. Each function reads
// the record that the input has found and adds to the shell what it stands for.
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

// What annotations have within their records, floating ones and those that are faces in the file.
struct MarkupParts {
  std::vector<LeaderLineRecord> leaders;
  std::vector<ReferenceRecord> references;
  std::vector<MarkupTextRecord> texts;
  dpgValueNode* properties = nullptr;

  MarkupParts() = default;
  MarkupParts(const MarkupParts&) = delete;
  ~MarkupParts();
};

// False, with nothing done, for any other record.
bool readMarkupPart(Reader* reader, MarkupParts* parts);

// Replaces a face that stands for a markup. False, with nothing done, for any other face.
bool becomeMarkup(Reader* reader, dvfContainer* shell, dglFace* face, MarkupParts* parts);

}  // namespace ol
