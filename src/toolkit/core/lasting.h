// A static variable that other threads may use until the process ends. It is destroyed when its
// module is unloaded, but not when the process exits, since threads may still be running then.
//
//   static btkLasting<std::map<int32_t, Name>> names;
//   names->find(number);
#pragma once

#include <utility>

#include "platform/plat/module.h"

template <class Value>
class btkLasting {
 public:
  template <class... Argument>
  explicit btkLasting(Argument&&... arguments) : value_(std::forward<Argument>(arguments)...) {}
  ~btkLasting() {
    if (!plat::IsProcessExiting()) value_.~Value();
  }
  btkLasting(const btkLasting&) = delete;

  Value& operator*() { return value_; }
  Value* operator->() { return &value_; }

 private:
  union {
    Value value_;
  };
};
