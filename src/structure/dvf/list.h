// Singly linked lists of records that have a `next`.
#pragma once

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

// False when the list doesn't hold the record.
template <class T>
bool dvfListRemove(T** head, T* record) {
  while (*head && *head != record) head = &(*head)->next;
  if (!*head) return false;
  *head = record->next;
  record->next = nullptr;
  return true;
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
