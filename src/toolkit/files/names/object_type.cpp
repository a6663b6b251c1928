#include "toolkit/files/object_type.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <deque>
#include <mutex>
#include <set>
#include <string>
#include <vector>

#include "toolkit/core/cleanup.h"
#include "toolkit/editing/case.h"
#include "toolkit/files/names/type_table.h"
#include "toolkit/memory/array.h"
#include "toolkit/report/errors.h"
#include "toolkit/text/convert.h"
#include "toolkit/text/wide.h"

namespace {

obj_type rows[] = {
#define OBJ_TYPE(number, ext, desc, limit, classCode, nameList, icon, other, author, flags) \
  {number, ext, desc, limit, classCode, nameList, icon, other, author, flags, 0},
#define FOREIGN_TYPE(number, ext, desc, limit, author, flags) \
  OBJ_TYPE(number, ext, desc, limit, -1, -1, nullptr, 0, author, flags)
#define OPEN_TYPE(number, ext, desc) \
  OBJ_TYPE(number, ext, desc, 260, -1, -1, nullptr, 0, 0, OBJ_TYPE_FREE_NAMES)
#include "toolkit/files/names/object_types.inc"
#undef OPEN_TYPE
#undef FOREIGN_TYPE
#undef OBJ_TYPE
};
constexpr int32_t kBeforeRegistered = 750000;

struct Table {
  std::vector<obj_type*> byNumber, byExt;
  std::deque<obj_type> registered;
  std::set<std::string> texts;  // keeps the texts of types that were registered or changed
  bool isRelaxed = false;

  Table() {
    for (obj_type& row : rows) {
      byNumber.push_back(&row);
      if (*row.ext || row.type == OBJ_TYPE_ALL) byExt.push_back(&row);
    }
    sort();
    for (obj_type& row : rows) {
      const int32_t owner = *row.ext ? ownerOf(row.ext) : row.type;
      row.primary_type = row.flags & OBJ_TYPE_NOT_BY_EXT ? row.type : owner;
    }
  }
  ~Table() {
    for (obj_type& row : rows) {  // other code may still read the rows after this
      if (row.flags & OBJ_TYPE_OWNS_EXT) row.ext = "";
      if (row.flags & OBJ_TYPE_OWNS_DESC) row.desc = "";
    }
  }

  // Several types can have the same extension. Returns a value by which they are sorted: built-in
  // types come first, in the order of their table, then those that were registered later.
  static std::pair<bool, int64_t> rank(const obj_type* type) {
    const bool isRegistered = type->type > kBeforeRegistered;
    return {isRegistered, isRegistered ? type->type : type - rows};
  }

  void sort() {
    std::sort(byNumber.begin(), byNumber.end(),
              [](const obj_type* a, const obj_type* b) { return a->type < b->type; });
    std::sort(byExt.begin(), byExt.end(), [](const obj_type* a, const obj_type* b) {
      const int order = strcmp(a->ext, b->ext);
      return order ? order < 0 : rank(a) < rank(b);
    });
  }

  int32_t ownerOf(const std::string& ext) const {
    const auto at =
        std::lower_bound(byExt.begin(), byExt.end(), ext,
                         [](const obj_type* row, const std::string& e) { return row->ext < e; });
    return at != byExt.end() && (*at)->ext == ext ? (*at)->type : int32_t{OBJ_TYPE_NO_SUCH_EXT};
  }

  const char* keep(std::string text) { return texts.insert(std::move(text)).first->c_str(); }
};

// The table of all object types. Null before the first use, and after the toolkit was unloaded.
constinit std::atomic<Table*> made = nullptr;

Table& table() {
  if (Table* const known = made) return *known;
  static std::mutex lock;  // so that only one thread completes the rows
  const std::lock_guard guard(lock);
  if (!made) {
    made = new Table;
    btk_module_register_object([](void*) { delete made.exchange(nullptr); }, nullptr);
  }
  return *made;
}

obj_type* find(int32_t type) {
  const auto& types = table().byNumber;
  const auto at = std::lower_bound(types.begin(), types.end(), type,
                                   [](const obj_type* row, int32_t n) { return row->type < n; });
  return at != types.end() && (*at)->type == type ? *at : nullptr;
}

std::string toUpper(std::string text) {
  const bool isAscii = std::all_of(text.begin(), text.end(), [](char c) { return c >= 0; });
  if (!isAscii) return btkToCase(text.c_str(), BTK_CASE_UPPER);
  for (char& c : text) {
    if ('a' <= c && c <= 'z') c -= 'a' - 'A';
  }
  return text;
}

bool isUnknownExt(int32_t type) { return type == OBJ_TYPE_ALL || type == OBJ_TYPE_NO_SUCH_EXT; }

template <class Field>
int32_t verify(const char* routine, const char* format, obj_type_expected* expected, Field field) {
  for (const obj_type* type : table().byNumber) {
    const int32_t wanted = expected(type->type);
    if (wanted != type->*field) {
      dbg_err_crash(routine, format, wanted, type->*field, type->type);
    }
  }
  return 1;
}

}  // namespace

const obj_type* search_by_type(int32_t type) {
  const obj_type* found = find(type);
  return found ? found : &rows[std::size(rows) - 1];
}

// ---- Finding types

int32_t obj_type_from_narrow_ext(const char* ext) {
  if (!ext) return OBJ_TYPE_NO_SUCH_EXT;
  if (!*ext) return OBJ_TYPE_ALL;
  return table().ownerOf(toUpper(ext));
}

