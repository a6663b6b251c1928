// Lists in parentheses, as a tree of atoms that can be changed and written again.
//
//   !a comment
//   #directive word "string \"with quotes\""
//   (list word (list))
//
// The first word of a list is the list's atom, and what follows it its children; the same with a directive, which ends
// with its line. The root has no value. A tree lives in blocks of its own, or in a zone with BTK_ZONE_LARGE_PAGES and
// goes with that.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

struct btkZone;

enum sexpType : int32_t {
  SEXP_NONE = -1,
  SEXP_COMMENT = 0,
  SEXP_DIRECTIVE = 1,
  SEXP_LIST = 2,
  SEXP_WORD = 3,  // numbers, too, when they were read
  SEXP_INTEGER = 4,
  SEXP_REAL = 5,
  SEXP_STRING = 6,
};

struct sexp_atom {
  btkZone* zone;
  sexp_atom* parent;
  union {
    char* text;
    int32_t integer;
    double real;
  };
  sexp_atom** children;
  int32_t childCount;
  sexpType type;
  int32_t line;  // from 1; 0 for the root
};

// ---- Reading. Nothing is an error: a ')' too many ends the text. Null for null

sexp_atom* sexp_parse(btkZone* zone, std::string_view text);
sexp_atom* sexp_parse_wide(btkZone* zone, const char16_t* text);

// ---- Atoms

sexp_atom* sexp_atom_create(btkZone* zone, int32_t line);  // without a value
sexp_atom* sexp_atom_set(sexp_atom* atom, sexpType type, std::string_view text);
sexp_atom* sexp_atom_set(sexp_atom* atom, int32_t integer);
sexp_atom* sexp_atom_set(sexp_atom* atom, double real);

sexp_atom* sexp_atom_add_child(sexp_atom* parent, sexp_atom* child);  // which has no parent
template <class... Value>
sexp_atom* sexp_atom_add(sexp_atom* parent, int32_t line, Value... value) {
  return sexp_atom_add_child(parent, sexp_atom_set(sexp_atom_create(parent->zone, line), value...));
}

// A new atom with the same value and no children. Null for one without a value.
sexp_atom* sexp_atom_copy_value(btkZone* zone, const sexp_atom* atom);
// Frees an atom without its children, which the caller keeps, and sets the pointer to null.
void sexp_atom_free(sexp_atom** atom);
void sexp_unescape_quotes(sexp_atom* atom);  // removes a string's backslashes before quotes

sexp_atom* sexp_tree_copy(btkZone* zone, const sexp_atom* atom);
void sexp_tree_free(sexp_atom** atom);  // a root

// ---- Writing: null for more than 2 GB, since each level of lists is indented

char* sexp_write(const sexp_atom* atom);
// Appends an atom and all below it, indented as within `depth` lists. False when the text would exceed 2 GB.
bool sexp_write_atom(std::string* text, const sexp_atom* atom, int32_t depth);
void sexp_write_free(char** text);
char16_t* sexp_write_wide(const sexp_atom* atom);
void sexp_write_wide_free(char16_t** text);
