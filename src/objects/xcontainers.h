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
//
// The two classes below aren't reference-counted, so handles don't delete their objects. An
// xrttiattrobject is never deleted. Whoever creates an xrttiattrseq has to delete it with xdestroy.

class xrttiattrobject : public xtyped<xrttiattrobject, xobject> {
 public:
  static const xrtti& rtti();                        // "xrttiattr"
  static xrttiattrobject* of(const xrttiattr& row);  // always the same one, which nobody deletes

  const xrttiattr& attribute;

 private:
  explicit xrttiattrobject(const xrttiattr& row) : attribute(row) {}
};

class xrttiattrseq : public xtyped<xrttiattrseq, xtcsequence<xrchandle<xrttiattrobject>>> {
 public:
  static const xrtti& rtti();
  static xrttiattrseq* create() { return new xrttiattrseq; }  // the caller's, until xdestroy
};