int32_t obj_type_from_ext(const char16_t* ext) {
  char narrow[4 * STR_LEN];
  if (!ext || wstrlen(ext) >= STR_LEN) return OBJ_TYPE_NO_SUCH_EXT;
  return obj_type_from_narrow_ext(wstr_to_str(narrow, ext));
}

bool obj_type_ext_known(const char16_t* ext) { return !isUnknownExt(obj_type_from_ext(ext)); }

int32_t obj_type_from_class_code(int32_t code) {
  for (const obj_type* type : table().byNumber) {
    if (type->class_code == code) return type->type;
  }
  return OBJ_TYPE_ALL;
}

int32_t obj_type_from_desc(const char* desc) {
  for (const obj_type* type : table().byNumber) {
    if (ascii_stricmp(type->desc, desc) == 0) return type->type;
  }
  return OBJ_TYPE_ALL;
}

bool obj_type_is_registered(int32_t type) { return type >= kBeforeRegistered && find(type); }

int32_t obj_type_primary(int32_t type) { return search_by_type(type)->primary_type; }

int32_t list_obj_types(int32_t** types) {
  const auto& all = table().byExt;
  if (types) {
    *types = static_cast<int32_t*>(getmem(static_cast<uint32_t>(all.size() * sizeof(int32_t))));
    for (size_t i = 0; *types && i < all.size(); i++) (*types)[i] = all[i]->type;
  }
  return static_cast<int32_t>(all.size());
}

int32_t obj_type_foreign_list(int32_t** types) {
  constexpr int32_t kAnyForeignModel = 826;
  if (!types) return -1;
  *types = nullptr;
  xar_append(types, kAnyForeignModel);
  for (const obj_type* type : table().byNumber) {
    if (type->flags & OBJ_TYPE_FOREIGN) xar_append(types, type->type);
  }
  return xar_count(types);
}

// ---- Changing the table

int32_t add_obj_type(const char16_t* ext, const char16_t* desc, bool isForeign) {
  if (!ext || !*ext || !desc) {
    dbg_err_info("add_obj_type", "invalid input");
    return -1;
  }
  char narrow[STR_LEN];
  if (wstr_to_str_buf(ext, narrow, sizeof(narrow)) != BTK_TEXT_FITS) {
    dbg_err_crash("add_obj_type", "string conversion failed");
    return -1;
  }
  if (obj_type_from_narrow_ext(narrow) != OBJ_TYPE_NO_SUCH_EXT) {
    dbg_err_info("add_obj_type", "extension %s in use", narrow);
    return -1;
  }
  Table& all = table();
  const int32_t number = kBeforeRegistered + static_cast<int32_t>(all.registered.size()) + 1;
  uint32_t flags = OBJ_TYPE_OWNS_DESC | OBJ_TYPE_FLAG_80 | OBJ_TYPE_OWNS_EXT | OBJ_TYPE_FREE_NAMES;
  if (isForeign) flags |= OBJ_TYPE_FOREIGN;
  char* const description = wstr_to_str_dup(desc);
  all.registered.push_back({number, all.keep(toUpper(narrow)), all.keep(description), 260, -1, -1,
                            nullptr, 0, 0, flags, number});
  freemem(description);
  all.byNumber.push_back(&all.registered.back());
  all.byExt.push_back(&all.registered.back());
  all.sort();
  return number;
}

int32_t set_obj_type_ext(int32_t type, const char* ext, const char* desc, bool clearsFlag) {
  obj_type* const row = ext ? find(type) : nullptr;
  if (!row) return 0;
  const int32_t owner = obj_type_from_narrow_ext(ext);
  row->ext = table().keep(toUpper(ext));
  row->flags |= OBJ_TYPE_OWNS_EXT;
  if (desc) {
    row->desc = table().keep(desc);
    row->flags |= OBJ_TYPE_OWNS_DESC | OBJ_TYPE_FLAG_80;
    if (clearsFlag) row->flags &= ~OBJ_TYPE_FLAG_80;
  }
  row->primary_type = isUnknownExt(owner) ? type : owner;
  table().sort();
  return 0;
}

bool obj_type_set_foreign(int32_t type, bool isForeign) {
  obj_type* const row = find(type);
  if (!row || isForeign == ((row->flags & OBJ_TYPE_FOREIGN) != 0)) return false;
  row->flags ^= OBJ_TYPE_FOREIGN;
  return true;
}

void obj_types_relax_names() {
  if (table().isRelaxed) return;
  for (obj_type* type : table().byNumber) {
    if (type->namelist_id != -1) continue;
    type->flags = (type->flags | OBJ_TYPE_FREE_NAMES) & ~OBJ_TYPE_FOLDS_CASE;
    type->name_len_limit = 260;
  }
  table().isRelaxed = true;
}

bool non_tarn_names_relaxed() { return table().isRelaxed; }

// ---- Checks and walks

int32_t obj_type_verify_namelist_ids(obj_type_expected* expected) {
  return verify("obj_type_verify_namelist_ids", "namelist %d != %d for type %d", expected,
                &obj_type::namelist_id);
}

int32_t obj_type_verify_alt_types(obj_type_expected* expected) {
  return verify("obj_type_verify_alt_types", "expected other type %d, not %d, for type %d",
                expected, &obj_type::alt_type_code);
}

int32_t obj_types_for_each_icon(obj_type_icon_visitor* visitor, void* argument) {
  int32_t count = 0;
  for (const obj_type* type : table().byNumber) {
    if (type->icon && *type->icon && visitor(type->type, type->icon, type->desc, argument)) count++;
  }
  return count;
}
