// A reference-counted error code. Only programs outside the repository use this header.
#pragma once

#include <new>

#include "toolkit/core/object.h"
#include "toolkit/strings/string.h"

class btkErrorInfo : public btkObject {
 public:
  explicit btkErrorInfo(int32_t code = 0) : code_(code) {}

  btkErrorInfo* AddRef() override {
    btkObject::AddRef();
    return this;
  }
  btkErrorInfo* Clone() const override { return new (std::nothrow) btkErrorInfo(*this); }

  int32_t Code() const { return code_; }
  btkString GetMessage() const { return "ERROR (detailed message is to be defined)"; }

 private:
  int32_t code_;
};
