// What all topics (notes, layers, welds and others) share when they read their keys of a model file
// and answer the plug-in's calls: handles, items, texts and visits. host/interface/functions.inc
// tells how to add a topic.
//
// An interface function works once it is defined in namespace `serve`. Its models, items and other
// handles are never null, except those for which functions.cpp allows it, such as a view.
#pragma once

#include <algorithm>
#include <optional>
#include <string>
#include <type_traits>

#include "host/standin/functions.h"
#include "host/standin/geometry/box.h"
#include "host/standin/json.h"
#include "host/standin/lookup.h"
#include "host/standin/memory.h"
#include "host/standin/model.h"

namespace host {

// Declares the functions that read the keys of model files and of host.json. keys.inc lists them.
#define MODEL_KEYS(read) void read(JsonObject& json, Model* model);
#define SESSION_KEYS(read) void read(JsonObject& json);
#include "host/standin/keys.inc"

// Reads the name of a file in the model's folder. Fails for a name that contains a path.
std::string readFileName(JsonObject& json, const char* key);
std::string lowered(std::string text);

inline Model* modelOf(ZemMdl handle) { return reinterpret_cast<Model*>(handle); }
inline ZemMdl handleOf(Model* model) { return reinterpret_cast<ZemMdl>(model); }
inline const Face* faceOf(ZemSurface handle) { return reinterpret_cast<const Face*>(handle); }

// Returns the address of `thing` as a handle. The plug-in only passes handles back and never reads
// what they point at.
template <class Handle, class T>
Handle handleTo(const T& thing) {
  return reinterpret_cast<Handle>(const_cast<T*>(&thing));
}

// featureOf returns the feature that `item` stands for, and componentOf returns its data as a
// component. Both return null when the item isn't a feature of its model, and componentOf also when
// the feature isn't a component.
const Feature* featureOf(const ZemModelitem* item);
const Component* componentOf(const ZemModelitem* item);

inline ZemStatus answer(int value, int* result) {
  *result = value;
  return ZEM_TK_NO_ERROR;
}

// Copies a point or a matrix to `result`.
template <size_t size>
ZemStatus answer(const std::array<double, size>& value, double* result) {
  std::copy(value.begin(), value.end(), result);
  return ZEM_TK_NO_ERROR;
}

ZemStatus answer(const Box& box, ZemPoint3d* corners);  // ZEM_TK_E_NOT_FOUND for an empty box

// Answers a question of the plug-in: copies `value` to `result`. When the model file doesn't give
// this value, it returns ZEM_TK_E_NOT_FOUND and leaves `result` unchanged.
template <class From, class To>
ZemStatus answerIf(const std::optional<From>& value, To* result) {
  if (!value) return ZEM_TK_E_NOT_FOUND;
  *result = *value;
  return ZEM_TK_NO_ERROR;
}

// Copies a text into a buffer of `size` characters. Returns ZEM_TK_LINE_TOO_LONG, and copies
// nothing, when the buffer is too small.
ZemStatus copyText(const std::string& text, char16_t* buffer, size_t size);

// Handles one item for a function that visits all items of some kind. Calls the caller's `action`,
// unless the caller's `filter` returns ZEM_TK_CONTINUE to skip the item. Returns the result of
// `action`, or 0 for a skipped item. When it isn't 0, the visiting function has to stop and return
// it.
template <class T>
int show(std::type_identity_t<T> thing, int (*action)(T thing, int status, void* data),
         int (*filter)(T thing, void* data), void* data) {
  const int status = filter ? filter(thing, data) : ZEM_TK_NO_ERROR;
  return status == ZEM_TK_CONTINUE ? ZEM_TK_NO_ERROR : action(thing, status, data);
}

}  // namespace host
