// A model together with a name. Assigning another model keeps the name. Only programs outside the
// repository use this header.
//
// Keys are made from both (neutral/model/models.h). In a key, `name` replaces the model's type, not
// the model's name: {bolt, "PRT"} and {bolt} have the key "BOLT.PRT", but {bolt, "BOLT"} has
// "BOLT.BOLT".
#pragma once

#include "objects/xcontainers.h"

template <class T>
struct named_model_xrchandle {
  static const xrtti& rtti() { return T::rtti(); }

  named_model_xrchandle() = default;
  named_model_xrchandle(T* model, xstring name = {}) : model(model), name(std::move(name)) {}

  named_model_xrchandle& operator=(const xrchandle<T>& other) {  // keeps the name
    model = other;
    return *this;
  }
  template <class U>
  named_model_xrchandle<U> rebind(U* other) const {
    return {other, name};
  }
  T* get() const { return model; }
  T* operator->() const { return model; }
  operator T*() const { return model; }

  xrchandle<T> model;
  xstring name;
};

class ND_Model_J03;
class ND_Model_L01;
class ND_Model_L03;
class ND_Model_L05;

using NamedModel_J03 = named_model_xrchandle<ND_Model_J03>;
using NamedModel_L01 = named_model_xrchandle<ND_Model_L01>;
using NamedModel_L03 = named_model_xrchandle<ND_Model_L03>;
using NamedModel_L05 = named_model_xrchandle<ND_Model_L05>;

using NamedModels_J03 = xrchandle<xtcsequence<NamedModel_J03>>;
using NamedModels_L01 = xrchandle<xtcsequence<NamedModel_L01>>;
using NamedModels_L03 = xrchandle<xtcsequence<NamedModel_L03>>;
using NamedModels_L05 = xrchandle<xtcsequence<NamedModel_L05>>;
