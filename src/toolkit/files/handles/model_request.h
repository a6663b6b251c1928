// Inside the library: which file a model's data is asked for.
#pragma once

#include "toolkit/files/handles/model_data.h"

// The instance that is being made, if there is one; else the file itself, maybe under another name (pfaModelAlias).
class pfaModelRequest {
 public:
  explicit pfaModelRequest(pfa* file);
  void askHost();  // for the file that this one stands for

  int32_t status() const { return status_; }  // PFA_E_NO_ERROR, or the new name doesn't fit
  pfa* file() const { return own_ ? own_.get() : file_; }
  bool isInstance() const { return isInstance_; }
  pfaModelDataOwner describe() const;  // without objects

 private:
  pfa* const file_;
  pfaOwner own_;  // in its place
  bool isInstance_ = false;
  int32_t status_ = PFA_E_NO_ERROR;
};
