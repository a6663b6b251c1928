#include <algorithm>

#include "toolkit/files/names/parse.h"
#include "toolkit/files/names/type_queries.h"
#include "toolkit/names/rules.h"
#include "toolkit/report/errors.h"
#include "toolkit/unicode/classes.h"

namespace {

using View = std::u16string_view;
constexpr size_t kNone = View::npos;

bool isLowerCase(View text) {
  return std::all_of(text.begin(), text.end(), [](char16_t c) { return btk_towlower(c) == c; });
}

// Determines the object type of a name that was split, and whether it is that of a variant of a
// model, such as M8<BOLT>. Files of some types have names in lower case. With `onlyLowerCase`, a
// name with upper-case letters doesn't get such a type.
void findType(pfaTail* tail, bool onlyLowerCase) {
  if (tail->name.empty() || tail->ext.empty()) return;
  pfaText ext;
  ext[tail->ext.copy(ext, kPfaRoom - 1)] = 0;
  const int32_t type = obj_type_from_ext(ext);
  if (type == OBJ_TYPE_NO_SUCH_EXT || type == OBJ_TYPE_ALL || type == OBJ_TYPE_DIR) return;

  View instance, generic;
  tail->isInstance = obj_type_allows_instance_names(type) &&
                     pfaSplitFamily(tail->name, &instance, &generic) && !instance.empty();
  if (!tail->isInstance) {
    if (!obj_type_takes_length(type, static_cast<int32_t>(tail->name.size()))) return;
    if (!obj_type_free_names(type)) {
      const bool isFolded = onlyLowerCase && !obj_type_keeps_case(type) &&
                            !(isLowerCase(tail->name) && isLowerCase(tail->ext));
      pfaText name;
      name[tail->name.copy(name, kPfaRoom - 1)] = 0;
      if (isFolded || name_has_invalid_char_cur(name)) return;
    }
  }
  tail->objectType = type;
}

// The positions of the characters at which a name is split. `bar` is that of the '|' before a
// version that is a text. Two '|' in a row belong to the name, and so does every later one.
struct Marks {
  size_t bar = kNone, dot = kNone, dotBefore = kNone;
};

Marks findMarks(View tail) {
  Marks marks;
  bool hasIteration = true;
  for (size_t i = 0; i < tail.size(); i++) {
    if (tail[i] == u'.' && i > 0 && marks.bar == kNone) {
      marks.dotBefore = marks.dot;
      marks.dot = i;
    } else if (tail[i] == u'|' && hasIteration) {
      if (tail.substr(i + 1).starts_with(u'|')) {
        hasIteration = false;
        marks.bar = kNone;
        i++;
      } else {
        if (marks.bar != kNone) dbg_err_crash("parse_name_ext_vers", "not expecting two");
        marks.bar = i;
      }
    }
  }
  return marks;
}

}  // namespace

int16_t pfaVersionOfText(View text) {
  const bool isNegative = text.starts_with(u'-');
  if (isNegative) text.remove_prefix(1);
  if (text.empty() || text[0] == u'0' || text.size() > 5) return 0;
  int32_t value = 0;
  for (const char16_t unit : text) {
    if (unit < u'0' || unit > u'9') return 0;
    value = value * 10 + (unit - u'0');
  }
  if (isNegative) value = -value;
  return value == static_cast<int16_t>(value) ? static_cast<int16_t>(value) : 0;
}

bool pfaSplitFamily(View name, View* instance, View* generic) {
  *instance = View();
  *generic = name;
  const size_t open = name.find(u'<');
  if (open == kNone || name.find(u'>', open) != name.size() - 1) return false;
  *instance = name.substr(0, open);
  *generic = name.substr(open + 1, name.size() - open - 2);
  return true;
}

pfaTail parse_name_ext_vers(View text, bool onlyLowerCase) {
  pfaTail tail;
  Marks marks = findMarks(text);
  size_t end = text.size();  // end of name and extension
  if (marks.bar < text.size() - 1) {
    tail.iteration = text.substr(marks.bar + 1);
    end = marks.bar;
  } else if (marks.dot != kNone) {
    tail.version = pfaVersionOfText(text.substr(marks.dot + 1));
    if (tail.version != 0) {
      end = marks.dot;
      marks.dot = marks.dotBefore;
    }
  }
  const bool hasExt = marks.dot != kNone && marks.dot + 1 < end;
  tail.name = text.substr(0, hasExt ? marks.dot : end);
  if (hasExt) tail.ext = text.substr(marks.dot + 1, end - marks.dot - 1);
  findType(&tail, onlyLowerCase);
  return tail;
}

int32_t pfa_parse_filename_tail(View name, bool mayBeFolder, pfaNameParts* parts) {
  constexpr char kRoutine[] = "pfa_parse_filename_tail";
  size_t last = kNone, before = kNone, bar = kNone;
  for (size_t i = 0; i < name.size(); i++) {
    const bool isSeparator = name[i] == u'/' || name[i] == u'\\' || name[i] == u':';
    if (name[i] == u'|') {
      if (bar != kNone) dbg_err_info(kRoutine, "two pipes?");
      bar = i;
    } else if (isSeparator && bar != kNone && last == kNone) {
      dbg_err_info(kRoutine, "guessing path seperator in version");
    } else if (isSeparator && bar != kNone && pfa_allow_unusual_revision_chars()) {
      dbg_err_info(kRoutine, "assuming path char is unusual revision char");
    } else if (isSeparator) {
      if (bar != kNone) {
        dbg_err_info(kRoutine, "pipe in path? Or needs dm_allow_unusual_revision_chars");
      }
      before = last;
      last = i;
    }
  }
  *parts = {};
  const size_t folder = last + 1;  // 0 without a separator
  if (mayBeFolder && folder > 0 && folder == name.size() && before + 1 != last) {
    parts->folder = name.substr(0, before + 1);
    parts->tail.name = name.substr(before + 1, last - before - 1);
    parts->tail.objectType = OBJ_TYPE_DIR;
    return PFA_E_NO_ERROR;
  }
  parts->folder = name.substr(0, folder);
  parts->tail = parse_name_ext_vers(name.substr(folder), false);
  return PFA_E_NO_ERROR;
}
