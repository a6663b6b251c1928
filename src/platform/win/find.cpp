#include "platform/win/find.h"

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <string>
#include <vector>

#include "platform/plat/find.h"
#include "platform/plat/folder_entries.h"
#include "platform/plat/letters.h"
#include "platform/win/error.h"
#include "platform/win/paths.h"
#include "platform/win/shared.h"
#include "platform/win/texts.h"

namespace win {

// The results of a search, in one block of memory.
struct Listing {
  struct Entry {
    Facts facts;
    char name[NAME_ROOM];
  };
  size_t count;
  size_t next;  // index of the entry that FindNextFile returns next
  Entry entries[];
};

namespace {

// Returns true when a name matches a pattern. A pattern such as `name.*` also matches `name`
// without a dot.
bool matches(std::string_view pattern, const std::string& name) {
  return plat::MatchName(pattern, name) ||
         (pattern.ends_with(".*") && plat::MatchName(pattern.substr(0, pattern.size() - 2), name));
}

bool sortsBefore(const std::string& a, const std::string& b) {
  const int order = plat::CompareInAnyCase(a, b);
  return order != 0 ? order < 0 : a < b;
}

// Collects the names in a folder that match `pattern`. Returns false and sets errno when the folder
// can't be read completely.
bool listNames(const std::string& folder, std::string_view pattern,
               std::vector<std::string>* names) {
  const bool isWhole = plat::ForEachEntry(opendir(folder.c_str()), [&](const dirent& entry) {
    const std::string name = entry.d_name;
    // A name with a backslash is left out, since nobody could open it.
    if (name.find('\\') == name.npos && matches(pattern, name)) names->push_back(name);
  });
  if (isWhole) std::sort(names->begin(), names->end(), sortsBefore);
  return isWhole;
}

// Finds the names for a pattern such as `C:\models\*.prt`: stores the Linux name of the folder, and
// the names in it that match. Returns false after setting the error.
bool findNames(const std::string& pattern, std::string* folder, std::vector<std::string>* names) {
  size_t begin = pattern.find_last_of("\\/") + 1;
  if (begin == 0 && pattern.size() > 1 && pattern[1] == ':') begin = 2;
  const std::string last = pattern.substr(begin);
  if (last.find_first_of("*?") == last.npos) {
    const std::string path = fileOf(pattern.c_str());
    const size_t end = path.rfind('/') + 1;
    *folder = path.substr(0, end);
    *names = {path.substr(end)};
    return !path.empty();
  }
  *folder = begin == 0 ? "." : fileOf(pattern.substr(0, begin).c_str());
  if (folder->empty()) return false;
  *folder += '/';
  return listNames(*folder, last, names) || failFor(*folder + last);
}

// Returns the results of a search, or null after setting the error.
Listing* search(const std::string& pattern) {
  std::string folder;
  std::vector<std::string> names;
  if (!findNames(pattern, &folder, &names)) return nullptr;
  auto* listing =
      static_cast<Listing*>(calloc(1, sizeof(Listing) + names.size() * sizeof(Listing::Entry)));
  if (!listing) {
    Fail(ERROR_NO_MEMORY);
    return nullptr;
  }
  for (const std::string& name : names) {
    Listing::Entry* entry = &listing->entries[listing->count];
    if (!factsOf(folder + name, &entry->facts)) continue;  // the file has been removed meanwhile
    answerText(name, NAME_ROOM, entry->name);
    listing->count++;
  }
  if (listing->count > 0) return listing;
  free(listing);
  errno = ENOENT;
  failFor(folder);
  return nullptr;
}

template <class Character>
void give(const Listing::Entry& entry, FindData<Character>* found) {
  *found = {};
  found->attributes = entry.facts.attributes;
  found->created = entry.facts.created;
  found->accessed = entry.facts.accessed;
  found->written = entry.facts.written;
  found->sizeHigh = static_cast<uint32_t>(entry.facts.size >> 32);
  found->sizeLow = static_cast<uint32_t>(entry.facts.size);
  answerText(entry.name, NAME_ROOM, found->name);
}

template <class Character>
Handle findFirst(const Character* pattern, FindData<Character>* found) {
  Listing* listing = search(narrowOf(pattern));
  if (!listing) return INVALID_HANDLE;
  give(listing->entries[listing->next++], found);
  const SharedLock lock;
  Object* object = newObject(Kind::Search);
  if (!object) {
    free(listing);
    return INVALID_HANDLE;
  }
  object->listing = listing;
  const Handle handle = newHandle(object);
  return handle == NO_HANDLE ? INVALID_HANDLE : handle;
}

template <class Character>
bool findNext(Handle search, FindData<Character>* found) {
  const SharedLock lock;
  Object* object = find(search, Kind::Search);
  if (!object) return false;
  Listing* listing = object->listing;
  if (listing->next == listing->count) return Fail(ERROR_NO_MORE_FILES);
  give(listing->entries[listing->next++], found);
  return true;
}

}  // namespace

Handle FindFirstFileA(const char* pattern, FindData<char>* found) {
  return findFirst(pattern, found);
}
Handle FindFirstFileW(const char16_t* pattern, FindData<char16_t>* found) {
  return findFirst(pattern, found);
}

bool FindNextFileA(Handle search, FindData<char>* found) { return findNext(search, found); }
bool FindNextFileW(Handle search, FindData<char16_t>* found) { return findNext(search, found); }

bool FindClose(Handle search) {
  const SharedLock lock;
  return find(search, Kind::Search) && drop(search);
}

}  // namespace win
