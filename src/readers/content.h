// Inside the readers: the rest of an open file, in memory.
#pragma once

#include <algorithm>
#include <string>

#include "foundation/dfu/file.h"

// False when it can't be read to its end.
inline bool readRest(dfuFile* stream, std::string* content) {
  const int64_t size = dfuFileSize(stream) - dfuFileTell(stream);
  content->resize(static_cast<size_t>(std::max<int64_t>(size, 0)));
  return size >= 0 && dfuFileRead(stream, size, 1, content->data()) == 0;
}

inline bool readContent(const char* path, std::string* content) {
  dfuFile* stream = dfuFileOpenRead(path, nullptr, 0);
  if (!stream) return false;
  const bool good = readRest(stream, content);
  dfuFileClose(stream);
  return good;
}
