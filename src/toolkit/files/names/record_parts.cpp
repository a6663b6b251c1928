/*
 * Reads, changes and compares the parts of a record's name. The name is one text, in which the
 * parts follow one another in the order of their numbers, and `parts` holds where each starts and
 * ends. The end of the last part is thus the length in use. A change first splices the text, which
 * fails if there is no room, and then moves the boundaries behind it; both steps must agree, or
 * later parts would be read from the wrong place.
 */
#include <algorithm>
#include <string_view>

#include "toolkit/files/names/record_text.h"
#include "toolkit/files/pfa.h"
#include "toolkit/unicode/classes.h"

namespace {

bool isPart(int32_t part) { return part >= 0 && part < PFA_PARTS; }

// An invalid record or part number gives an empty text, so the comparisons below treat it like an
// empty part.
std::u16string_view textOf(const pfa* file, int32_t part) {
  const int32_t length = pfa_part_len(file, part);
  return length > 0 ? std::u16string_view(file->text + file->parts[part].start, length)
                    : std::u16string_view();
}

// A negative length means that the text ends at its zero.
std::u16string_view viewOf(const char16_t* text, int32_t length) {
  return length < 0 ? std::u16string_view(text) : std::u16string_view(text, length);
}

int32_t sizeOf(std::u16string_view text) { return static_cast<int32_t>(text.size()); }

// Length decides first, so this isn't alphabetical order: "b" against "aa" gives 1 - 2 = -1. It
// serves to test for equality and to sort consistently.
int32_t compare(std::u16string_view part, std::u16string_view text) {
  return part.size() == text.size() ? part.compare(text) : sizeOf(part) - sizeOf(text);
}

int32_t compareNoCase(std::u16string_view part, std::u16string_view text) {
  if (part.size() != text.size()) return sizeOf(part) - sizeOf(text);
  for (size_t i = 0; i < part.size(); i++) {
    if (part[i] == text[i]) continue;
    // Units that differ only in case give 0 here, and the loop goes on. For 'a' and 'B' the result
    // is 65 - 66 = -1.
    const int32_t difference = btk_towupper(part[i]) - btk_towupper(text[i]);
    if (difference) return difference;
  }
  return 0;
}

// Moves the boundaries of the parts of a name, after the text of `part` has become longer by
// `difference` characters.
void moveRanges(pfa* file, int32_t part, int32_t difference) {
  // A shorter text has a negative difference: when "bolt" becomes "nut", this part ends one
  // earlier and the later ones move down by one. The start of the part itself never moves.
  file->parts[part].end += static_cast<int16_t>(difference);
  for (int32_t i = part + 1; i < PFA_PARTS; i++) {
    file->parts[i].start += static_cast<int16_t>(difference);
    file->parts[i].end += static_cast<int16_t>(difference);
  }
}

}  // namespace

// ---- Reading

int32_t pfa_part_len(const pfa* file, int32_t part) {
  if (!pfa_is_valid(file) || !isPart(part)) return 0;
  return file->parts[part].end - file->parts[part].start;
}

bool pfa_has_part(const pfa* file, int32_t part) { return pfa_part_len(file, part) > 0; }

int32_t pfa_get_part(const pfa* file, int32_t part, char16_t* buffer, int32_t room) {
  int16_t fill = 0;
  // pfa_append_part writes nothing for an empty part or one that doesn't fit, so without this line
  // the buffer would keep its old text.
  if (buffer && room > 0) buffer[0] = 0;
  return pfa_append_part(file, part, buffer, &fill, room);
}

int32_t pfa_append_part(const pfa* file, int32_t part, char16_t* buffer, int16_t* fill,
                        int32_t room) {
  if (!pfa_is_valid(file) || !buffer) return PFA_E_NOT_VALID;
  const std::u16string_view text = textOf(file, part);
  if (text.empty()) return PFA_E_NO_ERROR;
  // One place must remain for the zero: with a room of 5 and an empty buffer, 4 characters fit and
  // 5 don't. On failure, buffer and fill stay unchanged.
  if (*fill + sizeOf(text) >= room) return PFA_E_ERROR;
  text.copy(buffer + *fill, text.size());
  *fill += static_cast<int16_t>(text.size());
  buffer[*fill] = 0;
  return PFA_E_NO_ERROR;
}

int32_t pfa_append_part_fold(const pfa* file, int32_t part, char16_t* buffer, int16_t* fill,
                             int32_t room, bool fold) {
  // Remembered so that only the appended characters are folded and the text already in the buffer
  // keeps its case.
  const int16_t before = fill ? *fill : 0;
  const int32_t status = pfa_append_part(file, part, buffer, fill, room);
  if (status == 0 && fold) wstr_lower_range(buffer, before, *fill);
  return status;
}

