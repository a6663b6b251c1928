// Walks a value depth-first through the type descriptors, without knowing any class.
//
// A visitor hears of every step and steers the walk with its answer. An object that lies inside
// itself is visited once; one that is reached on two ways, twice.
#pragma once

#include <iosfwd>
#include <span>
#include <vector>

#include "objects/xany.h"

class xthrowable;

enum xvisit {
  XVISIT_CONTINUE = 1,
  XVISIT_SKIP,   // passes over what was just entered, and its leave...
  XVISIT_STOP,   // ends the enclosing structure, sequence, ...
  XVISIT_ABORT,  // ends the walk; what is open isn't left
};

class cipTraverser {
 public:
  virtual ~cipTraverser() = default;

  // Everything but objects and enumerations; nil too, but not uninit.
  virtual xvisit visitSimple(const xany&) { return XVISIT_CONTINUE; }
  virtual xvisit visitEnum(const xrttienum&, xint) { return XVISIT_CONTINUE; }

  // Every object; then, by its kind, one of enterStruct, enterSequence, ...
  virtual xvisit enterObject(const xrttiobject&, xobject*) { return XVISIT_CONTINUE; }
  virtual xvisit leaveObject(const xrttiobject&, xobject*) { return XVISIT_CONTINUE; }

  virtual xvisit enterStruct(const xrttistruct&, xobject*) { return XVISIT_CONTINUE; }
  virtual xvisit leaveStruct(const xrttistruct&, xobject*) { return XVISIT_CONTINUE; }
  // With the structure that declares the attribute. Those of the bases come first.
  virtual xvisit enterAttribute(const xrttistruct&, const xrttiattr&, xobject*) {
    return XVISIT_CONTINUE;
  }
  virtual xvisit leaveAttribute(const xrttistruct&, const xrttiattr&, xobject*) {
    return XVISIT_CONTINUE;
  }

  virtual xvisit enterSequence(const xrttisequence&, xobject*) { return XVISIT_CONTINUE; }
  virtual xvisit leaveSequence(const xrttisequence&, xobject*) { return XVISIT_CONTINUE; }
  virtual xvisit enterElement(const xrttisequence&, int, xobject*) { return XVISIT_CONTINUE; }
  virtual xvisit leaveElement(const xrttisequence&, int, xobject*) { return XVISIT_CONTINUE; }

  virtual xvisit enterDictionary(const xrttidictionary&, xobject*) { return XVISIT_CONTINUE; }
  virtual xvisit leaveDictionary(const xrttidictionary&, xobject*) { return XVISIT_CONTINUE; }
  virtual xvisit enterEntry(const xrttidictionary&, const xstring&, xobject*) {
    return XVISIT_CONTINUE;
  }
  virtual xvisit leaveEntry(const xrttidictionary&, const xstring&, xobject*) {
    return XVISIT_CONTINUE;
  }

  // `indices` has one entry for each dimension. A cell is an index of the last one.
  virtual xvisit enterArray(const xrttiarray&, xobject*) { return XVISIT_CONTINUE; }
  virtual xvisit leaveArray(const xrttiarray&, xobject*) { return XVISIT_CONTINUE; }
  virtual xvisit enterDimension(const xrttiarray&, int, std::span<const xint>, xobject*) {
    return XVISIT_CONTINUE;
  }
  virtual xvisit leaveDimension(const xrttiarray&, int, std::span<const xint>, xobject*) {
    return XVISIT_CONTINUE;
  }
  virtual xvisit enterCell(const xrttiarray&, std::span<const xint>, xobject*) {
    return XVISIT_CONTINUE;
  }
  virtual xvisit leaveCell(const xrttiarray&, std::span<const xint>, xobject*) {
    return XVISIT_CONTINUE;
  }

  virtual xvisit enterUnion(const xrttiunion&, xobject*) { return XVISIT_CONTINUE; }
  virtual xvisit leaveUnion(const xrttiunion&, xobject*) { return XVISIT_CONTINUE; }
  virtual xvisit enterDiscriminator(const xrttiunion&, const xrttiattr&, xobject*) {
    return XVISIT_CONTINUE;
  }
  virtual xvisit leaveDiscriminator(const xrttiunion&, const xrttiattr&, xobject*) {
    return XVISIT_CONTINUE;
  }
  // The member is null when the label selects none.
  virtual xvisit enterMember(const xrttiunion&, const xrttiattr*, xobject*) {
    return XVISIT_CONTINUE;
  }
  virtual xvisit leaveMember(const xrttiunion&, const xrttiattr*, xobject*) {
    return XVISIT_CONTINUE;
  }

  // A value that couldn't be read, with the exception when there is one. The walk goes on.
  virtual xvisit visitError(const char*, xthrowable*) { return XVISIT_CONTINUE; }
  // An object that lies inside itself.
  virtual xvisit visitRepeated(xobject*) { return XVISIT_CONTINUE; }
};

void cipTraverse(const xany& value, cipTraverser& visitor);

// ---- Printing

inline constexpr unsigned kSingleLine = ~0u;

// Indented by `step` for each level, or on one line.
void cipPrint(const xany& value, std::ostream& output, unsigned step = 2);

// The keys of a dictionary, one a line, into a new file or to standard output when `path` is null.
void cipPrintDictionaryKeys(xobject* object, const char* path);

// ---- Comparing

// Whether `second` holds all that `first` does. It may hold more: an object of a derived type with
// further attributes, a dictionary with further keys.
bool cipCompare(const xany& first, const xany& second);
