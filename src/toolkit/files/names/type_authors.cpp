#include <cstring>
#include <iterator>
#include <string_view>

#include "toolkit/files/names/type_queries.h"
#include "toolkit/report/errors.h"

namespace {

// The programs that write files; the index is the author's number. "TARN" occurs twice, and looking
// it up always gives 1. The number 3 is used only in the table of object types.
constexpr const char* kAuthors[] = {"",      "TARN",  "CAD2",  "TARN", "CAD4",  "CAD5",
                                    "CAD6",  "CAD7",  "CAD8",  "PDM9", "CAD10", "CAD11",
                                    "CAD12", "CAD13", "CAD14", "XML15"};
static_assert(std::size(kAuthors) == 16);

enum Author : int32_t {
  kHost = 1,
  kManaged = 9,  // types of its documents follow from the type word, never from the extension
};

// A rule for finding the object type of a file. Several programs use the same extension, so the
// extension alone gives only `type`. The real type is `refined` if the file was written by the
// program `author` and its description contains `word`. Author 0 matches every program, and a null
// `word` every description.
struct Refinement {
  int32_t type, author;
  const char* word;
  int32_t refined;
};
constexpr Refinement kRefinements[] = {
    {OBJ_TYPE_PART, 7, nullptr, 887},
    {OBJ_TYPE_PART, 8, nullptr, OBJ_TYPE_FOREIGN_PART},
    {OBJ_TYPE_ASSEMBLY, 7, nullptr, 891},
    {OBJ_TYPE_ASSEMBLY, 13, nullptr, 20255},
    {OBJ_TYPE_DRAWING, 7, nullptr, 889},
    {1005, 0, "cadcomponent", 1021},
    {1005, 0, "prt", 1021},
    {1005, 0, "cadassembly", 1022},
    {1005, 0, "asm", 1022},
    {747, 10, "frm", 758},
    {747, 11, "drw", 748},
    {747, 11, "frm", 759},
    {20005, 12, nullptr, 20251},
    {122, 13, nullptr, 20257},
    {819, 5, nullptr, 1030},
    {1051, 15, "prt", 1052},
    {1051, 15, "drw", 1053},
    {1051, 15, "3DSHAPE", 1054},
    {1051, 15, "3DXML", 1055},
};

int32_t refine(int32_t type, int32_t author, std::string_view word, std::string_view subtype) {
  if (type == 1005 && (word == "caddrawing" || word == "drw")) {
    if (subtype.empty()) return type;
    return subtype == "adraw" || subtype == "ADRAW" ? 1024 : 1023;
  }
  for (const Refinement& r : kRefinements) {
    if (r.type == type && (!r.author || r.author == author) && (!r.word || r.word == word)) {
      return r.refined;
    }
  }
  return type;
}

int32_t documentOfForeignPart(std::string_view word) {
  if (word.empty()) return OBJ_TYPE_FOREIGN_PART;
  if (word == "Assembly") return 926;
  if (word == "Drawing") return 927;
  if (word == "Manufacturing") return 928;
  return word == "Analysis" ? 929 : 925;
}

}  // namespace

int32_t obj_type_author(int32_t type) { return search_by_type(type)->author; }
bool obj_type_has_author3(int32_t type) { return obj_type_author(type) == 3; }

int32_t obj_type_author_stamp(int32_t type, char* stamp) {
  const int32_t author = obj_type_author(type);
  const bool hasStamp = (5 <= author && author <= 8) || author == 10 || author == 11;
  if (stamp) strcpy(stamp, hasStamp ? "900000001" : "");
  return author;
}

int32_t string_to_author(const char* word) {
  if (!word || !*word) return 0;
  if (std::string_view(word) == "Tarn") {
    dbg_err_info("string_to_author", "variant Tarn author");
    return kHost;
  }
  for (size_t i = 0; i < std::size(kAuthors); i++) {
    if (std::string_view(word) == kAuthors[i]) return static_cast<int32_t>(i);
  }
  dbg_err_info("string_to_author", "%s not found", word);
  return 0;
}

const char* author_to_string(int32_t author) {
  if (author >= 0 && author < static_cast<int32_t>(std::size(kAuthors))) return kAuthors[author];
  dbg_err_crash("author_to_string", "Unknown type %d", author);
  return nullptr;
}

int32_t author_and_ext_to_type(const char* author, const char* ext, const char* typeWord,
                               const char* subtype) {
  if (!author || !ext) {
    dbg_err_crash("author_and_ext_to_type", "invalid input");
    return OBJ_TYPE_NO_SUCH_EXT;
  }
  const int32_t code = string_to_author(author);
  int32_t type = 1005;
  if (code != kManaged) {
    if (!*ext) return OBJ_TYPE_NO_SUCH_EXT;
    type = obj_type_from_narrow_ext(ext);
    if (code == 0) {
      dbg_err_info("author_and_ext_to_type", "unknown author %s:", author);
      return type;
    }
  }
  const std::string_view word = typeWord ? typeWord : "";
  type = refine(type, code, word, subtype ? subtype : "");
  return type == OBJ_TYPE_FOREIGN_PART ? documentOfForeignPart(word) : type;
}
