// Dimensions.
#pragma once

struct dtarnAnnotationRecord;
struct dtarnFile;

// Converts one dimension of the current model, if it is due and wanted, into an annotation of the
// node. A visit has filled its record.
void dtarnFileConvertDimension(dtarnFile* job, const dtarnAnnotationRecord& record);
