// Restores the current structure node, `dtarnModel::node`, at the end of a scope. Within the scope
// it may be changed, so that geometry goes into another node.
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
