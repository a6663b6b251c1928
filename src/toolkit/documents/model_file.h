// Handles the text at the start of model files, and model files whose lines end with a carriage
// return and a line feed, which the host program can't read. Only programs outside the repository
// use this header.
//
//   #ZEM word 1 2 3 4 5 6 R12     the ninth field is the release that wrote the file
//   ...
//   #Tarn ...                     the banner; compressed data may follow
#pragma once

#include <cstdint>
#include <string_view>

#include "toolkit/files/pfa.h"

bool is_model_banner_line(std::string_view line);

using btkModelRelease = char[5];  // "" if the file has no header

// Returns true if the line ends of a file must be corrected. The file must be open for reading and
// is rewound afterwards. `status` may be null; it becomes the status of reading the first line.
// `release` becomes the release of the program that wrote the file.
bool model_header_check(pfa* file, int32_t* status, btkModelRelease& release);

// Writes a copy of `source` as the next version of `target`, without carriage returns before line
// feeds. Returns false if the source needs no correction or if writing fails; then there is no new
// version, and `status` tells the reason. `status` and `release` may be null. `release` becomes the
// release of the program that wrote the source.
bool convert_model_line_ends(pfa* source, pfa* target, int32_t* status, btkModelRelease* release);
bool convert_model_line_ends_by_name(const char* source, const char* target, int32_t* status,
                                     btkModelRelease* release);

// Searches a model file, or all model files in a folder (with `recursive` also in the folders below
// it), for lines that end with a carriage return and a line feed, which damage such files. Reports
// these files on standard error, and writes a corrected copy of each unless `onlyChecks` is set.
// Files that aren't the newest version are only reported, because the corrected copy would become
// the newest.
void check_convert_model_files(pfa* file, bool onlyChecks, bool recursive);

// Returns 1 if the file contains compressed data, 0 if not, 11 if a parameter is null. The file
// must be open and at its start. `offset` becomes the position where compressed data begin, or
// would begin if there were any: 0, or the position behind the lines of text with which a model
// file begins.
int32_t pfa_file_is_compressed(pfa* file, int32_t* offset);
