// Within this scope `dtarnModel::node` may be changed, so that geometry goes into another structure
// node. The original node is restored when the scope ends.
#pragma once

#include "converter/models/model.h"

class dtarnNodeScope {
 public:
  explicit dtarnNodeScope(dtarnModel* model) : model_(model), node_(model->node) {}
  dtarnNodeScope(const dtarnNodeScope&) = delete;
  dtarnNodeScope& operator=(const dtarnNodeScope&) = delete;
  ~dtarnNodeScope() { model_->node = node_; }

  dvfAssembly* node() const { return node_; }

 private:
  dtarnModel* model_;
  dvfAssembly* node_;
};
