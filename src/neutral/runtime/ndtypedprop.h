// Receivers: propagators for one class of objects, which call a function with what arrives.
//
//   bool receiveStyles(ND_StylesArray_L01* styles, const char* name);
//   registry.addPropagator(1, 0xFFFF,
//                          std::make_unique<ndxtypedprop_cb<ND_StylesArray_L01>>(receiveStyles));
//
// The function attaches the object to keep it. An object of another class is refused with false, and
// so is every object without a function: such a receiver only heads a chain.
#pragma once

#include "neutral/runtime/ndpropagator.h"
#include "objects/xrtti.h"
#include "objects/xstring.h"

// What receivers of all classes share.
class ndxtypedprop : public ndpropagator {
 public:
  // Through the stores of ndhooks.h; without them there is nothing to fetch, and nothing is written.
  xobject* fetch(void* key) override;
  xobject* fetchFromSource(void* source) override;
  void release(xobject** object) override;
  bool writeData(xobject* object, void* sink) override;
  bool writeDataSecondary(xobject* object, void* sink) override;

  const char* getNdType() override;
  bool propagate(xobject* object, const char* name) override;

 protected:
  // `ndtype` takes the place of the name of `type`; null for none.
  ndxtypedprop(const xrtti& type, const char* ndtype) : type_(type), ndtype_(ndtype) {}

 private:
  virtual bool propagateTyped(xobject* object, const char* name) = 0;

  const xrtti& type_;
  xstring ndtype_;
};

template <class T>
class ndxtypedprop_cb : public ndxtypedprop {
 public:
  using Callback = bool (*)(T* object, const char* name);

  explicit ndxtypedprop_cb(Callback callback, const char* ndtype = nullptr)
      : ndxtypedprop(T::rtti(), ndtype), callback_(callback) {}

 private:
  bool propagateTyped(xobject* object, const char* name) override {
    T* typed = xtryNarrow<T>(object);
    return typed && callback_ && callback_(typed, name);
  }

  Callback callback_;
};
