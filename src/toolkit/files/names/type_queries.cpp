/*
 * Answers questions about an object type from its row in the type table, which search_by_type
 * returns for a number. The name rules combine the row's flags and limit with the long-name mode.
 * File patterns are built from the extension by patternOf and filterOf, and the two write helpers
 * then copy them to the caller's buffer and choose the result code. Questions about models of
 * other systems skip the table and compare the type with fixed numbers. Two functions return text
 * in a buffer of the thread, which their next call overwrites.
 */
#include "toolkit/files/names/type_queries.h"

#include <algorithm>
#include <cstring>
#include <string>

#include "platform/plat/text.h"
#include "toolkit/editing/case.h"
#include "toolkit/names/rules.h"
#include "toolkit/text/convert.h"
#include "toolkit/text/wide.h"

// ---- The row's fields

bool obj_type_exists(int32_t type) { return search_by_type(type)->type != OBJ_TYPE_ALL; }
const char* obj_type_ext(int32_t type) { return search_by_type(type)->ext; }
const char* obj_type_desc(int32_t type) { return search_by_type(type)->desc; }
int32_t obj_type_class_code(int32_t type) { return search_by_type(type)->class_code; }
int32_t obj_type_namelist_id(int32_t type) { return search_by_type(type)->namelist_id; }
int32_t obj_type_alt_code(int32_t type) { return search_by_type(type)->alt_type_code; }

const char* obj_type_icon(int32_t type, bool isGeneral) {
  const char* const icon = search_by_type(type)->icon;
  // An empty icon name counts as missing only with `isGeneral`; otherwise the row's value is
  // returned as it is.
  if (!isGeneral || (icon && *icon)) return icon;
  return obj_type_has_flag(type, OBJ_TYPE_FOREIGN) ? "generic_nonzok" : "generic_zok";
}

bool obj_type_has_flag(int32_t type, objTypeFlag flag) {
  return (search_by_type(type)->flags & flag) != 0;
}

bool obj_type_get_ext(int32_t type, char16_t* buffer) {
  if (!buffer) return false;
  // The buffer is filled before the type is checked, so it is overwritten even when the result is
  // false.
  str_to_wstr(buffer, obj_type_ext(type));
  return obj_type_exists(type);
}

const char16_t* obj_type_wext(int32_t type) {
  static thread_local char16_t ext[STR_LEN];
  return str_to_wstr(ext, obj_type_ext(type));
}

// ---- Rules for names

int32_t obj_type_name_len_limit(int32_t type) {
  // While long names are on for a model type, the limit in its row is ignored.
  return obj_type_long_name_mode(type) ? max_model_name_len()
                                       : search_by_type(type)->name_len_limit;
}

bool obj_type_long_name_mode(int32_t type) {
  const bool isModel =
      type == OBJ_TYPE_ASSEMBLY || type == OBJ_TYPE_PART || type == OBJ_TYPE_DRAWING;
  return isModel && long_model_name_mode();
}

bool obj_type_free_names(int32_t type) {
  return obj_type_has_flag(type, OBJ_TYPE_FREE_NAMES) || obj_type_long_name_mode(type);
}

bool obj_type_keeps_case(int32_t type) { return !obj_type_has_flag(type, OBJ_TYPE_FOLDS_CASE); }

bool obj_type_allows_instance_names(int32_t type) {
  return obj_type_has_flag(type, OBJ_TYPE_INSTANCES);
}

bool obj_type_takes_length(int32_t type, int32_t length) {
  // The limit matters only from 32 characters on, and is exclusive. With a limit of 20, a length
  // of 31 still passes; with a limit of 40, 39 passes and 40 doesn't.
  return length < 32 || length < obj_type_name_len_limit(type);
}

// ---- Patterns

