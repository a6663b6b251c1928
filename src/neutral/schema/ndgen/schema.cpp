#include "neutral/schema/ndgen/schema.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <sstream>

#include "platform/plat/ascii.h"

namespace {

const std::map<std::string, std::set<std::string>> kTypeMarks = {
    {"struct", {"interface", "uncounted", "leaf", "editable", "empty", "named", "filled"}},
    {"union", {"getters", "leaf", "editable", "empty"}},
    {"sequence", {}},
    {"dictionary", {"optional"}}};
const std::set<std::string> kAttributeMarks = {"optional", "set",    "derived", "lazy",
                                               "shared",   "direct", "copied",  "key"};

using Words = std::vector<std::string>;

Words split(const std::string& text) {
  std::istringstream stream(text);
  Words words;
  for (std::string word; stream >> word;) words.push_back(word);
  return words;
}

bool isName(const std::string& text) {
  return !text.empty() && !plat::IsDigit(text[0]) &&
         std::all_of(text.begin(), text.end(),
                     [](char c) { return plat::IsLetter(c) || plat::IsDigit(c) || c == '_'; });
}

bool isNumber(const std::string& text) {
  char* end = nullptr;
  (void)strtol(text.c_str(), &end, 10);
  return !text.empty() && !*end;
}

std::string quoted(const std::string& text) { return '"' + text + '"'; }

// An exception for a mistake in a line of the schema. Whoever catches it adds the file and line
// number.
struct Mistake {
  std::string text;
};

// Reads one schema file, line by line.
class Reader {
 public:
  explicit Reader(SchemaFile& file) : file_(file) {}

  void line(const Place& place, std::string text) {
    place_ = place;
    std::string comment;
    if (const size_t slashes = text.find("//"); slashes != text.npos) {
      comment = text.substr(slashes + 2) + '\n';
      text.erase(slashes);
    }
    const Words words = split(text);
    if (words.empty()) {
      if (comment.empty()) {
        if (file_.types.empty() && module_.empty()) file_.comment += std::exchange(comment_, "");
        comment_.clear();
      }
      comment_ += comment;
      return;
    }
    comment_ += comment;
    if (text[0] != ' ') {
      outer(words);
    } else if (!type_) {
      throw Mistake{quoted(words[0]) + " stands outside a type"};
    } else {
      inner(text, words);
    }
    if (words[0] != "module") comment_.clear();
  }

 private:
  // ---- Lines at the margin

  void outer(const Words& words) {
    type_ = nullptr;
    if (words[0] == "module") return module(words);
    if (words[0] == "include") {
      if (words.size() < 2) throw Mistake{"include needs a header"};
      file_.includes.push_back({words[1], Words(words.begin() + 2, words.end())});
      return;
    }
    const auto marks = kTypeMarks.find(words[0]);
    if (marks == kTypeMarks.end()) throw Mistake{"unknown word " + quoted(words[0])};
    if (module_.empty()) throw Mistake{"a module comes first"};
    if (words.size() < 2 || !isName(words[1])) throw Mistake{words[0] + " needs a name"};

    auto type = std::make_unique<Type>();
    type->place = place_;
    type->module = module_;
    type->prefix = prefix_;
    type->name = words[1];
    type->comment = comment_;
    type->kind = static_cast<Type::Kind>(words[0] == "struct"     ? Type::structure
                                         : words[0] == "union"    ? Type::unions
                                         : words[0] == "sequence" ? Type::sequence
                                                                  : Type::dictionary);
    size_t next = 2;
    const auto argument = [&](const char* word) {
      if (next + 1 >= words.size()) throw Mistake{quoted(word) + " needs something behind it"};
      next += 2;
      return words[next - 1];
    };
    if (type->isCollection()) {
      if (words.size() < 4 || words[2] != "of") throw Mistake{words[0] + " needs \"of TYPE\""};
      type->element = argument("of");
    } else if (words.size() > 2 && words[2] == ":" && type->kind == Type::structure) {
      type->base = argument(":");
    }
    while (next < words.size()) {
      if (words[next] == "fresh" && type->kind == Type::unions) {
        type->fresh = argument("fresh");
        if (!isNumber(type->fresh)) throw Mistake{"a label is a number"};
      } else if (marks->second.contains(words[next])) {
        type->marks.insert(words[next++]);
      } else {
        throw Mistake{"unknown mark " + quoted(words[next])};
      }
    }
    if (!type->isCollection()) type_ = type.get();
    file_.types.push_back(std::move(type));
  }

