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

// What the file stores within the record of an annotation, such as its texts and leaders.
// Annotations that are stored as faces have the same parts within the record of the face.
struct MarkupParts {
  std::vector<LeaderLineRecord> leaders;
  std::vector<ReferenceRecord> references;
  std::vector<MarkupTextRecord> texts;
  dpgValueNode* properties = nullptr;

  MarkupParts() = default;
  MarkupParts(const MarkupParts&) = delete;
  ~MarkupParts();
};

// Reads the current record into *parts if it contains a part of an annotation, such as a text or a
// leader. Returns false, without reading anything, for any other record.
bool readMarkupPart(Reader* reader, MarkupParts* parts);

// Files store some annotations as faces. If `face` is one of them, adds the annotation to `shell`,
// with the texts and leaders in `parts`, and deletes the face. Returns false and changes nothing
// for a real face.
bool becomeMarkup(Reader* reader, dvfContainer* shell, dglFace* face, MarkupParts* parts);

}  // namespace ol
