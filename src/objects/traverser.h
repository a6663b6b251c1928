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

  // Called for a value that is neither an object nor an enumeration value. That includes nil, but
  // not uninit.
  virtual xvisit visitSimple(const xany&) { return XVISIT_CONTINUE; }
  virtual xvisit visitEnum(const xrttienum&, xint) { return XVISIT_CONTINUE; }

  // enterObject is called for every object. Then follows enterStruct, enterSequence, ..., depending
  // on the kind of the object's type.
  virtual xvisit enterObject(const xrttiobject&, xobject*) { return XVISIT_CONTINUE; }
  virtual xvisit leaveObject(const xrttiobject&, xobject*) { return XVISIT_CONTINUE; }

  virtual xvisit enterStruct(const xrttistruct&, xobject*) { return XVISIT_CONTINUE; }
  virtual xvisit leaveStruct(const xrttistruct&, xobject*) { return XVISIT_CONTINUE; }
  // Called with the structure that declares the attribute. The attributes of base structures come
  // first.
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

  // enterDimension is called for each index of all dimensions but the last, and enterCell for each
  // index of the last one. `indices` has one entry for each dimension.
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
  // The attribute is null when the discriminator selects no member.
  virtual xvisit enterMember(const xrttiunion&, const xrttiattr*, xobject*) {
    return XVISIT_CONTINUE;
  }
  virtual xvisit leaveMember(const xrttiunion&, const xrttiattr*, xobject*) {
    return XVISIT_CONTINUE;
  }

  // Called for a value that can't be read. The exception is null when it is of an unknown type. The
  // walk continues.
  virtual xvisit visitError(const char*, xthrowable*) { return XVISIT_CONTINUE; }
  // Called in place of enterObject for an object that is inside itself.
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

// Whether `second` has the same contents as `first`. It may have more: an object of a derived type
// with further attributes, or a dictionary with further keys.
bool cipCompare(const xany& first, const xany& second);
