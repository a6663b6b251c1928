#include <string>

#include "toolkit/files/names/instance.h"
#include "toolkit/files/names/parse.h"

namespace {

using View = std::u16string_view;

// Stores the name, extension and version of a file in the caller's buffers. `tail` is the last name
// of a path, split into these parts. With `splitsFamily`, a name such as M8<BOLT>, which means the
// variant M8 of the model BOLT, is split into these two names, too.
void giveTail(const pfaTail& tail, bool splitsFamily, const pfaComponents& results) {
  View instance, name = tail.name;
  if (splitsFamily) pfaSplitFamily(tail.name, &instance, &name);
  pfaGive(name, results.name);
  pfaGive(instance, results.instance);
  pfaGive(tail.ext, results.ext);
  pfaGive(tail.iteration, results.iteration);
  if (results.version) *results.version = tail.version;
}

// Removes the last name from the path of a folder such as C:\parts\bolts\ and returns it, here
// "bolts". Returns an empty text for a root.
View takeLastFolder(View* place) {
  if (place->empty()) return View();
  const size_t end = place->size() - 1;
  const size_t start = place->substr(0, end).find_last_of(u"/\\:") + 1;
  const View name = place->substr(start, end - start);
  if (!name.empty()) place->remove_suffix(name.size() + 1);
  return name;
}

}  // namespace

int32_t pfa_parse_to_family_components(const char16_t* name, bool splitsFamily,
                                       const pfaComponents& results) {
  if (!name || View(name).size() >= kPfaRoom ||
      (splitsFamily && !(results.name && results.instance))) {
    return PFA_E_INVALID_INPUT;
  }
  if (!results.location && !results.locationType) {
    const std::u16string copy = name;  // a result may replace the name
    pfaNameParts parts;
    pfa_parse_filename_tail(copy, true, &parts);
    giveTail(parts.tail, splitsFamily, results);
    return PFA_E_NO_ERROR;
  }
  pfaScratch file;
  int32_t status = pfa_w_parse_in_location(&file, -1, name, PFA_PARSE_TEXT, false);
  pfaText location;
  if (status == 0) status = pfa_get_location(&file, location);
  if (status != 0) return status;
  View place = location;
  pfaTail tail;
  if (pfa_is_dir(&file)) {
    tail.name = takeLastFolder(&place);
  } else {
    tail.name = pfaPartView(&file, PFA_PART_NAME);
    tail.ext = pfaPartView(&file, PFA_PART_EXT);
  }
  pfaGive(place, results.location);
  if (results.locationType) *results.locationType = file.location;
  tail.iteration = pfaPartView(&file, PFA_PART_ITER);
  tail.version = file.version;
  giveTail(tail, splitsFamily, results);
  return PFA_E_NO_ERROR;
}

int32_t pfa_parse_to_components(const char16_t* name, char16_t* location, int32_t* locationType,
                                char16_t* file, char16_t* ext, int32_t* version) {
  pfaComponents results;
  results.location = location;
  results.locationType = locationType;
  results.name = file;
  results.ext = ext;
  results.version = version;
  return pfa_parse_to_family_components(name, false, results);
}
