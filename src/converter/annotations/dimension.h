// Dimensions.
#pragma once

struct dtarnAnnotationRecord;
struct dtarnFile;

// Converts a dimension of the current model to an annotation of the model's node, if the recipe
// wants it and it isn't deferred (item.h). The visit to the model's dimensions has filled `record`.
void dtarnFileConvertDimension(dtarnFile* job, const dtarnAnnotationRecord& record);