  void module(const Words& words) {
    if (words.size() != 2 && (words.size() != 4 || words[2] != "prefix")) {
      throw Mistake{"module needs a name, then nothing or \"prefix PREFIX\""};
    }
    module_ = words[1];
    prefix_ = words.size() == 4 ? words[3] : "ND_";
  }

  // ---- Lines inside a type

  void inner(const std::string& text, const Words& words) {
    if (words[0] == "op") return operation(text);
    if (words[0] == "state") {
      if (words.size() != 2) throw Mistake{"state needs a class"};
      type_->state = words[1];
      return;
    }
    if (words[0] == "fields") {
      type_->fields.assign(words.begin() + 1, words.end());
      return;
    }
    if (words[0] == "short") {
      type_->shortForms.emplace_back(words.begin() + 1, words.end());
      return;
    }
    if (words[0] == "hand") {
      if (words.size() != 3 || (words[1] != "overlay" && words[1] != "copy")) {
        throw Mistake{"hand needs \"overlay\" or \"copy\" and a function"};
      }
      (words[1] == "overlay" ? type_->handOverlay : type_->handCopy).insert(words[2]);
      return;
    }

    Attribute attribute;
    attribute.place = place_;
    attribute.comment = comment_;
    size_t next = 0;
    if (type_->kind == Type::unions) {
      if (!isNumber(words[next])) throw Mistake{"a variant begins with its label"};
      attribute.label = atoi(words[next++].c_str());
    }
    if (words.size() < next + 2 || !isName(words[next])) {
      throw Mistake{"an attribute needs a name and a type"};
    }
    attribute.name = words[next];
    attribute.type = words[next + 1];
    for (next += 2; next < words.size(); next++) {
      if (words[next] == "else" && next + 1 < words.size()) {
        attribute.otherwise = words[++next];
        continue;
      }
      if (!kAttributeMarks.contains(words[next])) {
        throw Mistake{"unknown mark " + quoted(words[next])};
      }
      attribute.marks.insert(words[next]);
    }
    type_->attributes.push_back(std::move(attribute));
  }

  // Reads a line of the form: op RESULT NAME(TYPE PARAMETER, ...) [optional]
  void operation(const std::string& text) {
    const size_t open = text.find('('), close = text.find(')');
    const Words head = split(text.substr(0, open));
    if (open == text.npos || close == text.npos || close < open || head.size() != 3) {
      throw Mistake{"op needs a result, a name and parameters in brackets"};
    }
    Operation operation;
    operation.place = place_;
    operation.name = head[2];
    operation.result = head[1];
    operation.comment = comment_;
    std::istringstream parameters(text.substr(open + 1, close - open - 1));
    for (std::string parameter; std::getline(parameters, parameter, ',');) {
      const Words words = split(parameter);
      if (words.size() != 2) throw Mistake{"a parameter needs a type and a name"};
      operation.parameters.emplace_back(words[0], words[1]);
    }
    const Words marks = split(text.substr(close + 1));
    operation.optional = marks == Words{"optional"};
    if (!marks.empty() && !operation.optional) throw Mistake{"unknown mark " + quoted(marks[0])};
    type_->operations.push_back(std::move(operation));
  }

  SchemaFile& file_;
  Place place_;
  std::string module_, prefix_;
  std::string comment_;   // above the next line
  Type* type_ = nullptr;  // the type whose lines are being read
};

}  // namespace

std::string basicValue(const std::string& type) {
  for (const char* basic : {"int", "bool", "real", "string"}) {
    if (type == basic) return "x" + type;
  }
  return "";
}

std::string basicCollection(const std::string& type) {
  for (const auto& [ending, kind] : {std::pair("seq", "sequence"), {"dict", "dictionary"}}) {
    if (type.ends_with(ending)) {
      const std::string value = basicValue(type.substr(0, type.size() - strlen(ending)));
      if (!value.empty()) return value + kind;
    }
  }
  return "";
}

void Schema::fail(const Place& place, const std::string& text) {
  errors.push_back(place.file + ".nds:" + std::to_string(place.line) + ": " + text);
}

void Schema::read(const std::string& name, const std::string& text) {
  SchemaFile& file = files.emplace_back();
  file.name = name;
  Reader reader(file);
  std::istringstream lines(text);
  Place place{name};
  for (std::string line; std::getline(lines, line);) {
    place.line++;
    try {
      reader.line(place, line);
    } catch (const Mistake& mistake) { fail(place, mistake.text); }
  }
}

