// Inside the readers: opens and reads shape files.
//
// A file that the current job has written has another name until the job ends. Only these functions
// know that name; messages use the name that people see.
#pragma once

#include <algorithm>
#include <string>

#include "foundation/dfu/file.h"
#include "structure/dvf/journal/journal.h"

// Opens a shape file for reading. Returns null when that fails.
inline dfuFile* openShapeFile(const dvfFile* file, const char* path) {
  return dfuFileOpenRead(dvfFileWrittenOutput(file, path).c_str(), nullptr, 0);
}

// Reads the rest of the stream into *content. Returns false when it can't be read to its end.
inline bool readRest(dfuFile* stream, std::string* content) {
  const int64_t size = dfuFileSize(stream) - dfuFileTell(stream);
  content->resize(static_cast<size_t>(std::max<int64_t>(size, 0)));
  return size >= 0 && dfuFileRead(stream, size, 1, content->data()) == 0;
}

inline bool readContent(const dvfFile* file, const char* path, std::string* content) {
  dfuFile* stream = openShapeFile(file, path);
  if (!stream) return false;
  const bool good = readRest(stream, content);
  dfuFileClose(stream);
  return good;
}
