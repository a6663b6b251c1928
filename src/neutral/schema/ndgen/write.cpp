/*
 * Turns a checked schema into C++ text: a header and a source for each schema file, and one table
 * over the types of all files. ClassWriter goes through the types of its file and appends text
 * with put() to out_, which header() and source() move out at the end, so a writer serves for one
 * text. A union, or a struct not marked `interface`, becomes an abstract class and a data class
 * ending in _i, while a collection is a single class. Header and source must agree on signatures,
 * so both build them with the same helpers.
 */
#include "neutral/schema/ndgen/write.h"

#include <algorithm>
#include <sstream>

#include "neutral/schema/ndgen/code.h"

namespace {

// The comma depends on whether the result is still empty, not on the position, so empty texts at
// the front leave no trace: "", "a", "b" give "a, b". Without texts the result is empty, which
// fits between the brackets of a function.
std::string join(const std::vector<std::string>& texts) {
  std::string result;
  for (const std::string& text : texts) result += (result.empty() ? "" : ", ") + text;
  return result;
}

// Splits the comment at its line ends, so a comment of two lines gives two lines that begin with
// the indent and the slashes. The last line end adds no empty line, and an empty comment gives an
// empty text, so callers needn't test for one.
std::string commented(const std::string& comment, const char* indent) {
  std::string result;
  std::istringstream lines(comment);
  // The brackets are needed: without them the first + would try to add two pointers.
  for (std::string line; std::getline(lines, line);) result += indent + ("//" + line) + '\n';
  return result;
}

// Returns the name of the C++ table with all types of a schema file, such as "ndTypes_states".
std::string tableName(const SchemaFile& file) { return "ndTypes_" + file.name; }

class ClassWriter : CodeWriter {
 public:
  // Keeps references only, so the schema and the file must outlive the writer.
  ClassWriter(const Schema& schema, const SchemaFile& file) : schema_(schema), file_(file) {}

  std::string header();
  std::string source();

 private:
  // ---- Names

  std::string fileOf(const Type& type) const { return type.place.file; }

  // The :: picks the free function, which the member of the same name would hide.
  std::string described(const std::string& type) const { return ::described(schema_, type); }
  std::string passed(const std::string& type) const { return ::passed(schema_, type); }
  // An `op` line in the schema declares a function whose body is written by hand. Returns the C++
  // type of its result or of a parameter. In the schema, this type may also be "void" or a type of
  // a hand-written header.
  std::string passedToOperation(const std::string& type) const {
    // A bool is written as it stands, without asking passed(). So is a type for which described()
    // has no text, such as void.
    if (type == "bool") return type;
    return described(type).empty() ? type : passed(type);
  }
  // Returns the name of an attribute's field without leading underscores, since these names are
  // reserved for the compiler.
  static std::string variable(const Attribute& attribute) {
    // An attribute _size gives size, and field() appends an underscore, so the field is size_. The
    // name needs at least one character that is no underscore, or substr would throw.
    return attribute.name.substr(attribute.name.find_first_not_of('_'));
  }
  std::string field(const Attribute& attribute) const {
    return fill("  $ $_$;\n", passed(attribute.type), variable(attribute), unset(attribute));
  }
  std::string parameters(const Operation& operation, bool named) const {
    std::vector<std::string> list;
    // Bodies that ignore their parameters ask for the list without names, because an unused
    // parameter with a name can draw a compiler warning.
    for (const auto& [type, name] : operation.parameters) {
      list.push_back(passedToOperation(type) + (named ? " " + name : ""));
    }
    return join(list);
  }

  // ---- What a type has

