// Table of the converted curves of a model's edges, by the host's edge id, so that both faces at an
// edge share one curve.
//
// The table holds a reference to each curve. The polylines of the curves belong to the model's
// shape, so part.cpp clears the table before it frees the shape. Ids are unique only within one
// host model: call start() before the first find() whenever the conversion turns to another one,
// such as an inherited model.
#pragma once

#include <cstdint>
#include <memory>
#include <unordered_map>

#include "geometry/dgl/ms_curve.h"
#include "host/interface/common.h"

struct dtarnInheritance;

class dtarnEdges {
 public:
  // Must be called before the edges of a host model are looked up. If a feature has inserted this
  // model into the converted one, `variant` tells which feature; otherwise it is null. Clears the
  // table if it contains curves of another model, or of the same model inserted by another feature.
  void start(ZemMdl model, const dtarnInheritance* variant) {
    if (model != model_ || variant != variant_) clear();
    model_ = model;
    variant_ = variant;
  }

  // Returns the converted curve of the edge with this id, or null if the edge hasn't been
  // converted.
  dglMSCurve* find(int32_t id) const {
    const auto found = curves_.find(id);
    return found == curves_.end() ? nullptr : found->second.get();
  }
  void add(int32_t id, dglMSCurve* curve) {
    curve->refCount++;
    curves_[id].reset(curve);
  }
  void clear() { curves_.clear(); }

 private:
  struct Release {
    void operator()(dglMSCurve* curve) const { dglMSCurveRelease(curve); }
  };
  std::unordered_map<int32_t, std::unique_ptr<dglMSCurve, Release>> curves_;
  ZemMdl model_ = nullptr;
  const dtarnInheritance* variant_ = nullptr;
};
