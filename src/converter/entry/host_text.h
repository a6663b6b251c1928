// A wide text that the host handed out, given back at the end of the scope.
#pragma once

#include <string>

#include "converter/entry/host.h"
#include "converter/entry/names.h"

struct dtarnHostText {
  char16_t* text = nullptr;  // what the host's function fills

  dtarnHostText() = default;
  dtarnHostText(const dtarnHostText&) = delete;
  dtarnHostText& operator=(const dtarnHostText&) = delete;
  ~dtarnHostText() {
    if (text) ZemWstringFree(text);
  }
  std::string narrow() const { return dtarnNarrow(text); }
};

// Why the data management refused; "" when it doesn't say.
inline std::string dtarnConflictDescription(ZemServerconflicts conflicts) {
  dtarnHostText description;
  if (conflicts) ZemServerconflictsDescriptionGet(conflicts, &description.text);
  return description.narrow();
}
