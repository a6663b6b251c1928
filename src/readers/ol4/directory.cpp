/*
 * Checks the version tag, then turns the table behind it into byte ranges, one entry at a time,
 * with isGood() showing afterwards whether the data ran out.
 */
#include "readers/ol4/directory.h"

#include <algorithm>
#include <cstdlib>
#include <string>

#include "foundation/dpg/error.h"
#include "readers/ol4/input.h"

namespace ol4 {

bool readDirectory(const char* path, std::string_view content, bool isBigEndian,
                   std::vector<Entry>* entries) {
  constexpr uint32_t kTogether = 50;  // entries after the header; the others are elsewhere
  Input input(content.substr(2), isBigEndian);
  if (content[1] != 'Z' || atoi(std::string(input.text()).c_str()) != 5) {
    dpgError(11119, 1, "Expected v5.0 DOL5_VERSION tag in file [%s]\n", path);
    return false;
  }
  const bool hasTag = input.byte() == '`';
  input.skip(8);
  const uint32_t count = input.word(), words = input.word(), rest = input.word();
  if (!hasTag || !input.isGood() || words < 4) {
    dpgError(11120, 1, "Failed to read directory table header in file [%s]\n", path);
    return false;
  }
  for (uint32_t i = 0; i < count; i++) {
    if (i == kTogether) {
      // `rest` counts from the start of the file. The limit keeps substr() from throwing; an
      // offset beyond the end fails below as an unreadable entry.
      input = Input(content.substr(std::min<size_t>(rest, content.size())), isBigEndian);
    }
    Entry entry = {};
    input.skip(8);
    for (int part = 0; part < (words > 5 ? 2 : 1); part++) {
      entry.starts[part] = static_cast<int32_t>(input.word());
      entry.ends[part] = static_cast<int32_t>(input.word());
    }
    // Passes what is left of an entry's `words` words: of 8, two are skipped above and four are
    // ranges, so 2 remain; of 5, two are a range and 1 remains.
    input.skip(uint64_t{4} * (words > 5 ? words - 6 : words - 4));
    if (!input.isGood()) {
      dpgError(11121, 1, "Failed to read directory entry %u in file [%s]\n", i, path);
      return false;
    }
    entries->push_back(entry);
  }
  return true;
}

}  // namespace ol4
