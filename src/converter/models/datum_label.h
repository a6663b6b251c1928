// Labels of datums: their names, and the tolerances that hang on them.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "host/interface/zem.h"

struct dtarnFile;

// Geometric tolerances on datums. Their conversion comes first and leaves their texts here.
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
