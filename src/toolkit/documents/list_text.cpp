/*
 * Parses lists in parentheses into a tree of atoms, and creates, changes, copies and frees such
 * atoms. Reader goes through the text once: rest_ shrinks from the front, parent_ is the innermost
 * open list or directive, and wordType_ says what the next word will become. Each atom copies its
 * text, so a tree doesn't depend on the input. Atoms in a zone are left to the zone, and the
 * functions that free atoms then only reset the caller's pointer.
 */
#include "toolkit/documents/list_text.h"

#include <cstring>

#include "toolkit/documents/growing_list.h"
#include "toolkit/text/convert.h"

namespace {

constexpr std::string_view kBlanks = " \t\n\v\f\r";
// '#' is missing here, so "a#b" is one word.
constexpr std::string_view kWordEnds = "\n!\"() \t\v\f\r";

// Tells whether the union holds `text`. Reading or freeing the pointer for other types would use
// the bytes of a number.
bool hasText(const sexp_atom* atom) {
  return atom->type != SEXP_NONE && atom->type != SEXP_INTEGER && atom->type != SEXP_REAL;
}

// Must run before the union gets a new value, or the pointer to the old text would be lost.
void clearValue(sexp_atom* atom) {
  if (hasText(atom) && !atom->zone) freemem(atom->text);
  atom->type = SEXP_NONE;
}

sexp_atom* copyAtom(btkZone* zone, const sexp_atom* atom) {
  sexp_atom* copy = sexp_atom_create(zone, atom->line);
  if (hasText(atom)) return sexp_atom_set(copy, atom->type, atom->text);
  if (atom->type == SEXP_INTEGER) return sexp_atom_set(copy, atom->integer);
  if (atom->type == SEXP_REAL) return sexp_atom_set(copy, atom->real);
  return copy;
}

// Returns the string that was written as `text` between quotes (writeString in list_writer.cpp).
std::string unescaped(std::string_view text) {
  std::string result;
  for (size_t at = 0; at < text.size();) {
    // Each round takes a run of backslashes and the text up to the next run. Before a quote or the
    // end, the run is halved: three backslashes and a quote become one backslash and the quote.
    // Elsewhere it is kept, so "\n" stays two characters.
    const size_t end = std::min(text.find_first_not_of('\\', at), text.size());
    const bool isBeforeQuote = end == text.size() || text[end] == '"';
    result.append(isBeforeQuote ? (end - at) / 2 : end - at, '\\');
    const size_t next = std::min(text.find('\\', end), text.size());
    result += text.substr(end, next - end);
    at = next;
  }
  return result;
}

class Reader {
 public:
  Reader(btkZone* zone, std::string_view text)
      : rest_(text.substr(0, text.find('\0'))), root_(sexp_atom_create(zone, 0)), parent_(root_) {}

  sexp_atom* read() {
    while (parent_) {
      skipSpace();
      // parent_ is tested again because closing directives in skipSpace can also lead above the
      // root.
      if (!parent_ || rest_.empty()) break;
      readNext();
    }
    return root_;
  }

 private:
  void readNext() {
    switch (rest_[0]) {
      case '!':
        rest_.remove_prefix(1);
        // The line feed stays in rest_, so that skipSpace counts it and ends open directives. A
        // comment right after '(' leaves wordType_ alone, and the next word still names the list.
        sexp_atom_add(parent_, line_, SEXP_COMMENT, take(rest_.find('\n')));
        break;
      case '"':
        readString();
        break;
      case '#':
        rest_.remove_prefix(1);
        // In "(#a" the bracket has no word yet, so its nameless list must exist before the
        // directive is put into it.
        openNameless();
        wordType_ = SEXP_DIRECTIVE;
        directives_++;
        if (!rest_.empty()) readWord();
        break;
      case '(':
        rest_.remove_prefix(1);
        openNameless();
        // No atom is made yet. In "(a b)" the word "a" creates the list and becomes parent_, and
        // "b" is then its child.
        wordType_ = SEXP_LIST;
        break;
      case ')':
        rest_.remove_prefix(1);
        openNameless();
        // A ')' without a '(' moves from the root to its null parent, which ends the loop in read.
        parent_ = parent_->parent;
        break;
      default:
        readWord();
    }
  }

  // Begins a list without a first word, as in "()" and "((a) b)", if the last bracket has no word
  // behind it yet.
  void openNameless() {
    if (wordType_ == SEXP_LIST) parent_ = sexp_atom_add(parent_, line_, SEXP_LIST, "");
    wordType_ = SEXP_WORD;
  }

  std::string_view take(size_t length) {
    // substr limits the length, so callers can pass the npos of a failed search to take everything
    // that is left.
    const std::string_view taken = rest_.substr(0, length);
    rest_.remove_prefix(taken.size());
    return taken;
  }

  void skipSpace() {
    const auto lines = countLines(take(rest_.find_first_not_of(kBlanks)));
    line_ += lines;
    if (lines == 0) return;
    // Directives on the same line are nested, so "#a #b" needs two steps up. Line feeds inside a
    // string don't come through here, and a directive therefore continues after it.
    for (; directives_ > 0 && parent_; directives_--) parent_ = parent_->parent;
  }

