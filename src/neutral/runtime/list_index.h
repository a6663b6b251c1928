// Finds the entries of a long list by their names, while anybody may change the list and its
// entries.
//
// The schema marks the attributes by which an entry is found as `key`
// (neutral/schema/ndgen/schema.h). The index remembers where each of their texts occurs, and
// watches the objects from which it was read: entries whose objects have changed are read again
// before the next search. Use an index in one thread at a time.
#pragma once

#include <span>

#include "objects/changes.h"
#include "objects/xcontainers.h"

// A special name that all entries have whose `key` list isn't empty, such as generics.
inline constexpr char ndFilledList[] = "\x01";

// Collects the keys of an entry. Every object of the schema with keys has readKeys(ndKeys&).
class ndKeys {
 public:
  void add(const xstring& text);  // letter case is ignored
  void add(xint number);          // as its decimal digits
  template <class T>
  void add(const xrchandle<T>& part) {
    if (!xisobject(part.get())) return;
    if constexpr (requires { part->readKeys(*this); }) {
      part->readKeys(*this);
    } else if constexpr (requires { part->getCurrent(); }) {  // an editable view of a list
      add(part->getCurrent());
    } else {
      watch(*part);
      if (part->getarraysize() > 0) add(ndFilledList);
    }
  }
  // Watches an object: when it changes, the keys that were read from it are read again.
  void watch(xobject& object);

 private:
  friend class ndListIndex;
  std::vector<uint32_t> codes_;
};

class ndListIndex {
 public:
  explicit ndListIndex(xobject& list) : list_(&list) { list.watch(); }
  virtual ~ndListIndex() = default;

  // Returns the places of all entries that have one of the names, in ascending order. Other entries
  // may be among them, so check the entry at each place. Empty names aren't found.
  std::vector<int> find(std::span<const xstring> names);

  // Call one of these functions directly after the change that it names. After any other change of
  // the list, the whole list has to be read again.
  void appended();
  void replaced(int place);
  void removed(int a, int b);  // as xtbsequence::removeRange

 private:
  // A key, or an object from which a key was read. A note is valid until its entry is read again.
  struct Note {
    uint32_t code;
    uint32_t reading;
    int entry;
    int next;  // next note in the same slot of `notesAt_`; -1: none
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
  bool isCurrent_ = false;  // `entries_` agrees with the list

  // The numbers of the entries, which ascend along the list.
  std::vector<int> entries_;
  std::vector<uint32_t> readings_;  // by number: how often the entry was read
  std::vector<int> unread_;         // to be read before the next search
  std::vector<Note> notes_;
  // First note in each slot, which is given by the last bits of the code.
  std::vector<int> notesAt_;
  size_t limit_ = 0;  // with more notes than this, all entries are read again
};