// An empty part gives PFA_E_NOT_FOUND and leaves `unit` alone. `unit` may be null if only the
// status matters.
int32_t pfa_part_first_char(const pfa* file, int32_t part, char16_t* unit) {
  if (!pfa_is_valid(file)) return PFA_E_NOT_VALID;
  if (!pfa_has_part(file, part)) return PFA_E_NOT_FOUND;
  if (unit) *unit = textOf(file, part).front();
  return PFA_E_NO_ERROR;
}

int32_t pfa_part_last_char(const pfa* file, int32_t part, char16_t* unit) {
  if (!pfa_is_valid(file)) return PFA_E_NOT_VALID;
  if (!pfa_has_part(file, part)) return PFA_E_NOT_FOUND;
  if (unit) *unit = textOf(file, part).back();
  return PFA_E_NO_ERROR;
}

// The results are offsets into the whole text, not into the part. If "\dir\sub\" starts at 2, it
// ends at 11; the last separator is left out, the one before is at 6, and the result is 7 to 10.
bool pfa_part_last_component(const pfa* file, int32_t part, char16_t separator, int32_t* start,
                             int32_t* end) {
  *start = *end = 0;
  if (!pfa_is_valid(file) || !isPart(part)) return false;
  *start = file->parts[part].start;
  *end = file->parts[part].end;
  if (*end > *start && file->text[*end - 1] == separator) --*end;
  const int32_t before = wstr_rfind_unit(file->text, *start, *end, separator);
  if (before >= 0) *start = before + 1;
  return *end > *start;
}

int32_t pfa_get_part_last_component(const pfa* file, int32_t part, char16_t separator,
                                    pfaText& buffer) {
  int32_t start, end;
  const bool isThere = pfa_part_last_component(file, part, separator, &start, &end);
  if (isThere) std::copy(file->text + start, file->text + end, buffer);
  // If nothing is found, `start` and `end` are equal and the buffer becomes empty. That holds for
  // an invalid record too, for which both are 0.
  buffer[end - start] = 0;
  return pfa_is_valid(file) ? PFA_E_NO_ERROR : PFA_E_NOT_VALID;
}

bool pfa_has_location(const pfa* file, int32_t* location) {
  const bool isValid = pfa_is_valid(file);
  if (location) *location = isValid ? file->location : PFA_NO_LOCATION;
  // The location parts come first in the text, so an end above 0 means that at least one of them
  // isn't empty.
  return isValid && file->parts[PFA_PART_LOC3].end > 0;
}

// ---- Writing

int32_t pfa_put_part_len(pfa* file, int32_t part, const char16_t* text, int32_t length,
                         bool dropState) {
  if (!pfa_is_valid(file) || !isPart(part) || !text || length < 0) return PFA_E_INVALID_INPUT;
  const int32_t before = pfa_part_len(file, part);
  // Nothing would change, so the flags and the attached data are kept.
  if (before == 0 && length == 0) return PFA_E_NO_ERROR;
  int32_t used = file->parts[PFA_PARTS - 1].end;
  if (!wstr_splice(text, 0, length, length, file->text, file->parts[part].start, before, &used,
                   kPfaRoom)) {
    return PFA_E_INVALID_INPUT;
  }
  // `length - before` is negative if the new text is shorter. The text has been spliced by now, so
  // nothing can fail between the two steps.
  moveRanges(file, part, length - before);
  file->flags &= ~(PFA_LISTED | PFA_FLAG_100000);
  if (part == PFA_PART_NAME) file->flags &= ~PFA_INSTANCE;  // a property of the old name
  if (dropState) pfa_drop_state(file);
  return PFA_E_NO_ERROR;
}

int32_t pfa_put_part(pfa* file, int32_t part, const char16_t* text) {
  if (!text) return PFA_E_INVALID_INPUT;
  return pfa_put_part_len(file, part, text, sizeOf(text), true);
}

