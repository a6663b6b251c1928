// Creates the labels of datums. They show the datum's name and the geometric tolerances attached to
// it.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "host/interface/zem.h"

struct dtarnFile;

// A datum, such as a plane or an axis, can have a datum tag, an annotation with its letter. These
// are the texts of the geometric tolerances on datums without a tag. The labels of these datums
// show them. Tolerances are converted before datums and store their texts here.
struct dtarnDatumGtols {
  struct Entry {
    std::string text;
    int32_t datumId;  // id of the datum or of its feature
    bool isUsed = false;
  };
  std::vector<Entry> list;
};  // stored in job->model->record<dtarnDatumGtols>()

// Returns the text of the label that a datum, such as a plane or an axis, gets in the output. The
// text is empty if the author has given the datum an annotation with its letter (a datum tag), or
// if a dimension shows the text instead.
std::string dtarnFileGetDatumLabel(dtarnFile* job, const ZemModelitem* datum);

// Adds the label of a datum to the output node of the current model. Does nothing if `text` is
// empty. `markupType` is the kind of label, such as DVF_MARKUP_PLANE_LABEL, and `point` its
// position in the converted model.
// `letters` and `id`, the number of the datum, give the ids in the output. For "AL" and 7, the
// label is "AL7" and its datum "A7".
void dtarnFileAddDatumLabel(dtarnFile* job, const std::string& text, uint32_t markupType,
                            const double point[3], const char* letters, int32_t id);
