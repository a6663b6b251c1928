// System parameters as texts, one for each parameter:
//
//   <N>name</N><V>value</V>
//
// "&", "<" and ">" are written as "&amp;", "&lt;" and "&gt;". Only strings and booleans (1 or 0)
// are written with a value, and a parameter without a value isn't read back. All values are read as
// strings, except for ZOK_MODIFIED, which is a boolean.
//
// Only programs outside the repository use this header.
#pragma once

#include <string_view>

#include "neutral/schema/parameters.h"

// ---- A whole set

// Writes each parameter of the set as a text. Returns null when there are no parameters.
xrchandle<xstringsequence> writeSystemParameters(
    const xrchandle<ND_SystemParameters_J03>& parameters);

// Reads parameters that writeSystemParameters has written, and ignores texts of another format.
// Returns null for an empty list.
xrchandle<ND_SystemParameters_J03> readSystemParameters(const xrchandle<xstringsequence>& texts);

// ---- Single parameters: writing appends to `output`, reading removes from `input`

void writeParameter(xstring& output, const xrchandle<ND_Parameter_J03>& parameter);
void writeParamName(xstring& output, const xrchandle<ND_ParameterDef_J03>& definition);
// Appends the value of a parameter. Values other than texts and booleans are left out.
void writeParamValue(xstring& output, const xrchandle<ND_Value_J03>& value);

// Read a parameter, or only its name or value, from the beginning of `input` and remove the text
// there. They return false, with the result unchanged, when `input` begins with something else.
bool readParameter(std::string_view& input, xrchandle<ND_Parameter_J03>& parameter);
bool readParamName(std::string_view& input, xrchandle<ND_ParameterDef_J03>& definition);
bool readParamValue(std::string_view& input, xrchandle<ND_Value_J03>& value);

// ---- Elements: <TAG>text</TAG>

void appendEscaped(xstring& output, std::string_view text);
void appendTagged(xstring& output, const char* tag, std::string_view text);

// Decodes all of `input`: "&lt;", "&gt;" and "&amp;" become the characters for which they stand.
// Always returns true.
bool unescapeText(std::string_view& input, xstring& text);

// Reads the element at the beginning of `input`, such as <N>name</N>, and removes it there. `tag`
// receives "N" and `text` its contents. Returns false when there is no element. When the end tag is
// missing, only `tag` is set and `input` is unchanged.
bool readTagged(std::string_view& input, xstring& tag, xstring& text);
