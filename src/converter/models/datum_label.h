// Creates the labels of datums. They show the datum's name and the geometric tolerances attached to
// it.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "host/interface/zem.h"

struct dtarnFile;

// Geometric tolerances on datums that have no datum tag. Tolerances are converted before datums and
// store their texts here.
struct dtarnDatumGtols {
  struct Entry {
    std::string text;
    int32_t datumId;  // id of the datum or of its feature
    bool isUsed = false;
  };
  std::vector<Entry> list;
};  // stored in job->model->record<dtarnDatumGtols>()

// Returns the text of a datum's label. The text is empty if the datum has a tag, or if a dimension
// shows the text instead.
std::string dtarnFileGetDatumLabel(dtarnFile* job, const ZemModelitem* datum);

// Adds a label to the current node, unless `text` is empty. `markupType` is a type such as
// DVF_MARKUP_PLANE_LABEL; `point` is a position in the converted model. The label's id begins with
// `letters`, the id of the datum with the first of these letters.
void dtarnFileAddDatumLabel(dtarnFile* job, const std::string& text, uint32_t markupType,
                            const double point[3], const char* letters, int32_t id);
