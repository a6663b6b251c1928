// What is converted within the scope may go into other nodes: the current model's own is back at the
// end.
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
