// Values of other dimensions and of parameters in the text of a dimension.
#pragma once

#include <string>

struct dtarnFile;

// Gives the value of `reference`, which is the symbol of another dimension of the model, or a
// parameter:
//
//   LEN[.2]       of the model, with two decimals
//   LEN:FID_42    of a feature
//   LEN:17        of another model
//
// Returns false when there is no such value. Failures of the host are reported.
bool dtarnFileGetReferencedValue(dtarnFile* job, const std::string& reference, std::string* text);
