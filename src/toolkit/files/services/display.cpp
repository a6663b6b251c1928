#include "toolkit/files/services/display.h"

#include <algorithm>
#include <iterator>
#include <span>
#include <string>
#include <string_view>

#include "toolkit/files/names/parse.h"
#include "toolkit/report/errors.h"

// ---- Labels

namespace {

using View = std::u16string_view;

constexpr View kEllipsis = u"...";

// Shortens a path to at most `longest` characters. Keeps as many folders as fit, first from the
// start of the path and then from its end, and writes "..." for those between them.
std::u16string shorten(View path, size_t longest) {
  const char16_t separator = path.find(u'\\') != View::npos ? u'\\' : u'/';
  size_t tail = path.rfind(separator);
  if (tail == View::npos) return std::u16string(path);
  size_t head = 0;
  auto budget = static_cast<int64_t>(longest) - static_cast<int64_t>(path.size() - tail) -
                static_cast<int64_t>(kEllipsis.size()) - 1;
  while (budget > 0 && head < tail) {
    const size_t next = path.find(separator, head + 1);
    if (next < tail && static_cast<int64_t>(next - head) <= budget) {
      budget -= static_cast<int64_t>(next - head);
      head = next;
      continue;
    }
    const size_t before = tail == 0 ? View::npos : path.rfind(separator, tail - 1);
    const bool fits =
        before != View::npos && before > head && static_cast<int64_t>(tail - before) <= budget;
    if (!fits) break;
    budget -= static_cast<int64_t>(tail - before);
    tail = before;
  }
  if (tail == head + 1) return std::u16string(path);
  std::u16string label(head == tail ? View() : path.substr(0, head + 1));
  return label.append(kEllipsis).append(path.substr(tail));
}

}  // namespace

int32_t mru_short_label(const char16_t* path, char16_t* label, int32_t longest) {
  if (!path || !label || longest < 1) {
    dbg_err_crash(__func__, "invalid input");
    return 0;
  }
  const std::u16string text = path;
  const size_t room = longest;
  if (text.size() <= room) {
    pfaGive(text, label);
    return 0;
  }
  std::u16string result = shorten(text, room);
  if (result.size() > room) {
    result.resize(room - std::min(room, kEllipsis.size()));
    // Don't leave half a character behind: some characters take two UTF-16 units.
    if (!result.empty() && (result.back() & 0xFC00) == 0xD800) result.pop_back();
    result.append(kEllipsis.substr(0, room));
  }
  pfaGive(result, label);
  return 1;
}

// ---- Groups of types

namespace {

constexpr int32_t kAll[] = {587, 588, 589, 590, 563, 591, 592, 593,
                            566, 594, 567, 583, 564, 580, 644};
constexpr int32_t kUsual[] = {587, 588, 589, 590, 563, 591, 592, 593, 566, 594, 567, 583, 564, 795};
constexpr int32_t kWithout588[] = {587, 589, 590, 563, 591, 592, 593, 566, 594, 567, 583, 564};
constexpr int32_t kFew[] = {563, 566, 644};

constexpr std::span<const int32_t> kGroups[] = {
    kAll, std::span(kUsual).first(13), kWithout588, kWithout588, kFew, kUsual};

}  // namespace

int32_t obj_type_group(int32_t group, const int32_t** types, int32_t* count) {
  constexpr int32_t kUnknown = 100;
  const bool isKnown = group >= 0 && group < std::ssize(kGroups);
  *types = isKnown ? kGroups[group].data() : nullptr;
  *count = isKnown ? static_cast<int32_t>(kGroups[group].size()) : 0;
  return isKnown ? 0 : kUnknown;
}

bool obj_type_in_group(int32_t group, int32_t type) {
  const int32_t* types;
  int32_t count;
  obj_type_group(group, &types, &count);
  return std::find(types, types + count, type) != types + count;
}
