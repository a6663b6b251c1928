// Fuzzing of documents and lists (foundation/fuzz/fuzz.h).
#include "toolkit/fuzz.h"

#include <cstring>

#include "toolkit/documents/list_text.h"
#include "toolkit/documents/markup.h"

namespace {

using fuzz::check;

std::string written(const html_node* node) {
  char* text = html_write(node);
  const std::string copy = text;
  html_write_free(&text);
  return copy;
}

// Returns false if a name in the tree contains characters that have a meaning in HTML. Such a tree
// may change when it is written and read again: for instance, a quote in a name could pair with
// another one.
bool hasPlainNames(html_node* root) {
  const auto isPlain = [](const char* name) { return !strpbrk(name, "\"'<>/?"); };
  for (html_node* node = root; node; node = html_find_next(root, node, "", "", "")) {
    if (node->kind != HTML_TEXT && !isPlain(node->name)) return false;
    for (int32_t i = 0; i < node->attributeCount; i++) {
      if (!isPlain(node->attributes[i].name)) return false;
    }
  }
  return true;
}

template <htmlMode mode>
void readMarkup(const std::string& bytes) {
  html_node* root = html_parse_text(nullptr, mode, bytes);
  const std::string text = written(root);
  html_node* second = html_parse_text(nullptr, mode, text);
  check(!hasPlainNames(root) || written(second) == text, "a second pass changes nothing");
  html_tree_free(&second);

  html_node* copy = html_tree_copy(nullptr, root);
  html_replace_with_text(html_find(root, "b", nullptr, nullptr), bytes, fuzz::below(2));
  written(html_decode_ids(root));
  html_tree_free(&root);
  check(written(copy) == text, "a copy is the same");
  html_tree_free(&copy);
}

void readList(const std::string& bytes) {
  sexp_atom* root = sexp_parse(nullptr, bytes);
  sexp_atom* copy = sexp_tree_copy(nullptr, root);
  for (sexp_atom* atom : {root, copy}) {
    char* text = sexp_write(atom);
    sexp_write_free(&text);
    sexp_tree_free(&atom);
  }
}

std::vector<fuzz::Reader> makeReaders() {
  const std::vector<std::string> documents = {
      "<html><!-- a --><ul id=_x41_><li>a<li class='b'>b</ul><b>c &amp; d</b><br></html>",
      "<?xml version=\"1.0\"?><a b=\"1\"><?c d?><e/>text</a>"};
  return {{"html", readMarkup<HTML_MODE>, documents},
          {"xml", readMarkup<XML_MODE>, documents},
          {"lists", readList, {"!a\n#if b (c)\n(d (e \"f\\\"g\") #h\n1.5)\n"}}};
}

}  // namespace

int main(int argc, char** argv) { return fuzz::run(argc, argv, makeReaders); }
