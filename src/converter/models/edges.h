// The curves of a model's edges, by the host's edge id: both faces at an edge use the same one.
//
// The table holds a reference to each curve. It is emptied before the shape is freed, where the
// polylines of the curves live (part.cpp). Models that are converted as part of another one, such as
// inherited ones, have ids of their own: call start() before the first find().
#pragma once

#include <cstdint>
#include <memory>
#include <unordered_map>

#include "geometry/dgl/ms_curve.h"
#include "host/interface/common.h"

struct dtarnInheritance;

class dtarnEdges {
 public:
  // Forgets the curves of another model, or of the same one in another place.
  void start(ZemMdl model, const dtarnInheritance* variant) {
    if (model != model_ || variant != variant_) clear();
    model_ = model;
    variant_ = variant;
  }

  // Null for an edge that hasn't been converted.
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
