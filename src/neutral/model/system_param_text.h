// System parameters as texts, one for each parameter:
//
//   <N>name</N><V>value</V>
//
// "&", "<" and ">" are written as "&amp;", "&lt;" and "&gt;". Only texts and truths (1 or 0) have a
// value there, and a parameter without a value isn't read back. All are read as texts, except
// ZOK_MODIFIED, which is a truth.
#pragma once

#include <string_view>

#include "neutral/schema/parameters.h"

// ---- A whole set

// Null when there are no parameters.
xrchandle<xstringsequence> writeSystemParameters(
    const xrchandle<ND_SystemParameters_J03>& parameters);

// Passes over what isn't such a text; null for an empty list.
xrchandle<ND_SystemParameters_J03> readSystemParameters(const xrchandle<xstringsequence>& texts);

// ---- Single parameters. Writing adds to `output`; reading takes what it has read off `input`

void writeParameter(xstring& output, const xrchandle<ND_Parameter_J03>& parameter);
void writeParamName(xstring& output, const xrchandle<ND_ParameterDef_J03>& definition);
void writeParamValue(xstring& output, const xrchandle<ND_Value_J03>& value);  // texts and truths

// False when `input` doesn't begin with such an element; then the result stays as it is.
bool readParameter(std::string_view& input, xrchandle<ND_Parameter_J03>& parameter);
bool readParamName(std::string_view& input, xrchandle<ND_ParameterDef_J03>& definition);
bool readParamValue(std::string_view& input, xrchandle<ND_Value_J03>& value);

// ---- Elements: <TAG>text</TAG>

void appendEscaped(xstring& output, std::string_view text);
void appendTagged(xstring& output, const char* tag, std::string_view text);

// All of `input`, with the characters that "&lt;", "&gt;" and "&amp;" stand for. True.
bool unescapeText(std::string_view& input, xstring& text);

// The element that `input` begins with. One without an end sets only `tag` and stays in `input`. False
// when there is none.
bool readTagged(std::string_view& input, xstring& tag, xstring& text);
