// Records of a model's dimensions: the texts that other annotations attach to them, and what the
// conversion knows of each dimension.
//
// A record can exist before its dimension is visited, because a geometric tolerance on a dimension
// stores its text there.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "host/interface/zem.h"

struct dtarnFile;

struct dtarnAnnotationRecord {
  dtarnAnnotationRecord* next = nullptr;  // the record that was created before this one
  ZemModelitem item = {};                 // the dimension, once a visit has found it

  std::string datumLabelText;
  std::string setDatumTagText;
  std::string gtolText;
  double gtolTextHeight = 0;
  double gtolTextWidth = 0;

  struct Feature {
    int32_t id;
    int32_t type;  // ZEM_FEAT_...
  };
  std::vector<Feature> features;  // the features that the dimension belongs to

  // The symbol of the dimension, such as "d12", by which other texts refer to it. It is read from
  // the host when it is needed first; before that, the optional has no value. The text is empty if
  // the dimension has no symbol.
  std::optional<std::string> symbol;
  bool hasPlane = false;
  bool found = false;  // a visit of the model's dimensions has found this one
  bool skip = false;
};

struct dtarnAnnotationRecords {
  std::unordered_map<int32_t, dtarnAnnotationRecord> byKey;
  dtarnAnnotationRecord* newest = nullptr;
};

// Returns the current model's record of a dimension, which contains the texts that other
// annotations add to it. Creates the record on first use. `key` is the dimension's id. For a
// reference dimension, which is only shown for information, it is ~id.
dtarnAnnotationRecord* dtarnFileGetAnnotationRecord(dtarnFile* job, int32_t key);
