// Receivers: propagators for one class of objects, which call a function for each object that
// arrives.
//
//   bool receiveStyles(ND_StylesArray_L01* styles, const char* name);
//   registry.addPropagator(1, 0xFFFF,
//                          std::make_unique<ndxtypedprop_cb<ND_StylesArray_L01>>(receiveStyles));
//
// The function attaches the object to keep it. An object of another class is refused: propagate
// returns false. A receiver without a function refuses every object and only serves as the head of
// a chain.
#pragma once

#include "neutral/runtime/ndpropagator.h"
#include "objects/xrtti.h"
#include "objects/xstring.h"

// A propagator receives objects of one class. This base does the work that is the same for all
// classes.
class ndxtypedprop : public ndpropagator {
 public:
  // Read and write objects in the stores (ndstore) that a program has set in ndhooks.h. Without a
  // store, the functions fetch and write nothing.
  xobject* fetch(void* key) override;
  xobject* fetchFromSource(void* source) override;
  void release(xobject** object) override;
  bool writeData(xobject* object, void* sink) override;
  bool writeDataSecondary(xobject* object, void* sink) override;

  const char* getNdType() override;
  bool propagate(xobject* object, const char* name) override;

 protected:
  // `type` describes the class of the objects that this propagator accepts. They are created by an
  // instantiator for the type with the same name or, unless `ndtype` is null, for the type with the
  // name `ndtype`.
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
