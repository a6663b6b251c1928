// Memory that this program hands out and the plug-in frees: arrays, texts and small records.
//
// Each piece has a header in front, so the plug-in can hold a plain pointer. The header also tells
// which interface function made the piece, for the report of memory that was never freed.
#pragma once

#include <string>
#include <vector>

namespace host {

// Returns an array of `count` elements, filled with zeros. The plug-in frees it. When appendToArray
// needs more room, the array grows by at least `growthStep` elements.
void* newArray(int count, int elementSize, int growthStep);
int arraySize(const void* array);
void appendToArray(void** array, int count, const void* elements);  // the array may move

// Frees a piece of memory that this program has made; null is allowed. The program ends when it
// didn't make the piece or has freed it already.
void giveBack(void* piece);

template <class T>
T* handOut(const std::vector<T>& elements) {
  void* array = newArray(0, sizeof(T), 1);
  appendToArray(&array, static_cast<int>(elements.size()), elements.data());
  return static_cast<T*>(array);
}

template <class T>
T* handOutOne(const T& record) {
  return handOut(std::vector<T>{record});
}

// Marks a piece of memory as this program's own: the plug-in may read it, but isn't expected to
// free it.
void keep(void* piece);

char* handOutText(const std::string& text);
char16_t* handOutWide(const std::string& text);

}  // namespace host
