/*
 * Turns a comma-separated list of patterns into a filter object and decides, for one folder entry
 * at a time, whether the entry passes. pfa_make_dir_filter allocates the filter, a
 * pfaFilterContext carries it to the callback, and pfa_free_dir_filter releases it. The callback
 * returns 0 to keep an entry and 1 to skip it. Patterns apply to files only; folders pass or fail
 * by the list flags alone.
 */
#include "toolkit/files/folders/dir_filter.h"

#include <algorithm>
#include <utility>

#include "toolkit/files/folders/entries.h"
#include "toolkit/files/names.h"
#include "toolkit/names/patterns.h"

namespace {

bool matches(const pfaDirPatterns& filter, const char16_t* name, int32_t flags) {
  pfaScratch entry;
  const bool onlyLowerCase = !(flags & PFA_LIST_IGNORES_CASE);
  // A name that can't be parsed is skipped, even if the filter has no patterns.
  if (pfa_w_parse_in_location(&entry, PFA_NO_LOCATION, name, PFA_PARSE_TEXT, onlyLowerCase) != 0) {
    return false;
  }
  // Version 0 in the filter means any version. With newestOnly set, versions aren't compared here
  // at all.
  if (!filter.newestOnly && filter.version != 0 && entry.version != filter.version) return false;
  if (filter.patterns.empty()) return true;

  pfaText bare;  // patterns are compared with names without versions
  entry.flags |= PFA_LISTED;
  if (pfa_get_file_wname_masked(&entry, PFA_NAME_EXT, bare) != 0) return false;
  const bool alsoFolded = !onlyLowerCase || !pfa_names_fold_case(&entry);
  const std::u16string folded = alsoFolded ? pfaFolded(bare) : u"";
  return std::ranges::any_of(filter.patterns, [&](const pfaDirPatterns::Pattern& pattern) {
    if (pattern.isOfKnownType && entry.objectType == OBJ_TYPE_PLAIN) return false;
    return zem_glob_match_w(pattern.text.c_str(), bare, false) ||
           (alsoFolded && zem_glob_match_w(pattern.text.c_str(), folded.c_str(), false));
  });
}

bool namesKnownType(const std::u16string& pattern) {
  const size_t dot = pattern.find(u'.');
  // The first dot counts, and something must follow it: "*.prt" is looked up as "prt", while
  // "part." has no type.
  if (dot == std::u16string::npos || dot + 1 == pattern.size()) return false;
  const int32_t type = obj_type_from_ext(pattern.c_str() + dot + 1);
  return type != OBJ_TYPE_ALL && type != OBJ_TYPE_NO_SUCH_EXT;
}

}  // namespace

int32_t pfa_dir_filter_callback(pfa* /*dir*/, const char16_t* name, int32_t isDir, void* context,
                                pfa* /*entry*/) {
  auto* const wanted = static_cast<pfaFilterContext*>(context);
  wanted->isDir = isDir != 0;
  const bool isKept = isDir
                          ? (wanted->flags & PFA_LIST_DIRS) != 0
                          : (wanted->flags & PFA_LIST_FILES) &&
                                (!wanted->filter || matches(*wanted->filter, name, wanted->flags));
  return isKept ? 0 : 1;
}

int32_t pfa_make_dir_filter(const char16_t* patterns, bool newestOnly, int32_t version,
                            pfaDirPatterns** filter) {
  if (!filter) return PFA_E_INVALID_INPUT;
  constexpr size_t kRoom = 990;
  *filter = nullptr;
  std::u16string text = patterns ? patterns : u"";
  if (text.size() >= kRoom) return PFA_E_NO_SPACE;
  if (text == u"*" || text == u"Select Dir") text.clear();

  auto* const made = new pfaDirPatterns{{}, newestOnly, version};
  for (size_t begin = 0; begin < text.size();) {
    // The last piece has no comma after it, so npos is cut down to the text size, and the next
    // `begin` ends the loop.
    const size_t end = std::min(text.find(u',', begin), text.size());
    std::u16string piece = text.substr(begin, end - begin);
    begin = end + 1;
    if (piece.empty()) continue;
    // "*.prt*" gives "*.prt". A piece of stars only gives "", which names no type, so the piece is
    // kept as it is.
    const std::u16string bare = piece.substr(0, piece.find_last_not_of(u'*') + 1);
    const bool isOfKnownType = namesKnownType(bare);
    if (isOfKnownType) piece = bare;  // the star stood for the version
    made->patterns.push_back({std::move(piece), isOfKnownType});
  }
  *filter = made;
  return PFA_E_NO_ERROR;
}

int32_t pfa_free_dir_filter(pfaDirPatterns* filter) {
  delete filter;
  return PFA_E_NO_ERROR;
}
