// Walks a value depth-first through the type descriptors, without knowing any class.
//
// The visitor is called at every step, and its return value steers the walk. An object that
// contains itself is entered only once. An object that is reached on two ways is entered twice.
#pragma once

#include <iosfwd>
#include <span>
#include <vector>

#include "objects/xany.h"

class xthrowable;

enum xvisit {
  XVISIT_CONTINUE = 1,
  XVISIT_SKIP,   // skips the contents of what was just entered, and its leave... function
  XVISIT_STOP,   // ends the enclosing structure, sequence, ...
  XVISIT_ABORT,  // ends the walk at once, without further leave... functions
};

class cipTraverser {
 public:
  virtual ~cipTraverser() = default;

  // visitSimple is called for numbers, strings, truth values and nil, visitEnum for the value of an
  // enumeration. Neither is called for uninit, the value of a variable that was never set.
  virtual xvisit visitSimple(const xany&) { return XVISIT_CONTINUE; }
  virtual xvisit visitEnum(const xrttienum&, xint) { return XVISIT_CONTINUE; }

  // enterObject is called first for every object. Then, depending on the type of the object,
  // enterStruct, enterSequence or another function below is called.
  virtual xvisit enterObject(const xrttiobject&, xobject*) { return XVISIT_CONTINUE; }
  virtual xvisit leaveObject(const xrttiobject&, xobject*) { return XVISIT_CONTINUE; }

  virtual xvisit enterStruct(const xrttistruct&, xobject*) { return XVISIT_CONTINUE; }
  virtual xvisit leaveStruct(const xrttistruct&, xobject*) { return XVISIT_CONTINUE; }
  // Called for each attribute of a structure, those of base structures first. The first argument is
  // the structure that declares the attribute.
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

  // Called for the elements of an array. enterDimension is called for each index of all dimensions
  // but the last, and enterCell for each index of the last one. The span of indices has one entry
  // for each dimension.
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
  // Called for the member that is in use in a union. The attribute is null when there is none.
  virtual xvisit enterMember(const xrttiunion&, const xrttiattr*, xobject*) {
    return XVISIT_CONTINUE;
  }
  virtual xvisit leaveMember(const xrttiunion&, const xrttiattr*, xobject*) {
    return XVISIT_CONTINUE;
  }

  // Called when a value can't be read because its getter has thrown an exception, which is null if
  // its type is unknown. The walk continues.
  virtual xvisit visitError(const char*, xthrowable*) { return XVISIT_CONTINUE; }
  // Called in place of enterObject for an object that contains itself, directly or through others.
  virtual xvisit visitRepeated(xobject*) { return XVISIT_CONTINUE; }
};

void cipTraverse(const xany& value, cipTraverser& visitor);

// ---- Printing

inline constexpr unsigned kSingleLine = ~0u;

// Prints a value as text. Each level is indented by `step` spaces; with kSingleLine everything is
// on one line.
void cipPrint(const xany& value, std::ostream& output, unsigned step = 2);

// Prints the keys of a dictionary, one on each line, into a new file. Prints them to standard
// output when `path` is null.
void cipPrintDictionaryKeys(xobject* object, const char* path);

// ---- Comparing

// Returns true when `second` has at least the contents of `first`. It may have more: an object may
// be of a derived type with further attributes, and a dictionary may have further keys.
bool cipCompare(const xany& first, const xany& second);
