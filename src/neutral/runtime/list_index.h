// Finding the entries of a long list by their names, while anybody may change the list and its entries.
//
// The schema marks what an entry is found by as `key` (neutral/schema/ndgen/schema.h). The index
// keeps where each such text stands, and watches the objects that it was read from: entries whose
// objects changed are read again before the next search. One thread at a time.
#pragma once

#include <span>

#include "objects/changes.h"
#include "objects/xcontainers.h"

// The name of all entries whose `key` list isn't empty, such as generics.
inline constexpr char ndFilledList[] = "\x01";

// What an entry tells about itself: every object of the schema with keys has readKeys(ndKeys&).
class ndKeys {
 public:
  void add(const xstring& text);  // whatever its letter case
  void add(xint number);          // as its decimal digits
  template <class T>
  void add(const xrchandle<T>& part) {
    if (!xisobject(part.get())) return;
    if constexpr (requires { part->readKeys(*this); }) {
      part->readKeys(*this);
    } else if constexpr (requires { part->getCurrent(); }) {  // a view of a list
      add(part->getCurrent());
    } else {
      watch(*part);
      if (part->getarraysize() > 0) add(ndFilledList);
    }
  }
  // The keys that were added are those of this object, and change with it.
  void watch(xobject& object);

 private:
  friend class ndListIndex;
  std::vector<uint32_t> codes_;
};

class ndListIndex {
 public:
  explicit ndListIndex(xobject& list) : list_(&list) { list.watch(); }
  virtual ~ndListIndex() = default;

  // The places of all entries that have one of the names, in their order. Others may be among them,
  // so look at what stands there. Names without text aren't found.
  std::vector<int> find(std::span<const xstring> names);

  // Whoever changes the list may tell what he just did to it. Any other change of the list costs
  // reading it all again.
  void appended();
  void replaced(int place);
  void removed(int a, int b);  // as xtbsequence::removeRange

 private:
  // A key, or an object that one was read from. It holds while its entry wasn't read again.
  struct Note {
    uint32_t code;
    uint32_t reading;
    int entry;
    int next;  // with the same place in `notesAt_`; -1: none
  };

  virtual int size() const = 0;
  virtual void readKeys(int place, ndKeys& keys) const = 0;

  template <class Visit>
  void visitNotes(uint32_t code, Visit visit);
  void link(int note);
  void readEntry(int entry, int place);
  void readAll();
  void noteChanges(std::span<const xobject* const> changed);
  bool isOnlyChange();
  void update();

  const xobject* const list_;
  xchangereader changes_;
  std::vector<const xobject*> changed_;
  bool isCurrent_ = false;  // the list is that of `entries_`

  // Entries have numbers that grow along the list.
  std::vector<int> entries_;
  std::vector<uint32_t> readings_;  // by number: how often the entry was read
  std::vector<int> unread_;         // to be read before the next search
  std::vector<Note> notes_;
  std::vector<int> notesAt_;  // by the last bits of their codes
  size_t limit_ = 0;          // so many notes are worth tidying up
};
