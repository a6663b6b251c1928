// Values that the text of a dimension shows besides its own.
#pragma once

#include <string>

struct dtarnFile;

// `reference` is the symbol of another dimension of the model, or a parameter:
//
//   LEN[.2]       of the model, with two decimals
//   LEN:FID_42    of a feature
//   LEN:17        of another model
//
// False when it names nothing, reported when it should.
bool dtarnFileGetReferencedValue(dtarnFile* job, const std::string& reference, std::string* text);
