// What the host hands out and wants back: arrays, texts and small records.
//
// Each piece has a header in front, so that the plug-in can hold a plain pointer. The header also
// knows which host function made it, for the report of what never came back.
#pragma once

#include <string>
#include <vector>

namespace host {

// An array of zeros.
void* newArray(int count, int elementSize, int growthStep);
int arraySize(const void* array);
void appendToArray(void** array, int count, const void* elements);  // the array may move

// Null is allowed. Anything that isn't the host's, or came back before, ends the program.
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

// The piece stays the host's: the plug-in may read it, and nobody waits for it.
void keep(void* piece);

char* handOutText(const std::string& text);
char16_t* handOutWide(const std::string& text);

}  // namespace host
