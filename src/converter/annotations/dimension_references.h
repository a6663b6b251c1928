// Finds the values of other dimensions and of parameters to which the text of a dimension refers.
#pragma once

#include <string>

struct dtarnFile;

// Finds a value to which the text of a dimension refers, and writes it into `text`. `reference` is
// the symbol of another dimension of the model, or the name of a parameter:
//
//   LEN[.2]       parameter of the model, with two decimals
//   LEN:FID_42    parameter of feature 42
//   LEN:17        parameter of the model that the host knows by the number 17
//
// Returns false when there is no such value. Failures of the host are reported.
bool dtarnFileGetReferencedValue(dtarnFile* job, const std::string& reference, std::string* text);
