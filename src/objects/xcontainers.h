// Sequences and dictionaries of the basic types: xintsequence, xstringdictionary, ...
#pragma once

#include "objects/xdictionary.h"
#include "objects/xsequence.h"

template <class T>
class xbasicsequence : public xtyped<xbasicsequence<T>, xtcsequence<T>> {
 public:
  using xtyped<xbasicsequence<T>, xtcsequence<T>>::xtyped;
  static const xrtti& rtti();  // "intseq", ...
};

template <class T>
class xbasicdictionary : public xtyped<xbasicdictionary<T>, xtcdictionary<T>> {
 public:
  using xtyped<xbasicdictionary<T>, xtcdictionary<T>>::xtyped;
  static const xrtti& rtti();  // "intdict", ...
};

// ---- Attributes of structures, as xrttistruct::getAllAttrs collects them

class xrttiattrobject : public xtyped<xrttiattrobject, xobject> {
 public:
  static const xrtti& rtti();  // "xrttiattr"
  explicit xrttiattrobject(const xrttiattr& row) : attribute(row) {}

  const xrttiattr& attribute;
};

class xrttiattrseq : public xtyped<xrttiattrseq, xtcsequence<xrchandle<xrttiattrobject>>> {
 public:
  static const xrtti& rtti();
  static xrchandle<xrttiattrseq> create() { return xnew<xrttiattrseq>(); }
};
