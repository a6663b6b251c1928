// Inside the library: doubly linked lists. A record can be added at either end and removed from any
// place in constant time. For short lists, list.h is enough.
//
// In each list, `previous` of the first record points to the last one. `next` of the last record is
// null.
#pragma once

#include <cassert>
#include <type_traits>

template <class T>
void dvfChainAppend(T** first, T* record) {
  record->next = nullptr;
  if (*first) {
    record->previous = (*first)->previous;
    record->previous->next = record;
  } else {
    *first = record;
  }
  (*first)->previous = record;
}

template <class T>
void dvfChainPush(T** first, T* record) {
  record->next = *first;
  record->previous = *first ? (*first)->previous : record;
  if (*first) (*first)->previous = record;
  *first = record;
}

template <class T>
void dvfChainRemove(T** first, T* record) {
  assert(record->previous && !record->previous->next == (record == *first));
  (record == *first ? *first : record->previous->next) = record->next;
  if (T* follower = record->next ? record->next : *first) follower->previous = record->previous;
  record->next = record->previous = nullptr;
}

// dvfChainJoin appends a record to a list and sets its `owner`, the object that has the list.
// dvfChainLeave removes it again and sets `owner` to null. The list is a member of the owner or of
// the owner's `details`.
template <class T, class Owner>
void dvfChainJoin(Owner* owner, T** first, T* record) {
  assert(!record->owner);
  dvfChainAppend(first, record);
  record->owner = owner;
}

template <class T, class Holder>
void dvfChainLeave(T* record, T* Holder::*list) {
  if (!record->owner) return;
  if constexpr (std::is_same_v<Holder*, decltype(record->owner)>) {
    dvfChainRemove(&(record->owner->*list), record);
  } else {
    dvfChainRemove(&(record->owner->details->*list), record);
  }
  record->owner = nullptr;
}

template <class T>
void dvfChainReverse(T** first) {
  T* reversed = nullptr;
  while (T* record = *first) {
    *first = record->next;
    dvfChainPush(&reversed, record);
  }
  *first = reversed;
}

// Frees a record, all records after it and everything below them. They must not be in a list any
// more. `release` frees one record and returns its first child. There is no recursion, so any depth
// is possible.
template <class T, class Release>
void dvfChainFree(T* first, Release release) {
  while (first) {
    T* next = first->next;
    T* child = release(first);
    if (child) child->previous->next = next;
    first = child ? child : next;
  }
}
