/*
 * Builds new names by cutting both patterns at their stars. matchStars fits the pieces of `from`
 * into the name and collects the text between them, and rename puts that text between the pieces
 * of `to`. Pieces and runs are views into the arguments, so these must stay unchanged until the
 * new name is complete.
 */
#include <algorithm>
#include <string>
#include <vector>

#include "toolkit/memory/array.h"
#include "toolkit/names/patterns.h"
#include "toolkit/text/wide.h"

namespace {

using View = std::u16string_view;

// A pattern with n stars gives n + 1 pieces, which may be empty: "*.txt" gives "" and ".txt".
std::vector<View> piecesBetweenStars(View pattern) {
  std::vector<View> pieces;
  for (;;) {
    const size_t star = pattern.find(u'*');
    pieces.push_back(pattern.substr(0, star));
    if (star == View::npos) return pieces;
    pattern.remove_prefix(star + 1);
  }
}

// Determines which part of a name each star of a pattern matches, and stores these parts in `runs`.
// `pieces` are the parts of the pattern between its stars. Each one is matched at the first
// possible position. Returns false if the name doesn't match.
bool matchStars(const std::vector<View>& pieces, View name, std::vector<View>* runs) {
  if (pieces.size() == 1) return name == pieces[0];
  if (!name.starts_with(pieces[0])) return false;
  name.remove_prefix(pieces[0].size());
  // The earliest position leaves the most text for the later pieces, so no match is missed.
  for (size_t i = 1; i + 1 < pieces.size(); i++) {
    const size_t found = name.find(pieces[i]);
    if (found == View::npos) return false;
    runs->push_back(name.substr(0, found));
    name.remove_prefix(found + pieces[i].size());
  }
  // The last piece must end the name, so the star of "*.txt" takes "a.txt" from "a.txt.txt".
  if (!name.ends_with(pieces.back())) return false;
  name.remove_suffix(pieces.back().size());
  runs->push_back(name);
  return true;
}

bool rename(View from, View to, View name, std::u16string* result) {
  const std::vector<View> pieces = piecesBetweenStars(from);
  const std::vector<View> newPieces = piecesBetweenStars(to);
  std::vector<View> runs;
  if (pieces.size() != newPieces.size() || !matchStars(pieces, name, &runs)) return false;
  *result = newPieces[0];
  // There is one run fewer than pieces, and both patterns have equally many pieces, so newPieces[i
  // + 1] exists.
  for (size_t i = 0; i < runs.size(); i++) result->append(runs[i]).append(newPieces[i + 1]);
  return true;
}

}  // namespace

bool wildcard_map_name(const char16_t* from, const char16_t* to, const char16_t* name,
                       char16_t** result) {
  std::u16string newName;
  if (!rename(from, to, name, &newName)) return false;
  if (!result) return true;
  const auto count = static_cast<int32_t>(newName.size() + 1);
  *result = static_cast<char16_t*>(xar_alloc(count, sizeof(char16_t), 5));
  // If the allocation returns null, `*result` stays null and the function returns false.
  if (*result) std::copy_n(newName.c_str(), count, *result);
  return *result;
}

bool wildcard_rename(const char16_t* from, const char16_t* to, const char16_t* name,
                     char16_t* destination) {
  std::u16string newName;
  if (!rename(from, to, name, &newName)) return false;
  // `destination` must have room for the new name and its zero, which can be longer than `name`.
  wstrcpy(destination, newName.c_str());
  return true;
}

uint32_t wildcard_star_positions(const char16_t* pattern, btkStars* stars) {
  *stars = {};
  const View text(pattern);
  // A zero must follow the text, so 127 characters are the limit. The copy writes no zero itself
  // and relies on the cleared struct.
  if (text.size() >= btkStars::kRoom) return 0;
  text.copy(stars->text, text.size());
  for (uint32_t i = 0; i < text.size(); i++) {
    if (text[i] == '*') stars->positions[stars->count++] = i;
  }
  return stars->count;
}