namespace {

// Builds the pattern in lower case, whatever the case in the table. The last star also matches a
// version, as in a.prt.3.
std::string patternOf(int32_t type, bool isShared) {
  std::string ext = btkToCase(obj_type_ext(type), BTK_CASE_LOWER);
  // This must come before the shortening below, because pop_back needs at least one letter.
  if (ext.empty()) return "";
  if (isShared && obj_type_has_flag(type, OBJ_TYPE_NOT_BY_EXT)) ext.pop_back();
  return "*." + ext + "*";
}

std::string filterOf(int32_t type, bool isShared) {
  const std::string pattern = patternOf(type, isShared);
  if (type != OBJ_TYPE_MANUFACTURING) return pattern;
  // The comma separates alternatives. `isShared` is applied to each type by its own flag, so one
  // extension may be shortened while the other stays whole.
  return patternOf(OBJ_TYPE_ASSEMBLY, isShared) + "," + pattern;
}

int32_t write(const std::string& pattern, char* buffer) {
  if (!buffer) return 0;
  // The copy has no bound, so the buffer needs room for the whole pattern and its final zero. An
  // empty pattern empties the buffer.
  strcpy(buffer, pattern.c_str());
  return !pattern.empty();
}

int32_t write(int32_t type, const std::string& pattern, char16_t* buffer, int32_t size) {
  if (size < 1 || size > STR_LEN) return 0;
  const std::u16string text = pattern.empty() && type > 0 ? u"/|/" : plat::ToUtf16(pattern);
  // copy returns the number of characters written, which is where the final zero belongs. A longer
  // pattern is cut: with size 4, *.prt* becomes *.p, and the result is still 1.
  buffer[text.copy(buffer, size - 1)] = 0;
  return 1;
}

}  // namespace

int32_t obj_type_pattern(int32_t type, char* buffer, bool isShared) {
  return write(patternOf(type, isShared), buffer);
}
int32_t obj_type_filter_pattern(int32_t type, char* buffer, bool isShared) {
  return write(filterOf(type, isShared), buffer);
}
int32_t obj_type_wpattern(int32_t type, char16_t* buffer, int32_t size) {
  return write(type, patternOf(type, false), buffer, size);
}
int32_t obj_type_filter_wpattern(int32_t type, char16_t* buffer, int32_t size) {
  return write(type, filterOf(type, false), buffer, size);
}

const char* obj_types_glob(const int32_t* types, int32_t count) {
  static thread_local char glob[STR_LEN];
  std::string text;
  for (int32_t i = 0; i < count; i++) {
    text += (i ? ",." : ".") + std::string(obj_type_ext(types[i]));
  }
  // One type needs no braces: PRT alone gives *.PRT*, while PRT and ASM give *{.PRT,.ASM}*.
  text = count == 1 ? "*" + text + "*" : "*{" + text + "}*";
  if (text.size() >= sizeof(glob)) text.clear();  // a pattern that is cut would match other files
  return strcpy(glob, text.c_str());
}

// ---- Models of other systems

namespace {

// Each type in kParts or kAssemblies must also be in kModels. 872 is in both of the shorter lists
// and 738 in neither, so foreign_model_host_type can't decide for these two.
constexpr int32_t kModels[] = {1013, 1014, 1015, 819, 886, 890, 872, 737, 740, 738, 881, 882};
constexpr int32_t kParts[] = {1013, 1015, 886, 872, 740, 881};
constexpr int32_t kAssemblies[] = {1014, 819, 890, 872, 737, 882};

// The length is deduced from the array, so it follows when a list changes. The caller gets a
// pointer to the list itself and must not free it.
template <size_t size>
int32_t give(const int32_t (&list)[size], const int32_t** types) {
  if (!types) return -1;
  *types = list;
  return size;
}

template <size_t size>
bool holds(const int32_t (&list)[size], int32_t type) {
  return std::find(list, list + size, type) != list + size;
}

}  // namespace

int32_t foreign_model_types(const int32_t** types) { return give(kModels, types); }
int32_t foreign_part_types(const int32_t** types) { return give(kParts, types); }
int32_t foreign_assembly_types(const int32_t** types) { return give(kAssemblies, types); }

bool is_foreign_model_type(int32_t type) { return holds(kModels, type); }
bool obj_type_is_foreign_model(int32_t type) { return is_foreign_model_type(type); }
bool is_foreign_part_type(int32_t type) { return holds(kParts, type); }
bool is_foreign_assembly_type(int32_t type) { return holds(kAssemblies, type); }

int32_t foreign_model_host_type(int32_t type) {
  constexpr int32_t kUndecided = -10;
  const bool isPart = is_foreign_part_type(type);
  // The two answers are equal when the type is in both lists or in neither, and then there is no
  // single counterpart.
  if (isPart == is_foreign_assembly_type(type)) return kUndecided;
  return isPart ? OBJ_TYPE_PART : OBJ_TYPE_ASSEMBLY;
}

bool is_author5_model_type(int32_t type) { return holds({1013, 1014, 1015, 819}, type); }
bool is_author6_model_type(int32_t type) { return holds({881, 882}, type); }
bool is_author7_model_type(int32_t type) { return holds({886, 890}, type); }
bool is_author8_model_type(int32_t type) { return type == OBJ_TYPE_FOREIGN_PART; }
bool is_author11_model_type(int32_t type) { return holds({740, 737, 738}, type); }
