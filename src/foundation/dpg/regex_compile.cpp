// Compiles a regular expression: parses the text into a tree of nodes and turns
// the tree into steps.
#include <algorithm>
#include <cctype>
#include <cstring>

#include "foundation/dpg/regex.h"
#include "foundation/dpg/regex_steps.h"
#include "foundation/dpg/text.h"
#include "platform/plat/ascii.h"

namespace {

using ByteSet = std::bitset<256>;

constexpr int kMaxDepth = 19;  // maximum depth of groups, since parsing them is recursive
// The maximum number of steps, the simple operations into which an expression is compiled. A search
// needs one bit for each step and byte of text: 12 MB for 100,000 steps and a text of 1,000 bytes.
constexpr size_t kMaxSteps = 100000;
constexpr int kUnbounded = -1;

enum class Kind { BYTES, GROUP, REFERENCE, ASSERTION };

struct Node;
using Sequence = std::vector<Node>;

struct Node {
  Kind kind = Kind::BYTES;
  ByteSet bytes;
  int number = 0;  // number of a group, or character of an assertion
  std::vector<Sequence> alternatives;
  int min = 1;
  int max = 1;
};

// Texts are UTF-8, so a byte beyond ASCII is no letter, whatever the locale of the host says.
int isLetter(int byte) { return byte < 0x80 && plat::IsLetter(static_cast<char>(byte)); }
int isLetterOrDigit(int byte) { return isLetter(byte) || isdigit(byte); }

template <class Test>
ByteSet bytesThat(Test test) {
  ByteSet set;
  for (int byte = 1; byte < 256; byte++) set[static_cast<size_t>(byte)] = test(byte) != 0;
  return set;
}

ByteSet complement(ByteSet set) {
  set.flip();
  set[0] = false;
  return set;
}

// Returns the bytes that match a class such as \d (digits); `letter` is one of a, d, h, l, m, s, u
// and w. An upper-case letter stands for all other bytes. Returns an empty set for any other
// letter.
ByteSet escapedClass(int letter) {
  if (const int lower = dpgToLower(letter); lower != letter) {
    const ByteSet set = escapedClass(lower);
    return set.any() ? complement(set) : set;
  }
  switch (letter) {
    case 'a':
      return bytesThat(isLetter);
    case 'd':
      return bytesThat(isdigit);
    case 'h':
      return bytesThat(isxdigit);
    case 'l':
      return bytesThat(islower);
    case 'm':
      return bytesThat(isLetterOrDigit);
    case 's':
      return bytesThat(isspace);
    case 'u':
      return bytesThat(isupper);
    case 'w':
      return bytesThat([](int c) { return isLetterOrDigit(c) || c == '_'; });
    default:
      return {};
  }
}

constexpr struct {
  const char* name;
  int (*test)(int);
} kNamedClasses[] = {
    {"space", isspace}, {"blank", isspace},  {"digit", isdigit},         {"upper", isupper},
    {"lower", islower}, {"alpha", isLetter}, {"alnum", isLetterOrDigit}, {"print", isprint},
    {"punct", ispunct}, {"graph", isgraph},  {"cntrl", iscntrl},         {"xdigit", isxdigit},
};

class RegexParser {
 public:
  RegexParser(const char* pattern, bool ignoreCase) : next_(pattern), ignoreCase_(ignoreCase) {}

  // Parses alternatives such as a\|b, up to the end of the pattern or of the current group \(...\).
  std::vector<Sequence> parseAlternatives() {
    std::vector<Sequence> alternatives(1);
    while (error == ME_REGEX_OK) {
      Sequence& sequence = alternatives.back();
      if (*next_ == '\0') {
        if (!open_.empty()) error = ME_REGEX_OPEN_GROUP;
        break;
      }
      if (startsWith("\\|")) {
        next_ += 2;
        alternatives.emplace_back();
      } else if (startsWith("\\)")) {
        if (open_.empty()) error = ME_REGEX_NO_GROUP_TO_CLOSE;
        break;
      } else if (!parseRepetition(&sequence)) {
        parseNode(&sequence);
      }
    }
    return alternatives;
  }

