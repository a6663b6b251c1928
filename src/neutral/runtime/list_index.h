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

// A special name for searches. It finds all entries that contain other objects, such as the
// instances of a family table that have children. More exactly: those with a collection that isn't
// empty in an attribute that the schema marks with `key`.
inline constexpr char ndFilledList[] = "\x01";

// Collects the texts by which an entry of a list can be found, such as its name. The schema marks
// the attributes with these texts with `key`. Every class with such attributes has a function
// readKeys(ndKeys&), which adds them.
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
  // The texts by which an entry of a list can be found, its keys, are read from this object.
  // Watches the object: when it changes, the keys are read again.
  void watch(xobject& object);

 private:
  friend class ndListIndex;
  std::vector<uint32_t> codes_;
};

class ndListIndex {
 public:
  explicit ndListIndex(xobject& list) : list_(&list) { list.watch(); }
  virtual ~ndListIndex() = default;

  // Returns the indices of all entries that have one of the names, in ascending order. Other
  // entries may be among them, so check each entry. Empty names aren't found.
  std::vector<int> find(std::span<const xstring> names);

  // After changing the list, call the function below that describes the change, directly after it.
  // After any other change, the whole list has to be read again.
  void appended();
  void replaced(int place);
  void removed(int a, int b);  // as xtbsequence::removeRange

 private:
  // An element of the hash table. It leads to an entry of the list, either from a text by which the
  // entry can be found or from an object that contains such a text. It is valid until the entry is
  // read again.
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

  // The number of the entry at each place of the list. An entry keeps its number while others are
  // removed, so the numbers ascend.
  std::vector<int> entries_;
  std::vector<uint32_t> readings_;  // by number: how often the entry was read
  std::vector<int> unread_;         // to be read before the next search
  std::vector<Note> notes_;
  // The notes form a hash table, which leads from texts to the entries of the list that can be
  // found by them. For each slot of the table, this is the index in `notes_` of the first note, or
  // -1. The last bits of a note's code are the number of its slot.
  std::vector<int> notesAt_;
  size_t limit_ = 0;  // with more notes than this, all entries are read again
};
