#include "toolkit/documents/text_variables.h"

#include <algorithm>
#include <iterator>
#include <map>

#include "platform/plat/lasting.h"
#include "toolkit/report/errors.h"
#include "toolkit/runtime/table.h"
#include "toolkit/text/convert.h"
#include "toolkit/text/copies.h"

namespace {

constexpr size_t kLongestName = 30, kLongestValue = 250;

using Variables = std::map<std::u16string, std::u16string, std::less<>>;
plat::Lasting<Variables> variables;

size_t nameLength(std::u16string_view text) {
  const auto isInName = [](char16_t c) { return c == u'_' || btk_iswalnum(c); };
  return std::find_if_not(text.begin(), text.end(), isInName) - text.begin();
}

std::u16string environmentValue(std::u16string_view name) {
  char* narrow = wstr_to_str_dup(std::u16string(name).c_str());
  const char* value = name.empty() ? nullptr : btk_getenv(narrow);
  freemem(narrow);
  return value ? wstr_of(value) : u"";
}

}  // namespace

// ---- The table

trlStatus trl_define_variable(const char16_t* name, const char16_t* value) {
  if (!name || !value || std::u16string_view(name).size() > kLongestName ||
      std::u16string_view(value).size() > kLongestValue)
    return TRL_BAD_INPUT;
  std::u16string expanded = expand_env_refs(value);
  if (expanded.size() > kLongestValue) return TRL_BAD_INPUT;
  return variables->insert_or_assign(name, std::move(expanded)).second ? TRL_DEFINED : TRL_REPLACED;
}

trlStatus trl_define_variable_line(const char16_t* text) {
  if (!text || !*text) return TRL_EMPTY;
  const char16_t* end = text + 1;
  while (*end && *end != u'}' && !btk_iswspace(*end)) end++;
  if (*end == u'}') return TRL_BAD_INPUT;
  const char16_t* value = end;
  while (*value && btk_iswspace(*value)) value++;
  const trlStatus status = trl_define_variable(std::u16string(text, end).c_str(), value);
  return status == TRL_REPLACED ? TRL_DEFINED : status;
}

const char16_t* trl_variable_lookup(std::u16string_view name) {
  const auto found = variables->find(name);
  return found == variables->end() ? nullptr : found->second.c_str();
}

std::vector<std::u16string> trl_list_variables() {
  std::vector<std::u16string> list;
  for (const auto& [name, value] : *variables) list.push_back(name + u' ' + value);
  return list;
}

// ---- References

void trl_substitute_variables(char16_t (&line)[260], int32_t number) {
  std::u16string result;
  std::u16string_view rest = line;
  while (true) {
    const size_t start = rest.find(u"${"), end = rest.find(u'}', std::min(start, rest.size()));
    if (end == rest.npos) break;
    const char16_t* value = trl_variable_lookup(rest.substr(start + 2, end - start - 2));
    result += rest.substr(0, value ? start : end + 1);
    if (value) result += value;
    rest.remove_prefix(end + 1);
  }
  result += rest;
  if (result.size() >= std::size(line)) {
    dbg_err_crash("trl_substitute_variables", "overflow in line %d, '%s'", number,
                  wstr_to_str_static(line));
    return;
  }
  *std::copy(result.begin(), result.end(), line) = u'\0';
}

std::u16string expand_env_refs(std::u16string_view text) {
  std::u16string result;
  while (true) {
    const size_t start = text.find(u'$');
    result += text.substr(0, start);
    if (start == text.npos) return result;
    text.remove_prefix(start + 1);
    const size_t length = nameLength(text);
    result += environmentValue(text.substr(0, length));
    text.remove_prefix(length);
  }
}

bool expand_env_refs_in_place(char16_t* text, int32_t room) {
  if (!text || !*text) return true;
  const std::u16string_view given = text;
  for (size_t at = given.find(u'$'); at != given.npos; at = given.find(u'$', at + 1)) {
    if (nameLength(given.substr(at + 1)) == 0) return false;
  }
  const std::u16string result = expand_env_refs(given);
  if (room <= 0 || std::max(given.size(), result.size()) >= static_cast<size_t>(room)) return false;
  *std::copy(result.begin(), result.end(), text) = u'\0';
  return true;
}
