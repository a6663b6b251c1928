// Inside the library: singly linked lists of records that have a `next`.
#pragma once

#include <cassert>

template <class T>
void dvfListPush(T** head, T* record) {
  record->next = *head;
  *head = record;
}

template <class T>
void dvfListAppend(T** head, T* record) {
  while (*head) head = &(*head)->next;
  record->next = nullptr;
  *head = record;
}

// Removes a record from a list without freeing it. Returns true on success, false if the list
// doesn't contain the record.
template <class T>
bool dvfListRemove(T** head, T* record) {
  while (*head && *head != record) head = &(*head)->next;
  if (!*head) return false;
  *head = record->next;
  record->next = nullptr;
  return true;
}

// Removes a record from the list of its `owner`, the object that has the list, and sets `owner` to
// null. Does nothing if it is null already.
template <class T, class Owner>
void dvfListLeave(T* record, T* Owner::*list) {
  if (record->owner) {
    [[maybe_unused]] const bool wasListed = dvfListRemove(&(record->owner->*list), record);
    assert(wasListed);
  }
  record->owner = nullptr;
}

template <class T>
T* dvfListReverse(T* first) {
  T* reversed = nullptr;
  while (first) {
    T* next = first->next;
    dvfListPush(&reversed, first);
    first = next;
  }
  return reversed;
}
