// Labels of datums: their names, and the tolerances that hang on them.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "host/interface/zem.h"

struct dtarnFile;

// Geometric tolerances on datums without a tag. Their conversion comes first and leaves their texts
// here.
struct dtarnDatumGtols {
  struct Entry {
    std::string text;
    int32_t datumId;  // or that of the datum's feature
    bool isUsed = false;
  };
  std::vector<Entry> list;
};  // job->model->record<dtarnDatumGtols>()

// "" for none: also when the datum has a tag, or a dimension that shows the text instead.
std::string dtarnFileGetDatumLabel(dtarnFile* job, const ZemModelitem* datum);

// Adds a label, unless it is empty. `markupType` is DVF_MARKUP_PLANE_LABEL or another one, `point` is
// in the converted model, and `letters` begin the label's id; the first one alone begins the datum's.
void dtarnFileAddDatumLabel(dtarnFile* job, const std::string& text, uint32_t markupType,
                            const double point[3], const char* letters, int32_t id);