  bool hasData(const Type& type) const { return !type.is("interface"); }
  // Keys are the attributes by which lists are searched; the schema marks them with `key`. Returns
  // true when the class must declare the function readKeys itself, and false when it inherits the
  // function or has no keys.
  bool readsKeys(const Type& type) const {
    // For an empty base or `object` there is no schema type, which counts as a base without keys.
    // With a key in A and none in B : A, hasKeys is true for both, so A declares readKeys and B
    // inherits it.
    const Type* base = schema_.find(type.base);
    return schema_.hasKeys(type) && !(base && schema_.hasKeys(*base));
  }
  // Returns the attributes with these names, of the type or of its bases.
  std::vector<const Attribute*> choose(const Type& type,
                                       const std::vector<std::string>& names) const {
    // The result follows the order of `names`, not that of the declarations, so `short Name Id`
    // gives a constructor that takes Name first. A name that no type in the line has adds nothing
    // here; check() has reported it before.
    std::vector<const Attribute*> chosen;
    for (const std::string& name : names) {
      for (const Type* owner : schema_.line(type)) {
        for (const Attribute& attribute : owner->attributes) {
          if (attribute.name == name) chosen.push_back(&attribute);
        }
      }
    }
    return chosen;
  }
  // Returns the attributes that the main constructor gets: all that are stored, or those that
  // `fields` names in the schema.
  std::vector<const Attribute*> constructorValues(const Type& type) const {
    // Goes from the root down. A type with `fields` replaces all that was gathered so far, since
    // its list may name inherited attributes too, and types below it append to that. If A has Id
    // and Name, B : A has Size and `fields Size Id`, and C : B has Flag, then C takes Size, Id,
    // Flag.
    std::vector<const Attribute*> values;
    for (const Type* owner : schema_.line(type)) {
      if (!owner->fields.empty()) {
        values = choose(*owner, owner->fields);
        continue;
      }
      for (const Attribute& attribute : owner->attributes) {
        if (!attribute.is("derived")) values.push_back(&attribute);
      }
    }
    return values;
  }
  bool hasDerived(const Type& type) const {
    // Looks at inherited attributes too, because the main constructor also sets those.
    const auto line = schema_.line(type);
    return std::any_of(line.begin(), line.end(), [](const Type* owner) {
      return std::any_of(owner->attributes.begin(), owner->attributes.end(),
                         [](const Attribute& attribute) { return attribute.is("derived"); });
    });
  }
  std::string constructorParameters(const std::vector<const Attribute*>& values) const {
    std::vector<std::string> list;
    for (const Attribute* value : values) {
      list.push_back(passed(value->type) + " " + variable(*value));
    }
    return join(list);
  }

  static std::vector<std::string> lazyNames(const Type& type) {
    // Takes the type's own attributes only. The position in this list is the attribute's index in
    // lazy_, and structData() counts in the same order, so both must go through the attributes
    // alike.
    std::vector<std::string> names;
    for (const Attribute& attribute : type.attributes) {
      if (attribute.is("lazy")) names.push_back(attribute.name);
    }
    return names;
  }
  bool hasLazyAttributes() const {
    return std::any_of(file_.types.begin(), file_.types.end(),
                       [](const std::unique_ptr<Type>& type) { return !lazyNames(*type).empty(); });
  }

  std::vector<const Type*> inOrder() const;
  std::set<std::string> usedClasses() const;
  std::set<std::string> usedFiles(bool basesOnly) const;

  void structHeader(const Type& type);
  void unionHeader(const Type& type);
  void collectionHeader(const Type& type);
  void operationsHeader(const Type& type);

  void structSource(const Type& type);
  void structDescription(const Type& type);
  void structData(const Type& type);
  const Attribute* freshPart(const Type& type) const;
  std::string newBody(const Type& type) const;
  void blank(const Type& type);
  void unionSource(const Type& type);
  void collectionSource(const Type& type);
  void keysSource(const Type& type);
  void lazySource(const Type& type);
  void access(const std::string& setter, const Attribute& attribute, const std::string& place = "");
  void table();

