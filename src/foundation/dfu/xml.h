// A pull tokenizer for XML on a stream opened for reading.
//
//   dfuKeyword names[] = {{1, 0, "part"}, {2, 0, "id"}, {0, 0, ""}};
//   dfuFile* file = dfuXmlFileOpen(path, nullptr, 0, names);
//   while ((type = dfuXmlTokenRead(file)) > 0) ...   // file->token.id, file->token.text
//
// Elements and attributes that the table lacks have the id 0. An empty element needs a blank before
// its slash, <a />, unless it has attributes: <a/> is the start of an element "a/".
#pragma once

#include "foundation/dfu/file.h"

enum dfuXmlToken : int32_t {
  DFU_XML_END_OF_INPUT = -2,
  DFU_XML_ERROR = -1,  // reported
  DFU_XML_START = 1,
  DFU_XML_END = 2,
  DFU_XML_ATTRIBUTE = 3,  // the text is its value
  DFU_XML_TEXT = 4,       // trimmed; references in it aren't decoded
};

// `keywords` number the known names from 1 and must outlive the stream. Null without them. A stream
// for writing comes without a tokenizer.
dfuFile* dfuXmlFileOpen(const char* name, FILE* stream, uint32_t flags, dfuKeyword* keywords);
int dfuXmlAttach(dfuFile* file, uint32_t flags, dfuKeyword* keywords);  // 0 or -1

int32_t dfuXmlTokenRead(dfuFile* file);

// The name of the current element or attribute, "<UNKNOWN>" when the table has none.
const char* dfuXmlTokenName(const dfuFile* file);

// Reports the last token as unexpected and says what was expected. Returns -1.
int dfuXmlError(const dfuFile* file, int32_t expectedType, int32_t expectedId);
