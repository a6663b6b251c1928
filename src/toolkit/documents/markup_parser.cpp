#include <algorithm>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "toolkit/documents/markup.h"
#include "toolkit/documents/markup_rules.h"
#include "toolkit/memory/memmgr.h"
#include "toolkit/text/convert.h"

namespace {

constexpr std::string_view kImplicitEnds[] = {"A",  "BODY",  "COLGROUP", "DD",     "DT", "HEAD",
                                              "HI", "HTML",  "LI",       "OPTION", "P",  "TBODY",
                                              "TD", "TFOOT", "TH",       "THEAD",  "TR"};
constexpr std::string_view kEmptyElements[] = {"AREA",  "BASE", "BASEFONT", "BR",    "COL",
                                               "FRAME", "HR",   "IMG",      "INPUT", "ISINDEX",
                                               "LINK",  "META", "PARAM"};
static_assert(std::ranges::is_sorted(kImplicitEnds) && std::ranges::is_sorted(kEmptyElements));

constexpr std::string_view kSpace = " \t\n\v\f\r";
constexpr std::string_view kTokenSpace = " \t\n\r";  // white space after a token

// ---- Text and tags

struct Piece {
  std::string_view text;  // text before the tag
  std::string_view tag;   // the tag without < and >; may be empty
};

class Scanner {
 public:
  explicit Scanner(std::string_view text) : text_(text.substr(0, text.find('\0'))) {}

  bool isAtEnd() const { return at_ == text_.size(); }

  Piece next() {
    const size_t start = std::min(text_.find('<', at_), text_.size());
    const std::string_view text = text_.substr(at_, start - at_);
    at_ = start;
    if (isAtEnd() || skip(&comment_) || skip(&characterData_)) return {text, {}};
    return {text, scanTag()};
  }

 private:
  // A part of the text that is skipped whole, since it may contain tags.
  struct Section {
    std::string_view start, end;
    bool hasEnds = true;  // false when `end` doesn't occur in the rest of the text
  };

  // Skips a section that begins here. Returns false if there is none.
  bool skip(Section* section) {
    if (!section->hasEnds || !text_.substr(at_).starts_with(section->start)) return false;
    const size_t end = text_.find(section->end, at_ + section->start.size());
    section->hasEnds = end != text_.npos;
    if (section->hasEnds) at_ = end + section->end.size();
    return section->hasEnds;
  }

  std::string_view scanTag() {
    const size_t start = ++at_;
    for (; !isAtEnd() && text_[at_] != '<'; at_++) {
      if (text_[at_] == '>') return text_.substr(start, at_++ - start);
      if (text_[at_] == '"' || text_[at_] == '\'') {
        const size_t partner = text_.find(text_[at_], at_ + 1);
        if (partner != text_.npos) at_ = partner;
      }
    }
    return {};
  }

  std::string_view text_;
  size_t at_ = 0;
  Section comment_{"<!--", "-->"}, characterData_{"<![CDATA[", "]]>"};
};

// ---- Inside a tag

struct Token {
  std::string_view text;
  bool isQuoted = false;    // true even if the closing quote is missing
  int32_t equalsSigns = 0;  // number of '=' after the token

  bool isThere() const { return isQuoted || !text.empty(); }
};

// Reads the name of an attribute from the start of `rest`, or its value if `isValue` is true.
// Removes it from `rest`, with the separators after it.
Token readToken(std::string_view& rest, bool isValue) {
  rest.remove_prefix(std::min(rest.find_first_not_of(kSpace), rest.size()));
  if (rest.empty()) return {};
  Token token;
  if (rest[0] == '"' || rest[0] == '\'') {
    const size_t end = rest.find(rest[0], 1);
    token.isQuoted = true;
    token.text = rest.substr(1, end == rest.npos ? end : end - 1);
    rest.remove_prefix(std::min(end, rest.size() - 1) + 1);
  } else {
    const size_t end = rest.find_first_of(isValue ? kTokenSpace : " \t\n\r=");
    token.text = rest.substr(0, end);
    rest.remove_prefix(token.text.size());
  }
  for (; !rest.empty() && (rest[0] == '=' || kTokenSpace.find(rest[0]) != kTokenSpace.npos);
       rest.remove_prefix(1))
    token.equalsSigns += rest[0] == '=';
  return token;
}

// Reads the attributes of an element, up to the first piece of text that isn't one. With
// `hasCapitals`, their names are converted to upper case.
void readAttributes(html_node* node, std::string_view rest, bool hasCapitals) {
  while (true) {
    const Token name = readToken(rest, false);
    if (!name.isThere() || name.isQuoted || name.equalsSigns > 1) return;
    const Token value = name.equalsSigns == 1 ? readToken(rest, true) : Token{};
    if (name.equalsSigns == 1 && !value.isThere()) return;
    html_node_add_attr(node, hasCapitals ? htmlUpperCase(name.text) : std::string(name.text),
                       value.text);
  }
}

// ---- The tree

class Parser {
 public:
  Parser(btkZone* zone, htmlMode mode) : zone_(zone), mode_(mode) {
    setRoot(mode == XML_MODE ? xml_decl_create() : html_root_create());
  }

  html_node* parse(std::string_view text) {
    for (Scanner scanner(text); !scanner.isAtEnd();) {
      const Piece piece = scanner.next();
      if (!open_.empty()) {
        if (html_node* node = html_node_make(zone_, mode_, HTML_TEXT, piece.text))
          html_node_append_child(open_.back().node, node);
      }
      parseTag(piece.tag);
    }
    return root_;
  }