  int error = ME_REGEX_OK;
  int groupCount = 0;
  bool hasReferences = false;

 private:
  bool startsWith(const char* text) const { return strncmp(next_, text, strlen(text)) == 0; }

  // Stores the error code of an invalid expression. Returns 0, a byte that no expression can
  // contain.
  int fail(int code) {
    error = code;
    return 0;
  }

  // Parses a repetition (? * + or \{m,n\}) and applies it to what comes before it, such as a
  // character or a group: the last entry of `sequence`. Returns false when the characters there
  // aren't a repetition.
  bool parseRepetition(Sequence* sequence) {
    if (sequence->empty() || sequence->back().kind == Kind::ASSERTION) return false;
    Node& node = sequence->back();
    const char c = *next_;
    if (c == '?' || c == '*' || c == '+') {
      next_++;
      node.min = c == '+' ? 1 : 0;
      node.max = c == '?' ? 1 : kUnbounded;
      return true;
    }
    if (!startsWith("\\{")) return false;
    next_ += 2;
    const bool hasMin = isdigit(static_cast<unsigned char>(*next_)) != 0;
    if (!hasMin && *next_ != ',') {
      error = ME_REGEX_BAD_INTERVAL;
      return true;
    }
    node.min = hasMin ? parseNumber() : 0;
    node.max = node.min;
    if (*next_ == ',') {
      next_++;
      const bool hasMax = isdigit(static_cast<unsigned char>(*next_)) != 0;
      node.max = hasMax ? std::max(parseNumber(), node.min) : kUnbounded;
    }
    if (startsWith("\\}")) {
      next_ += 2;
    } else {
      error = ME_REGEX_BAD_INTERVAL;
    }
    return true;
  }

  int parseNumber() {
    int number = 0;
    for (; isdigit(static_cast<unsigned char>(*next_)); next_++) {
      number = std::min(number * 10 + (*next_ - '0'), static_cast<int>(kMaxSteps));
    }
    return number;
  }

  void parseNode(Sequence* sequence) {
    const bool first = sequence->empty();
    Node node;
    const char c = *next_;
    if (c == '\\') {
      parseEscape(&node);
    } else if (c == '$' || (c == '^' && first)) {
      next_++;
      node.kind = Kind::ASSERTION;
      node.number = c;
    } else if (c == '.') {
      next_++;
      node.bytes = bytesThat([](int byte) { return byte != '\n'; });
    } else if (c == '[') {
      next_++;
      node.bytes = parseBracket();
    } else {
      next_++;
      addByte(static_cast<unsigned char>(c), &node.bytes);
    }
    sequence->push_back(std::move(node));
  }

  void parseEscape(Node* node) {
    const char c = next_[1];
    if (c == '(') {
      next_ += 2;
      parseGroup(node);
    } else if (c != '\0' && strchr("`'<>bB", c)) {
      next_ += 2;
      node->kind = Kind::ASSERTION;
      node->number = c;
    } else if (c >= '1' && c <= '9') {
      next_ += 2;
      node->number = c - '0';
      if (node->number > groupCount) {
        error = ME_REGEX_BAD_REFERENCE;
      } else if (std::find(open_.begin(), open_.end(), node->number) != open_.end()) {
        addByte(c, &node->bytes);
      } else {
        node->kind = Kind::REFERENCE;
        hasReferences = true;
      }
    } else if (const ByteSet set = escapedClass(static_cast<unsigned char>(c)); set.any()) {
      next_ += 2;
      node->bytes = set;
    } else {
      addByte(parseEscapedByte(), &node->bytes);
    }
  }

