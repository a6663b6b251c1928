// System parameters as texts, one for each parameter:
//
//   <N>name</N><V>value</V>
//
// "&", "<" and ">" are written as "&amp;", "&lt;" and "&gt;". Only texts and truths (1 or 0) have a
// value there, and a parameter without a value isn't read back. All are read as texts, except
// ZOK_MODIFIED, which is a truth.
#pragma once

#include "neutral/schema/parameters.h"

// Null when there are no parameters.
xrchandle<xstringsequence> writeSystemParameters(
    const xrchandle<ND_SystemParameters_J03>& parameters);

// Passes over what isn't such a text; null for an empty list.
xrchandle<ND_SystemParameters_J03> readSystemParameters(const xrchandle<xstringsequence>& texts);
