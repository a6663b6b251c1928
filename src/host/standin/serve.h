// For the files that serve host functions: handles and records, and answers that many of them give.
#pragma once

#include <string>

#include "host/standin/functions.h"
#include "host/standin/memory.h"
#include "host/standin/session.h"

namespace host {

inline Model* modelOf(ZemMdl handle) { return reinterpret_cast<Model*>(handle); }
inline ZemMdl handleOf(Model* model) { return reinterpret_cast<ZemMdl>(model); }
inline const Face* faceOf(ZemSurface handle) { return reinterpret_cast<const Face*>(handle); }

inline int answer(int value, int* result) {
  *result = value;
  return ZEM_TK_NO_ERROR;
}

// ZEM_TK_LINE_TOO_LONG, and nothing copied, when the buffer is too small.
int copyText(const std::string& text, char16_t* buffer, size_t size);

}  // namespace host