  void parseGroup(Node* node) {
    if (open_.size() == kMaxDepth) {
      error = ME_REGEX_TOO_LARGE;
      return;
    }
    node->kind = Kind::GROUP;
    node->number = ++groupCount;
    open_.push_back(node->number);
    node->alternatives = parseAlternatives();
    open_.pop_back();
    if (error == ME_REGEX_OK) next_ += 2;
  }

  // Parses an escape sequence and returns the byte for which it stands.
  int parseEscapedByte() {
    const char c = next_[1];
    if (c == '\0') return fail(ME_REGEX_ENDS_IN_ESCAPE);
    next_ += 2;
    switch (c) {
      case 'e':
        return 27;
      case 'f':
        return '\f';
      case 'g':
        return '\a';
      case 'n':
        return '\n';
      case 'r':
        return '\r';
      case 't':
        return '\t';
      case 'v':
        return '\v';
      case 'x':
        return parseHexByte();
      default:
        return static_cast<unsigned char>(c);
    }
  }

  int parseHexByte() {
    int value = 0;
    for (int i = 0; i < 2; i++) {
      if (*next_ == '\0') return fail(ME_REGEX_ENDS_IN_ESCAPE);
      const int digit = dpgHexDigit(*next_);
      if (digit < 0) return fail(ME_REGEX_BAD_HEX);
      value = value * 16 + digit;
      next_++;
    }
    return value != 0 ? value : fail(ME_REGEX_BAD_HEX);
  }

  void addByte(int byte, ByteSet* set) const {
    set->set(static_cast<size_t>(byte));
    if (ignoreCase_) {
      set->set(static_cast<size_t>(dpgToLower(byte)));
      set->set(static_cast<size_t>(dpgToUpper(byte)));
    }
  }

  // Parses a bracket expression such as [a-z], whose '[' has already been read. Returns the bytes
  // that it matches.
  ByteSet parseBracket() {
    ByteSet set;
    const bool negated = *next_ == '^';
    if (negated) next_++;
    for (bool first = true; first || *next_ != ']'; first = false) {
      if (*next_ == '\0') error = ME_REGEX_OPEN_BRACKET;
      if (error != ME_REGEX_OK) return set;
      if (!parseBracketClass(&set)) parseBracketRange(&set);
    }
    next_++;
    set[0] = false;
    return negated ? complement(set) : set;
  }

  bool parseBracketClass(ByteSet* set) {
    if (*next_ == '\\') {
      const ByteSet escaped = escapedClass(static_cast<unsigned char>(next_[1]));
      if (escaped.none()) return false;
      *set |= escaped;
      next_ += 2;
      return true;
    }
    for (const auto& named : kNamedClasses) {
      const std::string text = std::string("[:") + named.name + ":]";
      if (!startsWith(text.c_str())) continue;
      *set |= bytesThat(named.test);
      next_ += text.size();
      return true;
    }
    return false;
  }

  void parseBracketRange(ByteSet* set) {
    const int first = parseBracketByte();
    int last = first;
    if (error == ME_REGEX_OK && *next_ == '-' && next_[1] != ']' && next_[1] != '\0') {
      next_++;
      last = parseBracketByte();
      if (error == ME_REGEX_OK && last < first) error = ME_REGEX_BAD_RANGE;
    }
    for (int byte = first; byte <= last; byte++) addByte(byte, set);
  }

  int parseBracketByte() {
    return *next_ == '\\' ? parseEscapedByte() : static_cast<unsigned char>(*next_++);
  }

  const char* next_;
  bool ignoreCase_;
  std::vector<int> open_;  // numbers of the groups that enclose the current position
};

class Emitter {
 public:
  explicit Emitter(meRegex* expression) : expression_(expression), steps_(expression->steps) {}

