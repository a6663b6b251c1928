// The session's language, by the code that the host numbers it with.
#pragma once

int lang_set_current(int code);           // returns the code before
const char* lang_locale_entry(int code);  // "japanese", "usascii" …; "" for an unknown code
