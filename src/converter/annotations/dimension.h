// Converts the dimensions of a model to annotations.
#pragma once

struct dtarnAnnotationRecord;
struct dtarnFile;

// Converts a dimension of the current model and adds it to the output. Does nothing if the job's
// settings don't ask for such dimensions, or if this one must be converted later, together with a
// saved view that shows it (item.h). `record` describes the dimension; model_dimensions.cpp fills
// it when it collects all dimensions.
void dtarnFileConvertDimension(dtarnFile* job, const dtarnAnnotationRecord& record);
