#include <cstring>
#include <mutex>
#include <string>

#include "platform/plat/text.h"
#include "toolkit/files/names/parse.h"
#include "toolkit/runtime/table.h"

namespace {

constexpr size_t kMostBytes = 4 * kPfaRoom;  // with the terminating zero

// Replaces each $NAME by the value of that environment variable. Returns false if the result is too
// long. The variable's name ends at a separator, a '.' or a ']'. Unknown variables are left
// unchanged. Values are not searched for further variables.
bool replaceVariables(std::string* text) {
  std::string result;
  for (size_t at = 0; at < text->size();) {
    size_t end = at + 1;
    const char* value = nullptr;
    if ((*text)[at] == '$') {
      end = std::min(text->find_first_of("/\\.]", at), text->size());
      value = btk_getenv(text->substr(at + 1, end - at - 1).c_str());
    }
    result += value ? value : text->substr(at, end - at);
    at = end;
  }
  *text = result;
  return result.size() < kMostBytes;
}

bool isSeparator(char byte) { return byte == '/' || byte == '\\'; }

bool replaceHome(std::string* text) {
  if (!text->starts_with('~') || (text->size() > 1 && !isSeparator((*text)[1]))) return true;
  pfaScratch home;
  pfaLongNarrow folder;
  if (pfa_get_home_dir(&home) != 0 || pfa_get_full_name_long(&home, folder) != 0) return false;
  *text = folder + text->substr(std::min<size_t>(text->size(), 2));
  return text->size() < kMostBytes;
}

bool parseHome(pfa* home) {
  const char* const folder = btk_getenv("HOME");
  const char* const share = btk_getenv("HOMESHARE");
  const char* const drive = share ? share : btk_getenv("HOMEDRIVE");
  const char* const path = btk_getenv("HOMEPATH");
  std::string name = folder ? folder : std::string(drive ? drive : "") + (path ? path : "");
  if (name.empty()) return false;
  if (!isSeparator(name.back())) name += '\\';
  return parse_to_pfa(home, -1, name.c_str()) == 0;
}

}  // namespace

bool pfa_substitute_name(pfaText& name) {
  const std::u16string_view given = name;
  if (given.find(u'$') == given.npos && !given.starts_with(u'~')) return true;
  std::string text = plat::ToUtf8(given);
  if (!replaceVariables(&text) || !replaceHome(&text)) return false;
  const std::u16string result = plat::ToUtf16(text);
  if (result.size() >= kPfaRoom) return false;
  name[result.copy(name, kPfaRoom)] = 0;
  return true;
}

int32_t pfa_get_home_dir(pfa* file) {
  static std::mutex lock;
  static pfa home;
  static bool isKnown;
  const auto copyKnown = [&] {
    return isKnown ? pfa_copy_record(&home, file) : int32_t{PFA_E_ERROR};
  };
  {
    const std::lock_guard guard(lock);
    if (isKnown) return copyKnown();
  }
  pfaScratch parsed;
  const bool isParsed = parseHome(&parsed);
  const std::lock_guard guard(lock);
  if (isParsed && !isKnown) isKnown = pfa_copy_record(&parsed, &home) == 0;
  return copyKnown();
}