 private:
  // An element whose end tag hasn't been read yet. The list open_ contains all such elements, the
  // outermost first. Two members refer to elements by their index in that list; -1 means none.
  struct Open {
    html_node* node;
    int32_t sameName;  // the next outer element with the same name
    // The index in open_ of the innermost element that only its own end tag can close. End tags of
    // elements outside of it are ignored. It may be this element itself.
    int32_t barrier;
  };

  void parseTag(std::string_view tag) {
    htmlKind kind = HTML_ELEMENT;
    if (tag.ends_with('/')) {
      kind = HTML_EMPTY_TAG;
      tag.remove_suffix(1);
    } else if (tag.size() > 1 && tag.starts_with('?') && tag.ends_with('?')) {
      kind = HTML_DECLARATION;
      tag = tag.substr(1, tag.size() - 2);
    }
    const Token token = readToken(tag, false);
    if (token.text.empty() || token.isQuoted || token.equalsSigns > 0 || token.text[0] == '!')
      return;
    const std::string name = mode_ == HTML_MODE && kind != HTML_DECLARATION
                                 ? htmlUpperCase(token.text)
                                 : std::string(token.text);
    if (name[0] == '/') {
      if (kind == HTML_ELEMENT) close(std::string_view(name).substr(1));
    } else {
      addNode(kind, name, tag);
    }
  }

  void addNode(htmlKind kind, const std::string& name, std::string_view attributes) {
    const bool isHtml = kind == HTML_ELEMENT && isSameName(name, "HTML");
    const bool isXml = kind == HTML_DECLARATION && isSameName(name, "xml");
    const bool hasCapitals = mode_ == HTML_MODE && !(isXml && name == "xml");
    if (isHtml || isXml) {
      mode_ = isHtml ? HTML_MODE : XML_MODE;
      if (isRootImplied_) dropRoot();
    }
    if (open_.empty() && root_) return;  // the text after the end of the root is ignored

    html_node* node = html_node_alloc(zone_, mode_, kind, isHtml ? "HTML" : isXml ? "xml" : name);
    readAttributes(node, attributes, hasCapitals);
    if (!root_) {
      setRoot(node);
    } else {
      html_node_append_child(open_.back().node, node);
      if (kind == HTML_DECLARATION || (kind == HTML_ELEMENT && !html_is_empty_element(node)))
        open(node);
    }
  }

  void setRoot(html_node* node) {
    root_ = node;
    open(node);
  }

  void dropRoot() {
    isRootImplied_ = false;
    open_.clear();
    innermost_.clear();
    html_tree_free(&root_);
  }

  void open(html_node* node) {
    const auto place = static_cast<int32_t>(open_.size());
    Open entry{node, -1, open_.empty() ? -1 : open_.back().barrier};
    if (node->kind == HTML_ELEMENT) {
      const auto [same, isNew] = innermost_.try_emplace(node->name, place);
      if (!isNew) entry.sameName = std::exchange(same->second, place);
      if (!html_is_implicit_end(node)) entry.barrier = place;
    }
    open_.push_back(entry);
  }

  // Closes the innermost element of this name and all elements within it, if their end tags are
  // optional. Other end tags are ignored.
  void close(std::string_view name) {
    const auto found = innermost_.find(name);
    if (found == innermost_.end() || found->second < open_.back().barrier) return;
    for (auto count = static_cast<size_t>(found->second); open_.size() > count; open_.pop_back()) {
      const Open& last = open_.back();
      if (last.node->kind != HTML_ELEMENT) continue;
      if (last.sameName < 0) {
        innermost_.erase(last.node->name);
      } else {
        innermost_[last.node->name] = last.sameName;
      }
    }
  }

  btkZone* zone_;
  htmlMode mode_;
  html_node* root_ = nullptr;
  bool isRootImplied_ = true;
  std::vector<Open> open_;
  // For each element name, the innermost element of that name whose end tag hasn't been read yet,
  // as an index in the list open_.
  std::unordered_map<std::string_view, int32_t> innermost_;
};

html_node* parseWide(btkZone* zone, htmlMode mode, const char16_t* text) {
  if (!text) return nullptr;
  char* narrow = wstr_to_str_dup(text);
  html_node* root = html_parse_text(zone, mode, narrow);
  freemem(narrow);
  return root;
}

}  // namespace

bool html_is_implicit_end(const html_node* element) {
  return element->mode == HTML_MODE &&
         std::ranges::binary_search(kImplicitEnds, std::string_view(element->name));
}

bool html_is_empty_element(const html_node* element) {
  return element->mode == HTML_MODE &&
         std::ranges::binary_search(kEmptyElements, std::string_view(element->name));
}

html_node* html_parse_text(btkZone* zone, htmlMode mode, std::string_view text) {
  return text.data() ? Parser(zone, mode).parse(text) : nullptr;
}

html_node* html_parse(btkZone* zone, std::string_view text) {
  return html_parse_text(zone, HTML_MODE, text);
}
html_node* xml_parse(btkZone* zone, std::string_view text) {
  return html_parse_text(zone, XML_MODE, text);
}
html_node* html_parse_wide(btkZone* zone, const char16_t* text) {
  return parseWide(zone, HTML_MODE, text);
}
html_node* xml_parse_wide(btkZone* zone, const char16_t* text) {
  return parseWide(zone, XML_MODE, text);
}

html_node* html_replace_with_text(html_node* target, std::string_view text,
                                  bool hasChildrenReplaced) {
  if (!target || target->zone) return target;
  return html_replace_tree(target, html_parse(nullptr, text), hasChildrenReplaced, true);
}

html_node* html_replace_with_wtext(html_node* target, const char16_t* text,
                                   bool hasChildrenReplaced) {
  if (!target || target->zone) return target;
  return html_replace_tree(target, html_parse_wide(nullptr, text), hasChildrenReplaced, true);
}
