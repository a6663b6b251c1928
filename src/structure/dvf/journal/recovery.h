// Inside the library: completes or removes what killed jobs have left behind.
#pragma once

#include <string>

namespace journal {

// Handles all lists of moves in an output folder whose jobs have ended. `folder` ends with '/'.
void recoverAll(const std::string& folder);

}  // namespace journal
