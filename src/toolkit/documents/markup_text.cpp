// Writes trees as text and converts values.
#include <cstdlib>
#include <cstring>
#include <string>

#include "toolkit/documents/markup.h"
#include "toolkit/documents/markup_rules.h"
#include "toolkit/memory/array.h"
#include "toolkit/text/convert.h"
#include "toolkit/text/copies.h"

namespace {

// Used in both directions. The characters must agree with the set that html_escape searches for,
// or a text that contains only a missing one would be returned unchanged.
constexpr struct {
  char character;
  std::string_view reference;
} kReferences[] = {{'"', "&quot;"}, {'\'', "&apos;"}, {'&', "&amp;"}, {'<', "&lt;"}, {'>', "&gt;"}};

// Writes the value of an attribute in quotes. If it contains double quotes, single ones are put
// around it. If it contains both kinds, which is only possible if it had no quotes when it was
// read, the double ones in it are written as &quot;.
void writeValue(std::string& text, std::string_view value) {
  const bool hasQuotes = value.find('"') != value.npos;
  const bool hasBoth = hasQuotes && value.find('\'') != value.npos;
  // Single quotes are chosen only if the value has double quotes and no single ones. Thus x"y is
  // written as 'x"y', and x'"y as "x'&quot;y".
  const char quote = hasQuotes && !hasBoth ? '\'' : '"';
  text += '=';
  text += quote;
  for (const char c : value) {
    // Only true if the value contains both kinds, because otherwise the chosen quote doesn't occur
    // in it.
    if (c == quote) {
      text += "&quot;";
    } else {
      text += c;
    }
  }
  text += quote;
}

void writeStart(std::string& text, const html_node* node) {
  if (node->kind == HTML_TEXT) {
    // The name of a text node is the text itself. It is written as it stands, so references that
    // were kept in it aren't escaped a second time.
    text += node->name;
    return;
  }
  text += node->kind == HTML_DECLARATION ? "<?" : "<";
  text += node->name;
  for (int32_t i = 0; i < node->attributeCount; i++) {
    const html_attr& attribute = node->attributes[i];
    text += ' ';
    text += attribute.name;
    // XML requires a value for every attribute, so an empty one is written as ="". In HTML the
    // bare name is enough.
    if (node->mode == XML_MODE || *attribute.value) writeValue(text, attribute.value);
  }
  if (node->kind == HTML_EMPTY_TAG) text += '/';
  if (node->kind == HTML_DECLARATION) text += '?';
  text += '>';
}

void writeEnd(std::string& text, const html_node* node) {
  // Texts, declarations and empty tags are already complete after writeStart.
  if (node->kind != HTML_ELEMENT || html_is_empty_element(node)) return;
  text += "</";
  text += node->name;
  text += '>';
}

// Walks the tree depth first without recursion, so deep trees don't use up the stack. This relies
// on `place` being the index of a node among the children of its parent.
std::string textOf(const html_node* root) {
  std::string text;
  const html_node* node = root;
  while (true) {
    writeStart(text, node);
    if (node->childCount > 0) {
      node = node->children[0];
      continue;
    }
    writeEnd(text, node);
    // Climbs as long as the node is the last child, and closes each parent on the way. The test
    // for the root comes first, so writing a subtree never looks at its parent or siblings.
    while (node != root && node->place + 1 == node->parent->childCount) {
      node = node->parent;
      writeEnd(text, node);
    }
    if (node == root) return text;
    node = node->parent->children[node->place + 1];
  }
}

// Reads a number that is followed by '_'. `base` is 10 for decimal and 16 for hexadecimal digits.
// Returns how many characters both have together, or 0 if there is no such number.
size_t readNumber(const char* text, int base, unsigned long* number) {
  char* end;
  *number = strtoul(text, &end, base);
  // For "41_" the result is 3: two digits and the '_'.
  return end != text && *end == '_' ? end + 1 - text : 0;
}

}  // namespace

// ---- Writing

char* html_write(const html_node* node) {
  if (!node) return nullptr;
  const std::string text = textOf(node);
  // The terminating null must still fit in the int32_t length passed below.
  if (text.size() >= INT32_MAX) return nullptr;
  char* array = nullptr;
  xar_alloc_or_append(&array, static_cast<int32_t>(text.size() + 1), 1, 1, text.c_str());
  return array;
}

void html_write_free(char** text) { xar_free(text); }

char16_t* html_write_wide(const html_node* node) {
  return node ? str_to_wstr_dup(textOf(node).c_str()) : nullptr;
}

void html_write_wide_free(char16_t** text) { freemem_and_null(text); }

// ---- Values

char* html_escape(char* text) {
  // Without anything to escape the argument itself is returned, so the caller must compare
  // pointers to know whether there is a new string to free.
  if (!text || !strpbrk(text, "\"'&<>")) return text;
  std::string escaped;
  for (const char* c = text; *c; c++) {
    const auto* reference = std::begin(kReferences);
    while (reference != std::end(kReferences) && reference->character != *c) reference++;
    if (reference == std::end(kReferences)) {
      escaped += *c;
    } else {
      escaped += reference->reference;
    }
  }
  return str_dup(escaped.c_str());
}

char* html_unescape(char* text) {
  if (!text) return text;
  std::string plain;
  bool hasChanged = false;
  for (std::string_view rest = text; !rest.empty();) {
    char next = rest[0];
    size_t length = 1;
    for (const auto& [character, reference] : kReferences) {
      // At most one reference can match, because none is the beginning of another; going on after
      // a match changes nothing.
      if (!rest.starts_with(reference)) continue;
      next = character;
      length = reference.size();
      hasChanged = true;
    }
    plain += next;
    // Continues behind the whole reference, so the character it produced is never read as the
    // start of another one.
    rest.remove_prefix(length);
  }
  return hasChanged ? str_dup(plain.c_str()) : text;
}

// Works in place. This is possible because a code of several characters leaves at most one, so
// `end` never overtakes `c`.
char* html_decode_id(char* text) {
  if (!text) return text;
  char* end = text;
  for (const char* c = text; *c;) {
    unsigned long number = 0;
    const bool isCode = c[0] == '_' && c[1] == 'x';
    // For "_x41_" reading starts behind "_x" and returns 3, the number is 65, and "A" is stored.
    // `c` then moves on by 1 + 1 + 3 = 5 characters.
    const size_t length = c[0] != '_' ? 0 : readNumber(c + 1 + isCode, isCode ? 16 : 10, &number);
    if (length == 0) {
      *end++ = *c++;
      continue;
    }
    // Decimal codes such as "_12_" are dropped without a trace.
    if (isCode) *end++ = static_cast<char>(number);
    c += 1 + isCode + length;
  }
  *end = '\0';
  return text;
}

html_node* html_decode_ids(html_node* root) {
  // Decoding changes the value inside its own buffer, and the search doesn't depend on the value,
  // so the walk can go on from the same node.
  for (html_node* node = html_find(root, nullptr, "id", nullptr); node;
       node = html_find_next(root, node, nullptr, "id", nullptr))
    html_decode_id(html_find_attr(node, "id")->value);
  return root;
}
