// The text at the head of a model file, and files whose lines got a carriage return on the way, which the host can't
// read.
//
//   #ZEM word 1 2 3 4 5 6 R12     the ninth field is the release that wrote it
//   ...
//   #Tarn ...                     the banner; compressed data may follow
#pragma once

#include <cstdint>
#include <string_view>

#include "toolkit/files/pfa.h"

bool is_model_banner_line(std::string_view line);

using btkModelRelease = char[5];  // "" without a header

// Whether the lines of a file that is open for reading need correcting. It stands at its start afterwards. `status`,
// which may be null, is that of reading the first line.
bool model_header_check(pfa* file, int32_t* status, btkModelRelease& release);

// Writes the next version of the target without the carriage returns of line ends. False, with a status, when the
// source needs no correcting, and when that can't be completed: then there is no new version. The results may be null.
bool convert_model_line_ends(pfa* source, pfa* target, int32_t* status, btkModelRelease* release);
bool convert_model_line_ends_by_name(const char* source, const char* target, int32_t* status,
                                     btkModelRelease* release);

// Tells on standard error what is wrong with a file, or with those in a folder, and corrects it unless `onlyChecks`.
// A file that isn't the newest version is left as it is: corrected, it would be.
void check_convert_model_files(pfa* file, bool onlyChecks, bool recursive);

// From where the open file stands, which is its start. `offset` is where compressed data begins, or could. 1 or 0; 11
// for null.
int32_t pfa_file_is_compressed(pfa* file, int32_t* offset);