  void emitAlternatives(const std::vector<Sequence>& alternatives) {
    std::vector<int32_t> exits;
    for (size_t i = 0; i < alternatives.size(); i++) {
      const bool last = i + 1 == alternatives.size();
      const int32_t split = last ? 0 : emit(ME_STEP_SPLIT, here() + 1);
      for (const Node& node : alternatives[i]) emitRepeated(node);
      if (last) break;
      exits.push_back(emit(ME_STEP_JUMP));
      at(split).second = here();
    }
    for (const int32_t exit : exits) at(exit).first = here();
  }

  int32_t emit(meRegexOperation operation, int32_t first = 0, int32_t second = 0) {
    steps_.push_back({operation, first, second});
    return here() - 1;
  }

  bool isTooLarge() const { return steps_.size() > kMaxSteps; }

 private:
  int32_t here() const { return static_cast<int32_t>(steps_.size()); }
  meRegexStep& at(int32_t step) { return steps_[static_cast<size_t>(step)]; }

  // An expression is compiled into steps, the simple operations that the search carries out. Emits
  // the steps for a part that is repeated, such as a* or a\{2,5\}: first the required repetitions
  // one after the other, then the optional ones, or a loop if there is no maximum.
  void emitRepeated(const Node& node) {
    for (int i = 0; i < node.min && !isTooLarge(); i++) emitOnce(node);
    if (node.max == kUnbounded) {
      const int32_t split = emit(ME_STEP_SPLIT, here() + 1);
      emitOnce(node);
      emit(ME_STEP_REPEAT, split, here() + 1);
      at(split).second = here();
      return;
    }
    std::vector<int32_t> splits;
    for (int i = node.min; i < node.max && !isTooLarge(); i++) {
      splits.push_back(emit(ME_STEP_SPLIT, here() + 1));
      emitOnce(node);
    }
    for (const int32_t split : splits) at(split).second = here();
  }

  void emitOnce(const Node& node) {
    switch (node.kind) {
      case Kind::BYTES:
        emit(ME_STEP_BYTES, static_cast<int32_t>(expression_->byteSets.size()));
        expression_->byteSets.push_back(node.bytes);
        break;
      case Kind::REFERENCE:
        emit(ME_STEP_REFERENCE, node.number);
        break;
      case Kind::ASSERTION:
        emit(ME_STEP_ASSERT, node.number);
        break;
      case Kind::GROUP:
        emit(ME_STEP_SAVE, 2 * node.number);
        emitAlternatives(node.alternatives);
        emit(ME_STEP_SAVE, 2 * node.number + 1);
        break;
    }
  }

  meRegex* expression_;
  std::vector<meRegexStep>& steps_;
};

bool isAnchored(const Sequence& sequence) {
  return !sequence.empty() && sequence[0].kind == Kind::ASSERTION &&
         (sequence[0].number == '^' || sequence[0].number == '`');
}

}  // namespace

int meRegexComp(meRegex* expression, const char* pattern, uint32_t flags) {
  flags &= ME_REGEX_IGNORE_CASE;
  if ((expression->flags & ME_REGEX_COMPILED) && expression->pattern == pattern &&
      (expression->flags & ME_REGEX_IGNORE_CASE) == flags) {
    return ME_REGEX_OK;
  }
  meRegexFree(expression);
  RegexParser parser(pattern, flags != 0);
  const std::vector<Sequence> alternatives = parser.parseAlternatives();
  if (parser.error != ME_REGEX_OK) return parser.error;

  Emitter emitter(expression);
  emitter.emitAlternatives(alternatives);
  emitter.emit(ME_STEP_MATCH);
  if (emitter.isTooLarge()) {
    meRegexFree(expression);
    return ME_REGEX_TOO_LARGE;
  }
  expression->pattern = pattern;
  expression->groupCount = parser.groupCount;
  expression->hasReferences = parser.hasReferences;
  expression->flags = flags | ME_REGEX_COMPILED;
  if (std::all_of(alternatives.begin(), alternatives.end(), isAnchored)) {
    expression->flags |= ME_REGEX_ANCHORED;
  }
  return ME_REGEX_OK;
}