  static int32_t countLines(std::string_view text) {
    return static_cast<int32_t>(std::count(text.begin(), text.end(), '\n'));
  }

  void readString() {
    rest_.remove_prefix(1);
    size_t length = 0;
    for (bool isEscaped = false; length < rest_.size(); length++) {
      if (rest_[length] == '"' && !isEscaped) break;
      // A backslash that is itself escaped doesn't escape the quote, so a string ending in two
      // backslashes is closed properly.
      isEscaped = rest_[length] == '\\' && !isEscaped;
    }
    const bool isClosed = length < rest_.size();
    const std::string_view text = take(length);
    // The atom gets the line on which the string begins, so line_ is advanced afterwards. A string
    // without a closing quote extends to the end and keeps its backslashes.
    sexp_atom_add(parent_, line_, SEXP_STRING, isClosed ? unescaped(text) : std::string(text));
    line_ += countLines(text);
    take(1);
  }

  void readWord() {
    // The search starts at 1, so at least one character is taken and the reader always advances.
    const std::string_view text = take(rest_.find_first_of(kWordEnds, 1));
    sexp_atom* atom = sexp_atom_add(parent_, line_, wordType_, text);
    // The text of a line that begins with '#' may contain a line feed, because the first character
    // after the '#' may be anything.
    line_ += countLines(text);
    if (wordType_ != SEXP_WORD) parent_ = atom;
    wordType_ = SEXP_WORD;
  }

  // Refers to the caller's text, which must exist as long as the reader.
  std::string_view rest_;
  sexp_atom* root_;
  sexp_atom* parent_;
  int32_t line_ = 1;
  sexpType wordType_ = SEXP_WORD;  // type of the next word
  int32_t directives_ = 0;         // number of directives that end with the current line
};

}  // namespace

sexp_atom* sexp_parse(btkZone* zone, std::string_view text) {
  // A null pointer gives null, but an empty text gives a lone root.
  return text.data() ? Reader(zone, text).read() : nullptr;
}

sexp_atom* sexp_parse_wide(btkZone* zone, const char16_t* text) {
  if (!text) return nullptr;
  char* narrow = wstr_to_str_dup(text);
  sexp_atom* root = sexp_parse(zone, narrow);
  // The tree has its own copies of the texts by now.
  freemem(narrow);
  return root;
}

// ---- Atoms

sexp_atom* sexp_atom_create(btkZone* zone, int32_t line) {
  auto* atom = new (zoneBlock(zone, sizeof(sexp_atom))) sexp_atom{};
  atom->zone = zone;
  atom->type = SEXP_NONE;
  atom->line = line;
  return atom;
}

sexp_atom* sexp_atom_set(sexp_atom* atom, sexpType type, std::string_view text) {
  char* copy = zoneText(atom->zone, text);  // copied first, because `text` may be the old value
  clearValue(atom);
  atom->text = copy;
  atom->type = type;
  return atom;
}

sexp_atom* sexp_atom_set(sexp_atom* atom, int32_t integer) {
  clearValue(atom);
  atom->integer = integer;
  atom->type = SEXP_INTEGER;
  return atom;
}

sexp_atom* sexp_atom_set(sexp_atom* atom, double real) {
  clearValue(atom);
  atom->real = real;
  atom->type = SEXP_REAL;
  return atom;
}

sexp_atom* sexp_atom_add_child(sexp_atom* parent, sexp_atom* child) {
  if (!parent || !child) return nullptr;
  child->parent = parent;
  listAppend(parent->zone, &parent->children, &parent->childCount, child);
  return child;
}

sexp_atom* sexp_atom_copy_value(btkZone* zone, const sexp_atom* atom) {
  // The root has no value, so it gives null here, whereas sexp_tree_copy does copy it.
  return atom && atom->type != SEXP_NONE ? copyAtom(zone, atom) : nullptr;
}

static void freeAtom(sexp_atom* atom) {
  clearValue(atom);
  freemem(atom->children);
  freemem(atom);
}

void sexp_atom_free(sexp_atom** atom) {
  // The parent isn't told: its array of children still contains the freed atom.
  if (*atom && !(*atom)->zone) freeAtom(*atom);
  *atom = nullptr;
}

// Removes the backslash before each quote in a string. Other backslashes are kept, because nothing
// else is escaped.
void sexp_unescape_quotes(sexp_atom* atom) {
  if (!atom || atom->type != SEXP_STRING) return;
  // Works in place, since the text can only get shorter and `end` never overtakes `text`.
  char* end = atom->text;
  for (const char* text = atom->text; *text; text++) {
    if (text[0] != '\\' || text[1] != '"') *end++ = *text;
  }
  *end = '\0';
}

sexp_atom* sexp_tree_copy(btkZone* zone, const sexp_atom* atom) {
  // copyAtom leaves out parent and children; sexp_atom_add_child sets both links as the copy
  // grows.
  return treeCopy(
      atom, [zone](const sexp_atom* source) { return copyAtom(zone, source); },
      sexp_atom_add_child);
}

void sexp_tree_free(sexp_atom** atom) { treeFree(atom, freeAtom); }
