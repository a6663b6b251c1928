// The text at the head of a model file, and files whose lines got a carriage return on the way, which the host can't
// read.
//
//   #ZEM word 1 2 3 4 5 6 R12     the ninth field is the release that wrote it
//   ...
//   #Tarn ...                     the banner; compressed data may follow
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "toolkit/files/pfa.h"

bool is_model_banner_line(std::string_view line);

struct modelHeader {
  int32_t status;       // pfaStatus of the first line
  std::string release;  // at most 4 characters; empty without a header
  bool needsCorrecting;
};
modelHeader model_header_check(const char* name);

// Writes a new version of the target without the carriage returns of line ends. False, with a status, when that isn't
// complete, and when the source needs no correcting.
bool convert_model_line_ends(const char* source, const char* target, int32_t* status);

// Reads from the start of the open file. `offset` is where compressed data begins, or could.
bool pfa_file_is_compressed(pfa* file, int32_t* offset);
