// Growing arrays of texts (editing/text_arrays.h), printed or as the lines of a file. Only programs
// outside the repository use this header.
#pragma once

#include <cstdint>

#include "toolkit/files/handle_stream.h"

struct pfa;

// ---- Printing a line such as "0::bolt" for each text
//
// The functions below print each text of an array. If `stream` is null, they print the texts as
// messages.

void str_xar_print(const char* const* texts);
void wstr_xar_print(const char16_t* const* texts, pfa* stream);
void wstr_xar_print_msg(const char16_t* const* texts);

// ---- Writing and reading the lines of a file

// Writes each text as a line and returns a pfuStatus.
int32_t str_xar_write_lines(PF_File_Ptr* stream, const char* const* texts);
int32_t wstr_xar_write_lines(PF_File_Ptr* stream, const char16_t* const* texts);
// The following functions read all lines of a file into a new array. They return null on failure,
// and also if a line has 9,999 bytes or more.
char** str_xar_read_lines(PF_File_Ptr* stream);
char16_t** wstr_xar_read_lines(PF_File_Ptr* stream);
