/*
 * Gives the names of the host's numeric codes. Each code is the index into a fixed table, so the
 * order of the names matters.
 */
#include "converter/annotations/dimension_names.h"

#include <cstddef>

#include "converter/entry/monitor.h"

namespace {

// The compiler takes `count` from the table, so a name added at the end extends the range.
template <size_t count>
const char* nameOf(int code, const char* const (&names)[count], const char* unknown) {
  if (code >= 0 && static_cast<size_t>(code) < count) return names[code];
  monitorDetail(unknown, code);
  return "UNKNOWN";
}

}  // namespace

const char* dtarnOrdinateStandardName(int standard) {
  static constexpr const char* names[] = {"DEFAULT", "ANSI", "JIS", "ISO", "DIN", "3D"};
  return nameOf(standard, names, "Unknown Ordinate Standard type:%d\n");
}

const char* dtarnWitnessPointTypeName(int type) {
  static constexpr const char* names[] = {"JOG", "BREAK START", "BREAK END", "CLIP", "END"};
  return nameOf(type, names, "Unknown witnessline point type:%d\n");
}
