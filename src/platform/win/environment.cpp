#include <algorithm>
#include <cstring>
#include <optional>
#include <string>

#include "platform/plat/ascii.h"
#include "platform/plat/env.h"
#include "platform/plat/growing_list.h"
#include "platform/plat/module.h"
#include "platform/plat/path.h"
#include "platform/plat/text.h"
#include "platform/win/crt.h"
#include "platform/win/error.h"
#include "platform/win/system.h"
#include "platform/win/texts.h"
#include "platform/win/variables.h"

namespace win {
namespace {

// Environment variables that callers of platform/win expect, but that Linux usually doesn't set.
constexpr const char* kExpected[] = {"TEMP", "TMP", "COMSPEC", "HOMEDRIVE", "HOMEPATH"};

// Variables of Linux programs whose value is a list of folders. Linux separates the folders by ':',
// callers of platform/win expect ';'.
constexpr const char* kFolderLists[] = {"PATH", "LD_LIBRARY_PATH", "PYTHONPATH", "CLASSPATH"};
// The endings of other names, such as MANPATH, whose value may be a list of folders. The value is
// taken as a list if all its elements are full paths.
constexpr const char* kListEndings[] = {"PATH", "DIRS"};

std::optional<std::string> expectedValue(const std::string& name) {
  if (name == "COMSPEC") return "/bin/sh";
  if ((name == "TEMP" || name == "TMP") && !plat::GetEnv("TEMP") && !plat::GetEnv("TMP")) {
    return plat::TempFolder();
  }
  const char* home = plat::GetEnv("HOME");
  if (home && name == "HOMEDRIVE") return "C:";
  if (home && name == "HOMEPATH") return windowsName(home).substr(2);
  return {};
}

std::string nameIn(const std::string& assignment) {
  return assignment.substr(0, assignment.find('='));
}

bool isEqual(const std::string& a, const std::string& b) { return plat::IsSameIgnoringCase(a, b); }

// If `name` is one of kFolderLists except for case, returns it in the spelling that Linux uses,
// else null.
const char* findFolderList(const std::string& name) {
  const auto* found = std::find_if(std::begin(kFolderLists), std::end(kFolderLists),
                                   [&](const char* known) { return isEqual(known, name); });
  return found == std::end(kFolderLists) ? nullptr : *found;
}

bool mayBeFolderList(const std::string& name) {
  if (isEqual(name, "HOMEPATH")) return false;
  return std::any_of(std::begin(kListEndings), std::end(kListEndings), [&](const char* ending) {
    return name.size() >= strlen(ending) &&
           isEqual(name.substr(name.size() - strlen(ending)), ending);
  });
}

bool isFullPath(const std::string& path) {
  const size_t root = path.size() > 2 && path[1] == ':' ? 2 : 0;
  return path[root] == '/' || path[root] == '\\';
}

// Splits a list. Empty elements are kept, since programs give them a meaning, such
// as a default folder.
std::vector<std::string> elementsOf(const std::string& list, char separator) {
  std::vector<std::string> elements(1);
  for (const char c : list) {
    if (c == separator) {
      elements.emplace_back();
    } else {
      elements.back() += c;
    }
  }
  return elements;
}

bool areFullPaths(const std::vector<std::string>& elements) {
  return std::all_of(elements.begin(), elements.end(), [](const std::string& element) {
    return element.empty() || isFullPath(element);
  });
}

// Returns a variable's value in the form that callers of platform/win expect: the folders in a list
// are separated by ';', not by ':'.
std::string callersValue(const std::string& name, std::string value) {
  if (findFolderList(name) || (mayBeFolderList(name) && areFullPaths(elementsOf(value, ':')))) {
    std::replace(value.begin(), value.end(), ':', ';');
  }
  return value;
}

// Finds a variable whose name may differ from `name` in case, and returns its spelling. Returns
// `name` when there is no such variable.
std::string spellingOf(const std::string& name) {
  if (plat::FindEnv(name.c_str())) return name;
  for (const std::string& entry : plat::Environment()) {
    if (isEqual(nameIn(entry), name)) return nameIn(entry);
  }
  const auto* expected = std::find_if(std::begin(kExpected), std::end(kExpected),
                                      [&](const char* known) { return isEqual(known, name); });
  return expected == std::end(kExpected) ? name : *expected;
}

std::optional<std::string> valueOf(const std::string& givenName) {
  const std::string name = spellingOf(givenName);
  const char* found = plat::FindEnv(name.c_str());
  const auto expected = found && *found ? std::nullopt : expectedValue(name);
  if (expected || !found) return expected;
  return callersValue(name, found);
}

// A text that was returned to a caller. The caller may keep the pointer, so the text stays valid
// until the module is unloaded.
template <class Character>
struct Answer {
  std::basic_string<Character> text;
  Answer* next;
};
template <class Character>
constinit std::atomic<Answer<Character>*> answers{nullptr};

template <class Character>
Character* keep(const std::optional<std::string>& text) {
  if (!text) return nullptr;
  return plat::KeepEntry(&answers<Character>, textOf<Character>(*text))->text.data();
}

// Frees the values of environment variables that were returned to callers, when the module is
// unloaded. The module's other code may use them until its end, so the priority 101 makes this
// destructor run last.
__attribute__((destructor(101))) void freeAnswers() {
  if (plat::IsProcessExiting()) return;
  plat::FreeEntries(&answers<char>);
  plat::FreeEntries(&answers<char16_t>);
}

std::string expanded(const std::string& text) {
  std::string result;
  for (size_t at = 0;;) {
    const size_t begin = text.find('%', at);
    const size_t end = begin == text.npos ? text.npos : text.find('%', begin + 1);
    if (end == text.npos) return result + text.substr(at);
    result += text.substr(at, begin - at);
    const auto value = valueOf(text.substr(begin + 1, end - begin - 1));
    result += value ? *value : text.substr(begin, end - begin);
    at = value ? end + 1 : end;  // the second percent sign may begin another name
  }
}

template <class Character>
uint32_t expand(const Character* text, Character* result, uint32_t room) {
  const std::string all = expanded(narrowOf(text));
  answerText(all, room, result);
  return static_cast<uint32_t>(textOf<Character>(all).size()) + 1;
}

}  // namespace

std::string linuxVariable(const std::string& assignment) {
  const std::string name = nameIn(assignment);
  if (name.size() == assignment.size()) return assignment;
  const std::vector<std::string> elements = elementsOf(assignment.substr(name.size() + 1), ';');
  const char* known = findFolderList(name);
  if (!known && !(mayBeFolderList(name) && areFullPaths(elements))) return assignment;
  std::string folders;
  for (const std::string& folder : elements) {
    const std::string path = plat::LinuxPath(folder);  // "" for a folder on another drive
    if (!path.empty() || (!known && folder.empty())) folders += ":" + path;
  }
  if (!known && folders.empty()) return assignment;
  return (known ? known : name) + "=" + folders.substr(std::min<size_t>(folders.size(), 1));
}

const char* GetEnvironmentVariable(const char* name) {
  const char* value = getenv(name);
  if (!value) SetLastError(ERROR_NO_VARIABLE);
  return value;
}

std::vector<std::string> GetEnvironmentStrings() {
  std::vector<std::string> all = plat::Environment();
  for (std::string& entry : all) {
    const std::string name = nameIn(entry);
    if (name.size() < entry.size()) {
      entry.replace(name.size() + 1, entry.npos, callersValue(name, entry.substr(name.size() + 1)));
    }
  }
  for (const std::string name : kExpected) {
    if (plat::GetEnv(name.c_str())) continue;
    if (const auto value = expectedValue(name)) all.push_back(name + "=" + *value);
  }
  return all;
}

uint32_t ExpandEnvironmentStringsA(const char* text, char* result, uint32_t room) {
  return expand(text, result, room);
}
uint32_t ExpandEnvironmentStringsW(const char16_t* text, char16_t* result, uint32_t room) {
  return expand(text, result, room);
}

char* getenv(const char* name) { return keep<char>(valueOf(narrowOf(name))); }
char16_t* wgetenv(const char16_t* name) { return keep<char16_t>(valueOf(narrowOf(name))); }

int putenv(const char* assignment) {
  const std::string text = linuxVariable(narrowOf(assignment));
  const std::string name = nameIn(text);
  return plat::PutEnv((spellingOf(name) + text.substr(name.size())).c_str()) ? 0 : -1;
}
int wputenv(const char16_t* assignment) { return putenv(narrowOf(assignment).c_str()); }

}  // namespace win
