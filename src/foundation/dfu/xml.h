// A pull tokenizer for XML on a stream opened for reading.
//
//   dfuKeyword names[] = {{1, 0, "part"}, {2, 0, "id"}, {0, 0, ""}};
//   dfuFile* file = dfuXmlFileOpen(path, nullptr, 0, names);
//   while ((type = dfuXmlTokenRead(file)) > 0) ...   // file->token.id, file->token.text
//
// Elements and attributes that aren't in the table have the id 0. An empty element gives two
// tokens, its start and its end.
//
// The tokens' texts are in UTF-8, and references such as &amp; are replaced by their characters. A
// file may declare the encoding ISO-8859-1 or windows-1252 and is then converted; any other file is
// taken for UTF-8.
#pragma once

#include "foundation/dfu/file.h"

enum dfuXmlToken : int32_t {
  DFU_XML_END_OF_INPUT = -2,
  DFU_XML_ERROR = -1,  // the error was reported
  DFU_XML_START = 1,
  DFU_XML_END = 2,
  DFU_XML_ATTRIBUTE = 3,  // the token's text is the value of the attribute
  // All characters between two tags, without comments and without white space at both ends. A text
  // that stands wholly in double quotes loses them.
  DFU_XML_TEXT = 4,
};

// Opens a file with an XML tokenizer (a file opened for writing gets none). `flags` are 0 or
// DFU_... flags for opening the file (file.h). `keywords` is a table of the known names with their
// ids, which count from 1. The table must stay valid as long as the stream. Returns null when the
// table is null or the file can't be opened.
dfuFile* dfuXmlFileOpen(const char* name, FILE* stream, uint32_t flags, dfuKeyword* keywords);
int dfuXmlAttach(dfuFile* file, uint32_t flags, dfuKeyword* keywords);  // returns 0 or -1

int32_t dfuXmlTokenRead(dfuFile* file);

// Returns the name of the current element or attribute, or "<UNKNOWN>" when it isn't in the table.
const char* dfuXmlTokenName(const dfuFile* file);

// Reports that the last token was unexpected, and which one was expected: its type, such as
// DFU_XML_START for a start tag, and the id of its name. Always returns -1.
int dfuXmlError(const dfuFile* file, int32_t expectedType, int32_t expectedId);
