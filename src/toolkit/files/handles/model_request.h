// Inside the library: decides for which file model data is requested.
#pragma once

#include "toolkit/files/handles/model_data.h"

// Decides for which file model data are requested. While a variant of a model is being created,
// that is the variant. Otherwise it is `file` itself; but if the host program has set another name
// (an alias) for its model, the data are requested under that name.
class pfaModelRequest {
 public:
  explicit pfaModelRequest(pfa* file);
  void askHost();  // if the file stands for another one, asks the host which

  int32_t status() const { return status_; }  // PFA_E_NO_ERROR, unless the other name didn't fit
  pfa* file() const { return own_ ? own_.get() : file_; }
  bool isInstance() const { return isInstance_; }
  pfaModelDataOwner describe() const;  // everything except the objects

 private:
  pfa* const file_;
  pfaOwner own_;  // used instead of `file_` if not null
  bool isInstance_ = false;
  int32_t status_ = PFA_E_NO_ERROR;
};