  const Schema& schema_;
  const SchemaFile& file_;
};

// Returns the types of the file, with bases before the types that are built on them.
std::vector<const Type*> ClassWriter::inOrder() const {
  // A class must be defined before those derived from it, but the schema may name B : A above A.
  // Then the line of B gives A, B, and A is passed over when its own turn comes. Bases from other
  // files are left out, since the header includes theirs.
  std::vector<const Type*> order;
  for (const auto& type : file_.types) {
    for (const Type* next : schema_.line(*type)) {
      if (fileOf(*next) == file_.name &&
          std::find(order.begin(), order.end(), next) == order.end()) {
        order.push_back(next);
      }
    }
  }
  return order;
}

std::set<std::string> ClassWriter::usedClasses() const {
  // The set removes duplicates and sorts, so the output doesn't depend on the order of use. Names
  // that find() doesn't know, such as int or the types of hand-written headers, get no
  // declaration. Bases aren't looked up, because deriving needs the full class and a declaration
  // wouldn't do.
  std::set<std::string> classes;
  const auto use = [&](const std::string& name) {
    if (const Type* type = schema_.find(name)) classes.insert(type->className());
  };
  for (const auto& type : file_.types) {
    classes.insert(type->className());
    use(type->element);
    for (const Attribute& attribute : type->attributes) use(attribute.type);
    for (const Operation& operation : type->operations) {
      use(operation.result);
      for (const auto& parameter : operation.parameters) use(parameter.first);
    }
  }
  return classes;
}

std::set<std::string> ClassWriter::usedFiles(bool basesOnly) const {
  std::set<std::string> files;
  const auto use = [&](const std::string& name) {
    if (const Type* type = schema_.find(name)) files.insert(fileOf(*type));
  };
  for (const auto& type : file_.types) {
    use(type->base);
    // The header needs the full definitions of the bases alone; for the rest it makes do with the
    // declarations from usedClasses(). The source asks for all files, since its bodies work with
    // the other classes.
    if (basesOnly) continue;
    use(type->element);
    for (const Attribute& attribute : type->attributes) use(attribute.type);
    for (const Operation& operation : type->operations) {
      use(operation.result);
      for (const auto& parameter : operation.parameters) use(parameter.first);
    }
  }
  // A header can't include itself, and the source includes its own header in a line of its own.
  files.erase(file_.name);
  return files;
}

// ---- Header

std::string ClassWriter::header() {
  put("// Generated by ndgen from $.nds. Change that file instead.\n$#pragma once\n\n", file_.name,
      file_.comment.empty() ? "" : "//\n" + commented(file_.comment, ""));
  // The data class holds lazy_ by value, which needs the full definition of LazyAttributes. Files
  // without lazy attributes get by with the containers.
  put("#include \"$.h\"\n",
      hasLazyAttributes() ? "neutral/runtime/lazy_attributes" : "objects/xcontainers");
  for (const std::string& file : usedFiles(true)) put("#include \"neutral/schema/$.h\"\n", file);
  std::set<std::string> headers;
  for (const Include& include : file_.includes) {
    // An include line with types serves the declarations, so it goes here; one without types
    // serves the bodies, and source() writes it. Several lines may name the same header, and
    // insert() lets only the first through.
    if (!include.types.empty() && headers.insert(include.header).second) {
      put("#include \"$\"\n", include.header);
    }
  }
  put("\n");
  for (const std::string& name : usedClasses()) put("class $;\n", name);
  for (const Type* type : inOrder()) {
    put("\n$", commented(type->comment, ""));
    if (type->isCollection()) {
      collectionHeader(*type);
    } else if (type->kind == Type::unions) {
      unionHeader(*type);
    } else {
      structHeader(*type);
    }
  }
  return std::move(out_);
}

// Returns the `using` lines through which templates find the classes that belong to an interface:
// the class that stores the data (ND_Style_L01_i) and that for editing (ND_Style_L01_m), if they
// exist.
std::string relatives(const Type& type) {
  // Writing `class` inside an alias also declares that class in the surrounding namespace, so the
  // aliases can stand before the data class and the overlay are defined.
  std::string names = fill("  using Interface = $;\n", type.className());
  if (!type.is("interface")) names += fill("  using Data = class $_i;\n", type.className());
  if (type.hasOverlay()) names += fill("  using Overlay = class $_m;\n", type.className());
  return names;
}

constexpr std::string_view kObject =
    "  static const xrtti& rtti();\n"
    "  const xrtti& getRtti() const override;\n"
    "  void* castTo(const xrtti& type) override;\n";

// Writes the interface and then the data class, if the type has one. Inheritance is virtual
// because paths meet: with B : A, the class B_i derives from B and from A_i, and both lead to A.
// Sharing one A lets the getters of A_i fulfil the pure ones that B inherits.
void ClassWriter::structHeader(const Type& type) {
  const std::string name = type.className();
  const Type* base = schema_.find(type.base);
  put("class $ : public virtual $ {\n public:\n$$", name, base ? base->className() : "xobject",
      relatives(type), kObject);
  for (const Attribute& attribute : type.attributes) {
    put("$  virtual $ get$() = 0;\n", commented(attribute.comment, "  "), passed(attribute.type),
        attribute.name);
    if (attribute.is("set")) {
      put("  virtual void set$($ value) = 0;\n", attribute.name, passed(attribute.type));
    }
  }
  operationsHeader(type);
  if (readsKeys(type)) put("  virtual void readKeys(class ndKeys& keys);\n");
  put("};\n");
  if (!hasData(type)) return;

  put("\nclass $_i : public virtual $$ {\n public:\n", name, name,
      base ? ", public virtual " + base->className() + "_i" : "");
  put("  $_i();\n", name);
  // The main constructor comes first, then the short ones in schema order. An empty list is passed
  // over, because it would repeat the constructor without parameters declared above. With a single
  // value the constructor is explicit, so that the value doesn't silently convert into an object.
  std::vector<std::vector<const Attribute*>> constructors = {constructorValues(type)};
  for (const auto& names : type.shortForms) constructors.push_back(choose(type, names));
  for (const auto& values : constructors) {
    if (values.empty()) continue;
    put("  $$_i($);\n", values.size() == 1 ? "explicit " : "", name, constructorParameters(values));
  }
  put("  static $_i* createBlank();  // all values are unset\n", name);
  put("  ~$_i() override;\n", name);
  if (type.is("named")) put("  xobject* castToByName(const xrtti* type) override;\n");
  for (const Attribute& attribute : type.attributes) {
    put("  $ get$() override;\n", passed(attribute.type), attribute.name);
    // A derived attribute has a getter alone, with no setter here and no field below. For the
    // others, `override` depends on the mark `set`: without it the interface has no such setter
    // and the word wouldn't compile.
    if (attribute.is("derived")) continue;
    put("  void set$($ value)$;\n", attribute.name, passed(attribute.type),
        attribute.is("set") ? " override" : "");
  }
  for (const Operation& operation : type.operations) {
    put("  $ $($) override;\n", passedToOperation(operation.result), operation.name,
        parameters(operation, true));
  }
  // The fields are gathered first, so that a class without any gets no empty private section.
  std::string fields;
  if (const size_t lazy = lazyNames(type).size()) {
    put("\n  // For objects from createBlank, whose lazy attributes can be set in their raw "
        "form.\n");
    put("  LazyAttributes& getLazyAttributes() { return lazy_; }\n");
    put("  static std::span<const char* const> getLazyAttributeNames();\n");
    put("  static xrchandle<xintdictionary> getLazyAttributeIndex();\n");
    fields = fill("  LazyAttributes lazy_ = LazyAttributes($);\n", std::to_string(lazy));
  }
  for (const Attribute& attribute : type.attributes) {
    if (!attribute.is("derived")) fields += field(attribute);
  }
  // A shared_ptr may point to a class that is only declared, so the header doesn't have to include
  // the definition of the state.
  if (!type.state.empty()) fields += fill("  std::shared_ptr<class $> state_;\n", type.state);
  if (!fields.empty()) put("\n private:\n$", fields);
  put("};\n");
}

// Writes the declarations of a type's operations. An operation hides those of the same name in the
// base, so it also gets a `using` line.
void ClassWriter::operationsHeader(const Type& type) {
  std::set<std::string> names;
  for (const Operation& operation : type.operations) {
    // Several operations of one name need the `using` line only once; insert() tells the first
    // from the rest.
    const bool isNew = names.insert(operation.name).second;
    // Climbs from the direct base to the nearest type that declares the name. If that class has a
    // `using` line of its own for it, the operations from further up come along.
    const Type* owner = schema_.find(type.base);
    while (owner && std::none_of(owner->operations.begin(), owner->operations.end(),
                                 [&](const Operation& o) { return o.name == operation.name; })) {
      owner = schema_.find(owner->base);
    }
    if (owner && isNew) put("  using $::$;\n", owner->className(), operation.name);
    put("$  virtual $ $($)$;\n", commented(operation.comment, "  "),
        passedToOperation(operation.result), operation.name, parameters(operation, true),
        operation.optional ? "" : " = 0");
  }
}

// For a variant Id, setId stores the value and changes the label, while storeId only stores. With
// the mark `getters` the interface has no setters and the pair in the data class is assignId and
// setId, so there setId is the one that leaves the label alone.
void ClassWriter::unionHeader(const Type& type) {
  const std::string name = type.className();
  const bool getters = type.is("getters");
  put("class $ : public xobject {\n public:\n$$", name, relatives(type), kObject);
  put("  virtual xint getdiscr() = 0;  // the label of the variant in use\n");
  for (const Attribute& variant : type.attributes) {
    put("$  virtual $ get$() = 0;  // $\n", commented(variant.comment, "  "), passed(variant.type),
        variant.name, std::to_string(variant.label));
    if (!getters) put("  virtual void set$($ value) = 0;\n", variant.name, passed(variant.type));
  }
  put("};\n\n");

  // Write the data class of a union. Its variants don't share storage: setting one leaves the
  // others unchanged.
  put("class $_i : public $ {\n public:\n  $_i();\n  ~$_i() override;\n", name, name, name, name);
  put("  static $_i* createBlank();  // all values are unset\n", name);
  put("  xint getdiscr() override;\n  void setdiscr(xint value);\n");
  for (const Attribute& variant : type.attributes) {
    put("  $ get$() override;\n", passed(variant.type), variant.name);
    put(getters ? "  void assign$($ value);\n" : "  void set$($ value) override;\n", variant.name,
        passed(variant.type));
    put("  void $$($ value);  // doesn't change the label\n", getters ? "set" : "store",
        variant.name, passed(variant.type));
  }
  // With `fresh 3` the label starts as 3, otherwise as xintNil. This sets only the label; the
  // object of that variant comes from newBody().
  put("\n private:\n  xint discr_ = $;\n", type.fresh.empty() ? "xintNil" : type.fresh);
  for (const Attribute& variant : type.attributes) put("$", field(variant));
  put("};\n");
}

// A collection has no data class, since it can be created as it is. It inherits the constructors
// of xtyped and adds its description; the kind completes the name xtcsequence or xtcdictionary.
void ClassWriter::collectionHeader(const Type& type) {
  const std::string name = type.className();
  put("class $\n    : public xtyped<$, xtc$<$>> {\n public:\n", name, name,
      type.kind == Type::sequence ? "sequence" : "dictionary", passed(type.element));
  put("  using xtyped::xtyped;\n  static const xrtti& rtti();\n};\n");
}

// ---- Source

std::string ClassWriter::source() {
  put("// Generated by ndgen from $.nds. Change that file instead.\n#include "
      "\"neutral/schema/$.h\"\n\n",
      file_.name, file_.name);
  put("#include \"neutral/runtime/list_index.h\"\n#include \"neutral/schema/types.h\"\n");
  for (const std::string& file : usedFiles(false)) put("#include \"neutral/schema/$.h\"\n", file);
  for (const Include& include : file_.includes) {
    if (include.types.empty()) put("#include \"$\"\n", include.header);
  }
  if (hasLazyAttributes()) put("#include \"platform/plat/lasting.h\"\n");
  // The order of the file will do here, unlike in header(), because the included header has
  // defined all classes already.
  for (const auto& type : file_.types) {
    put("\n// ---- $\n\n", type->name);
    if (type->isCollection()) {
      collectionSource(*type);
    } else if (type->kind == Type::unions) {
      unionSource(*type);
    } else {
      structSource(*type);
    }
  }
  table();
  return std::move(out_);
}

// Returns the bodies of the functions that every generated class has.
std::string objectFunctions(const std::string& name, const std::string& line) {
  // `line` lists the classes from the root down to the class itself. For B : A the template
  // arguments of xcastTo are A, B, xobject, so the cast knows the bases as well.
  return fill(
      "const xrtti& $::getRtti() const { return rtti(); }\n"
      "void* $::castTo(const xrtti& type) { return xcastTo<$, xobject>(this, type); }\n",
      name, name, line);
}

void ClassWriter::structSource(const Type& type) {
  const std::string name = type.className();
  structDescription(type);
  std::vector<std::string> line;
  for (const Type* owner : schema_.line(type)) line.push_back(owner->className());
  put("$", objectFunctions(name, join(line)));
  if (readsKeys(type)) keysSource(type);
  for (const Operation& operation : type.operations) {
    // An optional operation isn't pure in the interface and gets its inherited body here, where
    // the empty braces give null or false, depending on the result. The other operations get no
    // body from the generator.
    if (!operation.optional) continue;
    put("$ $::$($) { return {}; }\n", passedToOperation(operation.result), name, operation.name,
        parameters(operation, false));
  }
  if (hasData(type)) structData(type);
}

// Writes the function rtti() of a class, which describes the type at run time.
void ClassWriter::structDescription(const Type& type) {
  const std::string name = type.className();
  put("const xrtti& $::rtti() {\n", name);
  // There are three cases: without a base no list is written, `object` has no schema type and
  // becomes xobject, and any other base is named by its class. The entries are functions and not
  // descriptions, so this constant doesn't need another one to exist first.
  if (!type.base.empty()) {
    const Type* base = schema_.find(type.base);
    put("  static constexpr xrttigetter bases[] = {$::rtti};\n",
        base ? base->className() : "xobject");
  }
  if (!type.attributes.empty()) {
    put("  static constexpr xrttiattr attributes[] = {\n");
    for (const Attribute& attribute : type.attributes) {
      const char* optional = attribute.is("optional") ? "true" : "false";
      // A derived attribute has no setter, so its row takes the getter and spells out the type.
      // The other rows take the getter from the interface but the setter from the data class,
      // because the interface may lack it.
      if (attribute.is("derived")) {
        put("      {\"$\", xrttiOf<$>, $, xattribute<&$::get$>},\n", attribute.name,
            described(attribute.type), optional, name, attribute.name);
      } else {
        put("      xrttiRow<&$::get$, &$_i::set$>(\"$\", $),\n", name, attribute.name, name,
            attribute.name, attribute.name, optional);
      }
    }
    put("  };\n");
  }
  // Where no array was written above, {} takes its place, since C++ has no arrays of length zero.
  put("  static constexpr xrttistruct type(\"$::$\", $, $$);\n  return type;\n}\n", type.module,
      type.name, type.base.empty() ? "{}" : "bases", type.attributes.empty() ? "{}" : "attributes",
      type.is("uncounted") ? ", false" : "");
}

// Writes the functions of the class that stores the attributes of a type, such as ND_Style_L01_i.
void ClassWriter::structData(const Type& type) {
  const std::string name = type.className();
  put("$_i::$_i()$\n", name, name, newBody(type));
  blank(type);
  if (const auto values = constructorValues(type); !values.empty()) {
    put("$_i::$_i($)$ {\n", name, name, constructorParameters(values),
        lazyNames(type).empty() ? "" : " : lazy_(0)");
    // This must run before the setters, because they move the parameters away. `Label string else
    // Name` gives "if (Label.IsEmpty()) Label = Name;", and Name stands above Label, so in a
    // common loop it would already be moved from.
    for (const Attribute* value : values) {
      if (value->otherwise.empty()) continue;
      put("  if ($.IsEmpty()) $ = $;\n", variable(*value), variable(*value), value->otherwise);
    }
    for (const Attribute* value : values) {
      put("  set$(std::move($));\n", value->name, variable(*value));
    }
    // Comes after all setters, because the ndCopied functions read the object through *this. What
    // they return replaces the value that came with the parameter.
    for (const Attribute* value : values) {
      if (!value->is("copied") || !hasDerived(type)) continue;
      put("  set$(ndCopied$(*this));\n", value->name, value->name);
    }
    put("}\n");
  }
  for (const auto& names : type.shortForms) {
    const auto values = choose(type, names);
    put("$_i::$_i($) {\n", name, name, constructorParameters(values));
    for (const Attribute* value : values) {
      put("  set$(std::move($));\n", value->name, variable(*value));
    }
    // Sets the type's own `copied` attributes that the parameters don't cover. Comparing addresses
    // works because choose() returns pointers into these same lists.
    for (const Attribute& attribute : type.attributes) {
      if (!attribute.is("copied") || std::ranges::count(values, &attribute)) continue;
      put("  set$(ndCopied$(*this));\n", attribute.name, attribute.name);
    }
    put("}\n");
  }
  // Defaulted here and not in the header, where the classes of the parts are only declared.
  put("$_i::~$_i() = default;\n", name, name);
  if (type.is("named")) {
    // Null gives null, and so does a type that isn't the same as this one, even a base, unlike in
    // castTo, which gets the whole line of classes.
    put("xobject* $_i::castToByName(const xrtti* type) {\n", name);
    put("  return type && type->isSame(rtti()) ? this : nullptr;\n}\n");
  }
  lazySource(type);
  // Counts the lazy attributes alone, so that the index fits lazyNames(): with Id, a lazy Style,
  // Name and a lazy Font, Style gets 0 and Font gets 1.
  int lazy = 0;
  for (const Attribute& attribute : type.attributes) {
    if (attribute.is("derived")) {
      put("$ $_i::get$() { return nd$(*this); }\n", passed(attribute.type), name, attribute.name,
          attribute.name);
    } else {
      access(name + "_i::set", attribute, attribute.is("lazy") ? std::to_string(lazy++) : "");
    }
  }
}

void ClassWriter::keysSource(const Type& type) {
  // With a toString, its own or inherited, the text is the only key; otherwise each marked
  // attribute adds one, in schema order. The attributes of bases needn't be visited, because
  // check() refuses a key in a type whose base has one.
  put("void $::readKeys(ndKeys& keys) {\n  keys.watch(*this);\n", type.className());
  const bool hasText = schema_.hasText(type);
  if (hasText) put("  keys.add(toString());\n");
  for (const Attribute& attribute : type.attributes) {
    if (attribute.is("key") && !hasText) put("  keys.add(get$());\n", attribute.name);
  }
  put("}\n");
}

void ClassWriter::lazySource(const Type& type) {
  const std::vector<std::string> names = lazyNames(type);
  if (names.empty()) return;
  const std::string name = type.className();
  put("std::span<const char* const> $_i::getLazyAttributeNames() {\n", name);
  // A comma follows the last name too, which C++ allows in such a list. The names come in the
  // order of their indices in lazy_.
  put("  static constexpr const char* names[] = {");
  for (const std::string& lazy : names) put("\"$\", ", lazy);
  put("};\n  return names;\n}\n");
  put("xrchandle<xintdictionary> $_i::getLazyAttributeIndex() {\n", name);
  // The static is built at the first call and then shared by all objects of the class.
  put("  static plat::Lasting<xrchandle<xintdictionary>> index(\n");
  put("      [] { return makeAttributeIndex(getLazyAttributeNames()); });\n");
  put("  return *index;\n}\n");
}

// Writes the functions that get and set an attribute. `setter` is the beginning of the setter's
// name, with its class. `place` is empty, unless the attribute has the mark `lazy`, so that it is
// only converted when it is first read. Then `place` is the attribute's index.
void ClassWriter::access(const std::string& setter, const Attribute& attribute,
                         const std::string& place) {
  // From ND_A_i::store this takes ND_A_i, the class of the getter, while the setter goes on with
  // the full text as the beginning of its name.
  const std::string owner = setter.substr(0, setter.find("::"));
  put("$ $::get$() {\n", passed(attribute.type), owner, attribute.name);
  // The conversion is written before the return, so that the getter hands out the field as it is
  // afterwards.
  if (!place.empty()) put("  lazy_.convert($, $_);\n", place, variable(attribute));
  put("  return $_;\n}\n", variable(attribute));
  // For a lazy key attribute Name with index 1 the body is "lazy_.forget(1); Name_ =
  // std::move(value); reportChange();". The change is reported last, when the field has its new
  // value.
  put("void $$($ value) {$ $_ = std::move(value);$ }\n", setter, attribute.name,
      passed(attribute.type), place.empty() ? "" : " lazy_.forget(" + place + ");",
      variable(attribute), attribute.is("key") ? " reportChange();" : "");
}

// Returns the attribute that isn't null in a new object, because the constructor without parameters
// creates an object for it. Returns null when the type has no such attribute. In objects that the
// function createBlank makes, this attribute is null like all others.
const Attribute* ClassWriter::freshPart(const Type& type) const {
  for (const Attribute& part : type.attributes) {
    const Type* made = schema_.find(part.type);
    if (!made) continue;
    // With `filled` the first collection is taken; otherwise the label decides. Without `fresh`
    // that text is empty and equals no number, so a struct without `filled` has no such part.
    // Variants of basic types were passed over above: a union may start with their label, but
    // there is no object to create.
    const bool isFresh =
        type.is("filled") ? made->isCollection() : type.fresh == std::to_string(part.label);
    if (isFresh) return &part;
  }
  return nullptr;
}

// Returns the body of the constructor without parameters.
std::string ClassWriter::newBody(const Type& type) const {
  const Attribute* part = freshPart(type);
  if (!part) return " = default;";
  const Type& fresh = *schema_.find(part->type);
  // A part Items of the collection class ND_List gives " : Items_(xnew<ND_List>()) {}". Other
  // parts are created through their data class, because their interface is abstract.
  return fill(" : $_(xnew<$$>()) {}", variable(*part), fresh.className(),
              fresh.isCollection() ? "" : "_i");
}

void ClassWriter::blank(const Type& type) {
  const std::string name = type.className();
  put("$_i* $_i::createBlank() {\n", name, name);
  // The constructor has just created the part, so it is set to null again. In a union this goes
  // through the setter that leaves the label alone: store, or set when the union is marked
  // `getters`.
  if (const Attribute* part = freshPart(type)) {
    put("  auto* blank = new $_i;\n  blank->$$(nullptr);\n  return blank;\n}\n", name,
        type.kind == Type::unions && !type.is("getters") ? "store" : "set", part->name);
  } else {
    put("  return new $_i;\n}\n", name);
  }
}

void ClassWriter::unionSource(const Type& type) {
  const std::string name = type.className();
  const bool getters = type.is("getters");
  // These names must match the choice in unionHeader(), where the same functions are declared.
  const char* labelling = getters ? "assign" : "set";
  const char* plain = getters ? "set" : "store";
  put("const xrtti& $::rtti() {\n", name);
  put("  static constexpr xrttiattr discr =\n");
  put("      xrttiRow<&$::getdiscr, &$_i::setdiscr>(\"discr\");\n", name, name);
  put("  static constexpr xrttimember members[] = {\n");
  // The rows take the setter that also changes the label, so a value set through the description
  // makes its variant the one in use.
  for (const Attribute& variant : type.attributes) {
    put("      {$, xrttiRow<&$::get$, &$_i::$$>(\"$\", $)},\n", std::to_string(variant.label), name,
        variant.name, name, labelling, variant.name, variant.name,
        variant.is("optional") ? "true" : "false");
  }
  put("  };\n  static constexpr xrttiunion type(\"$::$\", &discr, members);\n  return type;\n}\n",
      type.module, type.name);

  put("$$_i::$_i()$\n$_i::~$_i() = default;\n", objectFunctions(name, name), name, name,
      newBody(type), name, name);
  put("xint $_i::getdiscr() { return discr_; }\n", name);
  put("void $_i::setdiscr(xint value) { discr_ = value; }\n", name);
  blank(type);
  for (const Attribute& variant : type.attributes) {
    // access() writes the getter and the plain setter; the labelling setter calls the plain one
    // and then sets the label, so the value is stored in one place only.
    access(name + "_i::" + plain, variant);
    put("void $_i::$$($ value) {\n  $$(std::move(value));\n  discr_ = $;\n}\n", name, labelling,
        variant.name, passed(variant.type), plain, variant.name, std::to_string(variant.label));
  }
}

void ClassWriter::collectionSource(const Type& type) {
  // The description takes the element's type from described(), while the header uses passed() for
  // the same element. The mark `optional` of a collection speaks of its elements.
  const std::string name = type.className(), element = described(type.element);
  const char* optional = type.is("optional") ? "true" : "false";
  put("const xrtti& $::rtti() {\n", name);
  if (type.kind == Type::sequence) {
    put("  static constexpr xrttisequence type(\"$::$\", xrttiOf<$>, $, xseqLength<$>,\n",
        type.module, type.name, element, optional, name);
    put("                                      xseqElement<$>);\n", name);
  } else {
    put("  static constexpr xrttidictionary type(\"$::$\", xrttiOf<$>, $, xdictAccess<$>);\n",
        type.module, type.name, element, optional, name);
  }
  put("  return type;\n}\n");
}

void ClassWriter::table() {
  const std::string table = tableName(file_);
  put("\n// ---- Table of all types in this file\n\nnamespace {\nconstexpr ndType $List[] = {\n",
      table);
  for (const auto& type : file_.types) {
    const std::string name = type->className();
    // Collections are asked about first, because they have no class ending in _i. A struct marked
    // `interface` can't be created, so its entry holds a null pointer.
    put("    {$::rtti, $},\n", name,
        type->isCollection() ? "xmake<" + name + ">"
        : hasData(*type)     ? "ndBlank<" + name + "_i>"
                             : "nullptr");
  }
  put("};\n}  // namespace\n");
  // A const at namespace scope would be local to this source; extern makes it visible to the table
  // from writeTables(). The word constinit demands a value at compile time, so the span is ready
  // before the constructors of global objects run.
  put("extern constinit const std::span<const ndType> $($List);\n", table, table);
}

}  // namespace

std::string writeHeader(const Schema& schema, const SchemaFile& file) {
  return ClassWriter(schema, file).header();
}

std::string writeSource(const Schema& schema, const SchemaFile& file) {
  return ClassWriter(schema, file).source();
}

std::string writeTables(const Schema& schema) {
  // For the files states and styles this declares ndTypes_states and ndTypes_styles and lists
  // their addresses, closed by nullptr, so that a loop finds the end without a count. The names
  // come from tableName(), as in table(), because the linker has to match them.
  std::vector<std::string> names, addresses;
  for (const SchemaFile& file : schema.files) {
    names.push_back(tableName(file));
    addresses.push_back('&' + names.back());
  }
  return fill(
      "// Generated by ndgen: the types of all schema files.\n"
      "#include \"neutral/schema/types.h\"\n\n"
      "extern const std::span<const ndType> $;\n"
      "extern constinit const std::span<const ndType>* const ndTables[] = {$, nullptr};\n",
      join(names), join(addresses));
}
