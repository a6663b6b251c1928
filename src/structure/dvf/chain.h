// Inside the library: lists whose records know both neighbours. A record joins at either end and
// leaves from anywhere in constant time, however long the list is. Short lists: list.h.
//
// Always: the first record's `previous` is the last one, the last one's `next` is null.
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

// The same for records that name their `owner`, which is null while they are in no list. The list lies
// in the owner itself or in its `details`.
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

// Frees a chain that is in no list any more, with all that is below it, however deep that is.
// `release` frees one record and answers the first of its children.
template <class T, class Release>
void dvfChainFree(T* first, Release release) {
  while (first) {
    T* next = first->next;
    T* child = release(first);
    if (child) child->previous->next = next;
    first = child ? child : next;
  }
}