const Type* Schema::find(const std::string& name) const {
  const auto found = types_.find(name);
  return found == types_.end() ? nullptr : found->second;
}

std::vector<const Type*> Schema::line(const Type& type) const {
  std::vector<const Type*> line;
  for (const Type* next = &type; next; next = find(next->base)) {
    if (std::find(line.begin(), line.end(), next) != line.end()) break;  // reported by check
    line.push_back(next);
  }
  std::reverse(line.begin(), line.end());
  return line;
}

bool Schema::hasKeys(const Type& type) const {
  const std::vector<const Type*> owners = line(type);
  return std::any_of(owners.begin(), owners.end(), [](const Type* owner) {
    return std::any_of(owner->attributes.begin(), owner->attributes.end(),
                       [](const Attribute& attribute) { return attribute.is("key"); });
  });
}

bool Schema::hasText(const Type& type) const {
  const std::vector<const Type*> owners = line(type);
  return std::any_of(owners.begin(), owners.end(), [](const Type* owner) {
    return std::any_of(owner->operations.begin(), owner->operations.end(),
                       [](const Operation& operation) { return operation.name == "toString"; });
  });
}

void Schema::check() {
  for (const SchemaFile& file : files) {
    for (const Include& include : file.includes) {
      outside_.insert(include.types.begin(), include.types.end());
    }
    for (const auto& type : file.types) {
      const auto [known, isNew] = types_.try_emplace(type->name, type.get());
      if (isNew) continue;
      const Place& first = known->second->place;
      fail(type->place, quoted(type->name) + " is there already: " + first.file +
                            ".nds:" + std::to_string(first.line));
    }
  }
  for (const SchemaFile& file : files) {
    for (const auto& type : file.types) checkType(*type);
  }
}

void Schema::checkTypeName(const Place& place, const std::string& name, bool isOperation) {
  if (find(name) || !basicValue(name).empty() || !basicCollection(name).empty()) return;
  if (isOperation && (name == "void" || outside_.contains(name))) return;
  fail(place, "unknown type " + quoted(name));
}

void Schema::checkType(const Type& type) {
  if (type.isCollection()) return checkTypeName(type.place, type.element, false);
  if (!type.base.empty() && type.base != "object") {
    const Type* base = find(type.base);
    if (!base) return fail(type.place, "unknown type " + quoted(type.base));
    if (base->kind != Type::structure) {
      return fail(type.place, quoted(type.base) + " is no struct and can't be a base");
    }
    if (find(line(type).front()->base)) {
      return fail(type.place, quoted(type.name) + " is its own base");
    }
  }

  std::set<std::string> names;
  std::set<int> labels;
  for (const Type* owner : line(type)) {
    for (const Attribute& attribute : owner->attributes) {
      const bool isNew = names.insert(attribute.name).second;
      if (owner != &type) continue;
      if (!isNew) fail(attribute.place, quoted(attribute.name) + " is there twice");
      if (type.kind == Type::unions && !labels.insert(attribute.label).second) {
        fail(attribute.place, "the label " + std::to_string(attribute.label) + " is there twice");
      }
      checkTypeName(attribute.place, attribute.type, false);
      if (!attribute.otherwise.empty() && !names.contains(attribute.otherwise)) {
        fail(attribute.place, quoted(attribute.otherwise) + " must stand above");
      }
      const Type* base = find(type.base);
      if (attribute.is("key") && base && hasKeys(*base) && !hasText(type)) {
        fail(attribute.place, "the keys stand in " + quoted(base->name) + " already");
      }
      if (attribute.is("lazy") && !basicValue(attribute.type).empty()) {
        fail(attribute.place, "only an object can be lazy");
      }
    }
  }
  for (const Type* owner : line(type)) {
    for (const Attribute& attribute : owner->attributes) {
      if (attribute.is("derived")) names.erase(attribute.name);
    }
  }
  auto constructors = type.shortForms;
  constructors.push_back(type.fields);
  for (const auto& fields : constructors) {
    for (const std::string& field : fields) {
      if (!names.contains(field)) fail(type.place, "unknown field " + quoted(field));
    }
  }
  for (const Operation& operation : type.operations) {
    checkTypeName(operation.place, operation.result, true);
    for (const auto& parameter : operation.parameters) {
      checkTypeName(operation.place, parameter.first, true);
    }
  }
}
