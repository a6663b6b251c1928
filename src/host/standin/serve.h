// What all topics share when they read their keys and serve their functions: handles, items, texts
// and visits. host/interface/functions.inc tells how to add a topic.
//
// A function serves once it is defined in namespace `serve`. Models and items that it gets are
// never null; neither are other handles, but for a view.
#pragma once

#include <string>
#include <type_traits>

#include "host/standin/functions.h"
#include "host/standin/json.h"
#include "host/standin/memory.h"
#include "host/standin/model.h"

namespace host {

// The readers of keys.inc.
#define MODEL_KEYS(read) void read(JsonObject& json, Model* model);
#define SESSION_KEYS(read) void read(JsonObject& json);
#include "host/standin/keys.inc"

inline Model* modelOf(ZemMdl handle) { return reinterpret_cast<Model*>(handle); }
inline ZemMdl handleOf(Model* model) { return reinterpret_cast<ZemMdl>(model); }
inline const Face* faceOf(ZemSurface handle) { return reinterpret_cast<const Face*>(handle); }

// Null when the item is of another type or isn't there.
const Feature* featureOf(const ZemModelitem* item);
const Component* componentOf(const ZemModelitem* item);

inline int answer(int value, int* result) {
  *result = value;
  return ZEM_TK_NO_ERROR;
}

// ZEM_TK_LINE_TOO_LONG, and nothing copied, when the buffer is too small.
int copyText(const std::string& text, char16_t* buffer, size_t size);

// One step of a visit: any answer but 0 ends it and is its result.
template <class T>
int show(std::type_identity_t<T> thing, int (*action)(T thing, int status, void* data),
         int (*filter)(T thing, void* data), void* data) {
  const int status = filter ? filter(thing, data) : ZEM_TK_NO_ERROR;
  return status == ZEM_TK_CONTINUE ? ZEM_TK_NO_ERROR : action(thing, status, data);
}

}  // namespace host