// Inserts at the end of the part and replaces nothing. Unlike pfa_put_part, it keeps the attached
// data and PFA_INSTANCE.
int32_t pfa_part_append_text(pfa* file, int32_t part, const char16_t* text) {
  if (!pfa_is_valid(file)) return PFA_E_NOT_VALID;
  if (!isPart(part) || !text) return PFA_E_INVALID_INPUT;
  int32_t used = file->parts[PFA_PARTS - 1].end;
  const int32_t before = used;
  if (!wstr_splice(text, 0, -1, -1, file->text, file->parts[part].end, 0, &used, kPfaRoom)) {
    return PFA_E_ERROR;
  }
  // An empty text leaves the flags as they were.
  if (used == before) return PFA_E_NO_ERROR;
  moveRanges(file, part, used - before);
  file->flags &= ~(PFA_LISTED | PFA_FLAG_100000);
  return PFA_E_NO_ERROR;
}

int32_t pfa_part_append_char(pfa* file, int32_t part, char16_t unit) {
  const char16_t text[] = {unit, 0};
  return pfa_part_append_text(file, part, text);
}

int32_t pfa_copy_part(const pfa* from, pfa* to, int32_t part) {
  if (!pfa_is_valid(from) || !pfa_is_valid(to)) return PFA_E_NOT_VALID;
  if (!isPart(part)) return PFA_E_INVALID_INPUT;
  return pfa_put_part_len(to, part, from->text + from->parts[part].start, pfa_part_len(from, part),
                          true);
}

// Replaces the whole front of the name, up to the end of PFA_PART_LOC3, in one splice. If that is
// 7 characters in `from` and 4 in `to`, the later parts of `to` move up by 3.
int32_t pfa_copy_loc_parts(const pfa* from, pfa* to) {
  if (!pfa_is_valid(from) || !pfa_is_valid(to)) return PFA_E_NOT_VALID;
  const int32_t length = from->parts[PFA_PART_LOC3].end;
  const int32_t before = to->parts[PFA_PART_LOC3].end;
  int32_t used = to->parts[PFA_PARTS - 1].end;
  if (!wstr_splice(from->text, 0, length, length, to->text, 0, before, &used, kPfaRoom)) {
    return PFA_E_INVALID_INPUT;
  }
  moveRanges(to, PFA_PART_LOC3, length - before);
  // Must follow moveRanges, which also shifts the end of PFA_PART_LOC3; the other way round, the
  // copied end would be shifted once more. The offsets can be copied as they are because both
  // locations begin at 0.
  std::copy_n(from->parts, PFA_PART_LOC3 + 1, to->parts);
  if (length > 0 || before > 0) to->flags &= ~(PFA_LISTED | PFA_FLAG_100000);
  to->location = from->location;
  return PFA_E_NO_ERROR;
}

int32_t pfa_fold_name_ext(pfa* file) {
  if (!pfa_is_valid(file)) return PFA_E_INVALID_INPUT;
  // Converts one stretch from the start of the name to the end of the extension; text outside it
  // keeps its case.
  wstr_lower_range(file->text, file->parts[PFA_PART_NAME].start, file->parts[PFA_PART_EXT].end);
  return PFA_E_NO_ERROR;
}

// ---- Comparing

int32_t pfa_part_compare_text(const pfa* file, int32_t part, const char16_t* text, int32_t length) {
  return compare(textOf(file, part), viewOf(text, length));
}

int32_t pfa_part_compare_text_nocase(const pfa* file, int32_t part, const char16_t* text,
                                     int32_t length) {
  return compareNoCase(textOf(file, part), viewOf(text, length));
}

int32_t pfa_part_compare(const pfa* a, const pfa* b, int32_t part) {
  // The second record is compared with the first, so the result is positive if the part of `b` is
  // longer.
  return compare(textOf(b, part), textOf(a, part));
}

int32_t pfa_part_compare_nocase(const pfa* a, const pfa* b, int32_t part) {
  return compareNoCase(textOf(b, part), textOf(a, part));
}

// An empty part of `a` is a prefix of whatever `b` has, even of an empty part.
bool pfa_part_is_prefix(const pfa* a, const pfa* b, int32_t part) {
  return textOf(b, part).starts_with(textOf(a, part));
}

bool pfa_same_name_ext(const pfa* a, const pfa* b) {
  // The validity checks are needed because the parts of two invalid records would both be empty
  // and so compare as equal.
  return pfa_is_valid(a) && pfa_is_valid(b) && !pfa_part_compare_nocase(a, b, PFA_PART_NAME) &&
         !pfa_part_compare_nocase(a, b, PFA_PART_EXT);
}

bool pfa_part_contains(const pfa* file, const char16_t* text, int32_t part) {
  if (!text || !*text || !pfa_has_part(file, part)) return false;
  // The search needs the length of the part, since the next part follows directly without a zero
  // between them.
  return wstr_find_bounded(file->text + file->parts[part].start, text, pfa_part_len(file, part));
}
