// Reads lists in parentheses into a tree of atoms, which can be changed and written again. Only
// programs outside the repository use this header.
//
//   !a comment
//   #directive word "string \"with quotes\""
//   (list word (list))
//
// The first word of a list becomes the list's atom, and everything after it its children. A list
// that is empty or begins with another list has an empty text. Directives are read like lists, and
// end with their line. The root atom has no value. The memory of a tree consists of separate
// blocks. If a zone is given (memory that is freed as a whole), the tree belongs to it; the zone
// needs BTK_ZONE_LARGE_PAGES.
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
  SEXP_WORD = 3,  // also numbers, after reading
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
  int32_t line;  // line number from 1; 0 for the root
};

// ---- Reading

// The two functions below read a text and return the root of the tree. They never fail because of
// the syntax, but stop at a ')' without a '('. If the text is null, so is the result.
sexp_atom* sexp_parse(btkZone* zone, std::string_view text);
sexp_atom* sexp_parse_wide(btkZone* zone, const char16_t* text);

// ---- Atoms

sexp_atom* sexp_atom_create(btkZone* zone, int32_t line);  // makes an atom without a value
sexp_atom* sexp_atom_set(sexp_atom* atom, sexpType type, std::string_view text);
sexp_atom* sexp_atom_set(sexp_atom* atom, int32_t integer);
sexp_atom* sexp_atom_set(sexp_atom* atom, double real);

// Appends a child to a node (atom) of the tree, and returns the child. The child must not have a
// parent yet.
sexp_atom* sexp_atom_add_child(sexp_atom* parent, sexp_atom* child);
template <class... Value>
sexp_atom* sexp_atom_add(sexp_atom* parent, int32_t line, Value... value) {
  return sexp_atom_add_child(parent, sexp_atom_set(sexp_atom_create(parent->zone, line), value...));
}

// Makes a new node (atom) with the same value as `atom`, but without its children. Returns null if
// `atom` has no value.
sexp_atom* sexp_atom_copy_value(btkZone* zone, const sexp_atom* atom);
// Frees a single node (atom) of the tree and sets the pointer to null. The node's children still
// exist and belong to the caller.
void sexp_atom_free(sexp_atom** atom);
// Removes a string's backslashes before quotes. Strings that were read with sexp_parse have none.
void sexp_unescape_quotes(sexp_atom* atom);

sexp_atom* sexp_tree_copy(btkZone* zone, const sexp_atom* atom);
void sexp_tree_free(sexp_atom** atom);  // `atom` must be a root

// ---- Writing

// Writes a tree as text, and so does sexp_write_wide. Both return null if the text would exceed 2
// GB. Deep lists can lead to that, because each level is indented.
char* sexp_write(const sexp_atom* atom);
// Appends the text of a node (atom) and everything below it, indented as if it were inside `depth`
// lists. Returns false if the text would exceed 2 GB.
bool sexp_write_atom(std::string* text, const sexp_atom* atom, int32_t depth);
void sexp_write_free(char** text);
char16_t* sexp_write_wide(const sexp_atom* atom);
void sexp_write_wide_free(char16_t** text);
