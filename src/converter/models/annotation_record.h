// What other annotations attach to the dimensions of a model, and what is known of these.
//
// A record may be made before its dimension is visited: a geometric tolerance on a dimension leaves
// its text there.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "host/interface/zem.h"

struct dtarnFile;

struct dtarnAnnotationRecord {
  dtarnAnnotationRecord* next = nullptr;  // the one made before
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
  std::vector<Feature> features;  // that the dimension belongs to

  std::optional<std::string>
      symbol;  // by which texts name it, once somebody has asked; "" for none
  bool hasPlane = false;
  bool found = false;  // by a visit
  bool skip = false;
};

struct dtarnAnnotationRecords {
  std::unordered_map<int32_t, dtarnAnnotationRecord> byKey;
  dtarnAnnotationRecord* newest = nullptr;
};

// The current model's record of a dimension, made on first use. The key is the dimension's id, ~id
// for a reference dimension.
dtarnAnnotationRecord* dtarnFileGetAnnotationRecord(dtarnFile* job, int32_t key);
