/*
 * Registers texts together with their origin and gives callers a copy that starts with an
 * invisible tag, from which the origin can be found again. A sorted set finds texts that are
 * already registered, and a vector leads from the number in the tag to the entry. Entries are
 * never removed here, so numbers keep their meaning. Unless TEXT_ORIGIN_TRACKING is set, nothing
 * is registered and texts pass through unchanged.
 */
#include "toolkit/documents/text_origin.h"

#include <optional>
#include <set>
#include <string>
#include <tuple>
#include <vector>

#include "platform/plat/lasting.h"
#include "toolkit/report/errors.h"
#include "toolkit/runtime/table.h"

namespace {

// The invisible character at the start of a registered text: text number n begins with the
// character U+10000 + n, which takes two UTF-16 units.
constexpr char16_t kHigh = 0xD800, kLow = 0xDC00, kSurrogateMask = 0xFC00;
constexpr size_t kTagLength = 2;

// Elements of a set are const, so the fields that are filled after insertion are mutable. Neither
// is part of the key, so filling them can't disturb the order.
struct Registration {
  std::u16string text;  // including the invisible character
  int32_t kind;
  // Own copies of the caller's strings. A missing detail stays distinct from an empty one.
  std::optional<std::string> details[2];
  int64_t number;
  mutable int32_t place = 0;
  mutable textOrigin origin = {};  // the record that callers get

  // Leaves out the tag, because the number isn't known yet when an equal entry is searched for.
  auto key() const {
    return std::tuple(std::u16string_view(text).substr(kTagLength), kind,
                      std::tie(details[0], details[1], number));
  }
  bool operator<(const Registration& other) const { return key() < other.key(); }
};

struct Registrations {
  std::set<Registration> sorted;  // the addresses of its elements never change
  std::vector<const Registration*> byNumber;
};

plat::Lasting<Registrations> registrations;

Registration makeRegistration(const char16_t* text, const textOrigin& origin) {
  // Reserves two units for the tag, which is filled in only if the text turns out to be new.
  Registration made{std::u16string(kTagLength, u'\0') + text, origin.kind, {}, 0};
  // The kind decides which fields of the origin count. The others are left out, so their contents
  // can't make two equal origins differ.
  const int32_t count = origin.kind == 0                                           ? 2
                        : origin.kind == 1 || origin.kind == 3 || origin.kind == 4 ? 1
                                                                                   : 0;
  for (int32_t i = 0; i < count; i++) {
    if (origin.details[i]) made.details[i] = origin.details[i];
  }
  if (origin.kind == 2) made.number = origin.number;
  return made;
}

// Texts that were registered with their origin begin with an invisible character, which stands for
// the number of the text. Returns that number, or TEXT_ORIGIN_NONE if the text begins with another
// character.
int32_t readTag(const char16_t* text) {
  // An empty text fails the first comparison, so the unit behind its terminating null is never
  // read.
  if ((text[0] & kSurrogateMask) != kHigh || (text[1] & kSurrogateMask) != kLow)
    return TEXT_ORIGIN_NONE;
  // Number 1025 is stored as 0xD801 0xDC01, which gives 1 << 10 | 1 = 1025 again.
  return (text[0] - kHigh) << 10 | (text[1] - kLow);
}

}  // namespace

bool text_origin_tracking_enabled() {
  // Read once, so a later change of the setting has no effect.
  static const bool isEnabled = btk_getenv("TEXT_ORIGIN_TRACKING");
  return isEnabled;
}

int32_t text_origin_track(const char16_t** text, const textOrigin& origin) {
  if (!text_origin_tracking_enabled() || !text || !*text || !**text) return TEXT_ORIGIN_NONE;
  auto& [sorted, byNumber] = *registrations;
  // A text that already carries a tag is registered without it, so tags don't pile up, and the
  // same origin gives the same number again.
  Registration made = makeRegistration(text_origin_skip_tag(*text), origin);
  auto found = sorted.find(made);
  if (found == sorted.end()) {
    const auto place = static_cast<int32_t>(byNumber.size());
    // This number means that there is no origin, so it can't be given to a text.
    if (place == TEXT_ORIGIN_NONE) {
      dbg_err_crash("text_origin_track", "Database is full");
      return TEXT_ORIGIN_NONE;
    }
    made.text[0] = static_cast<char16_t>(kHigh | place >> 10);
    made.text[1] = static_cast<char16_t>(kLow | (place & 0x3FF));
    found = sorted.insert(std::move(made)).first;
    found->place = place;
    const auto textOf = [](const auto& detail) { return detail ? detail->c_str() : nullptr; };
    // The pointers are taken only now, because moving a short string into the set can change the
    // address of its characters.
    found->origin = {
        found->kind, {textOf(found->details[0]), textOf(found->details[1])}, found->number};
    byNumber.push_back(&*found);
  }
  *text = found->text.c_str();
  return found->place;
}

const textOrigin* text_origin_get(int32_t number, const char16_t** text) {
  // Cleared first, so the caller gets null whenever the number isn't found.
  if (text) *text = nullptr;
  if (!text_origin_tracking_enabled()) return nullptr;
  const auto& byNumber = registrations->byNumber;
  if (number < 0 || static_cast<size_t>(number) >= byNumber.size()) return nullptr;
  if (text) *text = byNumber[number]->text.c_str() + kTagLength;
  return &byNumber[number]->origin;
}

const textOrigin* text_origin_of(const char16_t* text, int32_t* number) {
  // An ordinary character beyond U+FFFF also reads as a number. It counts as a tag only if that
  // number is registered, so `number` can be set although the result is null.
  const int32_t read = text && text_origin_tracking_enabled() ? readTag(text) : TEXT_ORIGIN_NONE;
  if (number) *number = read;
  return text_origin_get(read, nullptr);
}

// Tests each position with text_origin_of, so a character such as U+1F600 stops the search only if
// number 0xF600 is registered.
const char16_t* text_origin_find_tag(const char16_t* text) {
  if (!text || !text_origin_tracking_enabled()) return nullptr;
  while (*text && !text_origin_of(text, nullptr)) text++;
  return *text ? text : nullptr;
}

const char16_t* text_origin_skip_tag(const char16_t* text) {
  // Null and texts without a registered tag come back unchanged.
  return text_origin_of(text, nullptr) ? text + kTagLength : text;
}
