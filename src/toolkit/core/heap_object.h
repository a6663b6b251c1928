// Inside the library: base class of objects that are allocated with malloc, since the memory
// manager may not have started yet or may have ended.
#pragma once

#include <cstddef>
#include <cstdint>

#include "toolkit/core/heap.h"
#include "toolkit/core/status.h"

struct btkHeapObject {
  static void* operator new(size_t size) noexcept { return btk_heap_malloc(size); }
  static void* operator new(size_t, void* place) noexcept { return place; }
  static void operator delete(void* object) { btk_heap_free(object); }
};

// Creates an object with the given arguments of its constructor. Returns null when memory is short
// or when the object's IsInitialized() is false. `status` may be null; it receives BTK_E_OK,
// BTK_E_NO_MEMORY or the class's constant FAILURE.
template <class Object, class... Arguments>
Object* btkMake(int32_t* status, Arguments... arguments) {
  auto* made = new Object(arguments...);
  int32_t result = BTK_E_NO_MEMORY;
  if (made) result = made->IsInitialized() ? BTK_E_OK : Object::FAILURE;
  if (status) *status = result;
  if (result == BTK_E_OK) return made;
  delete made;
  return nullptr;
}

template <class Object>
void btkDestroy(Object** object) {
  if (!object) return;
  delete *object;
  *object = nullptr;
}
