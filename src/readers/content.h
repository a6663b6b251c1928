// Inside the readers: files of shapes, opened and read.
//
// A file that the job at work has written has another name until the job ends. Only these functions
// know it: messages tell the name that people see.
#pragma once

#include <algorithm>
#include <string>

#include "foundation/dfu/file.h"
#include "structure/dvf/names/output_files.h"

// Null when it can't be opened.
inline dfuFile* openShapeFile(const dvfFile* file, const char* path) {
  return dfuFileOpenRead(dvfFileWrittenOutput(file, path).c_str(), nullptr, 0);
}

// False when it can't be read to its end.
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
